#include "Dev/App/BR/BACKUPFEAT/Engine/volume_backup.h"

#include <algorithm>
#include <cerrno>

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_contents.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/together.h"
#include "mac/disks.h"

namespace fs = ghc::filesystem;
using tp_strutils::UTF8ToWide;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// What one thread copies at a time.
constexpr size_t kFilesAtOnce = 1000;
constexpr uint64_t kBytesAtOnce = 16 << 20;

constexpr int kMostSearches = 4;

BRFeatMsg::Error ErrorOf(int error) {
  if (error == ENOSPC || error == EDQUOT) return BRFeatMsg::kNoSpaceLeft;
  if (error == EROFS) return BRFeatMsg::kVolumeLocked;
  return error == ENOENT ? BRFeatMsg::kInaccessible : BRFeatMsg::kFailed;
}

// Whether another file has its name by now, or none. Some programs save in this way; or else the
// one that was found has got another name.
bool IsReplaced(const Folder& folder, const FolderChanges::File& found) {
  struct stat state;
  return !StateOf(Tree::kOriginals, folder, found.name, state) || state.st_ino != found.number;
}

}  // namespace

VolumeBackup::VolumeBackup(const ICPLManager& platform, const std::string& serialNumber,
                           RunProgress& progress)
    : platform_(platform),
      serialNumber_(serialNumber),
      progress_(progress),
      disk_(DiskObject(platform)) {}

BRFeatMsg::Error VolumeBackup::Find(const BRCommon::BACKUP_INFO& chosen,
                                    const std::set<std::string>& seen) {
  // Each asks the host questions that take their time.
  BRFeatMsg::Error error = BRFeatMsg::kFailed;
  bool areChosen = false;
  RunTogether(kModule, {[&] { error = FindTarget(chosen.targetVolInfo); },
                        [&] {
                          ChooseSources(chosen.backupFolderInfo, seen);
                          areChosen = true;
                        }});
  if (error != BRFeatMsg::kDone) return error;
  if (!areChosen) return BRFeatMsg::kFailed;
  if (sources_.empty() && !chosen.backupFolderInfo.srcFolderList.empty()) {
    return hasLockedSource_ ? BRFeatMsg::kVolumeLocked : BRFeatMsg::kInaccessible;
  }
  KeepOnOffer();
  if (!OwnPlaces()) return ErrorOf(errno);
  EnterInRestoreList();
  types_ = chosen.backupFolderInfo.mimeTypes;
  FileSelection selection(*disk_, target_, types_);
  for (Source& source : sources_) Search(source, selection);
  return progress_.IsEnded() ? progress_.Reason() : BRFeatMsg::kDone;
}

BRFeatMsg::Error VolumeBackup::FindTarget(const PATH_INFO& volume) {
  const std::optional<BackupTarget> target = ::FindTarget(*disk_, volume);
  const std::string& name = volume.volGuid.empty() ? volume.path : volume.volGuid;
  if (disk_->IsVolumeLocked(UTF8ToWide(name))) return BRFeatMsg::kVolumeLocked;
  if (!target) return BRFeatMsg::kInaccessible;
  if (disk_->IsReadOnlyMountPoint(UTF8ToWide(target->device))) return BRFeatMsg::kVolumeLocked;
  target_ = *target;
  if (MakeBackupRoot(target_)) return BRFeatMsg::kDone;
  const BRFeatMsg::Error error = ErrorOf(errno);
  TP_LOG(kModule, Failure, "Failed to create directory, error: " << errno);
  return error;
}

// Those that are there and can be read, without folders inside others. A card or another disk may
// be away; but a folder of the start-up disk that is missing was renamed or deleted.
void VolumeBackup::ChooseSources(BRCommon::BACKUP_FOLDER_INFO chosen,
                                 const std::set<std::string>& seen) {
  std::vector<PATH_INFO>& folders = chosen.srcFolderList;
  UpdateSourceVolumeGUID(*disk_, chosen);
  const std::vector<PATH_INFO> gone = FollowVolumes(*disk_, folders);
  TakeVolumesInPlace(*disk_, folders);
  std::sort(folders.begin(), folders.end(),
            [](const PATH_INFO& one, const PATH_INFO& other) { return one.path < other.path; });

  std::map<std::string, bool> locked;
  for (PATH_INFO& folder : folders) {
    while (folder.path.size() > 1 && folder.path.back() == '/') folder.path.pop_back();
    const bool isCovered = std::any_of(sources_.begin(), sources_.end(), [&](const Source& source) {
      // Not so for a link that leads elsewhere: it is passed over, unless it is chosen itself.
      return Covers(*disk_, source.folder, folder) &&
             GetFolderRelation(source.folder.path, folder.path) <= FR_CONTAINS;
    });
    if (isCovered || folder.path.empty()) continue;
    const auto [volume, isNew] = locked.try_emplace(folder.volGuid);
    if (isNew) volume->second = disk_->IsVolumeLocked(UTF8ToWide(folder.volGuid));
    if (volume->second) {
      hasLockedSource_ = true;
    } else if (IsWholePath(folder.path) && IsStillMounted(*disk_, folder.volGuid, folder.path)) {
      sources_.push_back({folder, {}});
    } else {
      progress_.FileLeftOut();
    }
  }
  for (const PATH_INFO& folder : gone) {
    const bool isCovered = std::any_of(sources_.begin(), sources_.end(), [&](const Source& source) {
      return Covers(*disk_, source.folder, folder);
    });
    const bool isMissed = seen.count(folder.path) != 0 || IsMissing(folder.path);
    if (isMissed && !isCovered) progress_.FileLeftOut();
  }
}

