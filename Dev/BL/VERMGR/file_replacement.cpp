/*
 * Swaps files by renaming folders and files. Run first undoes what earlier runs left, then drops
 * files that are older or have no room. Begin writes the list of new paths and renames `aside_` to
 * `backup_`: from here on the old files count. BackupOldFiles moves them out, ApplyNewFiles moves
 * the new ones in and waits for the disk, and End renames the backup folder back to `aside_`,
 * which makes the new files count. If a step fails, RollbackOldFiles undoes the work, and if the
 * process ends in between, the next RollbackAll does.
 */
#include "Dev/BL/VERMGR/file_replacement.h"

#include <algorithm>
#include <set>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/room.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/versions.h"
#include "Dev/Foun/whole_file.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;

namespace {

// The list of what is new, in the backup folder: paths relative to the libraries, folders before
// what they hold, each with a zero byte behind it. No module has a file of this name.
constexpr const char* kNewFiles = kBackupMark;

// Also a link that leads nowhere.
bool IsThere(const fs::path& path) { return fs::exists(fs::symlink_status(path)); }
// A link to a folder is no folder here: it is moved as a link, and what it leads to stays where it
// is.
bool IsFolder(const fs::path& path) { return fs::is_directory(fs::symlink_status(path)); }

// Its signature says nothing of a file's rights. An archive could bring the product's own download
// program back so that nobody can start it. They aren't touched without need: room.h may have made
// the file a link to one that root owns.
void GiveUsualRights(const fs::path& file) {
  constexpr auto kReadAndStarted = static_cast<fs::perms>(0755);
  if (MayBeUnsigned(file) || fs::status(file).permissions() == kReadAndStarted) return;
  fs::permissions(file, kReadAndStarted);
}

bool Move(const char* function, const char* failure, const fs::path& from, const fs::path& to) {
  std::error_code failed;
  // Replaces a file that is already at `to`, in one step. This is why the rollback can put an old
  // file straight over a new one.
  fs::rename(from, to, failed);
  if (!failed) return true;
  TP_LOG_AS(function, L"VERMGR", Failure,
            failure << ", src: " << from.string() << ", dst: " << to.string()
                    << ", error: " << failed.value());
  return false;
}

bool MakeFolder(const char* function, const char* failure, const fs::path& folder) {
  std::error_code failed;
  // A folder that already exists is no error. A file in its place is one.
  fs::create_directories(folder, failed);
  if (!failed) return true;
  TP_LOG_AS(function, L"VERMGR", Failure,
            failure << ", path: " << folder.string() << " with error" << failed.value());
  return false;
}

// An exception in a step is its failure.
template <class Step>
eFM_Err Guarded(const char* function, const char* what, eFM_Err failure, Step step) try {
  return step();
} catch (const std::exception& e) {
  TP_LOG_AS(function, L"VERMGR", Failure,
            L"std::exception in " << what << " with error [" << e.what() << "]");
  return failure;
}

}  // namespace

// `backup_` bears the module's name before the mark, from which RollbackAll finds the module
// again. `aside_` bears the other mark, so RollbackAll never takes it for a backup that counts.
FileReplacement::FileReplacement(const fs::path& libraries, const std::string& module)
    : libraries_(libraries),
      backup_(libraries / (module + kBackupMark)),
      aside_(libraries / (std::string("old.files") + kStagingMark)) {}

fs::path FileReplacement::GetCopyPath(const fs::path& file) const {
  // With the libraries in /P/Frameworks, "Resources/a.json" belongs in /P/Resources and "m/a.json"
  // in /P/Frameworks/m. A file that is itself called "Resources", without a folder, stays among
  // the libraries.
  const bool isResource = file.has_parent_path() && *file.begin() == "Resources";
  return (isResource ? libraries_.parent_path() : libraries_) / file;
}

eFM_Err FileReplacement::Run(const fs::path& staged, std::vector<fs::path> files) const {
  if (!RollbackAll(libraries_)) return FAIL_BACKUP;
  eFM_Err result = Guarded("BackupOldFiles", "backing up old files", FAIL_BACKUP, [&] {
    if (!LeaveOutWhatIsOlder(staged, files)) return WRONG_VERSION;
    // An empty list here was empty from the start: had older files been left out, a library would
    // have to remain. Such a run succeeds without moving a file, whereas a list emptied for want
    // of room is NO_STAGED_FILES.
    if (!files.empty()) {
      LeaveOutWhatHasNoRoom(staged, files);
      if (files.empty()) return NO_STAGED_FILES;
    }
    if (!Begin(files)) return NO_BACKUP_FOLDER;
    return BackupOldFiles(files) ? kDone : FAIL_BACKUP;
  });
  if (result == kDone) {
    result = Guarded("ApplyNewFiles", "apply new files", UNEXPECTED, [&] {
      const eFM_Err applied = ApplyNewFiles(staged, files);
      // End is called only when each new file is in place and on the disk. If its rename fails,
      // the backup still counts and everything is rolled back.
      return applied != kDone || End() ? applied : FAIL_BACKUP;
    });
  }
  // Its result isn't needed: old files that can't be brought back now stay in the backup folder,
  // and the next Run refuses to start until RollbackAll has succeeded.
  if (result != kDone) RollbackOldFiles();
  RemoveUsedFiles(aside_);
  return result;
}

