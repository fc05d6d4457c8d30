// The version manager: what the system exchanges with the update server about versions, and what it
// downloads from there.
//
//   auto versions = LoadObject<CreateVersionManagerFunction>("VERMGR", "CreateNew_VM");
//   versions->SetCPL(platform);
//   versions->SetOS("macOS Sonoma");
//   versions->SetTALInfo();
//   versions->SendT1();
//   if (versions->ParseJsonR1() == 1) ...
//
// Any thread may call; the object locks itself. Without a server the exchanges end in time, and
// what the last good answer gave still holds. Texts handed out as pointers live until Release.
// Nothing is thrown, but for an index behind a list's end (std::out_of_range).

#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Dev/BL/SRVCOMM/waiting.h"
#include "Dev/BL/VERMGR/notices_and_links.h"
#include "Dev/BL/VERMGR/update_messages.h"

class ICPLManager;

class IVM {
 public:
  // A feature on offer.
  struct AddFeatInfo {
    bool isBLOnly = false;     // business logic without a plug-in
    bool updateAvail = false;  // a newer one than is installed
    bool isAlarmOn = false;    // announce the update
    std::string seVersion;     // offered
    std::string loVersion;     // installed; empty when there is none
    std::string oriName;       // the name to show
    std::string name;          // the feature's code, "BR"
    std::wstring url;
    std::wstring notice;
  };

  // What the server says of one drive.
  struct AddFeatsForSSD {
    int32_t authPolicy = 0;  // 0 nothing is proved, 1 it must prove that it is genuine, 2 trusted
    bool isOrvenda = false;
    int32_t pbSR = 0, pbSW = 0, pbRR = 0, pbRW = 0;  // reference performance
    // For sequential reads and writes, then random ones: chunk in KiB, queue depth, threads. Then
    // the number of runs and the size of the sandbox in MiB.
    std::array<int32_t, 14> benchProfile{};
    int32_t warnTemp = 0;
    int32_t critTemp = 0;
    std::string modelEntryText;
    std::string newFwName;                 // its newest firmware
    std::vector<AddFeatInfo> feats;        // the features of its model
    std::vector<AddFeatInfo> exceptFeats;  // withheld from it; only `name` and `oriName` are set
  };

  virtual ~IVM() = default;
  virtual void Release() = 0;

  virtual void SetCPL(const ICPLManager* platform) = 0;  // first of all
  // Once it is set, downloads and exchanges end within seconds, and new ones fail at once. Only
  // results are still reported. It outlives the object.
  virtual void SetStopFlag(const std::atomic<bool>* stop) = 0;

  // The two exchanges of a scan get two minutes each, together with the downloads that follow from
  // their answers. What is missing then comes with the next scan.

  // First exchange: this application; the answer has its language, notices and links.
  virtual void SendT1() = 0;
  // Second exchange: the computer and its drives; the answer tells what each can do. Modules that
  // the answer names are downloaded before it returns.
  virtual void SendT2AndParseData() = 0;
  // Reports how an update went. True: the server has it.
  virtual bool SendT3() = 0;

  // What goes into them. Capacities are in bytes.
  virtual void ClearSSDInfo() = 0;
  virtual void AddSSDInfo(const char* model, uint64_t capacity, const char* serialNumber,
                          const char* driverName, const char* driverVersion,
                          const char* firmwareRevision, const char* vendorId, const char* deviceId,
                          const char* readBuffer, const char* revisionId, uint32_t interfaceType,
                          const char* bridgeVersion, const char* secureAreaVersion) = 0;
  virtual void SetSystemInfo(const char* os, const char* osVersion, const char* osArchitecture,
                             const char* chipset, const char* memory, const char* language,
                             const char* applicationVersion, int pcType) = 0;
  virtual void SetTALInfo() = 0;  // version and language of the application, and SetOS's text
  virtual void SetResultInfo(_T3DataSet& result) = 0;
  virtual void CreateJsonT1() = 0;
  virtual void CreateJsonT2() = 0;
  virtual void CreateJsonT3() = 0;

