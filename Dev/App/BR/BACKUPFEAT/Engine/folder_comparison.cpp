#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// Nobody works so far down. But others may have put such a tree there, and each level takes longer
// to reach than the one above.
constexpr unsigned kDeepest = 256;

// FAT knows no dates before 1980.
constexpr FileTime k1981(std::chrono::hours(4018 * 24));
constexpr std::chrono::microseconds kBetweenZones = std::chrono::minutes(15);

bool HasFraction(FileTime time) {
  return time.time_since_epoch() % std::chrono::seconds(1) != std::chrono::microseconds(0);
}

// As FAT does, and as cameras do on exFAT: after summer time, or elsewhere, the same file has
// another date.
bool KeepsLocalTime(const fs::path& folder) {
  mac::StatFs volume;
  return mac::statfs(folder, volume) &&
         (volume.f_fstypename == "msdos" || volume.f_fstypename == "exfat");
}

void TakeRightsFrom(const Folder& copy, mode_t original) {
  constexpr mode_t kOthers = 077;
  struct stat state;
  if (!copy || fstat(copy.descriptor(), &state) != 0) return;
  const mode_t tooMany = state.st_mode & ~original & kOthers;
  if (tooMany != 0) fchmod(copy.descriptor(), state.st_mode & 07777 & ~tooMany);
}

void TakeRightsOfFoldersAbove(fs::path folder, fs::path copy) {
  while ((folder = folder.parent_path()).has_relative_path()) {
    copy = copy.parent_path();
    struct stat state;
    if (stat(folder.c_str(), &state) == 0) {
      TakeRightsFrom(OpenFolder(Tree::kCopies, copy), state.st_mode);
    }
  }
}

// A file system may list a name in another form than the one that it was given, but finds the file
// by either. So a copy takes the name under which its original is listed. The number of an original
// alone doesn't tell which one it is: links share it, and so may all empty files.
void TakeNamesOfOriginals(FolderContainer& copies, const fs::path& copied,
                          const FolderContainer& originals, const fs::path& original) {
  std::multimap<ino_t, std::string> unpaired;
  for (const auto& [name, file] : originals.files) {
    if (!copies.files.count(name)) unpaired.emplace(file.number, name);
  }
  if (unpaired.empty()) return;
  const Folder from = OpenFolder(Tree::kCopies, copied),
               to = OpenFolder(Tree::kOriginals, original);
  std::vector<decltype(copies.files)::node_type> paired;
  for (auto next = copies.files.begin(); from && to && next != copies.files.end();) {
    const auto copy = next++;
    struct stat state;
    if (originals.files.count(copy->first) || !StateOf(Tree::kOriginals, to, copy->first, state)) {
      continue;
    }
    const auto [first, end] = unpaired.equal_range(state.st_ino);
    const auto name = std::find_if(first, end, [&](const auto& listed) {
      return StateOf(Tree::kCopies, from, listed.second, state) &&
             state.st_ino == copy->second.number;
    });
    if (name == end) continue;
    paired.push_back(copies.files.extract(copy));
    paired.back().key() = name->second;
    unpaired.erase(name);
  }
  for (auto& copy : paired) copies.files.insert(std::move(copy));
}

}  // namespace

bool Differs(Tree tree, const FileInfo& file, const FileInfo& other, bool inLocalTime) {
  using namespace std::chrono;
  if (file.size != other.size) return true;
  const auto [older, newer] = std::minmax(file.modifiedTime, other.modifiedTime);
  if (newer < k1981) return false;

  const FileInfo& copy = tree == Tree::kCopies ? file : other;
  // Some file systems keep times in steps of 2 seconds, those that know fractions in 10 ms. Some
  // programs that move files cut fractions off.
  const bool isExact = HasFraction(copy.modifiedTime) && HasFraction(older);
  const milliseconds tolerance(isExact ? 10 : 2000);
  microseconds apart = newer - older;
  if (inLocalTime && !isExact && apart < hours(24) - tolerance) {
    apart %= kBetweenZones;
    apart = std::min(apart, kBetweenZones - apart);
  }
  return apart > tolerance;
}

FolderContainer::FolderContainer(ICPLDisk& disk, Tree tree, const Folder& folder,
                                 const fs::path& path) {
  struct stat state;
  if (fstat(folder.descriptor(), &state) == 0) rights = state.st_mode;
  const std::string prefix = path.native() + (path.has_filename() ? "/" : "");
  const std::vector<std::string> names = folder.List();
  unreadable = errno != 0;  // the list isn't whole
  for (const std::string& name : names) {
    if (IsUnfinishedFile(name)) unfinished.push_back(name);
    if (!disk.IsPathEligible(tp_strutils::UTF8ToWide(prefix + name))) continue;

    if (!StateOf(tree, folder, name, state)) {
      // Gone meanwhile, or a link to nothing, or one that isn't followed.
      unreadable += errno != ENOENT && errno != ENOTDIR && errno != ELOOP;
    } else if (S_ISREG(state.st_mode)) {
      files.emplace(name, File{FileInfo::Of(state), state.st_ino});
    } else if (S_ISDIR(state.st_mode)) {
      subfolders.push_back(name);
    }
  }
}

