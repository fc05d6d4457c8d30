#include "Dev/App/TalveronSVC/registrations.h"

#include <algorithm>
#include <utility>

#include "Dev/App/TalveronSVC/subscriptions.h"
#include "Dev/Foun/boundary.h"
#include "mac/clock.h"
#include "mac/message_port.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr unsigned long kNoProcess = -1;
constexpr std::chrono::seconds kLook{1};
constexpr int kLooksWithoutPort = 10;  // while its program lives: a page is loaded anew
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

// With the process, since two may have started at one time.
using Start = std::pair<long long, unsigned long>;

// When the youngest of them has started; none: none of them lives.
std::optional<Start> LastStart(const std::vector<unsigned long>& processes) {
  std::optional<Start> last;
  for (const unsigned long process : processes) {
    const auto time = mac::proc_starttime(static_cast<pid_t>(process));
    if (time) last = std::max(last, std::optional(Start(*time, process)));
  }
  return last;
}

}  // namespace

struct Registrations::Interface {
  enum class Presence { kThere, kMissing, kGone };

  // For whoever wants its name: a port that was closed is an earlier instance's, whichever of its
  // children still lives.
  bool HasLeft(const std::vector<pid_t>& running) const {
    return port ? !mac::CFMessagePortIsValid(port) : !IsAmong(running, process);
  }
  // A process alone says little: it may be a child that has outlived the interface, or another
  // instance that was about to end. But who lives may also be about to open his port anew.
  Presence Look(const std::vector<pid_t>& running) const {
    if (port && mac::CFMessagePortIsValid(port)) return Presence::kThere;
    if (std::none_of(candidates.begin(), candidates.end(),
                     [&](unsigned long one) { return IsAmong(running, one); })) {
      return Presence::kGone;
    }
    return !port || mac::CFMessagePortCreateRemote(name) ? Presence::kThere : Presence::kMissing;
  }

  const std::string name;
  const unsigned long process;                  // perhaps a child's of the same name
  const std::vector<unsigned long> candidates;  // all that it may be
  const mac::CFMessagePortRef port;             // its own; none when it hadn't opened it yet
  std::optional<Start> lastStart;               // its next instance will have started later
  bool registered = true;
  int missed = 0;  // the watchdog's own: at how many looks in a row it had no port
};

Registrations::Registrations(F2PMsgCallbackList& subscriptions, Left left)
    : subscriptions_(subscriptions), left_(std::move(left)) {}

Registrations::~Registrations() { End(); }

bool Registrations::Register(const std::string& name, unsigned long processId) {
  const std::vector<pid_t> running = mac::proc_listpids();
  const std::vector<unsigned long> candidates = Candidates(name, processId);
  const std::optional<Start> lastStart = LastStart(candidates);
  const mac::CFMessagePortRef port = mac::CFMessagePortCreateRemote(name);

  std::unique_lock lock(mutex_);
  for (const InterfacePtr& old : std::list(interfaces_)) {  // also who has said goodbye
    if (old->name != name || !old->HasLeft(running)) continue;
    Leave(old, lock, lastStart && lastStart <= old->lastStart);
  }
  if (const InterfacePtr other = Find(name)) {
    other->lastStart = lastStart;  // a second application, which may stay
    return false;
  }
  // What the interfaces before this one had started is ended first, or it would end this one's.
  mac::AwaitOther(changed_, lock, kPatience, [this] { return leaving_ == 0; });
  if (ending_) return false;

  const unsigned long process = Unwatched(candidates);
  if (!watchdog_.joinable()) watchdog_ = std::thread([this] { Watch(); });
  interfaces_.remove_if([&](const InterfacePtr& one) {  // it has unregistered, and comes back
    return one->process == process && one->name == name;
  });
  interfaces_.push_back(
      std::make_shared<Interface>(Interface{name, process, candidates, port, lastStart}));
  return true;
}

bool Registrations::Unregister(const std::string& name) {
  std::lock_guard lock(mutex_);
  const InterfacePtr interface = Find(name);
  if (!interface) return false;
  interface->registered = false;
  subscriptions_.Remove(name);
  changed_.notify_all();
  return true;
}

std::optional<std::vector<std::string>> Registrations::Subscribe(
    const std::string& name, const std::vector<std::string>& features) {
  std::lock_guard lock(mutex_);
  if (!Find(name)) return std::nullopt;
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
  for (const InterfacePtr& interface : interfaces_) {
    if (interface->registered) names.insert(interface->name);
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
  }
  if (watchdog_.joinable()) watchdog_.join();
  std::lock_guard lock(mutex_);
  interfaces_.clear();
}

Registrations::InterfacePtr Registrations::Find(const std::string& name) const {
  const auto found =
      std::find_if(interfaces_.begin(), interfaces_.end(),
                   [&](const InterfacePtr& one) { return one->registered && one->name == name; });
  return found == interfaces_.end() ? nullptr : *found;
}

bool Registrations::AnyRegistered() const {
  return std::any_of(interfaces_.begin(), interfaces_.end(),
                     [](const InterfacePtr& one) { return one->registered; });
}

// Of several that it may be, one that isn't another interface's.
unsigned long Registrations::Unwatched(const std::vector<unsigned long>& candidates) const {
  const auto isWatched = [this](unsigned long process) {
    return std::any_of(interfaces_.begin(), interfaces_.end(),
                       [process](const InterfacePtr& one) { return one->process == process; });
  };
  const auto free = std::find_if_not(candidates.begin(), candidates.end(), isWatched);
  return free == candidates.end() ? candidates.front() : *free;
}

// The body of the watchdog's thread.
void Registrations::Watch() {
  using Presence = Interface::Presence;
  std::unique_lock lock(mutex_);
  while (!mac::WaitFor(changed_, lock, kLook, [this] { return ending_; })) {
    const std::list<InterfacePtr> interfaces = interfaces_;
    lock.unlock();
    std::vector<InterfacePtr> gone;
    AtBoundary(kModule, __func__, [&] {
      const std::vector<pid_t> running = mac::proc_listpids();
      for (const InterfacePtr& interface : interfaces) {
        const Presence presence = interface->Look(running);
        interface->missed = presence == Presence::kMissing ? interface->missed + 1 : 0;
        if (presence == Presence::kGone || interface->missed == kLooksWithoutPort) {
          gone.push_back(interface);
        }
      }
    });
    lock.lock();
    for (const InterfacePtr& interface : gone) Leave(interface, lock);
  }
}

// Its registration goes, and no other. `isBack`: the same program registers anew, and goes on
// hearing of its work.
void Registrations::Leave(const InterfacePtr& interface, std::unique_lock<std::mutex>& lock,
                          bool isBack) {
  const auto known = std::find(interfaces_.begin(), interfaces_.end(), interface);
  if (known == interfaces_.end()) return;  // that has been seen to
  interfaces_.erase(known);
  if (interface->registered && !isBack) subscriptions_.Remove(interface->name);
  changed_.notify_all();
  if (Find(interface->name)) return;  // the next instance has registered meanwhile

  const bool isLast = !isBack && !AnyRegistered();
  ++leaving_;
  lock.unlock();
  AtBoundary(kModule, __func__, [&] { left_(interface->name, isLast); });
  lock.lock();
  --leaving_;
  changed_.notify_all();
}
