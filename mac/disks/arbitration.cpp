// Disk arbitration: sessions, disks and their descriptions, and callbacks as disks come and go.
#include <algorithm>
#include <mutex>

#include "mac/disks.h"
#include "mac/disks/mounting.h"
#include "mac/disks/picture.h"
#include "mac/machine/agenda.h"
#include "mac/machine/log.h"
#include "mac/registry/lookup.h"

namespace mac {

// A disk is its registry entry: another drive that gets the same BSD name is another disk.
struct DiskState {
  std::string name;
  std::uint64_t entry = 0;
  Value last;  // the description that a disk had when it went, for those who are told of that
};

namespace {

using disks::Entry;
using machine::Fault;
using machine::News;

bool Fits(const Value& description, const Value& match) {
  for (const auto& [key, wanted] : match.members()) {
    if (!description[key].exists() || description[key] != wanted) return false;
  }
  return true;
}

using Callback = std::function<void(const DADiskRef&)>;

// What somebody wants to hear. `seen` is the picture when it began: entry ids only grow, so a disk
// that appears is new to it when its id is higher than all ids then, and it hears of the end of
// those that were there or came later.
struct Registration {
  bool appearing;
  Value match;
  Callback callback;
  disks::PicturePtr seen;

  bool Wants(const News& event) const {
    if (event.kind != (appearing ? "appear" : "disappear")) return false;
    const std::uint64_t entry = event.data["entry"].asUInt();
    const bool later = entry > seen->lastId;
    return (later || (!appearing && seen->ById(entry))) && Fits(event.data["description"], match);
  }
};

// What callbacks hold on to: it may outlive its session for as long as one of them runs.
//
// All registrations live on one stream of events. If each had its own, a disk that comes and goes
// in one moment would be gone first for some.
class Session : public std::enable_shared_from_this<Session> {
 public:
  void Register(bool appearing, const Value& match, Callback callback);

  void Schedule(const CFRunLoopRef& loop) {
    std::lock_guard lock(mutex_);
    CFRunLoopAddSource(loop, Source());
  }

  void End() {
    std::shared_ptr<void> listener;
    CFRunLoopSourceRef source;
    {
      std::lock_guard lock(mutex_);
      ended_ = true;
      listener.swap(listener_);
      source = source_;
    }
    listener.reset();
    CFRunLoopSourceInvalidate(source);
  }

 private:
  struct Call {
    std::shared_ptr<const Registration> registration;
    DADiskRef disk;
  };

  void Take(const std::vector<News>& news);

  // Made late: most sessions ask for one disk and end. With the lock, as Hand.
  const CFRunLoopSourceRef& Source() {
    if (!source_) source_ = CFRunLoopSourceCreate();
    return source_;
  }

  void Hand(std::vector<Call> calls) {
    if (calls.empty()) return;
    CFRunLoopSourcePerform(Source(), [session = shared_from_this(), calls = std::move(calls)] {
      for (const Call& call : calls) {
        if (session->Ended()) return;
        call.registration->callback(call.disk);
      }
    });
  }

  bool Ended() {
    std::lock_guard lock(mutex_);
    return ended_;
  }

