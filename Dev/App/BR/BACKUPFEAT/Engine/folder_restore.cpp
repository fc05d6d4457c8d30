#include "Dev/App/BR/BACKUPFEAT/Engine/folder_restore.h"

#include <algorithm>
#include <set>

#include "mac/disks.h"

namespace fs = ghc::filesystem;

using Entry = BRCommon::RESTORE_INFO;

namespace {

using Items = std::vector<std::pair<fs::path, const RestoreMgr::Item*>>;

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

std::set<std::string> CopiesOf(const FileChangesBySource& chosenFiles) {
  std::set<std::string> copies;
  for (const auto& [source, files] : chosenFiles) {
    for (const FileChange& file : files) {
      if (!file.isSkip) copies.insert(file.filePath);
    }
  }
  return copies;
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

}  // namespace

BRFeatMsg::Error RestoreFolders(const ICPLManager& platform, RunProgress& progress,
                                const std::vector<Entry>& folders,
                                const FileChangesBySource& chosenFiles,
                                const std::vector<Entry>& offered, const RestoreMgr& restore) {
  std::set<std::string> sources;
  for (const Entry& folder : folders) {
    if (IsOffered(folder, offered)) sources.insert(folder.srcPathInfo.path);
  }
  const bool allOffered = std::all_of(folders.begin(), folders.end(), [&](const Entry& folder) {
    return sources.count(folder.srcPathInfo.path) != 0;
  });

  for (const std::string& source : sources) progress.FileLeftOut(restore.UnreadableIn(source));

  const std::set<std::string> chosen = CopiesOf(chosenFiles);
  std::map<std::shared_ptr<const Entry>, Items> itemsOf;
  for (const auto& [destination, item] : restore.items()) {
    const bool isWanted =
        std::any_of(item.folders.begin(), item.folders.end(),
                    [&](const std::string& folder) { return sources.count(folder) != 0; });
    if (!isWanted) continue;
    if (!item.isNew && !chosen.count(item.copy)) continue;
    itemsOf[item.entry].emplace_back(destination, &item);
    if (!item.isFolder) progress.Expect(1, item.size);
  }

  const Owned<ICPLDisk> disk = DiskObject(platform);
  std::set<std::string> volumes;
  for (const auto& [entry, items] : itemsOf) {
    const PATH_INFO &source = entry->srcPathInfo, &target = entry->targetPathInfo;
    FileCopy copy(*disk, progress, Tree::kCopies, {VolumeRoot(target.path), target.volGuid},
                  {VolumeRoot(source.path), source.volGuid}, [](FileChange&&) {});
    for (size_t first = 0; first < items.size(); first += kFilesAtOnce) {
      copy.Enqueue([&copy, &items = items, first] {
        const size_t end = std::min(first + kFilesAtOnce, items.size());
        CopyItems(copy, items.begin() + first, items.begin() + end);
      });
    }
    copy.Finish();
    volumes.insert(copy.volumes().begin(), copy.volumes().end());
  }
  const bool isWritten = std::all_of(
      volumes.begin(), volumes.end(),
      [](const std::string& mountPoint) { return mac::sync_volume_np(mountPoint) == 0; });
  if (progress.IsEnded()) return progress.Reason();
  const bool isWhole = allOffered && isWritten && progress.leftOutFiles() == 0;
  return isWhole ? BRFeatMsg::kDone : BRFeatMsg::kFailed;
}