struct FolderComparison::Search {
  const Visitor& visitor;
  std::mutex mutex;  // one visit at a time
  std::atomic<bool> ended{false};
  ThreadPool pool;
};

FolderComparison::FolderComparison(const ICPLManager& platform, Tree tree,
                                   const std::atomic<bool>& stop)
    : disk_(DiskObject(platform)), tree_(tree), stop_(stop) {}

bool FolderComparison::CompareFolder(const fs::path& folder, const fs::path& counterpart,
                                     const Visitor& visitor) {
  if (IsExcluded(folder)) return true;
  inLocalTime_ = KeepsLocalTime(folder) || KeepsLocalTime(counterpart);
  if (takesRights_) TakeRightsOfFoldersAbove(folder, counterpart);
  Search search{visitor, {}, {}, ThreadPool()};
  search.pool.Enqueue([&] { Compare(search, folder, counterpart, true, 0); });
  search.pool.WaitUntilIdle();
  NoteUnreadable(search.pool.failures(), counterpart);
  return !search.ended && !stop_;
}

bool FolderComparison::IsExcluded(const fs::path& folder) const {
  return std::any_of(excluded_.begin(), excluded_.end(), [&](const fs::path& excluded) {
    std::error_code gone;
    return folder.filename() == excluded.filename() && fs::equivalent(folder, excluded, gone);
  });
}

FolderContainer FolderComparison::Entries(Tree tree, const fs::path& path, bool& isThere,
                                          mode_t rights) {
  const Folder folder = OpenFolder(tree, path);
  isThere = static_cast<bool>(folder);
  if (!folder) {
    FolderContainer none;
    none.unreadable = errno != ENOENT;
    if (errno != ENOENT)
      TP_LOG_AS("Scan", kModule, Failure, "Scan file error in folder comparison: " << errno);
    return none;
  }
  if (takesRights_ && tree == Tree::kCopies) TakeRightsFrom(folder, rights);
  FolderContainer entries(*disk_, tree, folder, path);
  for (const std::string& name : entries.unfinished) {
    if (removesLeftBehind_ && IsLeftBehind(name)) unlinkat(folder.descriptor(), name.c_str(), 0);
  }
  return entries;
}

void FolderComparison::NoteUnreadable(uint64_t count, const fs::path& counterpart) {
  const std::lock_guard lock(mutex_);
  unreadable_.insert(unreadable_.end(), count, counterpart);
}

bool FolderComparison::HidesInItsPlace(const fs::path& counterpart) const {
  return tree_ == Tree::kCopies && !disk_->IsPathEligible(tp_strutils::UTF8ToWide(counterpart));
}

void FolderComparison::Compare(Search& search, const fs::path& folder, const fs::path& counterpart,
                               bool mayHaveCounterpart, unsigned depth) {
  if (search.ended || stop_) return;
  bool isThere = false;
  FolderContainer entries = Entries(tree_, folder, isThere);
  NoteUnreadable(entries.unreadable, counterpart);
  if (!isThere && entries.unreadable == 0) missesFolders_ = true;
  if (!isThere) return;
  bool hasCounterpart = false;
  const FolderContainer others =
      mayHaveCounterpart ? Entries(Other(tree_), counterpart, hasCounterpart, entries.rights)
                         : FolderContainer();
  if (tree_ == Tree::kCopies) TakeNamesOfOriginals(entries, folder, others, counterpart);

  FolderChanges changes{folder, counterpart, {}, {}, false, inLocalTime_};
  for (const auto& [name, info] : entries.files) CompareFile(name, info, others, changes);
  changes.isEmpty = !hasCounterpart && entries.files.empty() && entries.subfolders.empty();
  for (const std::string& name : entries.subfolders) {
    Enter(search, folder / name, counterpart / name, hasCounterpart, depth + 1);
  }

  if (changes.files.empty() && changes.unchanged.empty() && !changes.isEmpty) return;
  std::lock_guard lock(search.mutex);
  if (!search.ended && !search.visitor(std::move(changes))) search.ended = true;
}

void FolderComparison::CompareFile(const std::string& name, const FolderContainer::File& file,
                                   const FolderContainer& others, FolderChanges& changes) const {
  const auto other = others.files.find(name);
  const bool isNew = other == others.files.end();
  const bool changed = isNew || Differs(tree_, file, other->second, inLocalTime_);
  if (!changed && !collectsUnchanged_) return;
  if (isNew && HidesInItsPlace(changes.counterpart / name)) return;
  (changed ? changes.files : changes.unchanged)
      .push_back({name, file.size, file.modifiedTime, isNew, file.number});
}

void FolderComparison::Enter(Search& search, const fs::path& folder, const fs::path& counterpart,
                             bool mayHaveCounterpart, unsigned depth) {
  if (IsExcluded(folder) || HidesInItsPlace(counterpart)) return;
  if (depth > kDeepest) return NoteUnreadable(1, counterpart);
  search.pool.Enqueue([this, &search, folder, counterpart, mayHaveCounterpart, depth] {
    Compare(search, folder, counterpart, mayHaveCounterpart, depth);
  });
}