  std::mutex mutex_;
  CFRunLoopSourceRef source_;
  std::vector<std::shared_ptr<const Registration>> registrations_;
  std::shared_ptr<void> listener_;
  bool ended_ = false;
};

}  // namespace

struct DiskSessionState {
  std::shared_ptr<Session> session = std::make_shared<Session>();
  ~DiskSessionState() { session->End(); }
};

struct DiskAccess {
  static DASessionRef Session() {
    DASessionRef session;
    session.state_ = std::make_shared<DiskSessionState>();
    return session;
  }
  static class Session* Inner(const DASessionRef& session) {
    return session ? session.state_->session.get() : nullptr;
  }
  static DADiskRef Disk(DiskState state) {
    DADiskRef disk;
    disk.state_ = std::make_shared<const DiskState>(std::move(state));
    return disk;
  }
  static const DiskState* State(const DADiskRef& disk) { return disk.state_.get(); }
};

namespace {

DADiskRef DiskOf(const Entry* entry) {
  return entry ? DiskAccess::Disk({entry->medium->name, entry->id, {}}) : DADiskRef();
}

// What is there and what comes later meet without a gap: both are read in one transaction.
void Session::Register(bool appearing, const Value& match, Callback callback) try {
  machine::Read([&](machine::Database&) {
    auto registration = std::make_shared<const Registration>(
        Registration{appearing, match, std::move(callback), disks::Now()});
    std::vector<Call> present;
    for (const Entry* disk : registration->seen->Media()) {
      if (appearing && Fits(disk->description, match)) {
        present.push_back({registration, DiskOf(disk)});
      }
    }
    std::lock_guard lock(mutex_);
    registrations_.push_back(registration);
    if (!listener_) {
      listener_ = machine::Listen([weak = weak_from_this()](const std::vector<News>& news) {
        if (auto session = weak.lock()) session->Take(news);
      });
    }
    Hand(std::move(present));
  });
} catch (const std::exception& error) {
  machine::Log(std::string("nobody will hear of disks: ") + error.what());
}

void Session::Take(const std::vector<News>& news) {
  std::lock_guard lock(mutex_);
  std::vector<Call> calls;
  for (const News& event : news) {
    for (const auto& registration : registrations_) {
      if (!registration->Wants(event)) continue;
      const Value last = registration->appearing ? Value() : event.data["description"];
      calls.push_back(
          {registration, DiskAccess::Disk({event.subject, event.data["entry"].asUInt(), last})});
    }
  }
  Hand(std::move(calls));
}

const Entry* Live(const disks::PicturePtr& now, const DADiskRef& disk) {
  const DiskState* state = DiskAccess::State(disk);
  return state ? now->ById(state->entry) : nullptr;
}

const machine::Work kUnmount("unmount", [](const Value& uuids) {
  disks::UnmountVolumes(machine::ToTexts(uuids));
});

}  // namespace

DASessionRef DASessionCreate() {
  return Fault("da.session") ? DASessionRef() : DiskAccess::Session();
}

DADiskRef DADiskCreateFromBSDName(const DASessionRef& session, const std::string& name) {
  const std::string plain = name.rfind("/dev/", 0) == 0 ? name.substr(5) : name;
  if (!session || Fault("da.disk", {plain})) return {};
  return DiskOf(disks::Now()->ByName(plain));
}

DADiskRef DADiskCreateFromVolumePath(const DASessionRef& session, const std::string& mountPoint) {
  if (!session) return {};
  std::string path = mountPoint;
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  disks::PicturePtr now = disks::Now();
  for (const Entry* disk : now->Media()) {
    if (path.empty() || disk->medium->MountPoint() != path) continue;
    return Fault("da.disk", {disk->medium->name}) ? DADiskRef() : DiskOf(disk);
  }
  return {};
}

Value DADiskCopyDescription(const DADiskRef& disk) {
  const DiskState* state = DiskAccess::State(disk);
  if (!state || Fault("da.description", {state->name})) return {};
  if (state->last.exists()) return state->last;
  disks::PicturePtr now = disks::Now();
  const Entry* live = Live(now, disk);
  return live ? live->description : Value();
}

io_service_t DADiskCopyIOMedia(const DADiskRef& disk) {
  const DiskState* state = DiskAccess::State(disk);
  if (!state || Fault("da.media", {state->name})) return {};
  return RegistryAccess::Object(state->entry);
}

DADiskRef DADiskCopyWholeDisk(const DADiskRef& disk) {
  disks::PicturePtr now = disks::Now();
  const Entry* live = Live(now, disk);
  return live ? DiskOf(now->ByName(live->medium->whole)) : DADiskRef();
}

std::string DADiskGetBSDName(const DADiskRef& disk) {
  const DiskState* state = DiskAccess::State(disk);
  return state ? state->name : "";
}

void DADiskUnmount(const DADiskRef& disk, bool whole) try {
  disks::PicturePtr now = disks::Now();
  const Entry* live = Live(now, disk);
  if (!live) return;
  const disks::OpenFiles files;  // now, since others wait while due work runs
  Value uuids = Value::array();
  for (const Entry* other : now->Media()) {
    const disks::Medium& medium = *other->medium;
    const bool meant = whole ? other->drive == live->drive : other == live;
    if (!meant || medium.MountPoint().empty() || files.On(*medium.volume)) continue;
    if (!Fault("volume.unmount", {medium.name})) uuids.add(medium.volume->uuid);
  }
  machine::Later(machine::Milliseconds(50), "unmount", uuids);
} catch (const std::exception& error) {  // it was asked for, and does not happen
  machine::Log(std::string("a disk stays mounted: ") + error.what());
}

void DARegisterDiskAppearedCallback(const DASessionRef& session, const Value& match,
                                    std::function<void(const DADiskRef&)> callback) {
  if (session) DiskAccess::Inner(session)->Register(true, match, std::move(callback));
}

void DARegisterDiskDisappearedCallback(const DASessionRef& session, const Value& match,
                                       std::function<void(const DADiskRef&)> callback) {
  if (session) DiskAccess::Inner(session)->Register(false, match, std::move(callback));
}

void DASessionScheduleWithRunLoop(const DASessionRef& session, const CFRunLoopRef& loop) {
  if (session) DiskAccess::Inner(session)->Schedule(loop);
}

}  // namespace mac
