#include "Dev/App/TalveronSVC/registrations.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/subscriptions.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "mac/clock.h"
#include "mac/message_port.h"
#include "mac/process.h"
#include "mac/run_loop.h"

// Follows one interface that has registered, until it ends.
struct Registrations::Watchdog {
  Watchdog(const std::string& name, unsigned long process, mac::CFMessagePortRef port)
      : name(name), port(std::move(port)), process(process) {}

  const std::string name;
  const mac::CFMessagePortRef port;  // the interface's own; none when it hadn't opened it yet
  unsigned long process;
  bool registered = true;
  bool left = false;   // the process has ended, and that has been seen to
  bool ended = false;  // so has the thread
  mac::CFRunLoopRef loop;
  std::thread thread;
};

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr unsigned long kNoProcess = -1;
constexpr std::chrono::seconds kLook{1};
// Longer than ending the interfaces' work ever takes.
constexpr std::chrono::seconds kPatience{5};

bool IsAmong(const std::vector<pid_t>& processes, unsigned long process) {
  return std::any_of(processes.begin(), processes.end(),
                     [process](pid_t one) { return static_cast<unsigned long>(one) == process; });
}

// The processes that the interface with this port may be; never empty.
std::vector<unsigned long> Candidates(const std::string& name, unsigned long processId) {
  const char* const program = name == "TalUI"      ? "OrvendaTalveron"
                              : name == "TalCLI-1" ? "TalCLI"
                                                   : nullptr;
  if (program == nullptr) return {processId};
  std::vector<unsigned long> processes;
  for (const pid_t process : mac::proc_listpids(mac::getuid())) {
    if (mac::proc_name(process) == program) processes.push_back(process);
  }
  if (processes.empty()) processes.push_back(kNoProcess);
  return processes;
}

// False: the platform layer can't watch it.
bool SleepUntilEnd(const ICPLManager& platform, unsigned long process) {
  const auto system = Make<ICPLSystem>(platform);
  if (!system) {
    TP_LOG_AS("DeathCheckThFn", kModule, Failure,
              L"Instance of object creation failed, error code:" << GetTalErrorCode(104));
    return false;
  }
  return !system->CheckIsProcessRunning(process);
}

}  // namespace

Registrations::Registrations(F2PMsgCallbackList& subscriptions, Left left)
    : subscriptions_(subscriptions), left_(std::move(left)) {}

Registrations::~Registrations() { End(); }

void Registrations::SetPlatform(const ICPLManager* platform) {
  std::lock_guard lock(mutex_);
  platform_ = platform;
  changed_.notify_all();
}

bool Registrations::Register(const std::string& name, unsigned long processId) {
  JoinEnded();
  const std::vector<pid_t> running = mac::proc_listpids();
  const std::vector<unsigned long> candidates = Candidates(name, processId);
  const mac::CFMessagePortRef port = mac::CFMessagePortCreateRemote(name);

  std::unique_lock lock(mutex_);
  while (Watchdog* old = Find(name)) {
    if (IsAmong(running, old->process) || FollowNext(*old, candidates)) return false;
    Leave(*old, lock);
  }
  // What the interfaces before this one had started is ended first, or it would end this one's.
  mac::AwaitOther(changed_, lock, kPatience, [this] { return leaving_ == 0; });
  if (ending_) return false;

  const unsigned long process = Unwatched(candidates);
  for (Watchdog& watchdog : watchdogs_) {
    if (watchdog.left || watchdog.process != process || watchdog.name != name) continue;
    return watchdog.registered = true;  // it has unregistered, and comes back
  }
  Watchdog& watchdog = watchdogs_.emplace_front(name, process, port);
  try {
    watchdog.thread = std::thread([this, &watchdog] { Follow(watchdog); });
  } catch (...) {
    watchdogs_.pop_front();
    throw;
  }
  return true;
}

bool Registrations::Unregister(const std::string& name) {
  std::lock_guard lock(mutex_);
  Watchdog* const watchdog = Find(name);
  if (watchdog == nullptr) return false;
  watchdog->registered = false;
  subscriptions_.Remove(name);
  changed_.notify_all();
  return true;
}

std::optional<std::vector<std::string>> Registrations::Subscribe(
    const std::string& name, const std::vector<std::string>& features) {
  std::lock_guard lock(mutex_);
  if (Find(name) == nullptr) return std::nullopt;
  std::vector<std::string> fresh;
  for (const std::string& feature : features) {
    if (!subscriptions_.Has(feature)) fresh.push_back(feature);
    subscriptions_.Add(name, feature);
  }
  return fresh;
}

