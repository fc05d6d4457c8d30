// The service's life, seen from outside: nothing here asks the service itself.

#include <charconv>
#include <chrono>
#include <limits>
#include <string>

#include "Dev/Foun/device_path.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/user_data.h"
#include "mac/clock.h"
#include "mac/process.h"
#include "napi_modules/uibridge/service_names.h"
#include "napi_modules/uibridge/ui_log.h"
#include "napi_modules/uibridge/uibridge_impl.h"

using namespace std::chrono_literals;

namespace {

// The tilde is the shell's to expand, so kLoad and kUnload work only through a shell, as Order
// gives them.
constexpr char kLoad[] = "launchctl load ~/Library/LaunchAgents/com.orvenda.talveronsvc.plist";
constexpr char kUnload[] = "launchctl unload ~/Library/LaunchAgents/com.orvenda.talveronsvc.plist";
constexpr char kIsLoaded[] = "launchctl list | grep com.orvenda.talveronsvc";
constexpr auto kSettling = 2s;  // what the service is given to start or to end
constexpr auto kLook = 100ms;

bool Contains(const std::string& text, const char* part) {
  return text.find(part) != std::string::npos;
}

// A command that fails gives empty text. The callers search the text, so for them failure looks
// like "not found".
std::string Output(const std::string& command) { return mac::ShellOutput(command).value_or(""); }
// Tried each time, also when it has just hung.
void Order(const std::string& command) { ProgramOutput("/bin/sh", {"-c", command}); }

}  // namespace

// Unloads first, so that a job already loaded is started afresh. The answer comes from launchctl's
// list of jobs, not from a search for the process as in CheckIsServiceRunning.
bool UIBRIDGEImpl::StartSVCService() {
  Order(kUnload);
  Order(kLoad);
  // Twenty sleeps of 100 ms instead of one of two seconds: Hurry then ends the wait within one
  // step.
  for (auto waited = 0ms; waited < kSettling && !hurry_; waited += kLook) mac::Sleep(kLook);
  return Contains(Output(kIsLoaded), "com.orvenda.talveronsvc");
}

void UIBRIDGEImpl::ForceKillService() {
  Order(kUnload);
  mac::Sleep(kSettling);
}

bool UIBRIDGEImpl::CheckIsServiceRunning() {
  const bool runs = FindService().has_value();
  UIInfo(__func__, runs ? "State : TalSVC Running" : "State : TalSVC Not Running");
  return runs;
}

// The name is compared first, then the path; a copy outside the installed application doesn't
// count.
bool UIBRIDGEImpl::CheckIsSVCRunningInOtherUser() {
  bool runs = false;
  for (const pid_t process : mac::proc_listpids()) {
    if (mac::proc_name(process) != kServiceProgram) continue;
    if (!IsInstalled(mac::proc_pidpath(process))) continue;
    UIInfo(__func__, std::string("CheckIsSVCRunningInOtherUser::installed path is :") +
                         kInstalledApplication);
    const auto owner = mac::proc_uid(process);  // none: it has ended meanwhile
    // This user's own service leaves `runs` false, and the search goes on, since another user's
    // may follow in the list.
    runs = owner && *owner != mac::getuid();
    if (runs) break;
  }
  UIInfo(__func__, "CheckIsSVCRunningInOtherUser::isAlreadyRunning :" + std::to_string(runs));
  return runs;
}

bool UIBRIDGEImpl::CheckSVCPipeReadyToProcess(const std::string& port) {
  if (mac::CFMessagePortCreateRemote(port)) return true;
  UIError(__func__, "CheckSVCPipeReadyToProcess : Port Not Ready");
  return false;
}

// Gives back the claim made by ClaimMonitor, and that after Watch has returned: AwaitMonitorEnd
// takes the flag for the end of the watching.
bool UIBRIDGEImpl::StartSVCMonitor(const std::function<void()>& running) {
  const bool died = Watch(running);
  monitorRunning_ = false;
  return died;
}

bool UIBRIDGEImpl::Watch(const std::function<void()>& running) {
  const std::int64_t recorded = service_;
  // The cast makes the log show 18446744073709551615 for -1, when no service was seen yet.
  UIInfo("StartSVCMonitor", "TalSVC PID::" + std::to_string(static_cast<std::uint64_t>(recorded)));
  const auto service = static_cast<pid_t>(recorded);
  // A process id can be reused. When another program has it now, there is nothing to watch, and
  // `running` isn't called.
  if (mac::proc_name(service) != kServiceProgram) return false;

  running();
  do {
    mac::Sleep(kLook);
    if (stopMonitor_) return false;
  } while (!mac::proc_name(service).empty());
  // A stop may have come after the check in the loop; the end of the process then doesn't count as
  // a death.
  return !stopMonitor_;
}

void UIBRIDGEImpl::AwaitMonitorEnd() {
  while (monitorRunning_) mac::Sleep(10ms);
}

bool UIBRIDGEImpl::GetTalveronTaskStatus() {
  // Empty text, from a failed command or a label without an entry, counts as enabled.
  const std::string state =
      Output("launchctl print-disabled user/" + std::to_string(mac::getuid()) +
             " | grep com.orvenda.talveronapp");
  return !Contains(state, "true") && !Contains(state, "disabled");
}

bool UIBRIDGEImpl::PingDevice(std::uint32_t disk) {
  return static_cast<bool>(DiskNamed(DiskName(disk)));
}

bool UIBRIDGEImpl::PingDeviceWithPath(const std::string& device) {
  const std::string number = DevPathValue(device, "disk_num:").value_or("");
  std::uint32_t disk = 0;
  // An empty number, or one above 4294967295, is an error here, and no disk is looked for.
  const auto read = std::from_chars(number.data(), number.data() + number.size(), disk);
  return read.ec == std::errc() && PingDevice(disk);
}

void UIBRIDGEImpl::Hurry() {
  hurry_ = true;
  StopSVCMonitor();
}
