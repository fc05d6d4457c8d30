// The version check: what this computer and its drives tell the server, and how its answers are
// taken. Reports of updates go the same way.

#include "Dev/BL/VERMGR/cached_configuration.h"
#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/boundary.h"

namespace {

constexpr wchar_t kModule[] = L"VERMGR";
constexpr uint64_t kGigabyte = 1'000'000'000;
constexpr std::chrono::seconds kReport{30};

std::string Text(const char* text) { return text ? text : ""; }

}  // namespace

void VersionManager::SetTALInfo() {
  const FunctionManagerTALObjectInfo application = functions_.GetApplication();
  std::lock_guard lock(mutex_);
  t1_.application = {application.version, application.language, os_};
  t3_.talveronVersion = application.version;
  t3_.os = os_;
}

void VersionManager::ClearSSDInfo() {
  std::lock_guard lock(mutex_);
  t2_ = {};
}

void VersionManager::AddSSDInfo(const char* model, uint64_t capacity, const char* serialNumber,
                                const char* driverName, const char* driverVersion,
                                const char* firmwareRevision, const char* vendorId,
                                const char* deviceId, const char* readBuffer,
                                const char* revisionId, uint32_t interfaceType,
                                const char* bridgeVersion, const char* secureAreaVersion) {
  T2SSDObject drive;
  drive.model = Text(model);
  drive.capacity = static_cast<uint32_t>(capacity / kGigabyte);
  drive.serialNumber = Text(serialNumber);
  drive.driverName = Text(driverName);
  drive.driverVersion = Text(driverVersion);
  drive.firmwareRevision = Text(firmwareRevision);
  drive.pnpVendorId = Text(vendorId);
  drive.pnpDeviceId = Text(deviceId);
  drive.readBuffer = Text(readBuffer);
  drive.pnpRevision = Text(revisionId);
  drive.interfaceType = static_cast<int32_t>(interfaceType);
  drive.bridgeVersion = Text(bridgeVersion);
  drive.secureAreaVersion = Text(secureAreaVersion);
  std::lock_guard lock(mutex_);
  t2_.drives.push_back(std::move(drive));
}

void VersionManager::SetSystemInfo(const char* os, const char* osVersion,
                                   const char* osArchitecture, const char* chipset,
                                   const char* memory, const char* language,
                                   const char* applicationVersion, int pcType) {
  T2SystemObject system;
  system.os = Text(os);
  system.osVersion = Text(osVersion);
  system.osArchitecture = Text(osArchitecture);
  system.chipset = Text(chipset);
  system.dram = Text(memory);
  system.language = Text(language);
  system.talveronVersion = Text(applicationVersion);
  system.pcType = pcType;
  std::lock_guard lock(mutex_);
  t2_.system = std::move(system);
}

void VersionManager::SetResultInfo(_T3DataSet& result) {
  std::lock_guard lock(mutex_);
  t3_.result = ResultObject(result);
}

void VersionManager::CreateJsonT1() { Write(t1_); }
void VersionManager::CreateJsonT2() { Write(t2_); }
void VersionManager::CreateJsonT3() { Write(t3_); }

void VersionManager::SendT1() {
  AtBoundary(kModule, __func__, [&] {
    const std::string request = Write(t1_);
    const Waiting waiting = AtMost(kScanExchange);
    TP_LOG_AS("SendT1", L"VERMGR", Info, L"Begin send 1st data to server");
    const Exchange::Outcome outcome = Ask(request, waiting);
    TP_LOG_AS("SendT1", L"VERMGR", Info, L"End send 1st data to server");
    std::lock_guard lock(mutex_);
    firstExchange_ = waiting;
    if (!outcome.answer) return;
    decodedR1_ = *outcome.answer;
  });
}

int VersionManager::ParseJsonR1() {
  return AtBoundary(kModule, __func__, 2, [&] {
    const std::string text = GetDecodedR1Msg();
    if (text.empty()) return 2;
    R1 answer;
    if (!answer.ParseJsonString(text)) {
      TP_LOG_AS("ParseJsonR1", L"VERMGR", Failure, L"Fail to parsing 1st data");
      return 2;
    }
    std::lock_guard lock(mutex_);
    r1_ = std::move(answer);
    return 1;
  });
}

void VersionManager::SendT2AndParseData() {
  AtBoundary(kModule, __func__, [&] {
    constexpr char kFunction[] = "SendT2AndParseData";
    const Waiting waiting = AtMost(kScanExchange);
    SendT2(waiting);
    TP_LOG_AS(kFunction, L"VERMGR", Info, L"Begin Parse 2nd data");
    const int result = ParseJsonR2();
    if (result == 1) {
      SetUpdateFunction();
      TP_LOG_AS(kFunction, L"VERMGR", Info, L"Begin update AIM data_1");
      downloads_.DownloadAIMFromServer(waiting);
      TP_LOG_AS(kFunction, L"VERMGR", Info, L"End update AIM data_1");
    } else {
      TP_LOG_AS(kFunction, L"VERMGR", Info,
                L"R2 cache load " << (result == 4 ? L"success" : L"fail"));
    }
    TP_LOG_AS(kFunction, L"VERMGR", Info, L"End parse 2nd data");
  });
}

