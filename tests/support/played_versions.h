// A version manager that has nothing to say. A test overrides what its code asks for.

#pragma once

#include "Dev/BL/VERMGR/version_manager.h"

class PlayedVersions : public IVM {
 public:
  void Release() override {}
  void SetCPL(const ICPLManager*) override {}

  void SetStopFlag(const std::atomic<bool>*) override {}
  void SendT1() override {}
  void SendT2AndParseData() override {}
  bool SendT3() override { return false; }
  void ClearSSDInfo() override {}
  void AddSSDInfo(const char*, uint64_t, const char*, const char*, const char*, const char*,
                  const char*, const char*, const char*, const char*, uint32_t, const char*,
                  const char*) override {}
  void SetSystemInfo(const char*, const char*, const char*, const char*, const char*, const char*,
                     const char*, int) override {}
  void SetTALInfo() override {}
  void SetResultInfo(_T3DataSet&) override {}
  void CreateJsonT1() override {}
  void CreateJsonT2() override {}
  void CreateJsonT3() override {}
  void SetOS(const char*) override {}
  int ParseJsonR1() override { return 2; }
  int ParseJsonR2() override { return 5; }

  void GetNoticeList(INoticeList** out) override { *out = nullptr; }
  void GetFuncLinks(std::unique_ptr<IFuncLinks>& out, bool) override { out.reset(); }
  void GetSystemNoticeFeedbackList(std::vector<std::string>&) override {}
  void GetSystemNoticeItemList(std::vector<std::string>&) override {}
  void GetSystemNoticeStateList(std::vector<std::string>&) override {}
  void GetSystemNoticeLevel(std::vector<int>&) override {}
  void GetSystemNoticeBalloonAlarm(std::vector<bool>&) override {}
  void GetSSDSystemNoticeFeedbackList(std::vector<std::vector<std::string>>&) override {}
  void GetSSDSystemNoticeItemList(std::vector<std::vector<std::string>>&) override {}
  void GetSSDSystemNoticeStateList(std::vector<std::vector<std::string>>&) override {}
  void GetSSDSystemNoticeLevelList(std::vector<std::vector<int>>&) override {}
  void GetSSDSystemNoticeNotiBalloonAlaramList(std::vector<std::vector<bool>>&) override {}
  size_t GetSSDSystemNoticeDiskSize() override { return 0; }
  size_t GetSSDSystemNoticeSize(unsigned char) override { return 0; }
  size_t GetSystemNoticeSize() override { return 0; }
  const char* GetSSDInfoModelName(unsigned char) override { return ""; }
  const char* GetSSDInfoSerialNo(unsigned char) override { return ""; }
  unsigned GetSSDInfoTempWarn(unsigned char) override { return 0; }
  unsigned GetSSDInfoTempCrit(unsigned char) override { return 0; }

  void SetTalveronVersionLocal() override {}
  void SetUpdateFunction() override {}
  void DownloadAIMFromServer() override {}
  void UpdateCoreFunction() override {}
  int PrepareModuleStatus() override { return 1; }
  int ChangeFeatureFile(bool, bool) override { return 2; }
  int DownloadFeatureFromServer(const wchar_t*, const char*, const Waiting&) override { return 2; }

  bool CheckAuthenticationFromConfigFile(const char*, const char*) override { return false; }
  void SetAuthenticationInfo(const char*, const char*) override {}

  void SetUpdateStatusComplete() override {}
  bool IsTalveronUpdateAvailable() override { return false; }
  void GetTalveronCurrentVersion(std::string&) override {}
  void GetTalveronLanguage(std::string&) override {}
  void SetTalveronLanguage(const char*) override {}
  const char* GetTalveronUpdateVersion() override { return ""; }
  const char* GetTalveronUpdateURL() override { return ""; }
  const char* GetTalveronUpdateNotice() override { return ""; }
  bool GetTalveronUpdateAlarm() override { return false; }
  std::wstring GetTalUpdateURL() override { return {}; }
  int GetV1FromServer() override { return 2; }
  int DownloadTalveronFromServer() override { return 2; }
  int TalveronValidateHash() override { return 8; }
  int TalveronUnZip() override { return 9; }
  int ExecuteTalveronInstaller() override { return 2; }

  std::wstring DownloadFirmwareFromServer(const wchar_t*, const std::string&) override {
    return {};
  }
  int DownloadPortableImageFromServer(const wchar_t*, const std::string&, std::wstring&,
                                      std::wstring&) override {
    return 2;
  }
  int ValidateZipFile(const wchar_t*, const std::string&) override { return 2; }
  void SetDownloadRetryFlag(bool, GivenUp) override {}

  void CreateFWUpdateT3File(std::string, std::string, unsigned) override {}
  void CheckFWUpdateT3File(std::string, std::string, unsigned) override {}
  void DeleteT3FWFileAndFolder() override {}
  void CreateVARDENT3File(std::string, std::string, unsigned char) override {}
  void CheckVARDENT3File(std::string, std::string, unsigned char) override {}
  void DeleteT3VARDENFileAndFolder() override {}

  void SetDetailErrorCode(char) override {}
  int GetDetailErrorCode() override { return 0; }
  int GetBaseErrorCodeOthers() override { return 50; }
  std::string GetServerAddressFromFile() override { return {}; }
  std::string GetEncodedRequestMsg() override { return {}; }
  std::string GetEncodedResponseMsg() override { return {}; }
  std::string GetRequestMsg() override { return {}; }
  std::string GetDecodedR1Msg() override { return {}; }
  std::string GetDecodedR2Msg() override { return {}; }
  void GetNetworkState(bool&, bool&, bool&, bool&) override {}
  int GetHttpStatusCode() override { return 200; }
  std::string GetDriverInfoFromT2(const std::string&) override { return {}; }
  std::string GetOSVersionFromT2() override { return {}; }

  void GetBasicSpecific(AddFeatsForSSD&) override {}
  void GetModelSpecific(const char*, AddFeatsForSSD&, const char*) override {}
  bool IsLanguageUpdated() override { return false; }
  bool SendU1AndGetV1(const U1_UpdateReqData&, V1_UpdateResData&, const Waiting&) override {
    return false;
  }
  bool SendBannerReq(std::string&) override { return false; }
  bool RequestAndResponse(std::string&, char**) override { return false; }
};
