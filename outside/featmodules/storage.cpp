/*
 * Publishes drive tables that other threads read without a lock while managers and scans are
 * replaced beneath them. A rescan waits for absent drives, scans, drops disks that have left, asks
 * unknown drives who they are, and publishes a table in which a known disk keeps its index.
 * AwaitReturn polls for one drive that left the bus and puts it back at its old index, recognised
 * by its serial number and model. The two meet in `returns_`: a scan during which a drive went
 * away is thrown out and repeated.
 */
#include "outside/featmodules/storage.h"

#include <algorithm>
#include <string>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/device_path.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/together.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "mac/clock.h"
#include "mac/registry.h"
#include "outside/featmodules/portable_devices.h"

namespace {

constexpr wchar_t kModule[] = L"FEATMODULES";
constexpr std::chrono::seconds kLongest{20};  // that a drive may be away
constexpr std::chrono::seconds kPatience{5};  // of real time, however fast the Mac's clock runs

// Memory cards and flash drives often share their serial numbers.
bool KeepsItsName(const ISILDevIndex& drive) {
  return drive.IntfType() > ISILDevIndex::UNKNOWN &&
         drive.IntfType() < ISILDevIndex::SD_CARD_USB_READER;
}

}  // namespace

eZOR_Err PresentManager::Scan(ISILDevIndexList** list) {
  // One read of the atomic serves both the check and the call, so a Load in between can't change
  // the manager halfway. Before the first successful Load the answer is ZOR_FAILED.
  ISILManager* manager = now;
  return manager ? manager->Scan(list) : ZOR_FAILED;
}

eZOR_Err PresentManager::ScanWithPath(ISILDevIndexList** list, const char* path) {
  ISILManager* manager = now;
  return manager ? manager->ScanWithPath(list, path) : ZOR_FAILED;
}

eZOR_Err PresentManager::ScanCardReaders(ISILDevIndexList** list) {
  ISILManager* manager = now;
  return manager ? manager->ScanCardReaders(list) : ZOR_FAILED;
}

eZOR_Err PresentManager::CreateObj(void** object, const ISILDevIndex* index,
                                   const char* guid) const {
  const ISILManager* manager = now;
  return manager ? manager->CreateObj(object, index, guid) : ZOR_FAILED;
}

// An empty place and a position past the end look the same to callers: `index` is null and `disk`
// is 0.
FoundDrive PresentList::At(unsigned position) const {
  const FoundDrives* drives = now;
  return drives && position < drives->size() ? (*drives)[position] : FoundDrive();
}

// Counts places, not drives: with drives at 0 and 3 it is 4, and GetDevIndex refuses 1 and 2.
unsigned PresentList::GetCount() const {
  const FoundDrives* drives = now;
  return drives ? static_cast<unsigned>(drives->size()) : 0;
}

eZOR_Err PresentList::GetDevIndex(const ISILDevIndex** index, unsigned position) const {
  const FoundDrive drive = At(position);
  if (drive.index == nullptr) return ZOR_OUT_OF_RANGE;
  *index = drive.index;
  return ZOR_OK;
}

eZOR_Err PresentList::AwaitReturn(unsigned position) const {
  return AtBoundary(kModule, __func__, ZOR_OUT_OF_RANGE,
                    [&] { return storage_.AwaitReturn(position); });
}

bool PresentList::IsThere(unsigned position) const {
  const FoundDrive drive = At(position);
  return drive.index != nullptr && IsInRegistry(drive.disk);
}

bool Storage::Load() {
  // Read before the library is loaded. If Unload is called meanwhile, `loadedAfter_` gets the
  // older count, and the next Load brings another manager. At the start 0 differs from -1, so the
  // first call loads.
  const int unloads = unloads_;
  {
    const std::lock_guard lock(mutex_);
    if (loadedAfter_ == unloads) return true;
  }
  auto next = LoadObject<CreateManagerFunction>("SILH", "CreateNew_ZOR_Manager");
  // A failure leaves `loadedAfter_` as it was, so the next call tries again.
  if (!next || next->Init() != ZOR_OK) return false;

  const std::lock_guard lock(mutex_);
  managers_.push_back(std::move(next));
  manager.now = managers_.back().get();
  loadedAfter_ = unloads;
  return true;
}

// ---- Scans ----

