#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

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

bool Exists(const fs::path& path) {
  struct stat state;
  return lstat(path.c_str(), &state) == 0;
}

bool IsBelow(const fs::path& path, const fs::path& folder) {
  return std::mismatch(path.begin(), path.end(), folder.begin(), folder.end()).second ==
         folder.end();
}

// On FAT and exFAT all files look as if everybody might read them.
bool KnowsRights(const fs::path& mountPoint) {
  mac::StatFs volume;
  return !mac::statfs(mountPoint, volume) ||
         (volume.f_fstypename != "msdos" && volume.f_fstypename != "exfat");
}

bool SetTimes(int file, const struct stat& before, const struct stat& after) {
  struct timespec times[] = {before.st_atim, before.st_mtim};
  const bool changed = before.st_size != after.st_size ||
                       before.st_mtim.tv_sec != after.st_mtim.tv_sec ||
                       before.st_mtim.tv_nsec != after.st_mtim.tv_nsec;
  // It was written meanwhile. With an older date the next run copies it again.
  if (changed) times[1].tv_sec -= 60;
  return futimens(file, times) == 0;
}

bool RemoveEmpty(Tree tree, const fs::path& folder) {
  const Folder above = OpenFolder(tree, folder.parent_path());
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

FileCopy::FileCopy(ICPLDisk& disk, RunProgress& progress, Tree from, Side source, Side target)
    : disk_(disk),
      progress_(progress),
      from_(from),
      to_(Other(from)),
      source_(std::move(source)),
      target_(std::move(target)),
      knowsRights_(KnowsRights(source_.base)) {
  for (const Side* side : {&source_, &target_}) {
    if (progress_.IsEnded()) return;
    if (!IsStillMounted(disk_, side->volume, VolumeRoot(side->base))) EndWithout(*side);
  }
}

// What comes back to the user's home, and had to do without its rights, is for him alone.
mode_t FileCopy::RightsAt(const fs::path& to) const {
  if (!IsRestore() || knowsRights_) return kEverybody;
  const fs::path library = mac::UserDirectory(mac::Directory::kLibrary).value_or("");
  const fs::path home = library.parent_path();
  return IsBelow(to, home) && !IsBelow(to, home / "Public") ? kOwner : kEverybody;
}

std::optional<FileCopy::Folders> FileCopy::Open(const fs::path& from, const fs::path& to) {
  if (progress_.IsEnded()) return {};
  Folders folders{OpenFolder(from_, from), OpenFolder(to_, to), from, RightsAt(to)};
  if (folders.from && !folders.to) {
    // One thread at a time: what is in the way must not be what another one has just made.
    const std::lock_guard lock(mutex_);
    folders.to = Make(from, to);
  }
  if (folders.from && folders.to) return folders;
  folders.from ? Failed(to_, to) : Failed(from_, from);
  return {};
}

Folder FileCopy::Make(const fs::path& from, const fs::path& to) {
  if (!to.has_filename()) return Make(from, to.parent_path());  // it ends with a slash
  Folder folder = OpenFolder(to_, to);
  if (folder || to == target_.base || !to.has_relative_path()) return folder;
  const Folder above = Make(from.parent_path(), to.parent_path());
  if (!above) return folder;

  const Folder original = OpenFolder(from_, from);
  struct stat state;
  const bool isKnown = original && fstat(original.descriptor(), &state) == 0;
  const mode_t rights = isKnown ? state.st_mode & RightsAt(to) : 0;
  folder = MakeFolder(to_, above, to.filename(), rights | kOwner);
  if (folder) madeFolders_.emplace(to, from);
  return folder;
}

bool FileCopy::CopyFile(const Folders& folders, const std::string& name, bool isNew) {
  if (progress_.IsEnded()) return false;
  if (!Write(folders, name, isNew)) return Failed(from_, folders.path / name);
  progress_.FileCopied();
  return true;
}

bool FileCopy::Write(const Folders& folders, const std::string& name, bool isNew) {
  const Descriptor in = OpenFile(from_, folders.from, name);
  struct stat before, after, old;
  if (!in || fstat(in.number(), &before) != 0) return false;
  if (!S_ISREG(before.st_mode)) {
    errno = EINVAL;
    return false;
  }

  // A file that comes back keeps the rights that it has by now.
  const bool keepsRights = !isNew && IsRestore() && StateOf(to_, folders.to, name, old);
  UnfinishedFile out(folders.to,
                     keepsRights ? old.st_mode & kEverybody : before.st_mode & folders.rights);
  const auto copied = [&](size_t length) {
    progress_.Copied(length);
    return !progress_.IsEnded();
  };
  const bool isDone = out && mac::fcopyfile(in.number(), out.number(), copied) == 0 &&
                      fstat(in.number(), &after) == 0 && SetTimes(out.number(), before, after) &&
                      (isNew || fsync(out.number()) == 0) && out.Close() &&
                      PutInPlace(folders.to, out.name(), name, isNew);
  if (isDone) out.Keep();
  return isDone;
}

bool FileCopy::PutInPlace(const Folder& folder, const std::string& written, const std::string& name,
                          bool isNew) const {
  const int place = folder.descriptor();
  if (isNew) {
    if (RenameToFree(folder, written, name)) return true;
    if (errno != EEXIST) return false;
    if (IsRestore()) return unlinkat(place, written.c_str(), 0) == 0;
    const Descriptor file = OpenFile(to_, folder, written);
    if (!file || fsync(file.number()) != 0) return false;
  }
  // A folder or a link where the original now is a file. In a backup both stay.
  struct stat old;
  const bool isInTheWay = !IsRestore() && StateOf(to_, folder, name, old) && !S_ISREG(old.st_mode);
  return (!isInTheWay || MoveAside(folder, name)) &&
         renameat(place, written.c_str(), place, name.c_str()) == 0;
}

void FileCopy::Finish() {
  // What came last from a pulled drive may have come from memory.
  if (!progress_.IsEnded()) HasGone(source_);
  // From the innermost outwards, so that a folder of empty ones goes, too.
  for (auto folder = madeFolders_.rbegin(); folder != madeFolders_.rend(); ++folder) {
    const auto& [made, original] = *folder;
    if (progress_.IsEnded() && RemoveEmpty(to_, made)) continue;
    if (!IsRestore()) CopyTimes(original, made);
  }
  madeFolders_.clear();
}

// Judges errno, which says why something was not copied. Always false.
bool FileCopy::Failed(Tree tree, const fs::path& path) {
  const int error = errno;
  if (progress_.IsEnded()) return false;
  const bool isOriginal = !IsRestore() && tree == from_;
  // What the platform layer takes for a lost or locked drive may concern this file alone.
  bool inaccessible = false, noSpace = error == EDQUOT, locked = false;
  disk_.HandleCopyErrors(inaccessible, noSpace, locked);
  if (noSpace) {
    TP_LOG_AS("CopyFiles", kModule, Failure,
              "Failed to copy file because target drive has no space left.");
    progress_.End(BRFeatMsg::kNoSpaceLeft);
  } else if (!HasGone(target_) && !HasGone(source_)) {
    if (error == EROFS) {
      progress_.End(BRFeatMsg::kVolumeLocked);
    } else if (error == ENXIO || error == ENODEV) {
      progress_.End(BRFeatMsg::kInaccessible);
    } else if (isOriginal && (error == ELOOP || (error == ENOENT && !Exists(path)))) {
      TP_LOG_AS("CopyFiles", kModule, Failure, "Source file does not exist");
    } else {
      TP_LOG_AS("CopyFiles", kModule, Failure,
                "Left out: " << path.string() << ", error " << error);
      progress_.FileLeftOut();
    }
  }
  return false;
}

// Then the run ends.
bool FileCopy::HasGone(const Side& side) {
  if (Exists(side.base)) return false;
  EndWithout(side);
  return true;
}

// A volume that is being locked is unmounted first.
void FileCopy::EndWithout(const Side& side) {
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
