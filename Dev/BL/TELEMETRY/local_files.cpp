// What the collector is lent, counts and notes, and the small reports that it writes.

#include <climits>
#include <cstdlib>

#include "Dev/BL/TELEMETRY/disk_report.h"
#include "Dev/BL/TELEMETRY/drive_logs.h"
#include "Dev/BL/TELEMETRY/host_probes.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/BL/TELEMETRY/report_collector.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"

using OSAL::FitUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t PROGRAM_DATA_FIT_FEATURE_USAGE[] = L"/FITFeatureUsage";
constexpr wchar_t PROGRAM_DATA_FIT_BANNER_CLICK_COUNT[] = L"/FITBCC";
constexpr wchar_t kTransferHistory[] = L"/SYS_HIST.txt";
constexpr uintmax_t kLongestHistory = 0x80000;
constexpr char kTransfers[] = "TRANS_HISTORY";

// Null when there is none, or none that can be gone on with.
Json::Value TransferHistory() {
  const fs::path file = ProductFile(kTransferHistory);
  std::error_code failed;
  if (!fs::exists(file, failed)) return {};
  const auto damaged = [](const wchar_t* reason) {
    TP_LOG_AS("UpdateTransferHistory", kModule, Failure, reason);
    return Json::Value();
  };
  if (fs::file_size(file, failed) > kLongestHistory || failed)
    return damaged(L"Invalid transfer history file detected");
  const auto text = ReadWholeFile(file);
  if (!text) return damaged(L"Failed to read transfer history");
  const auto history = ParseJson(*text);
  const bool isGood = history && history->isObject() &&
                      (!history->isMember(kTransfers) || (*history)[kTransfers].isArray());
  return isGood ? *history : damaged(L"Failed to parse");
}

}  // namespace

void ReportCollector::SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) {
  const std::lock_guard lock(lentMutex_);
  lent_.storage = {manager, drives};
}

void ReportCollector::SetDIMHolder(const IDIMHolder* holder) {
  const std::lock_guard lock(lentMutex_);
  lent_.holder = holder;
}

void ReportCollector::SetFeatureCallbacks(AskPermission ask, SetRunning setRunning) {
  const std::lock_guard lock(lentMutex_);
  if (!lent_.ask) lent_.ask = std::move(ask);
  if (!lent_.setRunning) lent_.setRunning = std::move(setRunning);
}

ReportCollector::Lent ReportCollector::GetLent() const {
  const std::lock_guard lock(lentMutex_);
  return lent_;
}

int ReportCollector::AskCollectToFeat() const {
  return AtBoundary(kModule, __func__, 2, [&] { return GetLent().ask(); });
}

int ReportCollector::SetFeatureFlag(bool isRunning) const {
  return AtBoundary(kModule, __func__, 2, [&] { return GetLent().setRunning(isRunning); });
}

std::string ReportCollector::ReadFeatureUsageFromFile() {
  const fs::path file = ProductFile(PROGRAM_DATA_FIT_FEATURE_USAGE);
  std::error_code failed;
  if (!fs::exists(file, failed)) {
    TP_LOG(kModule, Failure, L"Unexpected std filesystem error: " << failed.value());
    return "";
  }
  const auto usage = ReadWholeFile(file);
  if (usage) TP_LOG(kModule, Info, L"Successfully read data from file");
  return usage.value_or("");
}

void ReportCollector::WriteFeatureUsageToFile(const std::string& usage) {
  if (!ReplaceFile(ProductFile(PROGRAM_DATA_FIT_FEATURE_USAGE), usage))
    TP_LOG(kModule, Failure, L"Failed to open file ");
}

int ReportCollector::ReadBannerClickCount() {
  const fs::path file = ProductFile(PROGRAM_DATA_FIT_BANNER_CLICK_COUNT);
  std::error_code failed;
  const auto count = fs::exists(file, failed) ? ReadWholeFile(file) : std::nullopt;
  if (!count) TP_LOG(kModule, Failure, L"Failed to read file with, error: " << failed.value());
  if (count && count->empty()) TP_LOG(kModule, Failure, L"ReadFile fail");
  return std::atoi(count.value_or("").c_str());
}

