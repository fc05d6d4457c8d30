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

// Registrations begin at different times, all on one stream of events. What there was at its
// beginning tells which events are new to one: entry ids only grow.
struct Registration {
  const char* kind;
  Value match;
  Callback callback;
  disks::PicturePtr seen;

  bool Wants(const News& event) const {
    const std::uint64_t entry = event.data["entry"].asUInt();
    const bool isNew = entry > seen->lastId || (event.kind == "disappear" && seen->ById(entry));
    return event.kind == kind && isNew && Fits(event.data["description"], match);
  }
};

// What callbacks hold on to: it may outlive its session for as long as one of them runs.
class Session : public std::enable_shared_from_this<Session> {
 public:
  void Register(const char* kind, const Value& match, Callback callback);
  void Schedule(const CFRunLoopRef& loop) { CFRunLoopAddSource(loop, Source()); }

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
  // One for all registrations, which hear of disks in the order in which they come and go.
  std::shared_ptr<void> Listen() {
    return machine::Listen([weak = weak_from_this()](const std::vector<News>& news) {
      if (const auto session = weak.lock()) session->Take(news);
    });
  }
  void Take(const std::vector<News>& news);

  // Made late: most sessions ask for one disk and end.
  CFRunLoopSourceRef Source() {
    std::lock_guard lock(mutex_);
    if (!source_) source_ = CFRunLoopSourceCreate();
    return source_;
  }

  void Hand(const Callback& callback, std::vector<DADiskRef> disks) {
    if (disks.empty()) return;
    CFRunLoopSourcePerform(Source(),
                           [session = shared_from_this(), callback, disks = std::move(disks)] {
                             for (const DADiskRef& disk : disks) {
                               if (session->Ended()) return;
                               callback(disk);
                             }
                           });
  }

  bool Ended() {
    std::lock_guard lock(mutex_);
    return ended_;
  }

  std::mutex mutex_;
  CFRunLoopSourceRef source_;
  std::vector<Registration> registrations_;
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
void Session::Register(const char* kind, const Value& match, Callback callback) try {
  const bool appearing = std::string(kind) == "appear";
  std::vector<DADiskRef> present;
  machine::Read([&](machine::Database&) {
    disks::PicturePtr now = disks::Now();
    for (const Entry* disk : now->Media()) {
      if (appearing && Fits(disk->description, match)) present.push_back(DiskOf(disk));
    }
    Hand(callback, std::move(present));  // before this ends: later ones must not overtake them
    std::lock_guard lock(mutex_);
    registrations_.push_back({kind, match, std::move(callback), now});
    if (!listener_) listener_ = Listen();
  });
} catch (const std::exception& error) {
  machine::Log(std::string("nobody will hear of disks: ") + error.what());
}

void Session::Take(const std::vector<News>& news) {
  std::vector<Registration> registrations;
  {
    std::lock_guard lock(mutex_);
    registrations = registrations_;
  }
  for (const News& event : news) {
    const Value& description = event.data["description"];
    for (const Registration& registration : registrations) {
      if (!registration.Wants(event)) continue;
      Hand(registration.callback,
           {DiskAccess::Disk({event.subject, event.data["entry"].asUInt(),
                              event.kind == "appear" ? Value() : description})});
    }
  }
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
  if (session) DiskAccess::Inner(session)->Register("appear", match, std::move(callback));
}

void DARegisterDiskDisappearedCallback(const DASessionRef& session, const Value& match,
                                       std::function<void(const DADiskRef&)> callback) {
  if (session) DiskAccess::Inner(session)->Register("disappear", match, std::move(callback));
}

void DASessionScheduleWithRunLoop(const DASessionRef& session, const CFRunLoopRef& loop) {
  if (session) DiskAccess::Inner(session)->Schedule(loop);
}

}  // namespace mac