std::set<std::string> Registrations::Names() const {
  std::lock_guard lock(mutex_);
  std::set<std::string> names;
  for (const Watchdog& watchdog : watchdogs_) {
    if (watchdog.registered) names.insert(watchdog.name);
  }
  return names;
}

bool Registrations::AwaitAllLeft(std::chrono::milliseconds limit) {
  std::unique_lock lock(mutex_);
  return mac::AwaitOther(changed_, lock, limit, [this] { return !AnyRegistered(); });
}

void Registrations::End() {
  {
    std::lock_guard lock(mutex_);
    ending_ = true;
    changed_.notify_all();
    for (const Watchdog& watchdog : watchdogs_) {
      if (watchdog.loop) mac::CFRunLoopStop(watchdog.loop);
    }
  }
  // Nobody changes the list any more.
  for (Watchdog& watchdog : watchdogs_) watchdog.thread.join();
  std::lock_guard lock(mutex_);
  watchdogs_.clear();
}

Registrations::Watchdog* Registrations::Find(const std::string& name) {
  for (Watchdog& watchdog : watchdogs_) {
    if (watchdog.registered && watchdog.name == name) return &watchdog;
  }
  return nullptr;
}

bool Registrations::AnyRegistered() const {
  return std::any_of(watchdogs_.begin(), watchdogs_.end(),
                     [](const Watchdog& watchdog) { return watchdog.registered; });
}

// Of several that it may be, one that nobody watches yet.
unsigned long Registrations::Unwatched(const std::vector<unsigned long>& candidates) const {
  for (const unsigned long process : candidates) {
    const bool watched = std::any_of(watchdogs_.begin(), watchdogs_.end(), [&](const auto& one) {
      return !one.left && one.process == process;
    });
    if (!watched) return process;
  }
  return candidates.front();
}

// The body of a watchdog's thread.
void Registrations::Follow(Watchdog& watchdog) {
  const bool gone = AtBoundary(kModule, __func__, false, [&] { return AwaitEnd(watchdog); });
  std::unique_lock lock(mutex_);
  if (gone) Leave(watchdog, lock);
  watchdog.ended = true;
}

// False: the watchdogs are ended, and nothing is known of the interface.
bool Registrations::AwaitEnd(Watchdog& watchdog) {
  const ICPLManager* tried = nullptr;
  std::unique_lock lock(mutex_);
  watchdog.loop = mac::CFRunLoopGetCurrent();
  while (!ending_) {
    const ICPLManager* const platform = platform_;
    const unsigned long process = watchdog.process;
    lock.unlock();
    const bool gone = platform && platform != tried ? SleepUntilEnd(*platform, process)
                                                    : !IsAmong(mac::proc_listpids(), process);
    const auto others = gone ? Candidates(watchdog.name, process) : std::vector<unsigned long>();
    lock.lock();
    if (!gone) {
      tried = platform;
      mac::WaitFor(changed_, lock, kLook, [&] { return ending_ || platform_ != tried; });
    } else if (watchdog.process == process && !FollowNext(watchdog, others)) {
      return !ending_;
    }
  }
  return false;
}

// The watched process has ended. It may have been a child of the interface's, or an earlier
// instance: as long as the interface's port is there, another process of its program is the one.
bool Registrations::FollowNext(Watchdog& watchdog, const std::vector<unsigned long>& candidates) {
  if (!watchdog.port || !mac::CFMessagePortIsValid(watchdog.port)) return false;
  const unsigned long next = Unwatched(candidates);
  if (next == watchdog.process || next == kNoProcess) return false;
  watchdog.process = next;
  return true;
}

// The interface has ended: its registration goes, and no other.
void Registrations::Leave(Watchdog& watchdog, std::unique_lock<std::mutex>& lock) {
  if (std::exchange(watchdog.left, true)) return;
  if (std::exchange(watchdog.registered, false)) subscriptions_.Remove(watchdog.name);
  changed_.notify_all();
  if (Find(watchdog.name) != nullptr) return;  // the next instance has registered meanwhile

  const bool isLast = !AnyRegistered();
  ++leaving_;
  lock.unlock();
  AtBoundary(kModule, __func__, [&] { left_(watchdog.name, isLast); });
  lock.lock();
  --leaving_;
  changed_.notify_all();
}

void Registrations::JoinEnded() {
  std::list<Watchdog> ended;
  {
    std::lock_guard lock(mutex_);
    if (ending_) return;
    for (auto next = watchdogs_.begin(); next != watchdogs_.end();) {
      const auto watchdog = next++;
      if (watchdog->ended) ended.splice(ended.end(), watchdogs_, watchdog);
    }
  }
  for (Watchdog& watchdog : ended) watchdog.thread.join();
}
