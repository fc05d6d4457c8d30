#include "Dev/BL/TELEMETRY/host_probes.h"

#include <map>
#include <optional>
#include <vector>

#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/whole_file.h"
#include "mac/bundle.h"
#include "mac/host.h"

namespace fs = ghc::filesystem;

namespace OSAL {
namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";

// The time of the last collection, and those of the service's starts since then: each a number of
// nanoseconds in 8 bytes.
constexpr wchar_t kMarkFile[] = L"/FT", kStartsFile[] = L"/FITStartUpData";

const std::map<std::string, int> MONTH_MAP = {{"Jan", 1}, {"Feb", 2},  {"Mar", 3},  {"Apr", 4},
                                              {"May", 5}, {"Jun", 6},  {"Jul", 7},  {"Aug", 8},
                                              {"Sep", 9}, {"Oct", 10}, {"Nov", 11}, {"Dec", 12}};

std::vector<uint64_t> Times(const std::string& bytes) {
  std::vector<uint64_t> times(bytes.size() / sizeof(uint64_t));
  bytes.copy(reinterpret_cast<char*>(times.data()), times.size() * sizeof(uint64_t));
  return times;
}

void MarkCurrentTimeForPowerOffRetention() {
  const int64_t now = Nanoseconds();
  if (!ReplaceFile(ProductFile(kMarkFile), {reinterpret_cast<const char*>(&now), sizeof now}))
    TP_LOG(kModule, Failure, L"Failed to mark");
}

// None at the first collection, and for a damaged mark.
std::optional<uint64_t> GetMarkedTimeForPowerOffRetention() {
  const fs::path file = ProductFile(kMarkFile);
  std::error_code failed;
  if (!fs::exists(file, failed)) return {};
  const auto mark = ReadWholeFile(file);
  if (mark && mark->size() == sizeof(uint64_t)) return Times(*mark).front();
  TP_LOG(kModule, Failure, (mark ? L"Invalid mark" : L"Failed to open the file"));
  TP_LOG(kModule, Failure, L"Failed to get the mark");
  return {};
}

tm LocalTime(time_t when) {
  tm local{};
  SystemUtilsImplMac::GetLocalTime(when, local);
  return local;
}

// "2024-3-5T8:7:3"
std::string ConvertSystemTimeToString(const tm& time) {
  std::ostringstream text;
  text << time.tm_year + 1900 << '-' << time.tm_mon + 1 << '-' << time.tm_mday << 'T'
       << time.tm_hour << ':' << time.tm_min << ':' << time.tm_sec;
  return text.str();
}

void FillEvtLog(Json::Value& events, const char* kind, time_t when) {
  Json::Value event;
  event["event"] = kind;
  event["event_timestamp"] = ConvertSystemTimeToString(LocalTime(when));
  events.append(event);
}

// From a line such as "reboot    ~                         Tue Mar  5 09:12". Without a year: a
// day that is still to come was last year's.
std::optional<time_t> LoginTime(const std::string& line) {
  constexpr size_t kUserAndTerminal = 11;
  if (line.size() <= kUserAndTerminal) return {};
  char month[4] = "";
  tm time{};
  if (std::sscanf(line.c_str() + kUserAndTerminal, "%*3s %3s %d %d:%d", month, &time.tm_mday,
                  &time.tm_hour, &time.tm_min) != 4)
    return {};
  const auto number = MONTH_MAP.find(month);
  if (number == MONTH_MAP.end()) return {};
  const tm now = LocalTime(Nanoseconds() / 1'000'000'000);
  time.tm_mon = number->second - 1;
  const bool isToCome = std::pair(time.tm_mon, time.tm_mday) > std::pair(now.tm_mon, now.tm_mday);
  time.tm_year = now.tm_year - (isToCome ? 1 : 0);
  time.tm_isdst = -1;  // the host knows
  return std::mktime(&time);
}

void GetLastRecords(Json::Value& events, const std::string& name, uint64_t mark) {
  const auto output = ProgramOutput("/usr/bin/last", {name}, "last");
  for (const std::string& line : tp_strutils::Split(output.value_or(""), '\n')) {
    if (line.find(name) == line.npos) continue;
    const auto when = LoginTime(line);
    if (when && static_cast<uint64_t>(*when) * 1'000'000'000 > mark)
      FillEvtLog(events, "CE", *when);
  }
}

void ReadStartupRecords(Json::Value& events, uint64_t mark) {
  const fs::path file = ProductFile(kStartsFile);
  for (const uint64_t start : Times(ReadWholeFile(file).value_or("")))
    if (start > mark) FillEvtLog(events, "S", static_cast<time_t>(start / 1'000'000'000));
  std::error_code failed;
  fs::remove(file, failed);
}

struct CpuUsageTicks {
  uint64_t system = 0, user = 0, idle = 0;
};

std::optional<CpuUsageTicks> GetCPULoad() {
  const std::vector<mac::ProcessorTicks> processors = mac::host_processor_info();
  if (processors.empty()) {
    TP_LOG(kModule, Failure, L"Failed to get process info");
    return {};
  }
  CpuUsageTicks ticks;
  for (const mac::ProcessorTicks& processor : processors) {
    ticks.system += processor.system;
    ticks.user += processor.user + processor.nice;
    ticks.idle += processor.idle;
  }
  return ticks;
}

// More than 50 %, rounded.
bool IsBusy(const CpuUsageTicks& before, const CpuUsageTicks& after) {
  const double busy = static_cast<double>(after.system - before.system + after.user - before.user);
  const double total = busy + static_cast<double>(after.idle - before.idle);
  return total > 0 && static_cast<int>(busy / (total / 100) + 0.5) > 50;
}

}  // namespace

Json::Value FitUtilsImplMac::CollectPowerOffRetentionValues() {
  Json::Value events(Json::arrayValue);
  if (const auto mark = GetMarkedTimeForPowerOffRetention()) {
    GetLastRecords(events, "reboot", *mark);
    GetLastRecords(events, "shutdown", *mark);
    ReadStartupRecords(events, *mark);
  }
  MarkCurrentTimeForPowerOffRetention();
  return events;
}

std::string FitUtilsImplMac::GetTalveronVersionNum() {
  const auto application = mac::NSBundle::bundleWithPath(
      tp_strutils::WideToUTF8(SystemUtilsImplMac::GetSVCRunningDir() + L"OrvendaTalveron.app"));
  return application ? application->objectForInfoDictionaryKey("CFBundleShortVersionString") : "";
}

bool FitUtilsImplMac::CheckIsCPULoadHigh(const Waits& waits) {
  int busy = 0;
  for (int i = 0; i < 10; ++i) {
    const auto before = GetCPULoad();
    if (!waits.Sleep(std::chrono::milliseconds(250))) return false;
    const auto after = GetCPULoad();
    if (before && after && IsBusy(*before, *after)) ++busy;
  }
  return busy > 5;
}

}  // namespace OSAL
