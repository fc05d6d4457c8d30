// The version manager's object. In version_check.cpp stand the two exchanges of the version check
// and the reports, in update_requests.cpp single questions, in answered.cpp what the last answers
// say. manager.cpp hands on to the downloads, the stored files and the function manager.

#pragma once

#include <atomic>
#include <list>
#include <mutex>

#include "Dev/BL/VERMGR/answers.h"
#include "Dev/BL/VERMGR/downloads.h"
#include "Dev/BL/VERMGR/exchange.h"
#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/BL/VERMGR/pending_results.h"
#include "Dev/BL/VERMGR/requests.h"
#include "Dev/BL/VERMGR/version_manager.h"

// With all that follows from its answer.
inline constexpr std::chrono::minutes kScanExchange{2};

class VersionManager : public IVM {
 public:
  explicit VersionManager(Loaded<ICOM> server);

  // For the library's other parts. What the second answer held stays whole until Release, also when
  // the next one has come.
  FunctionManager& functions() { return functions_; }
  const R2& GetSecondAnswer() const;
  bool Report(const _T3DataSet& result);  // true: the server has it
  // This long, or until the stop flag is set.
  Waiting AtMost(Waiting::Milliseconds limit) const { return Waiting(limit, stop_); }

  void Release() override;
  void SetCPL(const ICPLManager* platform) override;
  void SetStopFlag(const std::atomic<bool>* stop) override { stop_ = stop; }
  void SendT1() override;
  void SendT2AndParseData() override;
  bool SendT3() override;
  void ClearSSDInfo() override;
  void AddSSDInfo(const char* model, uint64_t capacity, const char* serialNumber,
                  const char* driverName, const char* driverVersion, const char* firmwareRevision,
                  const char* vendorId, const char* deviceId, const char* readBuffer,
                  const char* revisionId, uint32_t interfaceType, const char* bridgeVersion,
                  const char* secureAreaVersion) override;
  void SetSystemInfo(const char* os, const char* osVersion, const char* osArchitecture,
                     const char* chipset, const char* memory, const char* language,
                     const char* applicationVersion, int pcType) override;
  void SetTALInfo() override;
  void SetResultInfo(_T3DataSet& result) override;
  void CreateJsonT1() override;
  void CreateJsonT2() override;
  void CreateJsonT3() override;
  void GetNoticeList(INoticeList** out) override;
  void GetFuncLinks(std::unique_ptr<IFuncLinks>& out, bool fill) override;
  void GetSystemNoticeFeedbackList(std::vector<std::string>& out) override;
  void GetSystemNoticeItemList(std::vector<std::string>& out) override;
  void GetSystemNoticeStateList(std::vector<std::string>& out) override;
  void GetSystemNoticeLevel(std::vector<int>& out) override;
  void GetSystemNoticeBalloonAlarm(std::vector<bool>& out) override;
  void GetSSDSystemNoticeFeedbackList(std::vector<std::vector<std::string>>& out) override;
  void GetSSDSystemNoticeItemList(std::vector<std::vector<std::string>>& out) override;
  void GetSSDSystemNoticeStateList(std::vector<std::vector<std::string>>& out) override;
  void GetSSDSystemNoticeLevelList(std::vector<std::vector<int>>& out) override;
  void GetSSDSystemNoticeNotiBalloonAlaramList(std::vector<std::vector<bool>>& out) override;
  size_t GetSSDSystemNoticeDiskSize() override;
  size_t GetSSDSystemNoticeSize(unsigned char drive) override;
  size_t GetSystemNoticeSize() override;
  const char* GetSSDInfoModelName(unsigned char drive) override;
  const char* GetSSDInfoSerialNo(unsigned char drive) override;
  unsigned GetSSDInfoTempWarn(unsigned char drive) override;
  unsigned GetSSDInfoTempCrit(unsigned char drive) override;
  std::wstring GetTalUpdateURL() override;
  int GetV1FromServer() override;
  void SetOS(const char* os) override;
  void SetTalveronVersionLocal() override;
  void SetUpdateFunction() override;
  void DownloadAIMFromServer() override;
  void UpdateCoreFunction() override;
  bool CheckAuthenticationFromConfigFile(const char* serialNumber,
                                         const char* firmwareRevision) override;
  void SetAuthenticationInfo(const char* serialNumber, const char* firmwareRevision) override;
  void SetUpdateStatusComplete() override;
  bool IsTalveronUpdateAvailable() override;
  void GetTalveronCurrentVersion(std::string& out) override;
  void GetTalveronLanguage(std::string& out) override;
  void SetTalveronLanguage(const char* language) override;
  const char* GetTalveronUpdateVersion() override;
  const char* GetTalveronUpdateURL() override;
  const char* GetTalveronUpdateNotice() override;
  bool GetTalveronUpdateAlarm() override;
  int ParseJsonR1() override;
  int ParseJsonR2() override;
  int ChangeFeatureFile(bool backup, bool releaseOnly) override;
  int DownloadFeatureFromServer(const wchar_t* url, const char* hash,
                                const Waiting& waiting) override;
  int DownloadTalveronFromServer() override;
  int TalveronValidateHash() override;
  int TalveronUnZip() override;
  int ExecuteTalveronInstaller() override;
  int PrepareModuleStatus() override;
  std::wstring DownloadFirmwareFromServer(const wchar_t* url, const std::string& hash) override;
  int DownloadPortableImageFromServer(const wchar_t* url, const std::string& hash,
                                      std::wstring& folder, std::wstring& image) override;
  int ValidateZipFile(const wchar_t* image, const std::string& hash) override;
  void SetDownloadRetryFlag(bool retry, GivenUp download) override;
  void CreateFWUpdateT3File(std::string serialNumber, std::string targetRevision,
                            unsigned powerOnCount) override;
  void CheckFWUpdateT3File(std::string serialNumber, std::string firmwareRevision,
                           unsigned powerOnCount) override;
  void DeleteT3FWFileAndFolder() override;
  void CreateVARDENT3File(std::string serialNumber, std::string targetVersion,
                          unsigned char state) override;
  void CheckVARDENT3File(std::string serialNumber, std::string targetVersion,
                         unsigned char state) override;
  void DeleteT3VARDENFileAndFolder() override;
  void SetDetailErrorCode(char code) override;
  int GetDetailErrorCode() override;
  int GetBaseErrorCodeOthers() override;
  std::string GetServerAddressFromFile() override;
  std::string GetEncodedRequestMsg() override;
  std::string GetEncodedResponseMsg() override;
  std::string GetRequestMsg() override;
  std::string GetDecodedR1Msg() override;
  std::string GetDecodedR2Msg() override;
  void GetNetworkState(bool& networkConnErr, bool& proxyOrOtherErr, bool& certAuthErr,
                       bool& svrComErr) override;
  int GetHttpStatusCode() override;
  std::string GetDriverInfoFromT2(const std::string& serialNumber) override;
  std::string GetOSVersionFromT2() override;
  void GetBasicSpecific(AddFeatsForSSD& record) override;
  void GetModelSpecific(const char* serialNumber, AddFeatsForSSD& record,
                        const char* model) override;
  bool IsLanguageUpdated() override;
  bool SendU1AndGetV1(const U1_UpdateReqData& request, V1_UpdateResData& answer,
                      const Waiting& waiting) override;
  bool SendBannerReq(std::string& answer) override;
  bool RequestAndResponse(std::string& request, char** answer) override;

