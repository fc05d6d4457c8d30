#include "Dev/BL/VERMGR/manager.h"

#include "Dev/BL/VERMGR/genuine_drives.h"
#include "Dev/Foun/boundary.h"

namespace {

constexpr wchar_t kModule[] = L"VERMGR";

}  // namespace

VersionManager::VersionManager(Loaded<ICOM> server) : exchange_(std::move(server)) {}

void VersionManager::Release() { delete this; }

void VersionManager::SetCPL(const ICPLManager* platform) {
  exchange_.SetCPL(platform);
  functions_.SetCPL(platform);
}

void VersionManager::SetOS(const char* os) {
  std::lock_guard lock(mutex_);
  os_ = os ? os : "";
}

// Modules and the application.

void VersionManager::SetTalveronVersionLocal() {
  AtBoundary(kModule, __func__, [&] {
    TP_LOG_AS("SetTalveronVersionLocal", L"VERMGR", Info, L"Begin collect file version");
    functions_.CollectAllDLLVersion();
    TP_LOG_AS("SetTalveronVersionLocal", L"VERMGR", Info, L"End collect file version");
  });
}
void VersionManager::GetTalveronCurrentVersion(std::string& out) {
  out = functions_.GetApplication().version;
}
void VersionManager::GetTalveronLanguage(std::string& out) {
  out = functions_.GetApplication().language;
}
void VersionManager::SetTalveronLanguage(const char* language) {
  functions_.SetTalLanguage(language);
}

void VersionManager::UpdateCoreFunction() {
  AtBoundary(kModule, __func__, [&] {
    std::unique_lock lock(mutex_);
    const R1 answer = r1_;
    const Waiting waiting = firstExchange_;
    lock.unlock();
    functions_.UpdateCoreFunction(answer, waiting);
  });
}
bool VersionManager::IsLanguageUpdated() { return functions_.IsLanguageUpdated(); }
void VersionManager::SetUpdateFunction() {
  AtBoundary(kModule, __func__, [&] {
    TP_LOG_AS("SetUpdateFunction", L"VERMGR", Info, L"Begin set function data_1");
    functions_.SetUpdateFunction(GetSecondAnswer());
    TP_LOG_AS("SetUpdateFunction", L"VERMGR", Info, L"End set function data_1");
  });
}

// Downloads.

int VersionManager::PrepareModuleStatus() {
  return AtBoundary(kModule, __func__, 2, [&] { return downloads_.PrepareModuleStatus(); });
}
void VersionManager::DownloadAIMFromServer() {
  AtBoundary(kModule, __func__, [&] { downloads_.DownloadAIMFromServer(AtMost(kScanExchange)); });
}
int VersionManager::DownloadFeatureFromServer(const wchar_t* url, const char* hash,
                                              const Waiting& waiting) {
  return AtBoundary(kModule, __func__, 2, [&] {
    return downloads_.DownloadFeatureFromServer(url, hash, AtMost(waiting.Left()));
  });
}
int VersionManager::ChangeFeatureFile(bool, bool releaseOnly) {
  return AtBoundary(kModule, __func__, 2,
                    [&] { return downloads_.ChangeFeatureFile(releaseOnly); });
}
void VersionManager::SetUpdateStatusComplete() {
  AtBoundary(kModule, __func__, [&] { downloads_.SetUpdateStatusComplete(); });
}

std::wstring VersionManager::DownloadFirmwareFromServer(const wchar_t* url,
                                                        const std::string& hash) {
  return AtBoundary(kModule, __func__, std::wstring(),
                    [&] { return downloads_.DownloadFirmwareFromServer(url, hash); });
}
int VersionManager::DownloadPortableImageFromServer(const wchar_t* url, const std::string& hash,
                                                    std::wstring& folder, std::wstring& image) {
  return AtBoundary(kModule, __func__, 2, [&] {
    return downloads_.DownloadPortableImageFromServer(url, hash, folder, image);
  });
}
int VersionManager::ValidateZipFile(const wchar_t* image, const std::string& hash) {
  return AtBoundary(kModule, __func__, 2, [&] { return downloads_.ValidateZipFile(image, hash); });
}
void VersionManager::SetDownloadRetryFlag(bool retry, GivenUp download) {
  TP_LOG(L"VERMGR", Info, L"Set Download retry flag : " << retry);
  functions_.SetDownloadRetryLogicFlag(retry, download);
}

