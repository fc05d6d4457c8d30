/*
 * Copies files for a run on several threads and brings each to its place by a rename. Open gives a
 * pair of open folders, and CopyFile writes through Write, which replaces an existing file at once
 * but leaves a new one to NameLater. That collects files until GiveNames syncs their volumes and
 * has them named. Finish comes last: it waits for the threads, names the rest and settles the
 * folders that were made. Failed tells from errno whether one file is left out or the whole run
 * ends. The mutex guards the collections that the threads share.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"
#include "mac/files.h"
#include "mac/host.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";
constexpr mode_t kEverybody = 0777, kOwner = 0700;

// So many new files reach the disk together.
constexpr size_t kFilesAtOnce = 5000;
constexpr uint64_t kBytesAtOnce = uint64_t{1} << 30;

bool Exists(const fs::path& path) {
  // With lstat a link counts as there even when it leads nowhere.
  struct stat state;
  return lstat(path.c_str(), &state) == 0;
}

// FAT and exFAT know no rights, and on other volumes without owners everybody may change them.
bool KnowsRights(const fs::path& mountPoint) {
  mac::StatFs volume;
  // When the volume can't be asked, its rights count as known, and RightsAt then takes nothing
  // away.
  return !mac::statfs(mountPoint, volume) || !volume.ignoresOwnership;
}

bool HasChanged(const struct stat& before, const struct stat& after) {
  return before.st_size != after.st_size || before.st_mtim.tv_sec != after.st_mtim.tv_sec ||
         before.st_mtim.tv_nsec != after.st_mtim.tv_nsec;
}

bool SetTimes(int file, const struct stat& before, const struct stat& after) {
  // A file dated 1000 seconds gets 940 if it was written to during the copy.
  struct timespec times[] = {before.st_atim, before.st_mtim};
  // With an older date the next run copies it again.
  if (HasChanged(before, after)) times[1].tv_sec -= 60;
  return futimens(file, times) == 0;
}

bool StartAnew(int in, int out) {
  // Truncated, because a second pass that is shorter would leave the end of the first behind it.
  return lseek(in, 0, SEEK_SET) == 0 && lseek(out, 0, SEEK_SET) == 0 && ftruncate(out, 0) == 0;
}

bool RemoveEmpty(Tree tree, const fs::path& folder) {
  const Folder above = OpenFolder(tree, folder.parent_path());
  // AT_REMOVEDIR fails on a folder that has entries, so one with files in it stays.
  return above && unlinkat(above.descriptor(), folder.filename().c_str(), AT_REMOVEDIR) == 0;
}

void CopyTimes(const fs::path& original, const fs::path& copy) {
  const Folder from = OpenFolder(Tree::kOriginals, original), to = OpenFolder(Tree::kCopies, copy);
  struct stat state;
  if (!from || fstat(from.descriptor(), &state) != 0) return;
  const struct timespec times[] = {state.st_atim, state.st_mtim};
  if (!to || futimens(to.descriptor(), times) != 0) {
    TP_LOG_AS("PreserveMetadataOfFolder", kModule, Failure,
              "Failed to set folder times: " << copy.string());
  }
}

}  // namespace

FileCopy::FileCopy(ICPLDisk& disk, RunProgress& progress, Tree from, Side source, Side target,
                   Note note)
    : disk_(disk),
      progress_(progress),
      from_(from),
      to_(Other(from)),
      source_(std::move(source)),
      target_(std::move(target)),
      knowsRights_(KnowsRights(source_.base)),
      note_(std::move(note)) {
  for (const Side* side : {&source_, &target_}) {
    if (progress_.IsEnded()) return;
    if (!IsStillMounted(disk_, side->volume, side->base)) EndWithout(*side);
  }
}

// What comes back to the user's home, and had to do without its rights, is for him alone.
mode_t FileCopy::RightsAt(const fs::path& to) const {
  // Gives a mask for the modes of new files and folders. From an exFAT backup, 0755 becomes 0700
  // in the user's Documents and stays 0755 in a folder below Public.
  if (!IsRestore() || knowsRights_) return kEverybody;
  const fs::path library = mac::UserDirectory(mac::Directory::kLibrary).value_or("");
  const fs::path home = library.parent_path();
  return IsBelow(to, home) && !IsBelow(to, home / "Public") ? kOwner : kEverybody;
}

std::optional<FileCopy::Folders> FileCopy::Open(const fs::path& from, const fs::path& to) {
  if (progress_.IsEnded()) return {};
  // The target is made only if the source folder could be opened, so a missing one leaves no empty
  // counterpart behind.
  Folders folders{OpenFolder(from_, from), OpenFolder(to_, to), from, to, RightsAt(to), ""};
  if (folders.from && !folders.to) {
    // One thread at a time: what is in the way must not be what another one has just made.
    const std::lock_guard lock(mutex_);
    folders.to = Make(from, to);
  }
  mac::StatFs volume;
  const bool isOpen = folders.from && folders.to && mac::fstatfs(folders.to.descriptor(), volume);
  if (!isOpen) {
    folders.from ? Failed(to_, to) : Failed(from_, from);
    return {};
  }
  folders.volume = volume.f_mntonname;
  const std::lock_guard lock(mutex_);
  volumes_.insert(folders.volume);
  return folders;
}

// Climbs both paths in step until a folder of the target exists, and makes the missing ones on the
// way back, so that each takes its rights from its own counterpart. At the base or the root the
// climb ends, and a failed open is returned as it is. The caller holds the mutex, which guards
// madeFolders_.
Folder FileCopy::Make(const fs::path& from, const fs::path& to) {
  if (!to.has_filename()) return Make(from, to.parent_path());  // it ends with a slash
  Folder folder = OpenFolder(to_, to);
  if (folder || to == target_.base || !to.has_relative_path()) return folder;
  const Folder above = Make(from.parent_path(), to.parent_path());
  if (!above) return folder;

  const Folder original = OpenFolder(from_, from);
  struct stat state;
  const bool isKnown = original && fstat(original.descriptor(), &state) == 0;
  // The owner's bits are added below in any case, since files must be written into the folder:
  // 0555 becomes 0755, and an original that can't be read gives 0700.
  const mode_t rights = isKnown ? state.st_mode & RightsAt(to) : 0;
  folder = MakeFolder(to_, above, to.filename(), rights | kOwner);
  if (folder) madeFolders_.emplace(to, from);
  return folder;
}

void FileCopy::CopyFile(const Folders& folders, const std::string& name, bool isNew,
                        bool keepsOld) {
  if (progress_.IsEnded()) return;
  if (Write(folders, name, isNew, keepsOld)) {
    progress_.FileCopied();
  } else {
    Failed(from_, folders.fromPath / name);
  }
}

bool FileCopy::Write(const Folders& folders, const std::string& name, bool isNew, bool keepsOld) {
  const Descriptor in = OpenFile(from_, folders.from, name);
  struct stat before, after, old;
  if (!in || fstat(in.number(), &before) != 0) return false;
  if (!S_ISREG(before.st_mode)) {
    // fstat has succeeded, so errno needs a reason that Failed can judge.
    errno = EINVAL;
    return false;
  }

  // A file that comes back keeps the rights that it has by now.
  const bool keepsRights =
      !isNew && IsRestore() && StateOf(to_, folders.to, name, old) && S_ISREG(old.st_mode);
  // Only the bits of 0777 pass: an original with 04755 gives at most 0755.
  UnfinishedFile out(folders.to,
                     keepsRights ? old.st_mode & kEverybody : before.st_mode & folders.rights);
  const auto copied = [&](size_t length) {
    progress_.Copied(length);
    return !progress_.IsEnded();
  };
  const auto copy = [&] {
    return mac::fcopyfile(in.number(), out.number(), copied) == 0 &&
           fstat(in.number(), &after) == 0;
  };
  bool isCopied = out && copy();
  if (isCopied && HasChanged(before, after)) {
    // What was written meanwhile may be there by halves.
    progress_.Expect(0, after.st_size);
    // `before` is read anew, so the checks below concern the second pass alone: a file that was
    // written to only during the first counts as whole. The added bytes were announced without
    // another file, as CopyFile counts it once.
    isCopied = StartAnew(in.number(), out.number()) && fstat(in.number(), &before) == 0 && copy();
  }
  // An existing file is synced here because its rename follows at once. A new one waits for the
  // sync of its whole volume in GiveNames. The times are set first, so that the sync comes after
  // them.
  const bool isWritten = isCopied && SetTimes(out.number(), before, after) &&
                         (isNew || fsync(out.number()) == 0) && out.Close();
  // The old file moves only after the new one is complete, so a failed copy leaves it in place.
  if (!isWritten || (keepsOld && !MoveAside(folders.to, name))) return false;
  if (!isNew && !Replace(folders, out.name(), name)) return false;
  if (HasChanged(before, after)) LeaveOut(folders.fromPath / name, "written all the time");

  FileChange original;
  original.filePath = folders.fromPath / name;
  original.volumeGuid = source_.volume;
  // Taken from before the copy, so that what is written to the original afterwards shows as a
  // difference to this record.
  original.fileInfo = FileInfo::Of(before);
  if (isNew) {
    NameLater(folders, {out.name(), name, std::move(original)});
  } else {
    note_(std::move(original));
  }
  // The written file is out of this function's hands: Replace has renamed it, or GiveNamesIn
  // renames or removes it.
  out.Keep();
  return true;
}

bool FileCopy::Replace(const Folders& folders, const std::string& written,
                       const std::string& name) const {
  struct stat old, copy;
  // Looked up right before the rename, since the user may have worked on the file while the new
  // content was being written. Without Keep there is no such check, and the file is replaced.
  if (newWork_ && StateOf(to_, folders.to, name, old)) {
    if (!StateOf(to_, folders.to, written, copy)) return false;
    if (newWork_->Has(old, copy)) {
      errno = EEXIST;
      return false;
    }
    newWork_->Replacing(old, copy);
  }
  return RenameOver(to_, folders.to, written, name);
}

void FileCopy::NameLater(const Folders& folders, Unnamed file) {
  Folderwise enough;
  {
    const std::lock_guard lock(mutex_);
    unnamedBytes_ += file.original.fileInfo.size;
    UnnamedIn& folder = unnamed_[folders.toPath];
    folder.volume = folders.volume;
    folder.files.push_back(std::move(file));
    // The 5000th file closes the batch, and so does a single new file of 1 GiB. The calling thread
    // takes the whole batch and goes on without the lock, while others begin a new one.
    if (++unnamedFiles_ < kFilesAtOnce && unnamedBytes_ < kBytesAtOnce) return;
    enough.swap(unnamed_);
    unnamedFiles_ = 0;
    unnamedBytes_ = 0;
  }
  GiveNames(std::move(enough));
}

// All threads take part, before they copy more: what has its name outlasts a kill.
void FileCopy::GiveNames(Folderwise files) {
  std::map<std::string, int> errors;  // by volume
  for (auto& [path, folder] : files) {
    // One sync serves all folders of a volume in this batch, and its error holds for all of them.
    // It comes before the renames, so that a name doesn't reach the disk ahead of the content.
    const auto [error, isNew] = errors.try_emplace(folder.volume, 0);
    if (isNew && mac::sync_volume_np(folder.volume) != 0) error->second = errno;
    pool_.EnqueueNext(
        [this, path = path, error = error->second, files = std::move(folder.files)]() mutable {
          GiveNamesIn(path, error, files);
        });
  }
}

void FileCopy::GiveNamesIn(const fs::path& path, int error, std::vector<Unnamed>& files) {
  const Folder folder = OpenFolder(to_, path);
  if (!folder) error = errno;
  for (Unnamed& file : files) {
    // Set anew for each file, as the calls for the one before may have changed it and Failed reads
    // it.
    errno = error;
    if (error == 0 && GiveName(folder, file)) {
      note_(std::move(file.original));
      continue;
    }
    // With to_ as the tree, an ENOENT here isn't taken for an original that has gone.
    Failed(to_, file.original.filePath);
    if (folder) unlinkat(folder.descriptor(), file.written.c_str(), 0);
  }
}

bool FileCopy::GiveName(const Folder& folder, const Unnamed& file) const {
  // The name was free when the files were compared. EEXIST tells that something has come there
  // since; any other error is a plain failure.
  if (RenameToFree(folder, file.written, file.name)) return true;
  if (errno != EEXIST) return false;
  if (!IsRestore()) return RenameOver(to_, folder, file.written, file.name);
  // The user's new work. But whatever is no file doesn't stand for the one that is to come back.
  struct stat there;
  const bool isFile = StateOf(to_, folder, file.name, there) && S_ISREG(there.st_mode);
  // Meant for the case that no file is there, when Failed reads it. If a file is there, the
  // written one is removed and the call still succeeds, so the file is noted like the others.
  errno = EEXIST;
  return isFile && unlinkat(folder.descriptor(), file.written.c_str(), 0) == 0;
}

void FileCopy::Finish() {
  // Tasks that copy still add to unnamed_, so they must end before the rest is taken. The second
  // wait is for the naming that this starts.
  pool_.WaitUntilIdle();
  // What came last from a pulled drive may have come from memory.
  if (!progress_.IsEnded()) HasGone(source_);
  GiveNames(std::exchange(unnamed_, {}));
  pool_.WaitUntilIdle();
  // From the innermost outwards, so that a folder of empty ones goes, too.
  for (auto folder = madeFolders_.rbegin(); folder != madeFolders_.rend(); ++folder) {
    const auto& [made, original] = *folder;
    // The map is sorted, so backwards a folder comes after those within it. Removing or naming an
    // entry changes the date of the folder around it, which is why the times are set this late.
    if (progress_.IsEnded() && RemoveEmpty(to_, made)) continue;
    if (!IsRestore()) CopyTimes(original, made);
  }
  madeFolders_.clear();
  // Tasks that failed as a whole are counted here, as nobody else has reported them.
  progress_.FileLeftOut(pool_.failures());
}

// Judges errno, which says why something was not copied.
void FileCopy::Failed(Tree tree, const fs::path& path) {
  // Kept at once, before the calls below can change it.
  const int error = errno;
  if (progress_.IsEnded()) return;
  const bool isOriginal = !IsRestore() && tree == from_;
  // What the platform layer takes for a lost or locked drive may concern this file alone.
  bool inaccessible = false, noSpace = error == EDQUOT, locked = false;
  disk_.HandleCopyErrors(inaccessible, noSpace, locked);
  if (noSpace) {
    TP_LOG_AS("CopyFiles", kModule, Failure,
              "Failed to copy file because target drive has no space left.");
    progress_.End(BRFeatMsg::kNoSpaceLeft);
  } else if (!HasGone(target_) && !HasGone(source_)) {
    // Both bases are still there, so only an error that speaks of the whole volume or device ends
    // the run. EIO from a bad sector, for instance, goes on to LeaveOut.
    if (error == EROFS) {
      progress_.End(BRFeatMsg::kVolumeLocked);
    } else if (error == ENXIO || error == ENODEV) {
      progress_.End(BRFeatMsg::kInaccessible);
    } else if (isOriginal && (error == ELOOP || (error == ENOENT && !Exists(path)))) {
      TP_LOG_AS("CopyFiles", kModule, Failure, "Source file does not exist");
      // Not counted as left out; the flag tells the caller that originals were missing.
      missesOriginals_ = true;
    } else {
      LeaveOut(path, "error " + std::to_string(error));
    }
  }
}

void FileCopy::LeaveOut(const fs::path& path, const std::string& reason) {
  TP_LOG_AS("CopyFiles", kModule, Failure, "Left out: " << path.string() << ", " << reason);
  progress_.FileLeftOut();
  const std::lock_guard lock(mutex_);
  leftOut_.insert(path);
}

// Then the run ends.
bool FileCopy::HasGone(const Side& side) {
  if (Exists(side.base)) return false;
  EndWithout(side);
  return true;
}

// A volume that is being locked is unmounted first.
void FileCopy::EndWithout(const Side& side) {
  // With no volume known the lock can't be looked up, and the run ends as inaccessible.
  const bool locked =
      !side.volume.empty() && disk_.IsVolumeLocked(tp_strutils::UTF8ToWide(side.volume));
  if (locked) {
    TP_LOG_AS("CopyFiles", kModule, Failure,
              "Failed to copy file because target/src volume is locked.");
  } else {
    TP_LOG_AS("CopyFiles", kModule, Failure,
              "Failed to copy file because target/src drive is inaccessible.");
  }
  progress_.End(locked ? BRFeatMsg::kVolumeLocked : BRFeatMsg::kInaccessible);
}