bool FileReplacement::LeaveOutWhatIsOlder(const fs::path& staged,
                                          std::vector<fs::path>& files) const {
  const auto isOlder = [&](const fs::path& file) {
    // Without a signature there is no version to compare, so such a file is never the older one.
    if (MayBeUnsigned(staged / file)) return false;
    const std::string installed = mac::CodeVersion(GetCopyPath(file));
    const std::string version = mac::CodeVersion(staged / file);
    if (!IsOlder(version, installed)) return false;
    TP_LOG_AS("ApplyNewFiles", L"VERMGR", Failure,
              L"Target version is invalid, path: " << file.string() << L", installed: " << installed
                                                   << L", actual: " << version);
    return true;
  };
  const auto older = std::remove_if(files.begin(), files.end(), isOlder);
  // When nothing was left out, a set without any library is accepted, too.
  if (older == files.end()) return true;
  files.erase(older, files.end());
  // If "a.dylib" is older and "b.json" has no version, only "b.json" remains and the result is
  // false.
  return std::any_of(files.begin(), files.end(),
                     [](const fs::path& file) { return file.extension() == ".dylib"; });
}

void FileReplacement::LeaveOutWhatHasNoRoom(const fs::path& staged,
                                            std::vector<fs::path>& files) const {
  Room room(libraries_);
  // Holds `room` by reference, so all files are put to the same Room even if remove_if copies the
  // predicate.
  const auto hasNone = [&](const fs::path& file) {
    return !room.Has(staged / file, GetCopyPath(file));
  };
  files.erase(std::remove_if(files.begin(), files.end(), hasNone), files.end());
}

bool FileReplacement::Begin(const std::vector<fs::path>& files) const {
  // Sorted, which puts "m" before "m/a.json", and a folder that several files need is in it once.
  std::set<fs::path> added;
  for (const fs::path& file : files) {
    fs::path path = GetCopyPath(file);
    // The folder exists, so the loop below would add nothing. But the file that replaces it must
    // be gone before the rollback can make the folder again. A file that replaces a file needs no
    // entry, as the old one is moved over it.
    if (IsFolder(path)) added.insert(path.lexically_relative(libraries_));  // the file in its place
    // Climbs to the first folder that exists. For "m/a.json" without a folder "m" it adds
    // "m/a.json" and "m", then stops at the libraries.
    for (; !IsThere(path); path = path.parent_path())
      added.insert(path.lexically_relative(libraries_));
  }
  std::string list;
  for (const fs::path& path : added) list += path.string() + '\0';

  RemoveUsedFiles(aside_);
  // The list is written before the rename, so that a backup folder never appears without it. In
  // the other order a process that ends in between would leave new files that nobody knows of.
  return MakeFolder("FunctionAllocateExecute", "Failed to create the dir", aside_) &&
         ReplaceFile(aside_ / kNewFiles, list) &&
         Move("BackupOldFiles", "Failed to move the file", aside_, backup_);
}

bool FileReplacement::BackupOldFiles(const std::vector<fs::path>& files) const {
  for (const fs::path& file : files) {
    const fs::path old = GetCopyPath(file);
    if (!IsThere(old)) {
      TP_LOG(L"VERMGR", Info, L"src is empty, path: " << old.string());
      continue;
    }
    // Fails the whole run, and the files moved so far are brought back.
    if (IsFolder(old) && IsBundle(old)) return false;
    // Kept under the staged path, "Resources" included, so that GetCopyPath leads the rollback to
    // the same place.
    const fs::path kept = backup_ / file;
    if (!MakeFolder(__func__, "Failed to create the directory", kept.parent_path()) ||
        !Move(__func__, "Failed to move the file", old, kept))
      return false;
  }
  return true;
}

