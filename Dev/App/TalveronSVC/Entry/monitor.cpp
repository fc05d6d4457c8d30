#include "Dev/App/TalveronSVC/Entry/monitor.h"

#include <signal.h>

#include <string>
#include <system_error>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "mac/host.h"
#include "mac/process.h"
#include "mac/run_loop.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kProgram[] = "OrvendaTalveronSVC";
constexpr char kApplication[] = "/Orvenda/Orvenda Talveron/OrvendaTalveron.app";
constexpr char kShortcut[] = "/Applications/OrvendaTalveron.app";

// From an application folder of the system or of any user.
bool IsInstalled(const std::string& path) {
  const size_t library = path.find("/Library");
  const std::string folder = std::string("/Library/Application Support") + kApplication;
  return library != std::string::npos && path.compare(library, folder.size(), folder) == 0;
}

// What the path itself names, a link too, wherever that leads.
void DeleteShortCut(const fs::path& path) {
  std::error_code failed;
  fs::remove_all(path, failed);
  if (failed) mac::NSLog("[INFO] Failed to remove Shortcut");
}

}  // namespace

bool TalSVCMonitorMac::IsAppAlreadyRunning() {
  const uid_t user = mac::getuid();
  int ofThisUser = 0;
  bool another = false;
  for (const pid_t process : mac::proc_listpids()) {
    if (mac::proc_name(process) != kProgram) continue;
    if (mac::proc_uid(process) == user) {
      another |= ++ofThisUser > 1;
    } else {
      another |= IsInstalled(mac::proc_pidpath(process));
    }
  }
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

// Puts the installed application among the others, in place of whatever has its name there.
void TalSVCMonitorMac::CreateShortcut() {
  const fs::path application =
      OSAL::SystemUtilsImplMac::GetCommonAppStorageDir() + tp_strutils::UTF8ToWide(kApplication);
  std::error_code failed;
  if (!fs::exists(application, failed)) return;
  const fs::path shortcut = mac::HostPath(kShortcut);
  DeleteShortCut(shortcut);
  fs::create_directory_symlink(application, shortcut, failed);
}
