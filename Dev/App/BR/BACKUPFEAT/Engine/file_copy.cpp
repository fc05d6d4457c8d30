#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "mac/files.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";
constexpr char kUnfinished[] = ".TalBR-";

class File {
 public:
  explicit File(int descriptor) : descriptor_(descriptor) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;

  explicit operator bool() const { return descriptor_ >= 0; }
  operator int() const { return descriptor_; }
  // False: errno. A full disk may show only now.
  bool Close() {
    if (descriptor_ < 0) return true;
    const int result = close(descriptor_);
    descriptor_ = -1;
    return result == 0;
  }

 private:
  int descriptor_;
};

// A file beside `to` that doesn't exist yet. -1: errno.
//
// The service of another user may work in the same folder, and take the file for left behind. So no
// process ever uses a name of another one's: it would put half a file into place.
int OpenBeside(const fs::path& to, mode_t mode, std::string& path) {
  static std::atomic<uint64_t> last{static_cast<uint64_t>(getpid()) << 32};
  for (;;) {
    path = (to.parent_path() / (kUnfinished + std::to_string(++last))).string();
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0 || errno != EEXIST) return file;
  }
}

bool Exists(const fs::path& path) {
  struct stat state;
  return lstat(path.c_str(), &state) == 0;
}

bool IsFolder(const fs::path& path) {
  struct stat state;
  return stat(path.c_str(), &state) == 0 && S_ISDIR(state.st_mode);
}

// False with EEXIST: something has that name already, and stays.
bool RenameToFree(const fs::path& from, const fs::path& to) {
  if (mac::renamex_np(from, to, mac::RENAME_EXCL) == 0) return true;
  if (errno != ENOTSUP) return false;
  if (!Exists(to)) return rename(from.c_str(), to.c_str()) == 0;
  errno = EEXIST;
  return false;
}

mode_t ModeOf(const fs::path& path, mode_t otherwise) {
  struct stat state;
  return (stat(path.c_str(), &state) == 0 ? state.st_mode : otherwise) & 0777;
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

}  // namespace

bool IsUnfinishedCopy(const std::string& name) {
  constexpr size_t kLength = sizeof kUnfinished - 1;
  return name.size() > kLength && name.compare(0, kLength, kUnfinished) == 0 &&
         name.find_first_not_of("0123456789", kLength) == std::string::npos;
}

FileCopy::FileCopy(ICPLDisk& disk, RunProgress& progress, Direction direction, Side source,
                   Side target)
    : disk_(disk),
      progress_(progress),
      direction_(direction),
      source_(std::move(source)),
      target_(std::move(target)) {
  for (const Side* side : {&source_, &target_}) {
    if (progress_.IsEnded()) return;
    if (!IsStillMounted(disk_, side->volume, VolumeRoot(side->base))) EndWithout(*side);
  }
}

bool FileCopy::CopyFile(const fs::path& from, const fs::path& to, bool isNew) {
  if (progress_.IsEnded()) return false;
  if (!Write(from, to, isNew)) return Failed(from);
  progress_.FileCopied();
  return true;
}

bool FileCopy::Write(const fs::path& from, const fs::path& to, bool isNew) {
  // Without waiting: what was a file when it was found may be a pipe by now.
  File in(open(from.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat before, after;
  if (!in || fstat(in, &before) != 0) return false;
  if (!S_ISREG(before.st_mode)) {
    errno = EINVAL;
    return false;
  }

  // A file that comes back keeps the rights that it has by now.
  const bool keepsMode = !isNew && direction_ == Direction::Restore;
  const mode_t mode = keepsMode ? ModeOf(to, before.st_mode) : before.st_mode & 0777;
  std::string written;
  File out(OpenBeside(to, mode, written));
  if (!out) return false;
  const auto copied = [&](size_t length) {
    progress_.Copied(length);
    return !progress_.IsEnded();
  };
  const bool done = mac::fcopyfile(in, out, copied) == 0 && fstat(in, &after) == 0 &&
                    SetTimes(out, before, after) && (isNew || fsync(out) == 0) && out.Close() &&
                    PutInPlace(written, to, isNew);
  if (done) return true;
  const int error = errno;
  unlink(written.c_str());
  errno = error;
  return false;
}

bool FileCopy::PutInPlace(const std::string& written, const fs::path& to, bool isNew) {
  if (isNew) {
    if (RenameToFree(written, to)) return true;
    if (errno != EEXIST) return false;
    if (direction_ == Direction::Restore) return unlink(written.c_str()) == 0;
    if (!ReachesDisk(written)) return false;
  }
  if (rename(written.c_str(), to.c_str()) == 0) return true;
  return errno == EISDIR && MoveAside(to) && rename(written.c_str(), to.c_str()) == 0;
}

// A file where the folder once had a folder, or the other way round. In a backup both stay.
bool FileCopy::MoveAside(const fs::path& path) const {
  if (direction_ == Direction::Restore) return false;
  for (int number = 1;; ++number) {
    if (RenameToFree(path, path.string() + " " + std::to_string(number))) return true;
    if (errno != EEXIST) return false;
  }
}

bool FileCopy::MakeFolder(const fs::path& from, const fs::path& to) {
  if (progress_.IsEnded()) return false;
  std::unique_lock lock(mutex_);
  const bool isMade = Make(from, to) && IsInPlace(to);
  lock.unlock();
  return isMade || Failed(to);
}

// One thread at a time: what is in the way of a folder must not be one that another has just made.
bool FileCopy::Make(const fs::path& from, const fs::path& to) {
  if (!to.has_filename()) return Make(from, to.parent_path());  // it ends with a slash
  if (IsFolder(to)) return true;
  errno = ENOENT;
  if (to == target_.base || !to.has_relative_path()) return false;
  if (!Make(from.parent_path(), to.parent_path())) return false;
  if (Exists(to) && !MoveAside(to)) {
    errno = ENOTDIR;
    return false;
  }
  if (mkdir(to.c_str(), ModeOf(from, 0755) | S_IRWXU) != 0) return false;
  madeFolders_.emplace(to, from);
  return true;
}

// No link on the target volume may lead a backup out of its root.
bool FileCopy::IsInPlace(const fs::path& folder) const {
  if (direction_ == Direction::Restore) return true;
  std::error_code gone;
  const std::string base = target_.base.string() + "/";
  const std::string place = fs::canonical(folder, gone).string() + "/";
  errno = gone ? gone.value() : ELOOP;
  return place.compare(0, base.size(), base) == 0;
}

void FileCopy::Finish() {
  // What came last from a pulled drive may have come from memory.
  if (!progress_.IsEnded()) HasGone(source_);
  // From the innermost outwards, so that a folder of empty ones goes, too.
  for (auto folder = madeFolders_.rbegin(); folder != madeFolders_.rend(); ++folder) {
    const auto& [made, original] = *folder;
    if (progress_.IsEnded() && rmdir(made.c_str()) == 0) continue;
    struct stat state;
    if (direction_ == Direction::Restore || stat(original.c_str(), &state) != 0) continue;
    const struct timespec times[] = {state.st_atim, state.st_mtim};
    if (utimensat(AT_FDCWD, made.c_str(), times, 0) != 0) {
      TP_LOG_AS("PreserveMetadataOfFolder", kModule, Failure,
                "Failed to set folder times: " << made.string());
    }
  }
  madeFolders_.clear();
}

// Judges errno, which says why something was not copied. Always false.
bool FileCopy::Failed(const fs::path& path) {
  const int error = errno;
  if (progress_.IsEnded()) return false;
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
    } else if (direction_ == Direction::Backup && error == ENOENT && !Exists(path)) {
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