eFM_Err FileReplacement::ApplyNewFiles(const fs::path& staged,
                                       const std::vector<fs::path>& files) const {
  for (const fs::path& file : files) {
    const fs::path place = GetCopyPath(file);
    if (!MakeFolder(__func__, "Failed to create the folder", place.parent_path()))
      return NO_DESTINATION_FOLDER;
    // Done before the move, so the file arrives at its place with its rights already set.
    GiveUsualRights(staged / file);
    if (!Move(__func__, "Failed to move", staged / file, place)) return FAIL_MOVE;
  }
  return AllReachDisk(files) ? kDone : FAIL_MOVE;
}

// The old files go next: a power cut must find the new ones whole.
bool FileReplacement::AllReachDisk(const std::vector<fs::path>& files) const {
  std::set<fs::path> written;
  for (const fs::path& file : files) {
    // A rename changes the folders, not just the file, so each folder on the way up is written out
    // as well. The set keeps shared ones from being done twice.
    for (fs::path path = GetCopyPath(file); path != libraries_.parent_path();
         path = path.parent_path())
      written.insert(path);
  }
  written.insert(libraries_.parent_path());
  return std::all_of(written.begin(), written.end(), ReachesDisk);
}

bool FileReplacement::End() const {
  // The name `aside_` is free, since Begin has renamed that folder away.
  return Move("ApplyNewFiles", "Failed to move the file", backup_, aside_);
}

bool FileReplacement::RollbackAll(const fs::path& libraries) {
  return AtBoundary(L"VERMGR", __func__, false, [&] {
    bool whole = true;
    // The entries are gathered first, because the loop removes backup folders from the very folder
    // it goes through.
    for (const fs::path& entry : EntriesOf(libraries)) {
      const std::string name = entry.filename();
      const size_t mark = name.find(kBackupMark);
      if (mark == std::string::npos) continue;
      // `whole` stands last, so each backup is tried even when one before it has failed.
      whole = FileReplacement(libraries, name.substr(0, mark)).RollbackOldFiles() && whole;
    }
    return whole;
  });
}

bool FileReplacement::RollbackOldFiles() const {
  return AtBoundary(L"VERMGR", __func__, false, [&] {
    if (!IsThere(backup_)) return true;
    bool whole = RemoveNewFiles();
    constexpr char kFunction[] = "RollbackOldFiles";
    // Goes on although some new file may be left: each old file that can come back does.
    for (const fs::path& file : FindAllFileAndDir(backup_)) {
      if (file == kNewFiles) continue;
      const fs::path place = GetCopyPath(file);  // its folder may have given way
      whole = MakeFolder(kFunction, "Failed to create the folder", place.parent_path()) &&
              Move(kFunction, "Failed to move the files", backup_ / file, place) && whole;
    }
    // After a failure the folder stays, as it still holds old files and is what a later try goes
    // by.
    return whole && RemoveUsedFiles(backup_);
  });
}

// The list goes with the last of them, before any old file is back: from then on a file at one of
// these places is another installation's.
bool FileReplacement::RemoveNewFiles() const {
  // Without a list, an earlier try has already removed the new files and was cut short while
  // bringing back the old ones.
  if (!IsThere(backup_ / kNewFiles)) return true;
  const std::optional<std::string> list = ReadWholeFile(backup_ / kNewFiles);
  if (!list) return false;
  bool whole = true;
  const std::vector<std::string> paths = tp_strutils::Split(*list, '\0');
  // Backwards, so that files go before their folders: fs::remove takes a folder only when it is
  // empty.
  for (auto path = paths.rbegin(); path != paths.rend(); ++path) {
    std::error_code failed, ignored;
    // A path that isn't there gives false without an error, as when the run ended before its file
    // was moved in.
    if (fs::remove(libraries_ / *path, failed) || !failed) continue;
    const fs::file_type left = fs::symlink_status(libraries_ / *path, ignored).type();
    if (left == fs::file_type::not_found) continue;
    if (left == fs::file_type::directory) continue;  // others use it by now
    TP_LOG_AS("RollbackOldFiles", L"VERMGR", Failure,
              L"Failed to delete the path: " << *path << ", error: " << failed.value());
    whole = false;
  }
  std::error_code failed;
  if (whole) fs::remove(backup_ / kNewFiles, failed);
  return whole && !failed;
}

std::vector<fs::path> EntriesOf(const fs::path& folder) {
  std::vector<fs::path> entries;
  for (const fs::path& entry : fs::directory_iterator(folder)) entries.push_back(entry);
  return entries;
}

std::vector<fs::path> FindAllFileAndDir(const fs::path& folder) {
  std::vector<fs::path> files;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
    // Folders are left out but entered, so a file in "m" appears as "m/a.json". The caller makes
    // the folders anew, and empty ones don't come back.
    if (!fs::is_directory(entry.symlink_status()))
      files.push_back(entry.path().lexically_relative(folder));
  }
  return files;
}
