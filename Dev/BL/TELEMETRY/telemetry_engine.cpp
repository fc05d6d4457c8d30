#include "Dev/BL/TELEMETRY/telemetry_engine.h"

#include "Dev/BL/TELEMETRY/host_probes.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/BL/TELEMETRY/report_poster.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"

using OSAL::FitUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t UNINSTALL_FILE_PATH[] = L"/DIDIRIROZ_EDI";
constexpr uint64_t kWeek = 604'801'000'000'000;  // nanoseconds, and a second more
constexpr std::chrono::seconds kLongestPause(120);
constexpr char kUnknownVersion[] = "9,0,1,950";

int FailedToOpen(const char* function, const fs::path& file) {
  TP_LOG_AS(function, kModule, Failure, L"Failed to open File: " << file.string());
  return 2;
}

}  // namespace

void TelemetryEngine::Release() {
  Stop();
  scheduler_.DeInit();
  delete this;
}

void TelemetryEngine::CreateSCHEThread() {
  AtBoundary(kModule, __func__, [&] { scheduler_.Init(&notice_); });
}

int TelemetryEngine::SetTimeChangeEvent() {
  scheduler_.SetTimeChangeEvent();
  return 1;
}

int TelemetryEngine::CheckAvailableAndSend(REPO::FIT_REPORT_TYPE type) {
  return AtBoundary(kModule, __func__, 2, [&] {
    if (type == REPO::kUninstall) return StoreUninstallReport();
    if (type == REPO::kSmart) SendWhenDue();
    return 1;
  });
}

// A time that lies ahead was noted by a wrong clock.
bool TelemetryEngine::IsDue(long long now) const {
  const long long last = collector_.GetLastSMARTTime();
  return last == 0 || static_cast<uint64_t>(now) - static_cast<uint64_t>(last) >= kWeek;
}

void TelemetryEngine::SendWhenDue() {
  const int64_t now = Nanoseconds();
  if (!IsDue(now) || FitUtilsImplMac::CheckIsCPULoadHigh(waits_)) return;
  TP_LOG_AS("CheckAvailableAndSend", kModule, Info, L"waiting to scan complete");
  waits_.AwaitResume(kLongestPause);
  SendFITSmartDataAndTelemetryToServer(now);
}

int TelemetryEngine::SendFITImmediately() {
  const int64_t now = Nanoseconds();
  collector_.UpdateLastSMARTTime(now);
  return SendFITSmartDataAndTelemetryToServer(now);
}

int TelemetryEngine::SendFITSmartDataAndTelemetryToServer(long long time) {
  AtBoundary(kModule, __func__, [&] {
    if (waits_.IsStopped()) return;
    SendSmartReport(time);
    std::vector<std::string> records;
    collector_.GetTelemetryInfo(records);
    for (const std::string& record : records) Send(AddTimeStamp(record, time), REPO::kTelemetry);
  });
  return 1;
}

void TelemetryEngine::SendSmartReport(long long time) {
  std::string report;
  if (collector_.GetSMARTInfoFromFile(report) != 1) return;
  // An empty one is none, and would keep a better one from being built.
  if (!report.empty()) {
    if (!Send(AddTimeStamp(report, time), REPO::kSmart)) return;
    collector_.UpdateLastSMARTTime(time);
  }
  collector_.DeleteSMARTFile(report);
}

std::string TelemetryEngine::AddTimeStamp(const std::string& json, long long time) {
  auto report = ParseJson(json);
  if (!report || !(report->isObject() || report->isNull())) {
    TP_LOG(kModule, Failure, L"Timestamp update failed");
    return json;
  }
  (*report)["EVENT_TOKEN"] = Json::Int64{time};
  return JsonText(*report);
}

int TelemetryEngine::SendDataToServer(unsigned diskIndex) {
  return AtBoundary(kModule, __func__, 2, [&] {
    std::vector<std::string> pieces;
    if (collector_.ExtractDumpFromDevice(diskIndex, pieces) != 1) {
      TP_LOG_AS("SendDataToServer", kModule, Failure, L"Failed to get log");
      return 2;
    }
    const bool sent = std::all_of(pieces.begin(), pieces.end(), [&](const std::string& piece) {
      return Send(piece, REPO::kTelemetry);
    });
    return sent ? 1 : 2;
  });
}

int TelemetryEngine::UpdateTransferHistory(unsigned diskIndex) {
  return collector_.UpdateTransferHistory(diskIndex);
}

// Crash reports and feedback.

void TelemetryEngine::CollectCrashData(Json::Value& report) {
  AtBoundary(kModule, __func__, [&] {
    report["application"] = COL::TALVERON_NAME;
    const std::string version = FitUtilsImplMac::GetTalveronVersionNum();
    report["buildNumber"] = version.empty() ? kUnknownVersion : version;
  });
}

int TelemetryEngine::SendCrashData(Json::Value& report) {
  return AtBoundary(kModule, __func__, 2,
                    [&] { return Send(JsonText(report), REPO::kCrash) ? 1 : 2; });
}

int TelemetryEngine::SendFeedback(const std::vector<std::string>& serialNumbers,
                                  const std::string& opinion, unsigned remarks) {
  return AtBoundary(kModule, __func__, 6, [&] {
    const std::string report = ReportCollector::MakeUserFeedback(serialNumbers, opinion, remarks);
    return Send(report, REPO::kFeedback) ? 1 : 3;
  });
}

// The uninstall report. Whoever removes the product makes its file, which is then kept up to date,
// and sent when all else is gone.

int TelemetryEngine::CreateUninstallReportData() {
  CheckAvailableAndSend(REPO::kUninstall);
  return 1;
}

int TelemetryEngine::StoreUninstallReport() const {
  std::string report;
  collector_.GetUninstallStr(report);
  const fs::path file = ProductFile(UNINSTALL_FILE_PATH);
  std::error_code failed;
  if (!fs::exists(file, failed) || ReplaceFile(file, report + "\n")) return 1;
  return FailedToOpen("CheckAvailableAndSend", file);
}

int TelemetryEngine::SendUnistallFITData() {
  return AtBoundary(kModule, __func__, 2, [&] {
    const fs::path file = ProductFile(UNINSTALL_FILE_PATH);
    std::string report;
    std::error_code failed;
    if (fs::exists(file, failed)) {
      const auto text = ReadWholeFile(file);
      if (!text) return FailedToOpen("SendUnistallFITData", file);
      report = text->substr(0, text->find('\n'));
      if (!fs::remove(file, failed) && failed)
        TP_LOG_AS("SendUnistallFITData", kModule, Failure,
                  L"failed to remove file with error: " << failed.value());
    }
    return Send(report, REPO::kUninstall) ? 1 : 2;
  });
}

bool TelemetryEngine::Send(const std::string& report, REPO::FIT_REPORT_TYPE type) const {
  ReportPoster server(&waits_.IsStopped());
  server.SetHOSTOPS(platform_);
  if (server.SendReport(report, type)) return true;
  if (type == REPO::kSmart || type == REPO::kTelemetry) {
    TP_LOG(kModule, Caught, L"exception");
  } else {
    TP_LOG(kModule, Failure,
           (type == REPO::kFeedback ? L"Failed to send report" : L"Fail to send report"));
  }
  return false;
}
