// Hearing of the end of processes that are not our children, and applications of this user.

#include <errno.h>
#include <sys/epoll.h>
#include <sys/syscall.h>

#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "mac/bundle.h"
#include "mac/machine/machine.h"
#include "mac/machine/source.h"
#include "mac/process.h"
#include "mac/process/paths.h"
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
    // A thread inherits the signal mask of the one that creates it, so this has to stand before
    // the thread is made.
    process::SignalsHeld held;
    std::thread([this] { Serve(); }).detach();
  }

  bool Add(Descriptor end, const CFRunLoopSourceRef& source, std::function<void()> ended) {
    // Held until the watch is in the map: a process that has already ended can wake Serve at once,
    // and its Take must wait for the entry.
    std::lock_guard lock(mutex_);
    epoll_event event{};
    event.events = EPOLLIN;
    // Numbers start at 1 and are not used again, unlike descriptors, so a late event cannot hit a
    // newer watch.
    event.data.u64 = ++last_;
    if (epoll_ctl(events_.Number(), EPOLL_CTL_ADD, end.Number(), &event) != 0) return false;
    watches_.emplace(last_, Watch{std::move(end), source, std::move(ended)});
    // When the source goes first, the watch is taken and dropped, and `ended` is not called.
    AtEndOf(source, [this, number = last_] { Take(number); });
    return true;
  }

 private:
  struct Watch {
    Descriptor end;
    // Weak, so that a watch does not keep its source alive.
    std::weak_ptr<CFRunLoopSource> source;
    std::function<void()> ended;
  };

  // Whoever takes a watch ends it: its descriptor is closed.
  std::optional<Watch> Take(std::uint64_t number) {
    // The thread and the end of a source may both want the same watch. Extracting under the lock
    // gives it to one of them, and the other gets nothing.
    std::lock_guard lock(mutex_);
    auto found = watches_.extract(number);
    return found ? std::optional(std::move(found.mapped())) : std::nullopt;
  }

  void Serve() {
    while (true) {
      epoll_event event{};
      // A pidfd becomes readable when its process ends. An interrupted wait returns -1 and is
      // simply begun again.
      if (epoll_wait(events_.Number(), &event, 1, -1) < 1) continue;
      // Take has released the mutex by now, so the work below may add or end watches. The
      // descriptor closes with `watch`; left open, it would be reported again on every wait.
      if (auto watch = Take(event.data.u64)) {
        CFRunLoopSourcePerform(watch->source.lock(), std::move(watch->ended));
      }
    }
  }

  std::mutex mutex_;
  std::map<std::uint64_t, Watch> watches_;
  std::uint64_t last_ = 0;
  Descriptor events_{epoll_create1(EPOLL_CLOEXEC)};
};

// A program in X.app/Contents/MacOS that does not call itself a background one.
bool IsApplication(const std::string& path) {
  size_t contents = path.rfind("/Contents/MacOS/");
  // For "/A.app/Contents/MacOS/A", `contents` is 6 and the four characters before it are ".app".
  // The searched text is 16 long, so a slash from 22 on would mean a program in a deeper folder,
  // which does not count.
  if (contents == std::string::npos || contents < 4 || path.compare(contents - 4, 4, ".app") != 0 ||
      path.find('/', contents + 16) != std::string::npos) {
    return false;
  }
  std::optional<NSBundle> bundle = NSBundle::bundleWithPath(HostPath(path.substr(0, contents)));
  // A bundle that cannot be had gives the empty string, and so counts as an application.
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
  // The process can end between the check above and this call, which is then told as no such
  // process, not as a failure.
  if (!end) return errno == ESRCH ? ExitWatch::kNoSuchProcess : ExitWatch::kFailed;
  // Never deleted, because its detached thread uses it until the process ends.
  static ExitWatcher* watcher = new ExitWatcher;
  *source = CFRunLoopSourceCreate();
  return watcher->Add(std::move(end), *source, std::move(ended)) ? ExitWatch::kWatching
                                                                 : ExitWatch::kFailed;
}

std::vector<NSRunningApplication> runningApplications() {
  std::vector<NSRunningApplication> applications;
  for (const process::Entry& entry : process::Running()) {
    if (entry.user == process::CurrentUser() && IsApplication(entry.path) &&
        !machine::Fault("process.hidden", {process::FileName(entry.path)})) {
      applications.push_back({entry.pid});
    }
  }
  return applications;
}

bool NSRunningApplication::activateWithOptions(int options) const {
  // Only the request is recorded. True means that the process was in the table.
  if (!process::Find(processIdentifier)) return false;
  machine::Record("activate",
                  Value::dictionary({{"pid", processIdentifier}, {"options", options}}));
  return true;
}

}  // namespace mac