void VersionManager::SendT2(const Waiting& waiting) {
  const std::string request = Write(t2_);
  TP_LOG(L"VERMGR", Info, L"Begin send 2nd data to server");
  const Exchange::Outcome outcome = Ask(request, waiting);
  TP_LOG(L"VERMGR", Info, L"End send 2nd data to server");
  std::lock_guard lock(mutex_);
  if (!outcome.done) networkState_ = outcome.networkState;
  httpStatus_ = outcome.httpStatus;
  if (outcome.answer) decodedR2_ = *outcome.answer;
}

int VersionManager::ParseJsonR2() {
  return AtBoundary(kModule, __func__, 5, [&] {
    constexpr char kFunction[] = "ParseJsonR2";
    const std::string text = GetDecodedR2Msg();
    if (!text.empty() && TakeSecondAnswer(text)) {
      WriteConfigFile(text);
      return 1;
    }
    const int place = text.empty() ? 2 : 1;
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"Fail to parsing 2nd data_" << place << L" from server");
    TP_LOG_AS(kFunction, L"VERMGR", Progress,
              (text.empty() ? L"Fail to get 2nd data from server"
                            : L"Fail to parsing 2nd data from server"));
    {
      // Without a word of failure nobody would ask the policies that hold without a server.
      std::lock_guard lock(mutex_);
      if (networkState_ == eNET_NONE) networkState_ = eNET_ERR_HTTP;
    }
    if (ReadConfigFile([this](const std::string& cached) { return TakeSecondAnswer(cached); }))
      return 4;
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Fail to check config_" << place << L" from local");
    return 5;
  });
}

bool VersionManager::TakeSecondAnswer(const std::string& text) {
  R2 answer;
  answer.installer = GetSecondAnswer().installer;
  if (!answer.ParseJsonString(text)) return false;
  std::lock_guard lock(mutex_);
  secondAnswers_.push_back(std::move(answer));
  return true;
}

const R2& VersionManager::GetSecondAnswer() const {
  std::lock_guard lock(mutex_);
  return secondAnswers_.back();
}

bool VersionManager::SendT3() {
  return AtBoundary(kModule, __func__, false, [&] { return SendReport(Write(t3_)); });
}

bool VersionManager::Report(const _T3DataSet& result) {
  T3 report;
  {
    std::lock_guard lock(mutex_);
    t3_.result = ResultObject(result);
    report = t3_;
  }
  return SendReport(Write(report));
}

// A result is worth a moment even when the service ends.
bool VersionManager::SendReport(const std::string& request) {
  TP_LOG_AS("SendT3", L"VERMGR", Info, L"Begin send result data to server");
  const bool done = Ask(request, Waiting(kReport)).done;
  TP_LOG_AS("SendT3", L"VERMGR", Info, L"End send result data to server");
  return done;
}

Exchange::Outcome VersionManager::Ask(const std::string& request, const Waiting& waiting) {
  Exchange::Outcome outcome = exchange_.Ask(request, waiting);
  std::lock_guard lock(mutex_);
  encodedRequest_ = outcome.encodedRequest;
  encodedResponse_ = outcome.encodedResponse;
  return outcome;
}

void VersionManager::GetNetworkState(bool& networkConnErr, bool& proxyOrOtherErr, bool& certAuthErr,
                                     bool& svrComErr) {
  std::lock_guard lock(mutex_);
  networkConnErr = networkState_ == eNET_ERR_HOST_LOOKUP;
  proxyOrOtherErr = networkState_ == eNET_ERR_CONNECTION;
  certAuthErr = networkState_ == eNET_ERR_CERTIFICATE;
  svrComErr = networkState_ == eNET_ERR_HTTP;
}

int VersionManager::GetHttpStatusCode() {
  std::lock_guard lock(mutex_);
  return httpStatus_;
}

std::string VersionManager::GetDriverInfoFromT2(const std::string& serialNumber) {
  std::lock_guard lock(mutex_);
  for (const T2SSDObject& drive : t2_.drives)
    if (drive.serialNumber == serialNumber) return drive.driverName + " " + drive.driverVersion;
  return {};
}

std::string VersionManager::GetOSVersionFromT2() {
  std::lock_guard lock(mutex_);
  return t2_.system.osVersion;
}