// What a backup from before has, of which this start-up disk doesn't know.
void VolumeBackup::KeepOnOffer() {
  const BRPrefMgr preferences;
  const std::string& volume = target_.volumeGuid;
  if (!preferences.GetRestoreListForCurrentVolume(serialNumber_, volume).empty()) return;
  const std::vector<PATH_INFO> folders = FoldersIn(*disk_, target_);
  hasUnknownCopies_ = !folders.empty();
  const bool isStored = preferences.AddToRestoreList(serialNumber_, volume, folders);
  if (!isStored) progress_.FileLeftOut();
}

// Leaves out what gets no place of its own there, or needs none yet. False, and errno: the target
// takes nothing.
bool VolumeBackup::OwnPlaces() {
  const BRPrefMgr preferences;
  VolumeFolders folders(
      target_, preferences.GetRestoreListForCurrentVolume(serialNumber_, target_.volumeGuid));
  const auto follow = [&](const std::string& volumeGuid, const std::string& from,
                          const std::string& to) {
    preferences.MoveRestoreFolders(serialNumber_, target_.volumeGuid, volumeGuid, from, to);
  };
  // As after another disk of the same name has died: its copies are still to be found there.
  const auto isYetEmpty = [&](const PATH_INFO& folder) {
    const Folder open = OpenFolder(Tree::kOriginals, folder.path);
    if (!open || !folders.CopyOf(folder).empty()) return false;
    const FolderContainer entries(*disk_, Tree::kOriginals, open, folder.path);
    return entries.files.empty() && entries.subfolders.empty() && entries.unreadable == 0;
  };
  int error = 0;
  const auto hasNone = [&](const Source& source) {
    if (isYetEmpty(source.folder)) return true;
    if (folders.MakeOwn(source.folder, follow)) return false;
    error = errno;
    progress_.FileLeftOut();
    return true;
  };
  sources_.erase(std::remove_if(sources_.begin(), sources_.end(), hasNone), sources_.end());
  errno = error;
  return error == 0 || (ErrorOf(error) == BRFeatMsg::kFailed && !sources_.empty());
}

// A run that is killed leaves nothing that can't be restored. Folders inside the chosen ones need
// no entry of their own any more.
void VolumeBackup::EnterInRestoreList() {
  const BRPrefMgr preferences;
  const std::string& volume = target_.volumeGuid;
  std::vector<PATH_INFO> folders;
  const auto noteStartUpDisk = [&](const PATH_INFO& folder) {
    if (!IsOnOwnVolume(folder.path)) startUpDisks_.insert(folder.volGuid);
  };
  for (const Source& source : sources_) {
    folders.push_back(source.folder);
    noteStartUpDisk(source.folder);
  }
  const bool isStored = preferences.AddToRestoreList(serialNumber_, volume, folders);
  if (!isStored) progress_.FileLeftOut();

  for (const auto& entry : preferences.GetRestoreListForCurrentVolume(serialNumber_, volume)) {
    const PATH_INFO& listed = entry.srcPathInfo;
    noteStartUpDisk(listed);
    const bool isInside = std::any_of(folders.begin(), folders.end(), [&](const PATH_INFO& folder) {
      return folder.path != listed.path && Covers(*disk_, folder, listed);
    });
    if (isInside) preferences.RemoveFolderFromRestoreList(serialNumber_, volume, listed);
  }
}