 private:
  ~VersionManager() override = default;

  // Keeps the message's text as that of the last request.
  template <class Message>
  std::string Write(const Message& message) {
    std::lock_guard lock(mutex_);
    return request_ = message.MakeJsonString();
  }
  Exchange::Outcome Ask(const std::string& request, const Waiting& waiting);
  void SendT2(const Waiting& waiting);
  bool TakeSecondAnswer(const std::string& text);
  bool SendReport(const std::string& request);
  std::string AskForUpdate(const U1_UpdateReqData& request, const Waiting& waiting);
  std::string Copy(const std::string& text) const;

  const std::atomic<bool>* stop_ = nullptr;
  Exchange exchange_;
  FunctionManager functions_;
  Downloads downloads_{*this};
  FirmwareResults firmwareResults_;
  const ReportResult reporter_ = [this](const _T3DataSet& result) { return Report(result); };

  mutable std::mutex mutex_;  // for all below; never held while something else is called
  std::string os_;
  T1 t1_;
  T2 t2_;
  T3 t3_;
  R1 r1_;
  Waiting firstExchange_{kScanExchange};  // with the downloads that follow from it
  std::list<R2> secondAnswers_{R2()};     // the last one holds
  std::string request_, encodedRequest_, encodedResponse_;
  std::string decodedR1_, decodedR2_;
  eNETWORK_State networkState_ = eNET_NONE;  // of the last second exchange that failed
  int httpStatus_ = 200;                     // of the last second exchange

  std::atomic<signed char> detailErrorCode_{0};
};
