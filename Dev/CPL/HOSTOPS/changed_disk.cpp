/*
 * Ties an operation to the registry entry that a disk number stood for when the object was made,
 * and refuses work once the number leads elsewhere. StatusOf runs diskutil as a child process
 * while the calling thread's run loop waits for its end; if the entry goes first, the process
 * group is ended, which in turn stops the loop. The set of objects under s_mutex is shared by all
 * threads, so IsBeingChanged answers for the whole process.
 */
#include "Dev/CPL/HOSTOPS/changed_disk.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <set>

#include "Dev/CPL/HOSTOPS/disk_utility.h"
#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/vital_disks.h"
#include "mac/process.h"

namespace {

mac::io_service_t EntryOf(unsigned int diskNumber) { return DiskNamed(DiskName(diskNumber)); }

std::mutex s_mutex;
std::set<const ChangedDisk*> s_changing;

std::vector<mac::io_service_t> ChildrenOf(const mac::io_service_t& entry) {
  std::vector<mac::io_service_t> children;
  mac::io_iterator_t each = mac::IORegistryEntryGetChildIterator(entry);
  while (const mac::io_service_t child = mac::IOIteratorNext(each)) children.push_back(child);
  return children;
}

// The entry, or anything below it but the volumes of APFS containers.
bool Bears(const mac::io_service_t& entry, const std::string& bsdName) {
  // Comes before the name check, so a volume never matches. With disk0s2 holding container disk3
  // and volume disk3s1, a search from disk0s2 finds "disk3" but not "disk3s1".
  if (mac::IOObjectConformsTo(entry, "AppleAPFSVolume")) return false;
  const mac::Value name = mac::IORegistryEntryCreateCFProperty(entry, "BSD Name");
  if (name.exists() && name.asString() == bsdName) return true;
  const std::vector<mac::io_service_t> below = ChildrenOf(entry);
  return std::any_of(below.begin(), below.end(),
                     [&](const mac::io_service_t& child) { return Bears(child, bsdName); });
}

// Calls `left` on the run loop of the port once the entry has gone. No port: it can't be watched.
mac::IONotificationPortRef OnDeparture(const mac::io_service_t& entry, std::function<void()> left) {
  const mac::IONotificationPortRef port = mac::IONotificationPortCreate();
  // Matches by the entry's id, not by name, as a name may already belong to another drive.
  const mac::Value matching =
      mac::IORegistryEntryIDMatching(mac::IORegistryEntryGetRegistryEntryID(entry));
  mac::io_iterator_t gone;
  const mac::IOReturn watched = mac::IOServiceAddMatchingNotification(
      port, mac::kIOTerminatedNotification, matching, [left](mac::io_iterator_t&) { left(); },
      gone);
  // The empty port has no run loop source, and without one StatusOf doesn't launch anything.
  if (watched != mac::kIOReturnSuccess) return {};
  while (mac::IOIteratorNext(gone)) continue;  // only then does it tell
  return port;
}

}  // namespace

ChangedDisk::ChangedDisk(unsigned int number) : number_(number), entry_(EntryOf(number)) {
  KeepOnline(true);
}
ChangedDisk::~ChangedDisk() { KeepOnline(false); }

void ChangedDisk::KeepOnline(bool isKept) const {
  const std::lock_guard lock(s_mutex);
  if (isKept) {
    s_changing.insert(this);
  } else {
    // Erasing an absent pointer does nothing, so the destructor may follow an earlier
    // KeepOnline(false).
    s_changing.erase(this);
  }
}

bool ChangedDisk::IsBeingChanged(unsigned int number) {
  const mac::io_service_t entry = EntryOf(number);
  const std::lock_guard lock(s_mutex);
  // Compares entries, not numbers: an object whose drive has left doesn't hold up the drive that
  // took its number.
  return entry && std::any_of(s_changing.begin(), s_changing.end(),
                              [&](const ChangedDisk* disk) { return disk->entry_ == entry; });
}

// If another drive has become disk4, the lookup still succeeds but gives a different entry, so the
// answer is false.
bool ChangedDisk::IsThere() const { return entry_ && EntryOf(number_) == entry_; }

std::vector<mac::io_service_t> ChangedDisk::Partitions() const {
  std::vector<mac::io_service_t> partitions;
  // Partitions lie two levels down: the disk's child is its partition scheme, whose children are
  // the partitions.
  for (const mac::io_service_t& scheme : ChildrenOf(entry_)) {
    for (const mac::io_service_t& partition : ChildrenOf(scheme)) partitions.push_back(partition);
  }
  return partitions;
}

mac::io_service_t ChangedDisk::PartitionOf(const std::string& bsdName) const {
  for (const mac::io_service_t& partition : Partitions()) {
    if (Bears(partition, bsdName)) return partition;
  }
  return {};
}

bool ChangedDisk::MayBeEmptied() const { return entry_ && !IsVital(entry_); }

bool ChangedDisk::MayBeEmptied(const std::string& bsdName) const {
  const mac::io_service_t partition = PartitionOf(bsdName);
  return partition && !IsVital(partition);
}

std::optional<int> ChangedDisk::StatusOf(const Command& command) const {
  mac::NSTask task;
  task.launchPath = "/usr/sbin/diskutil";
  task.arguments = command;
  const mac::CFRunLoopRef loop = mac::CFRunLoopGetCurrent();
  // Watching starts before IsThere is asked, so a departure in between is not missed. The callback
  // refers to `task`, which is declared before the port and so outlives it.
  const mac::IONotificationPortRef port = OnDeparture(entry_, [&] { task.endGroup(); });
  const mac::CFRunLoopSourceRef departure = mac::IONotificationPortGetRunLoopSource(port);
  mac::CFRunLoopAddSource(loop, departure);
  if (!departure || !IsThere() || !task.launch()) return {};

  mac::CFRunLoopSourceRef end;
  const auto ended = [&] { mac::CFRunLoopStop(loop); };
  const mac::ExitWatch watch = mac::WatchProcessExit(task.processIdentifier(), ended, &end);
  // The loop isn't run in this case, and notices of the port only arrive while it runs.
  if (watch == mac::ExitWatch::kFailed) task.endGroup();  // nobody would hear of a departure
  if (watch == mac::ExitWatch::kWatching) {
    mac::CFRunLoopAddSource(loop, end);
    mac::CFRunLoopRun();
    mac::CFRunLoopSourceInvalidate(end);
  }
  task.waitUntilExit();
  AskAgainAbout(DiskName(number_));
  // A departed disk gives none even if diskutil ended with 0, so Run is false then.
  return IsThere() ? std::optional(task.terminationStatus()) : std::nullopt;
}