  // The first answer.
  virtual void GetNoticeList(INoticeList** out) = 0;  // belongs to the caller
  // A new list in place of `out`'s; without `fill` an empty one.
  virtual void GetFuncLinks(std::unique_ptr<IFuncLinks>& out, bool fill) = 0;

  // The second answer's notices: those of the system, ...
  virtual void GetSystemNoticeFeedbackList(std::vector<std::string>& out) = 0;
  virtual void GetSystemNoticeItemList(std::vector<std::string>& out) = 0;
  virtual void GetSystemNoticeStateList(std::vector<std::string>& out) = 0;
  virtual void GetSystemNoticeLevel(std::vector<int>& out) = 0;
  virtual void GetSystemNoticeBalloonAlarm(std::vector<bool>& out) = 0;
  // ... and those of each drive that it names, in its order: not the order of the disks here.
  virtual void GetSSDSystemNoticeFeedbackList(std::vector<std::vector<std::string>>& out) = 0;
  virtual void GetSSDSystemNoticeItemList(std::vector<std::vector<std::string>>& out) = 0;
  virtual void GetSSDSystemNoticeStateList(std::vector<std::vector<std::string>>& out) = 0;
  virtual void GetSSDSystemNoticeLevelList(std::vector<std::vector<int>>& out) = 0;
  virtual void GetSSDSystemNoticeNotiBalloonAlaramList(std::vector<std::vector<bool>>& out) = 0;
  virtual size_t GetSSDSystemNoticeDiskSize() = 0;
  virtual size_t GetSSDSystemNoticeSize(unsigned char drive) = 0;
  virtual size_t GetSystemNoticeSize() = 0;
  virtual const char* GetSSDInfoModelName(unsigned char drive) = 0;
  virtual const char* GetSSDInfoSerialNo(unsigned char drive) = 0;
  virtual unsigned GetSSDInfoTempWarn(unsigned char drive) = 0;
  virtual unsigned GetSSDInfoTempCrit(unsigned char drive) = 0;

  virtual std::wstring GetTalUpdateURL() = 0;
  virtual int GetV1FromServer() = 0;  // 1 there is an installer, 2 no answer, 6 and 7 there is none
  virtual void SetOS(const char* os) = 0;

  virtual void SetTalveronVersionLocal() = 0;  // reads the installed application's version
  virtual void SetUpdateFunction() = 0;
  virtual void DownloadAIMFromServer() = 0;
  virtual void UpdateCoreFunction() = 0;  // takes the language module that the first answer names

  // Drives that have proved that they are genuine, with the firmware that they then had.
  virtual bool CheckAuthenticationFromConfigFile(const char* serialNumber,
                                                 const char* firmwareRevision) = 0;
  virtual void SetAuthenticationInfo(const char* serialNumber, const char* firmwareRevision) = 0;

  // The application.
  virtual void SetUpdateStatusComplete() = 0;
  virtual bool IsTalveronUpdateAvailable() = 0;
  virtual void GetTalveronCurrentVersion(std::string& out) = 0;
  virtual void GetTalveronLanguage(std::string& out) = 0;
  virtual void SetTalveronLanguage(const char* language) = 0;
  virtual const char* GetTalveronUpdateVersion() = 0;
  virtual const char* GetTalveronUpdateURL() = 0;
  virtual const char* GetTalveronUpdateNotice() = 0;
  virtual bool GetTalveronUpdateAlarm() = 0;

  virtual int ParseJsonR1() = 0;  // 1, or 2 without an answer that can be read
  virtual int ParseJsonR2() = 0;  // 1; 4: the last good answer stands in; 5: there is none

  // Modules: what was downloaded last is installed, or with `releaseOnly` deleted. Whatever
  // `backup` says, the old files are kept until all is done. 1 done, 2 failed.
  virtual int ChangeFeatureFile(bool backup, bool releaseOnly) = 0;
  virtual int DownloadFeatureFromServer(
      const wchar_t* url, const char* hash,
      const Waiting& waiting = Waiting(std::chrono::hours(1))) = 0;

