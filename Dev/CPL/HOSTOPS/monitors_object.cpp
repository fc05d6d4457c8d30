/*
 * Loads and unloads two launch agents of the user by running launchctl. Starting needs the agent's
 * plist in the user's library; stopping first asks whether the agent is listed, then unloads it by
 * its plist or, if that file is gone, removes it by its label. Both go through all labels even
 * after a failure, and return true only if none failed.
 */
#include "Dev/CPL/HOSTOPS/monitors_object.h"

#include <vector>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/logger.h"
#include "mac/host.h"
#include "mac/questions.h"

namespace {

constexpr wchar_t kModule[] = L"CPLPSSDAppMgmtImplMac";
constexpr const char* kAgents[] = {"com.orvenda.velquin.mon", "com.orvenda.velquinplus.mon"};

std::string PlistPath(const std::string& label) {
  return mac::UserDirectory(mac::Directory::kLibrary).value_or("") + "/LaunchAgents/" + label +
         ".plist";
}

bool Exists(const std::string& path) {
  std::error_code ignored;
  // With an error code given, a path that can't be examined counts as absent instead of throwing.
  return ghc::filesystem::exists(path, ignored);
}

// The exit status of launchctl; none when it could not be started, or hangs. A `question` isn't
// asked again for a minute then. Without one it is an order.
std::optional<int> Launchctl(const std::vector<std::string>& arguments,
                             const std::string& question = {}) {
  mac::NSTask task;
  task.launchPath = "/bin/launchctl";
  task.arguments = arguments;
  // A task that did not run to its end has no status to read, hence the empty result.
  if (!mac::runToItsEnd(task, mac::kPatience, question)) return {};
  return task.terminationStatus();
}

}  // namespace

bool CPLPSSDAppMgmtImplMac::KillRIRAMonitor() {
  bool allStopped = true;
  for (const char* label : kAgents) {
    // An agent that isn't running counts as stopped, and thanks to the short circuit no unload is
    // tried for it.
    if (!_IsMonitorRunning(label) || _StopAndUnloadDaemon(PlistPath(label), label)) continue;
    TP_LOG(kModule, Failure, L"Failed to unload daemon, service: " << label);
    allStopped = false;
  }
  return allStopped;
}

bool CPLPSSDAppMgmtImplMac::StartRIRAMonitor() {
  bool allStarted = true;
  for (const char* label : kAgents) {
    if (_StartAndLoadDaemon(PlistPath(label))) continue;
    TP_LOG(kModule, Failure, L"Failed to load daemon, service: " << label);
    allStarted = false;
  }
  return allStarted;
}

bool CPLPSSDAppMgmtImplMac::_IsMonitorRunning(const std::string& label) {
  // An empty result doesn't equal 0, so no answer counts as not running. Both labels share one
  // question text: after a hang on the first, the second isn't asked either until the minute is
  // over.
  const bool running = Launchctl({"list", label}, "launchctl") == 0;
  TP_LOG(kModule, Info,
         (running ? L"Monitor service running, name: " : L"Monitor service not running, name: ")
             << label);
  return running;
}

// Whether launchctl has done what it was asked is not looked at here: the next start asks again.

bool CPLPSSDAppMgmtImplMac::_StartAndLoadDaemon(const std::string& plistPath) {
  if (!Exists(plistPath)) {
    TP_LOG(kModule, Failure, L"LaunchAgent file does not exist, path: " << plistPath);
    return false;
  }
  // Tests whether there is a status, not its value: an exit status of 5 gives true as well.
  if (Launchctl({"load", plistPath})) return true;
  TP_LOG(kModule, Failure, L"Failed to load daemon, path: " << plistPath);
  return false;
}

bool CPLPSSDAppMgmtImplMac::_StopAndUnloadDaemon(const std::string& plistPath,
                                                 const std::string& label) {
  if (Exists(plistPath)) {
    if (Launchctl({"unload", plistPath})) return true;
    TP_LOG(kModule, Failure, L"Failed to unload daemon, service: " << label);
    return false;
  }
  TP_LOG(kModule, Failure, L"LaunchAgent file does not exist, path: " << plistPath);
  // Unloading takes the path of a plist, removing only the label, so this also reaches an agent
  // whose file was deleted while it ran.
  if (Launchctl({"remove", label})) return true;
  TP_LOG(kModule, Failure, L"Failed to remove daemon, service: " << label);
  return false;
}
