// Distributed notifications: events of kind "post", handed to the main run loop.

#include "mac/notifications.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <vector>

#include "mac/machine/machine.h"
#include "mac/process/table.h"
#include "mac/process/user.h"
#include "mac/run_loop.h"

namespace mac {
namespace {

// The host's clock, the same for all processes: an observer sees no post that is older than itself.
int64_t Moment() { return std::chrono::steady_clock::now().time_since_epoch().count(); }

// Turns announced posts into calls on the main run loop. The first Add sets up one listener for
// the process; Deliver matches each post with the watches and queues a call for each match. mutex_
// guards observers_, which both use.
class Center {
 public:
  void Add(const std::string& name, NSDistributedNotificationCenter::Observer observer) {
    std::call_once(listens_, [this] {
      // The source joins the main run loop before listening begins, so that the first post already
      // has a place to run.
      process::Enter();
      CFRunLoopAddSource(CFRunLoopGetMain(), source_);
      listening_ = machine::Listen([this](const std::vector<machine::News>& all) {
        for (const machine::News& news : all) Deliver(news);
      });
    });
    std::lock_guard lock(mutex_);
    observers_.push_back({name, Moment(), std::move(observer)});
  }

 private:
  struct Watch {
    std::string name;
    int64_t since;
    NSDistributedNotificationCenter::Observer observer;
  };

  void Deliver(const machine::News& news) {
    // Posts carry their user, and those of other users are dropped here.
    if (news.kind != "post" || news.data["user"].asString() != process::CurrentUser()) return;
    std::optional<std::string> object;
    if (news.data["object"].exists()) object = news.data["object"].asString();
    std::lock_guard lock(mutex_);
    for (const Watch& watch : observers_) {
      // A watch since 500 gets a post of moment 500, but not one of 499.
      if (watch.name != news.subject || watch.since > news.data["moment"].asInt()) continue;
      // The call holds copies, since it may run after the lock is released, when a growing
      // observers_ has moved its elements.
      CFRunLoopSourcePerform(source_, [observer = watch.observer, object] { observer(object); });
    }
  }

  std::once_flag listens_;
  std::mutex mutex_;
  std::vector<Watch> observers_;
  CFRunLoopSourceRef source_ = CFRunLoopSourceCreate();
  std::shared_ptr<void> listening_;
};

}  // namespace

NSDistributedNotificationCenter& NSDistributedNotificationCenter::defaultCenter() {
  static NSDistributedNotificationCenter center;
  return center;
}

void NSDistributedNotificationCenter::addObserver(const std::string& name, Observer observer) {
  // Never deleted, so the pointer that the listener holds stays good while the process ends.
  static Center* center = new Center;  // observers stay until the process ends
  center->Add(name, std::move(observer));
}

void NSDistributedNotificationCenter::postNotificationName(const std::string& name,
                                                           std::optional<std::string> object) {
  process::Enter();
  machine::Change([&](machine::Database&) {
    Value data = Value::dictionary({{"user", process::CurrentUser()}, {"moment", Moment()}});
    // Left out when there is none, so that Deliver can tell no object from an empty one.
    if (object) data.set("object", *object);
    machine::Announce({"post", name, data});
  });
}

}  // namespace mac
