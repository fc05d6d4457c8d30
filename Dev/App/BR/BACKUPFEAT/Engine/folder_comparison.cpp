#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <mutex>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// File systems keep times in steps of up to 2 seconds.
constexpr std::chrono::seconds kTolerance{2};

bool StateOf(const std::string& path, struct stat& state) {
  return stat(path.c_str(), &state) == 0;
}

FileInfo InfoOf(const struct stat& state) {
  FileInfo info;
  info.size = static_cast<uint64_t>(state.st_size);
  info.modifiedTime = FileTime(std::chrono::seconds(state.st_mtim.tv_sec) +
                               std::chrono::microseconds(state.st_mtim.tv_nsec / 1000));
  return info;
}

bool IsLink(const std::string& path) {
  struct stat state;
  return lstat(path.c_str(), &state) == 0 && S_ISLNK(state.st_mode);
}

// A file that is older than its copy counts as unchanged.
bool Differs(const FileInfo& file, const FileInfo& other) {
  return file.size != other.size || file.modifiedTime - other.modifiedTime > kTolerance;
}

}  // namespace

bool FolderContainer::Scan(ICPLDisk& disk, const fs::path& folder) {
  const std::unique_ptr<DIR, int (*)(DIR*)> listing(opendir(folder.c_str()), closedir);
  if (!listing) {
    if (errno != ENOENT)
      TP_LOG(kModule, Failure, "Scan file error in folder comparison: " << errno);
    return false;
  }
  const std::string prefix = folder.native() + (folder.has_filename() ? "/" : "");
  while (const dirent* entry = readdir(listing.get())) {
    const std::string name = entry->d_name, path = prefix + name;
    if (IsUnfinishedCopy(name)) leftBehind.push_back(name);
    if (!disk.IsPathEligible(tp_strutils::UTF8ToWide(path))) continue;

    struct stat state;
    if (!StateOf(path, state)) continue;  // gone meanwhile, or a link to nothing
    if (S_ISREG(state.st_mode)) {
      files.emplace(name, InfoOf(state));
    } else if (S_ISDIR(state.st_mode) && entry->d_type != DT_LNK && !IsLink(path)) {
      subfolders.push_back(name);
    }
  }
  return true;
}

struct FolderComparison::Search {
  const Visitor& visitor;
  std::mutex mutex;  // one visit at a time
  std::atomic<bool> ended{false};
  ThreadPool pool;
};

FolderComparison::FolderComparison(const ICPLManager& platform, const std::atomic<bool>& stop)
    : disk_(DiskObject(platform)), stop_(stop) {}

bool FolderComparison::CompareFolder(const fs::path& folder, const fs::path& counterpart,
                                     const Visitor& visitor) {
  if (IsExcluded(folder)) return true;
  Search search{visitor, {}, {}, ThreadPool()};
  search.pool.Enqueue([&] { Compare(search, folder, counterpart, true); });
  search.pool.WaitUntilIdle();
  return !search.ended && !stop_;
}

bool FolderComparison::IsExcluded(const fs::path& folder) const {
  return std::any_of(excluded_.begin(), excluded_.end(), [&](const fs::path& excluded) {
    std::error_code gone;
    return folder.filename() == excluded.filename() && fs::equivalent(folder, excluded, gone);
  });
}

FolderContainer FolderComparison::Entries(const fs::path& folder, bool& isThere) {
  FolderContainer entries;
  isThere = entries.Scan(*disk_, folder);
  if (!removesLeftBehind_) return entries;
  for (const std::string& name : entries.leftBehind) unlink((folder / name).c_str());
  return entries;
}

void FolderComparison::Compare(Search& search, const fs::path& folder, const fs::path& counterpart,
                               bool hasCounterpart) {
  if (search.ended || stop_) return;
  bool isThere = false;
  const FolderContainer entries = Entries(folder, isThere);
  if (!isThere) return;
  const FolderContainer others =
      hasCounterpart ? Entries(counterpart, hasCounterpart) : FolderContainer();

  FolderChanges changes;
  for (const auto& [name, info] : entries.files) {
    const auto other = others.files.find(name);
    const bool isNew = other == others.files.end();
    const bool changed = isNew || Differs(info, other->second);
    if (!changed && !collectsUnchanged_) continue;
    (changed ? changes.files : changes.unchanged)
        .push_back({name, info.size, info.modifiedTime, isNew});
  }
  changes.isEmpty = !hasCounterpart && entries.files.empty() && entries.subfolders.empty();

  for (const std::string& name : entries.subfolders) {
    const fs::path subfolder = folder / name;
    if (IsExcluded(subfolder)) continue;
    search.pool.Enqueue([this, &search, subfolder, other = counterpart / name, hasCounterpart] {
      Compare(search, subfolder, other, hasCounterpart);
    });
  }

  if (changes.files.empty() && changes.unchanged.empty() && !changes.isEmpty) return;
  changes.folder = folder;
  changes.counterpart = counterpart;
  std::lock_guard lock(search.mutex);
  if (!search.ended && !search.visitor(std::move(changes))) search.ended = true;
}