void ReportCollector::IncrementBannerClickCount() {
  const std::lock_guard lock(countsLock_);
  const int count = ReadBannerClickCount();
  const std::string text = std::to_string(count < INT_MAX ? count + 1 : count);
  if (!ReplaceFile(ProductFile(PROGRAM_DATA_FIT_BANNER_CLICK_COUNT), text))
    TP_LOG(kModule, Failure, L"Failed to open file ");
}

int ReportCollector::UpdateRiraAllDiskInfoFile() {
  return AtBoundary(kModule, __func__, 0, [&] {
    const Lent lent = GetLent();
    return int{FITDiskInfo(lent.Drives(), lent.storage).UpdateRIRAAllDiskInfoFile()};
  });
}

int ReportCollector::UpdateTransferHistory(unsigned disk) {
  return AtBoundary(kModule, __func__, 0, [&] {
    const IDIM* drives = GetLent().Drives();
    if (drives == nullptr) {
      TP_LOG_AS("UpdateTransferHistory", kModule, Failure, L"Required obj is not ready");
      return 0;
    }
    const Owned<IDIComm> drive(drives->GetNewDiskInfo_Common(disk));
    if (!drive) return 0;
    Json::Value transfer;
    transfer["MN"] = drive->GetModelName();
    transfer["SN"] = drive->GetSerialNo();

    const std::lock_guard lock(countsLock_);
    Json::Value history = TransferHistory();
    history[kTransfers].append(transfer);
    if (ReplaceFile(ProductFile(kTransferHistory), JsonText(history))) return 1;
    TP_LOG_AS("UpdateTransferHistory", kModule, Failure, L"Failed to write history");
    return 0;
  });
}

int ReportCollector::GetUninstallStr(std::string& report) const {
  report = AtBoundary(kModule, __func__, std::string(), [&] {
    std::string serialNumbers;
    const IDIM* drives = GetLent().Drives();
    for (unsigned i = 0; drives != nullptr && i < drives->GetDiskCount(); ++i) {
      const Owned<IDIComm> drive(drives->GetNewDiskInfo_Common(i));
      if (drive) serialNumbers += drive->GetSerialNo() + std::string("|");
    }
    Json::Value record;
    record["application"] = TALVERON_NAME;
    record["serialNumList"] = serialNumbers;
    return JsonText(record);
  });
  return 1;
}

std::string ReportCollector::MakeUserFeedback(const std::vector<std::string>& serialNumbers,
                                              const std::string& opinion, unsigned remarks) {
  Json::Value description;
  for (const std::string& serialNumber : serialNumbers)
    description["SerialNumbers"].append(serialNumber);
  description["Opinion"] = opinion;
  const std::string text = JsonText(description);
  std::string encoded;
  tp_encoder::Base64Encode(encoded, {text.begin(), text.end()});

  Json::Value report;
  report["application"] = TALVERON_NAME;
  report["buildNumber"] = FitUtilsImplMac::GetTalveronVersionNum();
  report["Remarks"] = remarks;
  report["mailed"] = false;
  report["Description"] = encoded;
  return JsonText(report);
}

template <class Ask>
std::vector<std::string> ReportCollector::FromLogs(const char* function, Ask ask) const {
  return AtBoundary(kModule, function, std::vector<std::string>(), [&] {
    const Lent lent = GetLent();
    const IDIM* drives = lent.Drives();
    if (drives == nullptr) return std::vector<std::string>();
    return ask(FITTelemetryInfo(*drives, lent.storage, FitUtilsImplMac::GetTalveronVersionNum()));
  });
}

int ReportCollector::GetTelemetryInfo(std::vector<std::string>& records) const {
  records = FromLogs(__func__, [](const auto& logs) { return logs.GetAllTelemetryData(); });
  return records.empty() ? 2 : 1;
}

int ReportCollector::ExtractDumpFromDevice(unsigned drive,
                                           std::vector<std::string>& records) const {
  records = FromLogs(__func__, [&](const auto& logs) { return logs.GetOneDeviceDumpData(drive); });
  return records.empty() ? 2 : 1;
}
