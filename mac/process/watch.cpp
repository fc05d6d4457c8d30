// Hearing of the end of processes that are not our children, and applications of this user.

#include <errno.h>
#include <sys/epoll.h>
#include <sys/syscall.h>

#include <memory>
#include <thread>

#include "mac/bundle.h"
#include "mac/machine/machine.h"
#include "mac/process.h"
#include "mac/process/spawn.h"
#include "mac/process/table.h"
#include "mac/process/user.h"

namespace mac {
namespace {

using machine::Descriptor;

// One thread for all watches. It lives as long as the process.
class ExitWatcher {
 public:
  ExitWatcher() {
    process::SignalsHeld held;
    std::thread([this] { Serve(); }).detach();
  }

  bool Add(Descriptor end, CFRunLoopSourceRef source, std::function<void()> ended) {
    int number = end.Number();
    auto watch =
        std::make_unique<Watch>(Watch{std::move(end), std::move(source), std::move(ended)});
    epoll_event event{};
    event.events = EPOLLIN | EPOLLONESHOT;
    event.data.ptr = watch.get();
    if (epoll_ctl(events_.Number(), EPOLL_CTL_ADD, number, &event) != 0) return false;
    watch.release();  // the thread's, from the process's end on
    return true;
  }

 private:
  struct Watch {
    Descriptor end;
    CFRunLoopSourceRef source;
    std::function<void()> ended;
  };

  void Serve() {
    while (true) {
      epoll_event event{};
      if (epoll_wait(events_.Number(), &event, 1, -1) < 1) continue;
      std::unique_ptr<Watch> watch(static_cast<Watch*>(event.data.ptr));
      CFRunLoopSourcePerform(watch->source, std::move(watch->ended));
    }
  }

  Descriptor events_{epoll_create1(EPOLL_CLOEXEC)};
};

// A program in X.app/Contents/MacOS that does not call itself a background one.
bool IsApplication(const std::string& path) {
  size_t contents = path.rfind("/Contents/MacOS/");
  if (contents == std::string::npos || contents < 4 || path.compare(contents - 4, 4, ".app") != 0 ||
      path.find('/', contents + 16) != std::string::npos) {
    return false;
  }
  std::optional<NSBundle> bundle = NSBundle::bundleWithPath(HostPath(path.substr(0, contents)));
  std::string background = bundle ? bundle->objectForInfoDictionaryKey("LSBackgroundOnly") : "";
  return background.empty() || background == "0";
}

}  // namespace

ExitWatch WatchProcessExit(pid_t pid, std::function<void()> ended, CFRunLoopSourceRef* source) {
  if (auto fault = machine::Fault("process.watch")) {
    errno = int(machine::Number(*fault, "errno", EPERM));
    return ExitWatch::kFailed;
  }
  if (!process::StartTime(pid)) return ExitWatch::kNoSuchProcess;
  Descriptor end(int(syscall(SYS_pidfd_open, pid, 0)));
  if (!end) return errno == ESRCH ? ExitWatch::kNoSuchProcess : ExitWatch::kFailed;
  static ExitWatcher* watcher = new ExitWatcher;
  *source = CFRunLoopSourceCreate();
  return watcher->Add(std::move(end), *source, std::move(ended)) ? ExitWatch::kWatching
                                                                 : ExitWatch::kFailed;
}

std::vector<NSRunningApplication> runningApplications() {
  std::vector<NSRunningApplication> applications;
  for (const process::Entry& entry : process::Running()) {
    if (entry.user == process::CurrentUser() && IsApplication(entry.path) &&
        !machine::Fault("process.hidden", {entry.path.substr(entry.path.rfind('/') + 1)})) {
      applications.push_back({entry.pid});
    }
  }
  return applications;
}

bool NSRunningApplication::activateWithOptions(int options) const {
  if (!process::Find(processIdentifier)) return false;
  machine::Record("activate",
                  Value::dictionary({{"pid", processIdentifier}, {"options", options}}));
  return true;
}

}  // namespace mac