std::wstring VersionManager::GetTalUpdateURL() { return downloads_.GetTalUpdateURL(); }
int VersionManager::GetV1FromServer() {
  return AtBoundary(kModule, __func__, 2, [&] { return downloads_.GetV1FromServer(); });
}
int VersionManager::DownloadTalveronFromServer() {
  return AtBoundary(kModule, __func__, 2, [&] { return downloads_.DownloadTalveronFromServer(); });
}
int VersionManager::TalveronValidateHash() {
  return AtBoundary(kModule, __func__, 0, [&] { return downloads_.TalveronValidateHash(); });
}
int VersionManager::TalveronUnZip() {
  return AtBoundary(kModule, __func__, 0, [&] { return downloads_.TalveronUnZip(); });
}
int VersionManager::ExecuteTalveronInstaller() {
  return AtBoundary(kModule, __func__, 2, [&] { return downloads_.ExecuteTalveronInstaller(); });
}

void VersionManager::SetDetailErrorCode(char code) { detailErrorCode_ = code; }
int VersionManager::GetDetailErrorCode() { return detailErrorCode_; }
int VersionManager::GetBaseErrorCodeOthers() { return OTHER_FAILURE; }

// What is kept in files.

bool VersionManager::CheckAuthenticationFromConfigFile(const char* serialNumber,
                                                       const char* firmwareRevision) {
  return AtBoundary(kModule, __func__, false,
                    [&] { return IsRecordedAsGenuine(serialNumber, firmwareRevision); });
}
void VersionManager::SetAuthenticationInfo(const char* serialNumber, const char* firmwareRevision) {
  AtBoundary(kModule, __func__, [&] { RecordAsGenuine(serialNumber, firmwareRevision); });
}

void VersionManager::CreateFWUpdateT3File(std::string serialNumber, std::string targetRevision,
                                          unsigned powerOnCount) {
  AtBoundary(kModule, __func__,
             [&] { firmwareResults_.Add(serialNumber, targetRevision, powerOnCount); });
}
void VersionManager::CheckFWUpdateT3File(std::string serialNumber, std::string firmwareRevision,
                                         unsigned powerOnCount) {
  AtBoundary(kModule, __func__, [&] {
    firmwareResults_.Check(serialNumber, firmwareRevision, powerOnCount, reporter_);
  });
}
void VersionManager::DeleteT3FWFileAndFolder() {
  AtBoundary(kModule, __func__, [&] { firmwareResults_.EndCheck(); });
}
void VersionManager::CreateVARDENT3File(std::string serialNumber, std::string targetVersion,
                                        unsigned char state) {
  AtBoundary(kModule, __func__, [&] { SetAccelerationResult(serialNumber, targetVersion, state); });
}
void VersionManager::CheckVARDENT3File(std::string serialNumber, std::string targetVersion,
                                       unsigned char state) {
  AtBoundary(kModule, __func__,
             [&] { CheckAccelerationResult(serialNumber, targetVersion, state, reporter_); });
}
void VersionManager::DeleteT3VARDENFileAndFolder() {
  AtBoundary(kModule, __func__, [&] { DeleteAccelerationResult(); });
}

// What travelled last.

std::string VersionManager::Copy(const std::string& text) const {
  std::lock_guard lock(mutex_);
  return text;
}
std::string VersionManager::GetServerAddressFromFile() { return exchange_.address(); }
std::string VersionManager::GetEncodedRequestMsg() { return Copy(encodedRequest_); }
std::string VersionManager::GetEncodedResponseMsg() { return Copy(encodedResponse_); }
std::string VersionManager::GetRequestMsg() { return Copy(request_); }
std::string VersionManager::GetDecodedR1Msg() { return Copy(decodedR1_); }
std::string VersionManager::GetDecodedR2Msg() { return Copy(decodedR2_); }