void VolumeBackup::Search(Source& source, FileSelection& selection) {
  const eFOLDER_RELATION toBackups = GetFolderRelation(source.folder.path, target_.topFolder);
  if (toBackups == FR_SAME || toBackups == FR_INSIDE) return;  // it would be copied into itself

  FolderComparison comparison(platform_, Tree::kOriginals, progress_.stop());
  ExcludeBackups(comparison, target_, source.folder.path);
  comparison.RemoveLeftBehind();
  comparison.TakeRights();
  std::error_code unreadable;
  const bool hasRecords = fs::exists(FileSelection::RecordDatabase(target_), unreadable);
  if (!hasRecords || hasUnknownCopies_) comparison.CollectUnchanged();
  const bool mayReplaceLost = hasRecords && !IsOnOwnVolume(source.folder.path);

  const fs::path copy = GetBackupDestPath(source.folder.path, target_.root);
  comparison.CompareFolder(source.folder.path, copy, [&](FolderChanges&& changes) {
    selection.Apply(changes, source.folder.volGuid);
    if (mayReplaceLost) selection.KeepLostCopies(changes, startUpDisks_);
    changes.TakeOut([&](const FolderChanges::File& file) {
      return leftOut_.count(changes.folder / file.name) != 0;
    });
    if (changes.files.empty() && changes.unchanged.empty() && !changes.isEmpty) return true;
    uint64_t bytes = 0;
    for (const FolderChanges::File& file : changes.files) bytes += file.size;
    progress_.Expect(changes.files.size(), bytes);
    source.changes.push_back(std::move(changes));
    return true;
  });
  progress_.FileLeftOut(comparison.unreadable().size());
  // By then it may have gone, or another card may have come in its place.
  source.missesSome = comparison.missesFolders() ||
                      !fs::exists(VolumeRoot(source.folder.path), unreadable) ||
                      !IsStillMounted(*disk_, source.folder.volGuid, source.folder.path);
}

void VolumeBackup::SearchAgain() {
  FileSelection selection(*disk_, target_, types_);
  for (Source& source : sources_) {
    const PATH_INFO& folder = source.folder;
    std::error_code unreadable;
    source.changes.clear();
    // Once it is copied, a card may be ejected.
    const bool isThere =
        IsStillMounted(*disk_, folder.volGuid, folder.path) && fs::exists(folder.path, unreadable);
    if (isThere || source.missesSome) Search(source, selection);
  }
}

BRFeatMsg::Error VolumeBackup::Copy() {
  int misses = 0, replacements = 0;
  while (!CopyFound()) {
    if (++(MissesSome() ? misses : replacements) == kMostSearches) {
      // What is saved all the time is always replaced, and copied all the same.
      if (MissesSome()) progress_.FileLeftOut();
      break;
    }
    SearchAgain();
  }
  const bool isWritten = mac::sync_volume_np(target_.mountPoint) == 0;
  const BRFeatMsg::Error error = isWritten ? BRFeatMsg::kDone : ErrorOf(errno);
  if (!isWritten && error != BRFeatMsg::kFailed) progress_.End(error);
  return progress_.IsEnded() ? progress_.Reason() : error;
}

// False: some had gone when their turn came, or others had their names.
bool VolumeBackup::CopyFound() {
  hasReplaced_ = false;
  RecordWriter records(*disk_, FileSelection::RecordDatabase(target_));
  for (Source& source : sources_) {
    // Nothing is read from it any more, so it may have left.
    if (source.changes.empty() && !source.missesSome) continue;
    const PATH_INFO& folder = source.folder;
    FileCopy copy(*disk_, progress_, Tree::kOriginals, {VolumeRoot(folder.path), folder.volGuid},
                  {target_.root, target_.volumeGuid},
                  [&](FileChange&& file) { records.Add(std::move(file)); });
    for (const FolderChanges& changes : source.changes) {
      for (const FolderChanges::File& file : changes.unchanged) {
        records.Add({"",
                     changes.folder / file.name,
                     folder.volGuid,
                     false,
                     {file.size, file.modifiedTime, "", ""}});
      }
      CopyFolder(copy, changes);
    }
    copy.Finish();
    leftOut_.insert(copy.leftOut().begin(), copy.leftOut().end());
    source.missesSome = source.missesSome || copy.missesOriginals();
  }
  return !(MissesSome() || hasReplaced_) || progress_.IsEnded();
}

bool VolumeBackup::MissesSome() const {
  return std::any_of(sources_.begin(), sources_.end(),
                     [](const Source& source) { return source.missesSome; });
}

void VolumeBackup::CopyFolder(FileCopy& copy, const FolderChanges& changes) {
  if (changes.isEmpty) {
    copy.Enqueue([&] { copy.Open(changes.folder, changes.counterpart); });
  }
  for (auto first = changes.files.begin(); first != changes.files.end();) {
    auto end = first;
    for (uint64_t bytes = 0; end != changes.files.end() && bytes < kBytesAtOnce &&
                             end - first < static_cast<ptrdiff_t>(kFilesAtOnce);
         ++end) {
      bytes += end->size;
    }
    copy.Enqueue([=, &copy, &changes] {
      const auto folders = copy.Open(changes.folder, changes.counterpart);
      if (!folders) return;
      for (auto file = first; file != end; ++file) {
        copy.CopyFile(*folders, file->name, file->isNew, file->keepsCopy);
        if (IsReplaced(folders->from, *file)) hasReplaced_ = true;
      }
    });
    first = end;
  }
}
