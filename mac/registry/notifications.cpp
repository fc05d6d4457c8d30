// Notices of entries that come and go.
//
// A port listens to the machine's events and keeps those of the registry until its source's turn
// comes. Then it puts the entries into the iterators of the registrations that they match, and
// calls each armed one that got any.
//
// Registrations begin at different times, all on one stream. What a registration has seen at its
// beginning tells which events are new to it: ids only grow, so a published entry is new when its
// id is higher than all ids then, and a terminated one when it was live then or came later.

#include <algorithm>
#include <vector>

#include "mac/machine/machine.h"
#include "mac/registry/lookup.h"

namespace mac {
namespace {

using registry::ClassAsked;
using registry::Found;

struct Happened {
  bool published;
  std::uint64_t entry;
};

class Registration {
 public:
  Registration(bool publish, Value matching, std::function<void(io_iterator_t&)> callback,
               disks::PicturePtr seen)
      : publish_(publish),
        matching_(std::move(matching)),
        callback_(std::move(callback)),
        seen_(std::move(seen)),
        iterator_(std::make_shared<IteratorState>()) {
    if (!publish_) return;
    for (const disks::Entry& entry : seen_->entries) {
      if (registry::Matches(Found(seen_, entry), matching_)) {
        iterator_->entries.push_back(entry.id);
      }
    }
  }

  io_iterator_t Iterator() const { return RegistryAccess::Iterator(iterator_); }

  bool Wants(const Happened& event, const Found& entry) const {
    if (event.published != publish_ || !entry) return false;
    const bool later = event.entry > seen_->lastId;
    return (later || (!publish_ && seen_->ById(event.entry))) &&
           registry::Matches(entry, matching_);
  }

  void Put(std::uint64_t entry) {
    std::lock_guard lock(iterator_->mutex);
    iterator_->entries.push_back(entry);
  }

  // Once for each time that its iterator has been drained.
  void CallIfArmed() {
    {
      std::lock_guard lock(iterator_->mutex);
      if (!iterator_->drained) return;
      iterator_->drained = false;
    }
    io_iterator_t iterator = Iterator();
    if (callback_) callback_(iterator);
  }

 private:
  const bool publish_;
  const Value matching_;
  const std::function<void(io_iterator_t&)> callback_;
  const disks::PicturePtr seen_;
  const std::shared_ptr<IteratorState> iterator_;
};

// What callbacks hold on to: it may outlive its port for as long as one of them runs.
class Port : public std::enable_shared_from_this<Port> {
 public:
  const CFRunLoopSourceRef& Source() const { return source_; }

  std::shared_ptr<Registration> Register(bool publish, const Value& matching,
                                         std::function<void(io_iterator_t&)> callback) {
    std::shared_ptr<Registration> registration;
    machine::Read([&](machine::Database&) {
      registration =
          std::make_shared<Registration>(publish, matching, std::move(callback), disks::Now());
      std::lock_guard lock(mutex_);
      registrations_.push_back(registration);
      if (!listener_) listener_ = Listen();
    });
    return registration;
  }

  void End() {
    std::shared_ptr<void> listener;
    {
      std::lock_guard lock(mutex_);
      ended_ = true;
      listener.swap(listener_);
    }
    listener.reset();
    CFRunLoopSourceInvalidate(source_);
  }

 private:
  std::shared_ptr<void> Listen() {
    return machine::Listen([weak = weak_from_this()](const std::vector<machine::News>& news) {
      if (auto port = weak.lock()) port->Take(news);
    });
  }

  // On the reader thread, which must not wait: entries are looked up later.
  void Take(const std::vector<machine::News>& news) {
    std::vector<Happened> happened;
    for (const machine::News& event : news) {
      const bool published = event.kind == "publish";
      if (published || event.kind == "terminate") {
        happened.push_back({published, std::stoull(event.subject)});
      }
    }
    if (happened.empty()) return;
    {
      std::lock_guard lock(mutex_);
      waiting_.insert(waiting_.end(), happened.begin(), happened.end());
    }
    CFRunLoopSourcePerform(source_, [port = shared_from_this()] { port->Deliver(); });
  }

  void Deliver() {
    std::vector<Happened> happened;
    std::vector<std::shared_ptr<Registration>> registrations, called;
    {
      std::lock_guard lock(mutex_);
      happened.swap(waiting_);
      registrations = registrations_;
    }
    for (const Happened& event : happened) {
      const Found entry(event.entry);
      for (const auto& registration : registrations) {
        if (!registration->Wants(event, entry)) continue;
        registration->Put(event.entry);
        if (std::find(called.begin(), called.end(), registration) == called.end()) {
          called.push_back(registration);
        }
      }
    }
    for (const auto& registration : called) {
      if (Ended()) return;
      registration->CallIfArmed();
    }
  }

  bool Ended() {
    std::lock_guard lock(mutex_);
    return ended_;
  }

  const CFRunLoopSourceRef source_ = CFRunLoopSourceCreate();
  std::mutex mutex_;
  std::vector<std::shared_ptr<Registration>> registrations_;
  std::vector<Happened> waiting_;
  std::shared_ptr<void> listener_;
  bool ended_ = false;
};

}  // namespace

struct NotificationPortState {
  std::shared_ptr<Port> port = std::make_shared<Port>();
  ~NotificationPortState() { port->End(); }
};

IONotificationPortRef IONotificationPortCreate() {
  if (machine::Fault("registry.port")) return {};
  return RegistryAccess::Port(std::make_shared<NotificationPortState>());
}

CFRunLoopSourceRef IONotificationPortGetRunLoopSource(const IONotificationPortRef& port) {
  if (!port || machine::Fault("registry.source")) return nullptr;
  return RegistryAccess::State(port)->port->Source();
}

IOReturn IOServiceAddMatchingNotification(const IONotificationPortRef& port,
                                          const std::string& type, const Value& matching,
                                          std::function<void(io_iterator_t&)> callback,
                                          io_iterator_t& found) try {
  const bool publish = type == kIOPublishNotification;
  if (!port || !matching.exists() || (!publish && type != kIOTerminatedNotification)) {
    return kIOReturnBadArgument;
  }
  if (IOReturn code = machine::FaultCode("registry.notify", {ClassAsked(matching)})) return code;
  found = RegistryAccess::State(port)
              ->port->Register(publish, matching, std::move(callback))
              ->Iterator();
  return kIOReturnSuccess;
} catch (const std::exception&) {
  return kIOReturnError;
}

}  // namespace mac
