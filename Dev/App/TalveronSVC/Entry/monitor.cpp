#include "Dev/App/TalveronSVC/Entry/monitor.h"

#include <signal.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

#include "Dev/Foun/user_data.h"
#include "mac/host.h"
#include "mac/process.h"
#include "mac/run_loop.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kProgram[] = "OrvendaTalveronSVC";
constexpr char kShortcut[] = "/Applications/OrvendaTalveron.app";

// Of two that start at the same moment one is older, too.
bool IsOlder(pid_t process, pid_t other) {
  const auto started = mac::proc_starttime(process);  // none: it has ended meanwhile
  return started && std::pair(started, process) < std::pair(mac::proc_starttime(other), other);
}

// What the path itself names, a link too, wherever that leads.
void DeleteShortCut(const fs::path& path) {
  std::error_code failed;
  fs::remove_all(path, failed);
  if (failed) mac::NSLog("[INFO] Failed to remove Shortcut");
}

}  // namespace

bool TalSVCMonitorMac::IsAppAlreadyRunning() {
  const pid_t self = OSAL::SystemUtilsImplMac::GetCurrentProcessID();
  const std::vector<pid_t> processes = mac::proc_listpids();
  const bool another = std::any_of(processes.begin(), processes.end(), [self](pid_t process) {
    return process != self && mac::proc_name(process) == kProgram && IsOlder(process, self) &&
           (mac::proc_uid(process) == mac::getuid() || IsInstalled(mac::proc_pidpath(process)));
  });
  if (another) {
    mac::NSLog("[com_orvenda_talveronsvc] An instance of OrvendaTalveronSVC is already running");
  }
  return another;
}

int TalSVCMonitorMac::Init() {
  mac::NSLog("[INFO] TAL_SVC_MONITOR Init Start");
  notificationController_ = TalveronSVCNotificationController::init();
  mac::NSLog("[INFO] TAL_SVC_MONITOR Init End");
  return notificationController_ ? 1 : 2;
}

int TalSVCMonitorMac::RegisterDevNotification() {
  notificationController_->registerDevNotification([this](auto type, const std::string& text) {
    CheckDeviceAttachDetach(type, text);
    mac::NSLog("[INFO] TAL_SVC_MONITOR RegisterDevNotification");
  });
  return 1;
}

void TalSVCMonitorMac::CheckDeviceAttachDetach(_eDeviceNotificationType type,
                                               const std::string& deviceText) {
  const std::wstring text = tp_strutils::UTF8ToWide(deviceText);
  if (type == kDeviceArrived) service_->DeviceArrived(text.c_str());
  if (type == kDeviceRemoved) service_->DeviceLeft(text.c_str());
}

int TalSVCMonitorMac::Run(std::shared_ptr<TalSVC> service) {
  exit_ = mac::SignalSource(SIGUSR1, [this] { HandleSVCGracefulExit(); });
  mac::CFRunLoopAddSource(mac::CFRunLoopGetMain(), exit_);
  mac::CFRunLoopAddSource(terminations_.loop(),
                          mac::SignalSource(SIGTERM, [running = std::weak_ptr(service)] {
                            HandleTermination(running);
                          }));
  CreateShortcut();
  service_ = service.get();
  service->Start();  // logs its failures; the port answers all the same
  volumes_.emplace(
      [this](auto type, const std::string& text) { CheckDeviceAttachDetach(type, text); });
  notificationController_->run();
  return 1;
}

// On the main run loop, outside the signal's own context. A refusal changes nothing: the next
// signal tries again.
void TalSVCMonitorMac::HandleSVCGracefulExit() {
  mac::NSLog("[INFO] SVC ---- HandleSVCGracefulExit");
  if (!service_->Stop()) return;
  volumes_.reset();
  service_->OnShutdownSignal();
  mac::CFRunLoopStop(mac::CFRunLoopGetMain());
}

// The user logs out, or the service is unloaded, and is killed after 200 s. A drive whose firmware
// is cut off may be lost. A service that is ending in good order finishes its update by itself.
void TalSVCMonitorMac::HandleTermination(const std::weak_ptr<TalSVC>& service) {
  const std::shared_ptr<TalSVC> running = service.lock();
  if (!running) return;
  running->CeaseWriting();
  std::_Exit(EXIT_SUCCESS);
}

// Puts the installed application among the others, in place of whatever has its name there.
void TalSVCMonitorMac::CreateShortcut() {
  const fs::path application = UserDataFolder() / "OrvendaTalveron.app";
  std::error_code failed;
  if (!fs::exists(application, failed)) return;
  const fs::path shortcut = mac::HostPath(kShortcut);
  DeleteShortCut(shortcut);
  fs::create_directory_symlink(application, shortcut, failed);
}
