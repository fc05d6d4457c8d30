#include "Dev/App/BR/BACKUPFEAT/Engine/folder_restore.h"

#include <algorithm>
#include <set>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "mac/disks.h"

namespace fs = ghc::filesystem;

using Entry = BRCommon::RESTORE_INFO;

namespace {

using Items = std::vector<std::pair<fs::path, const RestoreMgr::Item*>>;
using ItemsOfEntries = std::map<std::shared_ptr<const Entry>, Items>;
using Folders = std::set<std::string>;

constexpr size_t kFilesAtOnce = 1000;

// A message may come without the UUIDs.
bool IsSame(const PATH_INFO& named, const PATH_INFO& offered) {
  return named.path == offered.path && (named.volGuid.empty() || named.volGuid == offered.volGuid);
}

bool IsOffered(const Entry& folder, const std::vector<Entry>& offered) {
  return std::any_of(offered.begin(), offered.end(), [&](const Entry& entry) {
    return entry.restoreVolumeStatus == RESTORE_POSSIBLE &&
           IsSame(folder.srcPathInfo, entry.srcPathInfo) &&
           IsSame(folder.targetPathInfo, entry.targetPathInfo);
  });
}

struct ChosenFile {
  FileInfo copy;  // as it was listed: a backup may have replaced it since
  bool isOffered = false;
};
using ChosenFiles = std::map<std::string, ChosenFile>;  // by the paths of their copies

// A file may stand in the lists of several folders: one "no" is enough.
ChosenFiles ChosenIn(const Folders& sources, const FileChangesBySource& files) {
  ChosenFiles chosen;
  std::set<std::string> skipped;
  for (const auto& [source, listed] : files) {
    if (!sources.count(source)) continue;
    for (const FileChange& file : listed) {
      if (file.isSkip) {
        skipped.insert(file.filePath);
      } else {
        chosen.insert({file.filePath, {file.fileInfo}});
      }
    }
  }
  for (const std::string& copy : skipped) chosen.erase(copy);
  return chosen;
}

// Whether the file is as the user wants it, say since an earlier run has brought it back.
bool IsBack(const fs::path& copy, const FileInfo& chosen, const std::vector<Entry>& offered) {
  return std::any_of(offered.begin(), offered.end(), [&](const Entry& entry) {
    const fs::path copies = entry.targetPathInfo.path;
    if (entry.restoreVolumeStatus != RESTORE_POSSIBLE || !IsBelow(copy, copies)) return false;
    const fs::path file = entry.srcPathInfo.path / copy.lexically_relative(copies);
    const Folder folder = OpenFolder(Tree::kOriginals, file.parent_path());
    struct stat state;
    if (!folder || !StateOf(Tree::kOriginals, folder, file.filename(), state)) return false;
    return !Differs(Tree::kCopies, chosen, FileInfo::Of(state));
  });
}

// All that the folders lack, and the chosen files.
ItemsOfEntries Choose(const Folders& sources, const RestoreOrder& order,
                      const std::vector<Entry>& offered, const RestoreMgr& restore,
                      RunProgress& progress) {
  ChosenFiles chosen = ChosenIn(sources, order.chosenFiles);
  ItemsOfEntries itemsOf;
  for (const auto& [destination, item] : restore.items()) {
    const bool isWanted = std::any_of(item.folders.begin(), item.folders.end(),
                                      [&](const auto& folder) { return sources.count(folder); });
    if (!isWanted) continue;
    const auto file = chosen.find(item.copy);
    const bool isChosen = file != chosen.end() && file->second.copy.size == item.size &&
                          file->second.copy.modifiedTime == item.modifiedTime;
    if (isChosen) file->second.isOffered = true;
    if (!item.isNew && !isChosen) continue;
    itemsOf[item.entry].emplace_back(destination, &item);
    if (!item.isFolder) progress.Expect(1, item.size);
  }
  for (const auto& [copy, file] : chosen) {
    if (!file.isOffered && !IsBack(copy, file.copy, offered)) progress.FileLeftOut();
  }
  return itemsOf;
}

// They are sorted: most lie in the same folder as the one before.
void CopyItems(FileCopy& copy, Items::const_iterator first, Items::const_iterator end) {
  std::optional<FileCopy::Folders> folders;
  fs::path open;
  for (auto each = first; each != end; ++each) {
    const auto& [destination, item] = *each;
    if (item->isFolder) {
      copy.Open(item->copy, destination);
      continue;
    }
    if (open != destination.parent_path()) {
      open = destination.parent_path();
      folders.reset();
      folders = copy.Open(item->copy.parent_path(), open);
    }
    if (folders) copy.CopyFile(*folders, destination.filename(), item->isNew);
  }
}

// Gives the mount points of the volumes to which it has copied.
std::set<std::string> CopyBack(ICPLDisk& disk, RunProgress& progress, NewWork& newWork,
                               const Entry& entry, const Items& items) {
  const PATH_INFO &source = entry.srcPathInfo, &target = entry.targetPathInfo;
  FileCopy copy(disk, progress, Tree::kCopies, {VolumeRoot(target.path), target.volGuid},
                {VolumeRoot(source.path), source.volGuid}, [](FileChange&&) {});
  copy.Keep(newWork);
  for (size_t first = 0; first < items.size(); first += kFilesAtOnce) {
    copy.Enqueue([&, first] {
      const size_t end = std::min(first + kFilesAtOnce, items.size());
      CopyItems(copy, items.begin() + first, items.begin() + end);
    });
  }
  copy.Finish();
  return copy.volumes();
}

}  // namespace

BRFeatMsg::Error RestoreFolders(const ICPLManager& platform, RunProgress& progress,
                                const RestoreOrder& order, const std::vector<Entry>& offered,
                                const RestoreMgr& restore) {
  Folders sources;
  for (const Entry& folder : order.folders) {
    if (IsOffered(folder, offered)) sources.insert(folder.srcPathInfo.path);
  }
  const bool allOffered =
      std::all_of(order.folders.begin(), order.folders.end(),
                  [&](const Entry& folder) { return sources.count(folder.srcPathInfo.path) != 0; });
  for (const std::string& source : sources) progress.FileLeftOut(restore.UnreadableIn(source));

  const Owned<ICPLDisk> disk = DiskObject(platform);
  NewWork newWork(order.givenAt);
  std::set<std::string> volumes;
  for (const auto& [entry, items] : Choose(sources, order, offered, restore, progress)) {
    volumes.merge(CopyBack(*disk, progress, newWork, *entry, items));
  }
  const bool isWritten = std::all_of(
      volumes.begin(), volumes.end(),
      [](const std::string& mountPoint) { return mac::sync_volume_np(mountPoint) == 0; });
  if (progress.IsEnded()) return progress.Reason();
  const bool isWhole = allOffered && isWritten && progress.leftOutFiles() == 0;
  return isWhole ? BRFeatMsg::kDone : BRFeatMsg::kFailed;
}