  // The steps of an application update. Each answers 1 when it is done.
  virtual int DownloadTalveronFromServer() = 0;
  virtual int TalveronValidateHash() = 0;
  virtual int TalveronUnZip() = 0;
  virtual int ExecuteTalveronInstaller() = 0;

  virtual int PrepareModuleStatus() = 0;  // 1 done, 2 failed

  virtual std::wstring DownloadFirmwareFromServer(const wchar_t* url,
                                                  const std::string& hash) = 0;  // the archive
  virtual int DownloadPortableImageFromServer(const wchar_t* url, const std::string& hash,
                                              std::wstring& folder, std::wstring& image) = 0;
  virtual int ValidateZipFile(const wchar_t* image, const std::string& hash) = 0;  // 1 it matches
  // False: such a download gives up after its current try. Its end sets the flag again.
  // This waits for nothing, so it may be called under a lock.
  virtual void SetDownloadRetryFlag(bool retry, GivenUp download) = 0;

  // Results that are reported after the next start: firmware, ...
  virtual void CreateFWUpdateT3File(std::string serialNumber, std::string targetRevision,
                                    unsigned powerOnCount) = 0;
  virtual void CheckFWUpdateT3File(std::string serialNumber, std::string firmwareRevision,
                                   unsigned powerOnCount) = 0;
  virtual void DeleteT3FWFileAndFolder() = 0;
  // ... and the drive acceleration.
  virtual void CreateVARDENT3File(std::string serialNumber, std::string targetVersion,
                                  unsigned char state) = 0;
  virtual void CheckVARDENT3File(std::string serialNumber, std::string targetVersion,
                                 unsigned char state) = 0;
  virtual void DeleteT3VARDENFileAndFolder() = 0;

  // Why the last download failed.
  virtual void SetDetailErrorCode(char code) = 0;
  virtual int GetDetailErrorCode() = 0;
  virtual int GetBaseErrorCodeOthers() = 0;  // 50, for failures without a code

  virtual std::string GetServerAddressFromFile() = 0;  // the address in use

  // The texts of the last exchanges. That of an update request's answer isn't kept: it holds a key.
  virtual std::string GetEncodedRequestMsg() = 0;
  virtual std::string GetEncodedResponseMsg() = 0;
  virtual std::string GetRequestMsg() = 0;
  virtual std::string GetDecodedR1Msg() = 0;
  virtual std::string GetDecodedR2Msg() = 0;

  // How the last second exchange went: all false, and 200, before there was one.
  virtual void GetNetworkState(bool& networkConnErr, bool& proxyOrOtherErr, bool& certAuthErr,
                               bool& svrComErr) = 0;
  virtual int GetHttpStatusCode() = 0;

  // As the second exchange told them; empty when it didn't.
  virtual std::string GetDriverInfoFromT2(const std::string& serialNumber) = 0;
  virtual std::string GetOSVersionFromT2() = 0;

  // Appends the features that every drive may have to `record.feats`.
  virtual void GetBasicSpecific(AddFeatsForSSD& record) = 0;
  // Fills the record of the drive with this serial number, and leaves it as it was when the server
  // doesn't know the drive. Where several share the number, the model decides.
  virtual void GetModelSpecific(const char* serialNumber, AddFeatsForSSD& record,
                                const char* model = nullptr) = 0;

  virtual bool IsLanguageUpdated() = 0;  // by the last UpdateCoreFunction

  virtual bool SendU1AndGetV1(const U1_UpdateReqData& request, V1_UpdateResData& answer,
                              const Waiting& waiting = Waiting(std::chrono::hours(1))) = 0;
  virtual bool SendBannerReq(std::string& answer) = 0;
  // Any other message. The answer is freed with delete[].
  virtual bool RequestAndResponse(std::string& request, char** answer) = 0;
};

// The export of the library with the load name VERMGR; null on failure.
extern "C" IVM* CreateNew_VM();
using CreateVersionManagerFunction = IVM* (*)();
