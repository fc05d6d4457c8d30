// The SMART report: how it is built, stored and read.

#include <cstdlib>

#include "Dev/BL/TELEMETRY/disk_report.h"
#include "Dev/BL/TELEMETRY/host_probes.h"
#include "Dev/BL/TELEMETRY/host_report.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/BL/TELEMETRY/report_collector.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"

using OSAL::FitUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t PROGRAM_DATA_SMART_FILE_NAME[] = L"/smartData";
constexpr wchar_t PROGRAM_DATA_FIT_TIME[] = L"/FITConfig";
constexpr wchar_t PROGRAM_DATA_FIT_TEMP_DETAILS[] = L"/FITTemp";
constexpr wchar_t PROGRAM_DATA_FIT_PERF_DETAILS[] = L"/FITPerf";

// What the home dashboard has left; empty when it hasn't.
std::string Details(const wchar_t* name, const wchar_t* title) {
  const fs::path file = ProductFile(name);
  std::error_code failed;
  if (!fs::exists(file, failed)) return "";
  const auto details = ReadWholeFile(file);
  if (!details) TP_LOG(kModule, Failure, L"Failed to open FIT " << title << L" file");
  return details.value_or("");
}

}  // namespace

// One at a time: who comes while a report is being built gets none.
int ReportCollector::UpdateSMARTInfoFromFile() {
  const std::unique_lock lock(reportLock_, std::try_to_lock);
  if (!lock) return 2;
  return AtBoundary(kModule, __func__, 0, [&] { return StoreReport() ? 1 : 2; });
}

// The old report stays until there is a new one.
bool ReportCollector::StoreReport() {
  const struct Running {
    ~Running() { collector.SetFeatureFlag(false); }
    const ReportCollector& collector;
  } running{*this};
  if (!AwaitPermission()) return false;

  const Lent lent = GetLent();
  FITDiskInfo drives(lent.Drives(), lent.storage);
  const std::string report = MakeSMARTData(lent.Host(), drives);
  if (report.empty() || !ReplaceFile(ProductFile(PROGRAM_DATA_SMART_FILE_NAME), report))
    return false;
  drives.RenewRIRAAllDiskInfoFile();
  return true;
}

bool ReportCollector::AwaitPermission() const {
  for (int i = 0; i < 100; ++i) {
    if (AskCollectToFeat() == 1) return true;
    if (!waits_.Sleep(std::chrono::seconds(1))) return false;
  }
  return false;
}

std::string ReportCollector::MakeSMARTData(const ISIM* host, FITDiskInfo& drives) {
  return AtBoundary(kModule, __func__, std::string(), [&] {
    Json::Value report;
    report["application"] = TALVERON_NAME;
    report["buildNumber"] = FitUtilsImplMac::GetTalveronVersionNum();
    report["featureUsage"] = ReadFeatureUsageFromFile();
    report["OsOptSrvStatus"] = std::to_string(ReadBannerClickCount());  // its name at the server
    report["OsOptMode"] = "0";
    report["systemInformation"] = FITSysInfo::MakeSysInfo(host);
    report["smartAttributeInformation"] = drives.MakeAllDiskInfo();
    report["temperatureDetails"] = Details(PROGRAM_DATA_FIT_TEMP_DETAILS, L"Temp");
    report["performanceDetails"] = Details(PROGRAM_DATA_FIT_PERF_DETAILS, L"Perf");
    report["powerOffRetention"] = FitUtilsImplMac::CollectPowerOffRetentionValues();
    return JsonText(report);
  });
}

int ReportCollector::GetSMARTInfoFromFile(std::string& report) {
  const fs::path file = ProductFile(PROGRAM_DATA_SMART_FILE_NAME);
  std::error_code failed;
  if (!fs::exists(file, failed) && UpdateSMARTInfoFromFile() != 1) return 2;
  if (failed)
    TP_LOG(kModule, Failure, L"failed to check file exists with error: " << failed.value());
  const std::lock_guard lock(reportLock_);
  auto text = ReadWholeFile(file);
  if (!text) return 2;
  report = std::move(*text);
  return 1;
}

void ReportCollector::DeleteSMARTFile(const std::string& sent) {
  const fs::path file = ProductFile(PROGRAM_DATA_SMART_FILE_NAME);
  const std::lock_guard lock(reportLock_);
  if (ReadWholeFile(file) != sent) return;
  std::error_code failed;
  fs::remove(file, failed);
  if (failed) TP_LOG(kModule, Failure, L"Unexpected std exception, what: " << failed.message());
}

long long ReportCollector::GetLastSMARTTime() const {
  const fs::path file = ProductFile(PROGRAM_DATA_FIT_TIME);
  std::error_code failed;
  if (!fs::exists(file, failed)) {
    if (failed)
      TP_LOG(kModule, Failure, L"Unexpected std filesystem error, what: " << failed.value());
    return 0;
  }
  const auto text = ReadWholeFile(file);
  if (!text) TP_LOG(kModule, Failure, L"Failed to open FIT Time file");
  if (text && text->empty()) TP_LOG(kModule, Failure, L"ReadFile fail");
  return std::strtoll(text.value_or("").c_str(), nullptr, 10);
}

int ReportCollector::UpdateLastSMARTTime(long long time) const {
  if (ReplaceFile(ProductFile(PROGRAM_DATA_FIT_TIME), std::to_string(time))) return 1;
  TP_LOG(kModule, Failure, L"Failed to open file ");
  return 0;
}
