/*
 * Finds out which backed-up folders can be restored, and which files would come back with each.
 * Validation looks for the attached volume of each entry, picks a backup that has its copy, and
 * compares that with the original. What differs goes into one map by destination, shared by all
 * entries, where the newest copy wins and remembers each folder that it belongs to. Sizes and
 * counts are summed from that map at the end. The list of files to be overwritten and the count of
 * unreadable places are read from what the last validation left.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/restore_list.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <optional>
#include <system_error>
#include <tuple>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_selection.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"
#include "mac/registry.h"

namespace fs = ghc::filesystem;
using tp_strutils::UTF8ToWide;

using Entry = BRCommon::RESTORE_INFO;
using Volumes = std::vector<BRFeatMsg::VOLUME_INFO>;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// Whether backups of these two may have the same files.
bool Overlap(const fs::path& folder, const fs::path& other) {
  return IsBelow(folder, other) || IsBelow(other, folder);
}

std::string DeviceOf(const BRFeatMsg::VOLUME_INFO& volume) {
  return {volume.driveLetter.begin(), volume.driveLetter.end()};
}

// The UUIDs of all volumes that are attached, also of those that aren't mounted.
std::set<std::string> AttachedVolumes() {
  std::set<std::string> uuids;
  const mac::DASessionRef session = mac::DASessionCreate();
  mac::io_iterator_t media;
  mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOMedia"), media);
  while (const mac::io_service_t medium = mac::IOIteratorNext(media)) {
    const std::string name = mac::IORegistryEntryCreateCFProperty(medium, "BSD Name").asString();
    const auto disk = mac::DADiskCreateFromBSDName(session, name);
    uuids.insert(mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionVolumeUUIDKey].asString());
  }
  return uuids;
}

// They lie beside the copies of the start-up disk.
void LeaveOutRecords(FolderChanges& changes, const std::string& database) {
  if (changes.counterpart != "/") return;
  changes.TakeOut([&](const auto& file) { return file.name.rfind(database, 0) == 0; });
}

// Whoever backs up a volume as a whole copies the backups on it, too. They go on, and their newest
// files may be nowhere else: such a copy only brings back what they lack. Never a journal, which
// would undo newer records.
void LeaveOutOldBackups(FolderChanges& changes, const fs::path& topFolder,
                        const std::string& database) {
  const std::string backups = "/" + topFolder.filename().native() + "/Backup_";
  if (changes.counterpart.native().find(backups) == std::string::npos) return;
  changes.TakeOut(
      [&](const auto& file) { return !file.isNew || file.name == database + "-journal"; });
}

// A file that was written to while it was copied may be half old, half new. Its copy is dated back
// by a minute (file_copy.cpp), behind its record: better than nothing, but not than an original.
void LeaveOutHalfCopies(FolderChanges& changes, const std::string& volumeGuid, BRDBMgr& records) {
  using std::chrono::seconds;
  // Here the copy is what is compared, so the original, by whose path the record is kept, is the
  // counterpart.
  const auto recordOf = [&](const FolderChanges::File& file) {
    return FileChange{"", changes.counterpart / file.name, volumeGuid, false, {}};
  };
  std::vector<FileChange> changed;
  for (const FolderChanges::File& file : changes.files) {
    if (!file.isNew) changed.push_back(recordOf(file));
  }
  if (changed.empty()) return;
  const BRDBMgr::Records known = records.GetMatchingRecords(changed);
  const auto isHalf = [&](const FolderChanges::File& file) {
    const auto record = file.isNew ? known.end() : known.find(records.KeyOf(recordOf(file)));
    if (record == known.end()) return false;
    // Recorded with 12:00:00 and its copy dated 11:59:00, a file is 60 seconds back and is taken
    // out. With both at 12:00:00 it stays.
    const auto datedBack = record->second.modifiedTime - file.modifiedTime;
    return datedBack >= seconds(58) && datedBack <= seconds(62);  // FAT knows only even ones
  };
  changes.TakeOut(isHalf);
}

}  // namespace

// What one validation knows of volumes. Each question is asked once.
struct RestoreMgr::Search {
  // The volume to which a folder goes back, and its path there.
  struct Place {
    std::string device;  // empty: not attached
    std::string path;
  };

  Search(ICPLDisk& disk, const std::vector<Entry>& entries) : disk(disk), entries(entries) {}

  Place PlaceOf(const PATH_INFO& folder);
  bool IsLocked(const std::string& device);
  const std::vector<Backup>& BackupsOn(const PATH_INFO& volume);
  // Whether another entry has files of this folder, too.
  bool IsShared(const std::string& folder) const;
  fs::path CopyOf(const Entry& entry, const BackupTarget& target) const;

  ICPLDisk& disk;
  // A copy, since validation drops entries from the caller's list and puts new paths into it,
  // while CopyOf and Replacement need all of them as they were.
  const std::vector<Entry> entries;  // all of them, as they are stored
  std::vector<std::string> targetGuids;
  std::set<std::string> sourceDevices;
  std::vector<std::string> folders;     // of all entries that may come back, where they are now
  std::map<fs::path, BRDBMgr> records;  // by file; opening one takes a fifth of a second

 private:
  std::string Replacement(const std::string& folder) const;

  // Of many formatted cards none is there: the disk utility would take its time to say so for each.
  const std::set<std::string> attached_ = AttachedVolumes();
  std::map<std::string, std::string> devices_;  // by UUID
  std::map<std::string, bool> locked_;
  std::map<std::string, std::vector<Backup>> backups_;
};

RestoreMgr::Search::Place RestoreMgr::Search::PlaceOf(const PATH_INFO& folder) {
  // A UUID that isn't attached is remembered with an empty device, so it isn't looked up again.
  // The replacement is searched for anew with each folder, because it depends on the path.
  const auto [known, isNew] = devices_.try_emplace(folder.volGuid);
  if (isNew && attached_.count(folder.volGuid)) disk.GetBSDName(folder.volGuid, known->second);
  const std::string& device = known->second;
  if (device.empty()) return {Replacement(folder.path), folder.path};

  const std::string mountPoint = disk.GetMountPointFromVolString(device);
  // With a card now mounted at "/Volumes/Card 1", "/Volumes/Card/DCIM" becomes "/Volumes/Card
  // 1/DCIM". The path stays when either side isn't below /Volumes, as for a folder of the start-up
  // disk.
  const bool moves = IsOnOwnVolume(folder.path) && IsOnOwnVolume(mountPoint);
  return {device, moves ? disk.ReplaceMountPoint(folder.path, mountPoint).string() : folder.path};
}

// The volume that has come in the place of one that is gone, as after a new formatting. One with
// backups of its own is somebody else's.
std::string RestoreMgr::Search::Replacement(const std::string& folder) const {
  std::string device, uuid;
  // For a folder below /Volumes the mount point itself must be there. On the start-up disk the
  // nearest folder that still exists will do, so one that was deleted can come back.
  const fs::path place = IsOnOwnVolume(folder) ? VolumeRoot(folder) : Existing(folder);
  if (Existing(place) != place) return "";  // no volume is mounted there
  OSAL::SystemUtilsImplMac::GetDiskIdentifier(device, place);
  if (device.empty() || !IsOnOwnVolume(folder)) return device;

  disk.GetVolumeGUIDFromDriveLetter(device, uuid);
  // Known means that some stored entry was backed up from this volume. So a second card with an
  // entry of its own doesn't get the files of the first one whose place it took.
  const bool isKnown = std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) {
    return entry.srcPathInfo.volGuid == uuid;
  });
  return isKnown ? "" : device;
}

bool RestoreMgr::Search::IsLocked(const std::string& device) {
  const auto [known, isNew] = locked_.try_emplace(device);
  if (isNew) known->second = disk.IsVolumeLocked(UTF8ToWide(device));
  return known->second;
}

const std::vector<Backup>& RestoreMgr::Search::BackupsOn(const PATH_INFO& volume) {
  const auto [known, isNew] = backups_.try_emplace(volume.volGuid);
  // Without the "::" the name would be that of this method, which hides the free function.
  if (isNew) known->second = ::BackupsOn(disk, volume);
  return known->second;
}

fs::path RestoreMgr::Search::CopyOf(const Entry& entry, const BackupTarget& target) const {
  std::vector<Entry> ofTarget;
  std::copy_if(entries.begin(), entries.end(), std::back_inserter(ofTarget), [&](const Entry& one) {
    return one.targetPathInfo.volGuid == entry.targetPathInfo.volGuid;
  });
  return VolumeFolders(target, ofTarget).CopyOf(entry.srcPathInfo);
}

bool RestoreMgr::Search::IsShared(const std::string& folder) const {
  // The folder is itself in the list and counts once. Of Documents, Documents/Work and Pictures,
  // the first two come to 2 and are shared; Pictures comes to 1.
  return std::count_if(folders.begin(), folders.end(),
                       [&](const std::string& other) { return Overlap(folder, other); }) > 1;
}

RestoreMgr::RestoreMgr(const ICPLManager& platform, const std::atomic<bool>& stop)
    : platform_(platform), stop_(stop), disk_(DiskObject(platform)) {}

std::vector<std::string> RestoreMgr::GetVolumeGUIDs(const Volumes& volumes) const {
  std::vector<std::string> uuids;
  for (const BRFeatMsg::VOLUME_INFO& volume : volumes) {
    std::string& uuid = uuids.emplace_back();
    for (const BRFeatMsg::VOLUME_INFO& inner : volume.apfsVolList) {
      disk_->GetVolumeGUIDFromDriveLetter(DeviceOf(inner), uuid);
    }
    if (volume.apfsVolList.empty()) disk_->GetVolumeGUIDFromDriveLetter(DeviceOf(volume), uuid);
  }
  return uuids;
}

std::vector<Entry> RestoreMgr::FoldersOn(const std::string& serialNumber,
                                         const std::string& targetGuid) const {
  std::vector<Entry> folders = BRPrefMgr().GetRestoreListForCurrentVolume(serialNumber, targetGuid);
  // Without a stored list, as for a disk that was used with another Mac, the folders are gathered
  // from the backups themselves.
  if (folders.empty()) folders = BackedUpOn(targetGuid);
  return FilterEligibleRestorePaths(serialNumber, targetGuid, folders);
}

std::vector<Entry> RestoreMgr::BackedUpOn(const std::string& targetGuid) const {
  std::vector<Entry> folders;
  for (const auto& [target, isOfThisMac] : BackupsOn(*disk_, {"", "", targetGuid})) {
    for (const PATH_INFO& folder : FoldersIn(*disk_, target, isOfThisMac)) {
      Entry& entry = folders.emplace_back();
      entry.targetPathInfo = {target.device, "", targetGuid};
      entry.srcPathInfo = folder;
    }
  }
  return folders;
}

std::vector<Entry> RestoreMgr::FilterEligibleRestorePaths(const std::string& serialNumber,
                                                          const std::string& targetGuid,
                                                          const std::vector<Entry>& entries) const {
  std::vector<Entry> sorted = entries, outermost;
  // A folder comes before all that lies in it, so one pass is enough: the folders around an entry
  // have been seen before it. Of equal paths, the one given first stays first.
  std::stable_sort(sorted.begin(), sorted.end(), [](const Entry& one, const Entry& other) {
    return fs::path(one.srcPathInfo.path) < fs::path(other.srcPathInfo.path);
  });
  for (const Entry& entry : sorted) {
    const bool isInside = std::any_of(outermost.begin(), outermost.end(), [&](const Entry& outer) {
      return Covers(*disk_, outer.srcPathInfo, entry.srcPathInfo);
    });
    if (!isInside) {
      outermost.push_back(entry);
    } else {
      // This also changes the stored list, so merely asking for the folders can alter the
      // preferences.
      BRPrefMgr().RemoveFolderFromRestoreList(serialNumber, targetGuid, entry.srcPathInfo);
    }
  }
  return outermost;
}

bool RestoreMgr::ValidateAndGetRestoreInformation(std::vector<Entry>& entries,
                                                  const BRFeatMsg::BASIC_DEVICE_INFO& targetDrive,
                                                  const BRFeatMsg::BASIC_DEVICE_INFO& sourceDrive,
                                                  const std::set<std::string>& otherVolumes) {
  Search search(*disk_, entries);
  search.targetGuids = GetVolumeGUIDs(targetDrive.volInfoList);
  const std::vector<std::string> devices = sourceDrive.Devices();
  search.sourceDevices = {devices.begin(), devices.end()};
  items_.clear();
  unreadable_.clear();

  const auto isElsewhere = [&](Entry& entry) {
    const Search::Place place = search.PlaceOf(entry.srcPathInfo);
    entry.srcDriveLetter = place.device;
    // A device in neither set keeps its entry, though Validate gets no further with it than
    // RESTORE_OTHER_SOURCE. One in `otherVolumes` loses it, unless it is on the source drive, too.
    const bool isAway = place.device.empty() || (!search.sourceDevices.count(place.device) &&
                                                 otherVolumes.count(place.device));
    // All folders must be listed before the first Validate, because IsShared looks through them to
    // decide whether unchanged files are collected.
    if (!isAway) search.folders.push_back(place.path);
    return isAway;
  };
  entries.erase(std::remove_if(entries.begin(), entries.end(), isElsewhere), entries.end());
  for (Entry& entry : entries) entry.restoreVolumeStatus = Validate(entry, search);
  // Only after the last comparison, because an unchanged file still has to beat older copies from
  // entries that come later; and before the sums, in which it must not count.
  DropUnchanged();
  AddToInnerFolders(entries, search);
  CountFiles(entries);
  return !stop_;
}

eRESTORE_VOLUME_STATUS RestoreMgr::Validate(Entry& entry, Search& search) {
  const std::vector<std::string>& guids = search.targetGuids;
  const std::string& volume = entry.targetPathInfo.volGuid;
  // The checks run in this order, and the first that fails decides the status. The paths in the
  // entry stay as stored unless the last step, the comparison, is reached.
  if (std::find(guids.begin(), guids.end(), volume) == guids.end()) return RESTORE_OTHER_TARGET;

  const std::vector<Backup>& backups = search.BackupsOn(entry.targetPathInfo);
  if (backups.empty() || search.IsLocked(backups.front().target.device)) return RESTORE_NO_COPY;
  fs::path copy;
  // The first backup with a copy that can be opened is used. Each try overwrites `copy`, so
  // afterwards it belongs to the one found.
  const auto backup = std::find_if(backups.begin(), backups.end(), [&](const Backup& each) {
    copy = search.CopyOf(entry, each.target);
    return static_cast<bool>(OpenFolder(Tree::kCopies, copy));
  });
  if (backup == backups.end()) {
    TP_LOG_AS("ValidateAndGetRestoreInformation", kModule, Failure,
              "Failed to check path existence: " << std::generic_category().message(errno));
    return RESTORE_NO_COPY;
  }

  const std::string& device = entry.srcDriveLetter;
  if (!search.sourceDevices.count(device) || search.IsLocked(device)) return RESTORE_OTHER_SOURCE;
  // Not earlier: CopyOf needs the path under which the folder was stored. From here on the entry
  // has the path where it is now.
  entry.srcPathInfo.path = search.PlaceOf(entry.srcPathInfo).path;
  entry.targetPathInfo.path = copy;
  return CompareAndGetRestoreList(entry, *backup, search) ? RESTORE_POSSIBLE
                                                          : RESTORE_NOT_COMPARABLE;
}

bool RestoreMgr::CompareAndGetRestoreList(const Entry& entry, const Backup& backup,
                                          Search& search) {
  // The items that are offered share this one, so it stays when the caller's list changes, and its
  // UUID can differ from that in `entry`.
  const auto shared = std::make_shared<Entry>(entry);
  // Of the volume to which it goes: that may have come in place of its own.
  disk_->GetVolumeGUIDFromDriveLetter(entry.srcDriveLetter, shared->srcPathInfo.volGuid);
  FolderComparison comparison(platform_, Tree::kCopies, stop_);
  // Each volume has an entry of its own, and older backups have the system's folder.
  for (const char* folder : {"/Volumes", kSystemFolder}) {
    comparison.Exclude(GetBackupDestPath(folder, backup.target.root));
  }
  if (removesLeftBehind_ && backup.isOfThisMac) comparison.RemoveLeftBehind();
  // Only where another entry has the same files can an older copy compete with an original that is
  // up to date; otherwise there is nothing to keep away.
  if (search.IsShared(entry.srcPathInfo.path)) comparison.CollectUnchanged();
  const fs::path database = FileSelection::RecordDatabase(backup.target);
  const bool hasRecords = backup.isOfThisMac && access(database.c_str(), R_OK) == 0;
  BRDBMgr& records = search.records.try_emplace(database, *disk_, database).first->second;
  const bool isCompared = comparison.CompareFolder(
      entry.targetPathInfo.path, entry.srcPathInfo.path, [&](FolderChanges&& changes) {
        // What is taken out here never reaches the map, so it can't keep another entry's copy of
        // the same file from being offered.
        LeaveOutRecords(changes, database.filename());
        LeaveOutOldBackups(changes, backup.target.topFolder, database.filename());
        // Asked with the UUID in the entry, not the one in `shared`: that may be of a volume that
        // came later, to which the records don't belong.
        if (hasRecords) LeaveOutHalfCopies(changes, entry.srcPathInfo.volGuid, records);
        OfferAll(shared, changes);
        return true;
      });
  const std::vector<fs::path>& unreadable = comparison.unreadable();
  unreadable_.insert(unreadable_.end(), unreadable.begin(), unreadable.end());
  return isCompared;
}

uint64_t RestoreMgr::UnreadableIn(const std::string& sourceFolder) const {
  return std::count_if(unreadable_.begin(), unreadable_.end(),
                       [&](const fs::path& place) { return Overlap(place, sourceFolder); });
}

void RestoreMgr::OfferAll(const std::shared_ptr<const Entry>& entry, const FolderChanges& changes) {
  // No file would bring back an empty folder, so it is an item of its own. Having no time, it
  // loses to a dated file.
  if (changes.isEmpty) Offer(changes.counterpart, {entry, changes.folder, 0, {}, true, true});
  for (const bool isUnchanged : {false, true}) {
    for (const FolderChanges::File& file : isUnchanged ? changes.unchanged : changes.files) {
      Offer(changes.counterpart / file.name, {entry, changes.folder / file.name, file.size,
                                              file.modifiedTime, file.isNew, false, isUnchanged});
    }
  }
}

void RestoreMgr::Offer(const fs::path& destination, Item item) {
  // One destination has one item, whichever entry offers it. The folder is noted even when its
  // copy loses, since the file comes back with that folder, too.
  Item& known = items_.try_emplace(destination, item).first->second;
  known.folders.insert(item.entry->srcPathInfo.path);
  // The later time wins, then the larger size; in a tie the first stays. 4 KB from 11:00 beat 5 KB
  // from 10:00.
  const auto rank = [](const Item& each) { return std::tie(each.modifiedTime, each.size); };
  if (!(rank(known) < rank(item))) return;
  item.folders = std::move(known.folders);
  known = std::move(item);
}

// They were only there to keep older copies from being offered.
void RestoreMgr::DropUnchanged() {
  for (auto next = items_.begin(); next != items_.end();) {
    const auto item = next++;
    if (item->second.isUnchanged) items_.erase(item);
  }
}

// With a folder comes all that any backup has of it, also what only the one around it has.
void RestoreMgr::AddToInnerFolders(const std::vector<Entry>& entries, const Search& search) {
  for (const Entry& entry : entries) {
    const std::string& folder = entry.srcPathInfo.path;
    // Other entries may still have the path as it was stored, not the one by which the items are
    // sorted.
    if (entry.restoreVolumeStatus != RESTORE_POSSIBLE || !search.IsShared(folder)) continue;
    // Behind its "/": "Documents copy" comes before what is in "Documents".
    for (auto item = items_.lower_bound((fs::path(folder) / "").native());
         item != items_.end() && IsBelow(item->first, folder); ++item) {
      // If only the backup of /Users/ann has Documents/a.txt, that file now belongs to the chosen
      // /Users/ann/Documents as well, and is counted with it.
      item->second.folders.insert(folder);
    }
  }
}

void RestoreMgr::CountFiles(std::vector<Entry>& entries) const {
  struct Sum {
    uint64_t bytes = 0, files = 0;
  };
  std::map<std::string, Sum> sums;
  for (const auto& [destination, item] : items_) {
    if (item.isFolder) continue;
    for (const std::string& folder : item.folders) {
      // A file that belongs to two folders counts in full for both, so the sums of overlapping
      // entries don't add up to the total.
      Sum& sum = sums[folder];
      sum.bytes += item.size;
      ++sum.files;
    }
  }
  for (Entry& entry : entries) {
    if (entry.restoreVolumeStatus != RESTORE_POSSIBLE) continue;
    entry.restoreSize = sums[entry.srcPathInfo.path].bytes;
    entry.restoreFileCount = sums[entry.srcPathInfo.path].files;
  }
}

FileChangesBySource RestoreMgr::GetModifiedFiles() const {
  FileChangesBySource files;
  for (const auto& [destination, item] : items_) {
    // New files overwrite nothing. Empty folders count as new and are passed over here, too.
    if (item.isNew) continue;
    for (const std::string& folder : item.folders) {
      FileChange& file = files[folder].emplace_back();
      file.rootPath = folder;
      // The path is that of the copy, whereas the UUID is that of the volume to which it goes.
      file.filePath = item.copy;
      file.volumeGuid = item.entry->srcPathInfo.volGuid;
      file.fileInfo.size = item.size;
      file.fileInfo.modifiedTime = item.modifiedTime;
    }
  }
  return files;
}