namespace {

uint64_t DiskWithNumber(unsigned number) {
  return mac::IORegistryEntryGetRegistryEntryID(DiskNamed(DiskName(number)));
}

// The registry entry of the drive's disk. 0: it has left since it was found, and its number may be
// another one's.
uint64_t DiskOf(const ISILDevIndex& drive) {
  // A key that the path lacks counts as 0 and is passed over. One that names a vanished entry
  // rules the drive out before its disk number is looked up.
  for (const char* key : {"parent_id:", "entry_id:", "smart_if_id:"}) {
    const uint64_t entry = std::stoull(DevPathValue(drive.DevPath(), key).value_or("0"));
    if (entry != 0 && !IsInRegistry(entry)) return 0;
  }
  return DiskWithNumber(drive.PhyDrvNo());
}

FoundDrives StillThere(const ISILDevIndexList* found) {
  FoundDrives drives;
  for (unsigned i = 0; found != nullptr && i < found->GetCount(); ++i) {
    FoundDrive drive;
    if (found->GetDevIndex(&drive.index, i) != ZOR_OK) continue;
    drive.disk = DiskOf(*drive.index);
    if (drive.disk != 0) drives.push_back(drive);
  }
  // New drives get their indexes in the order of this list, so it follows the disk numbers and not
  // the order of the scan.
  std::sort(drives.begin(), drives.end(), [](const auto& one, const auto& other) {
    return one.index->PhyDrvNo() < other.index->PhyDrvNo();
  });
  return drives;
}

void Put(FoundDrives& drives, unsigned index, const FoundDrive& drive) {
  // Growing fills the gap with empty places: a drive put at 3 into a table of one leaves 1 and 2
  // with a null `index`.
  if (drives.size() <= index) drives.resize(index + 1);
  drives[index] = drive;
}

}  // namespace

void Storage::Rescan(const std::function<Owned<ISILDevIndexList>()>& scan) {
  constexpr int kAttempts = 5;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    // Must be taken before the scan starts: Show compares it with the count at the end to see
    // whether a drive went away in between.
    const unsigned returns = AwaitReturns();
    if (Show(scan(), returns)) return;
  }
  TP_LOG(kModule, Failure, L"Drives come and go: the list stays as it was");
}

// Who those are that have no index yet, by their disks.
Storage::NewDrives Storage::AskNewOnes(const FoundDrives& present) {
  NewDrives drives;
  std::vector<std::function<void()>> questions;
  std::unique_lock lock(mutex_);
  for (const FoundDrive& drive : present) {
    if (places_.Find(drive.disk)) continue;
    // Elements of a map stay where they are as it grows, so a question can keep this reference
    // while others are added. The entry exists even if no answer comes, which is how Show knows
    // the disk as a new one.
    std::optional<Identity>& who = drives[drive.disk];
    questions.push_back([this, &who, &drive] {
      const mac::Deadline patience(std::chrono::seconds(5));
      who = Ask(*drive.index);
      // One lost answer would cost it its old index. A drive that hangs isn't asked again.
      if (!who && patience.Left().count() > 0) who = Ask(*drive.index);
    });
  }
  // Answers can take seconds. Drives that leave or come back need the lock in that time.
  lock.unlock();
  RunTogether(kModule, questions);
  return drives;
}

// False: a drive was away in between, and nothing is shown.
bool Storage::Show(Owned<ISILDevIndexList> found, unsigned returns) {
  const FoundDrives present = StillThere(found.get());
  const NewDrives newDrives = AskNewOnes(present);
  const std::lock_guard lock(mutex_);
  // The count rises when a drive leaves, not when it returns. A scan begun at 3 is refused at 4
  // even if the drive is back by now.
  if (returns != returns_) return false;

  FoundDrives drives;
  places_.BeginScan();
  // Known disks are marked as seen before any index is given out; otherwise Give would decide
  // before Places had heard of them all.
  for (const FoundDrive& drive : present) {
    if (const auto index = places_.Find(drive.disk)) {
      places_.See(*index);
      Put(drives, *index, drive);
    }
  }
  for (const FoundDrive& drive : present) {
    const auto asked = newDrives.find(drive.disk);
    // One that has left already may have said nothing, and would use up an index each time.
    if (asked == newDrives.end() || !IsInRegistry(drive.disk)) continue;
    if (const auto index = places_.Give(drive.disk, asked->second)) Put(drives, *index, drive);
  }
  Publish(std::move(drives), std::move(found));
  return true;
}

// With `mutex_` locked.
void Storage::Publish(FoundDrives drives, Owned<ISILDevIndexList> found) {
  // A table isn't changed once it is published, since readers hold no lock; a change is made in a
  // copy. The scan's list is kept because the table's `index` pointers came from it, and later
  // copies may carry them on.
  shown_.push_back(std::make_unique<const FoundDrives>(std::move(drives)));
  this->drives.now = shown_.back().get();
  if (found) lists_.push_back(std::move(found));
}

// ---- Who a drive is ----

std::optional<Identity> Storage::Ask(const ISILDevIndex& drive) const {
  // No identity for card readers and the like, or without a serial number: such a drive couldn't
  // be told from another when it comes back. An empty model name is accepted.
  if (!KeepsItsName(drive)) return std::nullopt;
  const auto info = Make<ISILDevInfo>(manager, drive);
  if (!info || info->Execute() != DEV_OK || !info->GetSN() || !info->GetMN()) return std::nullopt;
  const Identity who{info->GetSN(), info->GetMN()};
  return who.serialNumber.empty() ? std::nullopt : std::optional(who);
}

// As its record has it when it didn't say so in time.
std::optional<Identity> Storage::Who(unsigned index) {
  std::unique_lock lock(mutex_);
  if (const auto who = places_.Who(index)) return who;
  lock.unlock();
  const Owned<IDIComm> record(records_->GetNewDiskInfo_Common(index));
  if (!record || *record->GetSerialNo() == 0) return std::nullopt;
  return Identity{record->GetSerialNo(), record->GetModelName()};
}

// ---- Drives that were made to leave the bus ----

// While it lives, scans wait.
class Storage::Away {
 public:
  // `away_` falls again at the end, `returns_` doesn't, so a scan also notices an absence that is
  // already over. The destructor runs on failure too, so a drive that stays away doesn't block
  // later scans for good.
  explicit Away(Storage& storage) : storage_(storage) {
    const std::lock_guard lock(storage_.mutex_);
    ++storage_.away_;
    ++storage_.returns_;
  }
  ~Away() {
    const std::lock_guard lock(storage_.mutex_);
    --storage_.away_;
    storage_.returned_.notify_all();
  }

 private:
  Storage& storage_;
};

// Waits until no drive is away. How many have been.
unsigned Storage::AwaitReturns() {
  // Twice what a single drive is given, so a scan normally outlasts its wait. When the limit
  // passes, the scan goes ahead all the same.
  const mac::Deadline limit(2 * kLongest, 2 * kPatience);
  std::unique_lock lock(mutex_);
  while (away_ > 0 && limit.Left().count() > 0)
    returned_.wait_for(lock, std::chrono::milliseconds(10));
  return returns_;
}

eZOR_Err Storage::AwaitReturn(unsigned index) {
  if (!IsBackInTime(index)) return ZOR_OUT_OF_RANGE;
  // Only now, as the new table is already published and shows the drive at its index.
  records_->UpdateVolumeAndPartitionInfo();
  records_->UpdateOneDiskInfo(static_cast<unsigned char>(index));
  return ZOR_OK;
}

bool Storage::IsBackInTime(unsigned index) {
  // Comes before the identity is looked up, so that a scan under way is already refused and new
  // ones wait.
  const Away away(*this);
  const std::optional<Identity> drive = Who(index);
  if (!drive) return false;
  const mac::Deadline deadline(kLongest, kPatience);
  std::set<uint64_t> others;
  // Looks once before the deadline is checked, then about every 100 ms. `others` lives through all
  // rounds and spares strangers a second question.
  while (!TakeBack(index, *drive, others)) {
    if (deadline.Left().count() == 0) return false;
    mac::Sleep(std::chrono::milliseconds(100));
  }
  return true;
}

// Looks at new devices alone, and at those that are others' only once. False: it isn't among them.
bool Storage::TakeBack(unsigned index, const Identity& drive, std::set<uint64_t>& others) {
  for (const PortableDevice& device : PortableDevices()) {
    FoundDrive found;
    found.disk = DiskWithNumber(device.number);
    if (found.disk == 0 || others.count(found.disk) != 0) continue;
    {
      const std::lock_guard lock(mutex_);
      // A disk that already has a place belongs to a drive that is present, so it can't be the
      // missing one.
      if (places_.Find(found.disk)) continue;
    }
    auto list = HandedOut<ISILDevIndexList>(
        [&](auto** out) { return manager.ScanWithPath(out, device.path.c_str()); });
    if (!list || list->GetDevIndex(&found.index, 0) != ZOR_OK) continue;
    const std::optional<Identity> who = Ask(*found.index);
    if (!who) continue;  // it may need a moment
    // A stranger is remembered by its disk's registry entry; a device that gave no answer isn't,
    // and is asked again in the next round.
    if (!(*who == drive)) {
      others.insert(found.disk);
      continue;
    }
    const std::lock_guard lock(mutex_);
    // Copied under the lock from the newest table, so that another drive's return, published
    // during the questions above, isn't lost. Table and `places_` change under the same lock, so a
    // scan finds them in agreement.
    FoundDrives drives = *this->drives.now;
    Put(drives, index, found);
    places_.PutBack(index, found.disk, drive);
    Publish(std::move(drives), std::move(list));
    return true;
  }
  return false;
}
