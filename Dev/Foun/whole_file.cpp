/*
 * Replaces a file by writing a new one beside it and renaming that over the old one, so the name
 * leads to the old content or the new, not to a half. A Replacement is made, written to and
 * finished, in this order; without a successful Finish its new file is removed again. A lock marks
 * such a file as in use, and the next Replacement of the same file clears away unlocked ones.
 * FileLock uses the same kind of lock on a file of its own.
 */
#include "Dev/Foun/whole_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <functional>
#include <iterator>
#include <system_error>

namespace fs = ghc::filesystem;

bool ReachesDisk(const fs::path& path) {
  // An empty path is the current folder: that is what parent_path() gives for a bare file name.
  const int file = open(path.empty() ? "." : path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const bool reached = fsync(file) == 0;
  close(file);
  return reached;
}

bool RemoveUnlessHeld(const fs::path& file) {
  // O_NONBLOCK keeps the open from waiting at a pipe, and O_NOFOLLOW refuses a symbolic link.
  const Descriptor found(open(file.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
  // A living writer still holds its lock, so the attempt fails at once and the file stays. The
  // system drops the lock when a process ends.
  return found && flock(found.number(), LOCK_EX | LOCK_NB) == 0 && unlink(file.c_str()) == 0;
}

namespace {

// 0, or why there is no lock.
int Lock(const Descriptor& file) {
  while (flock(file.number(), LOCK_EX) != 0) {
    if (errno != EINTR) return errno;
  }
  return 0;
}

constexpr std::string_view kRandom = ".XXXXXX", kEnding = ".new";

// They may be large, or hold secrets, and nobody else knows them.
void RemoveThoseOfKilledProcesses(const fs::path& file) {
  const std::string name = file.filename().string();
  const fs::path folder = file.has_parent_path() ? file.parent_path() : ".";
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string other = entry->path().filename().string();
    // For "a.txt" this fits "a.txt.Ab12Cd.new": 5 + 7 + 4 characters, with the right start and
    // end.
    if (other.size() == name.size() + kRandom.size() + kEnding.size() &&
        other.compare(0, name.size() + 1, name + '.') == 0 &&
        other.compare(other.size() - kEnding.size(), kEnding.size(), kEnding) == 0) {
      RemoveUnlessHeld(entry->path());
    }
  }
}

// Held from here on. `name` becomes its name.
Descriptor MakeBeside(const fs::path& file, std::string& name) {
  for (;;) {
    // Built anew in each round, because mkostemps writes the random letters over the X's.
    name = file.string().append(kRandom).append(kEnding);
    Descriptor made(mkostemps(name.data(), kEnding.size(), O_CLOEXEC));
    if (!made) return made;
    Lock(made);  // where no locks are known, nobody removes it
    struct stat about {};
    // Between making and locking, another process may have removed the file as a leftover. Its
    // link count is then 0, and another one is made.
    if (fstat(made.number(), &about) != 0 || about.st_nlink > 0) return made;
  }
}

}  // namespace

Replacement::Replacement(const fs::path& file, unsigned mode) : file_(file), mode_(mode) {
  RemoveThoseOfKilledProcesses(file);
  out_ = MakeBeside(file, beside_);
  struct stat old {};
  // The permissions of an existing regular file win over `mode`, which counts only for a new one.
  if (lstat(file_.c_str(), &old) == 0 && S_ISREG(old.st_mode)) mode_ = old.st_mode & 07777;
}

Replacement::~Replacement() {
  if (out_) unlink(beside_.c_str());
}

bool Replacement::Write(std::string_view piece) {
  while (!piece.empty()) {
    // A write may take only a part of the piece; the loop goes on with the rest.
    const ssize_t written = write(out_.number(), piece.data(), piece.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    piece.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

bool Replacement::Finish() {
  const int out = out_.number();
  // The mode and the content come before the rename, so that the name doesn't pass to a file that
  // is still incomplete.
  if (fchmod(out, mode_) != 0 || fsync(out) != 0 || rename(beside_.c_str(), file_.c_str()) != 0)
    return false;
  // Tells the destructor that nothing is left to remove.
  out_.Close();
  // The result isn't looked at, as the file has already been replaced.
  ReachesDisk(file_.parent_path());
  return true;
}

bool ReplaceFile(const fs::path& link, std::string_view content, unsigned mode) {
  std::error_code failed;
  // Follows links first, because the rename would otherwise replace the link and not the file
  // behind it. When that fails, as for a file that doesn't exist yet, the path is taken as given.
  const fs::path file = fs::canonical(link, failed);
  Replacement replacement(failed ? link : file, mode);
  return replacement.Write(content) && replacement.Finish();
}

bool PutDamagedAside(const fs::path& file) {
  // An earlier ".damaged" file of the same name is overwritten.
  return rename(file.c_str(), (file.string() + ".damaged").c_str()) == 0;
}

std::optional<std::string> ReadWholeFile(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  if (!in) return {};
  try {
    return std::string(std::istreambuf_iterator<char>(in), {});
  } catch (const std::ios_base::failure&) {  // the disk's, or the path is a folder's
    return {};
  }
}

namespace {

bool IsUnknownThere(int error) {
  return error == ENOTSUP || error == EOPNOTSUPP || error == ENOLCK;
}

// A file on this Mac, whose locks the system itself keeps.
Descriptor StandIn(const fs::path& lockFile) {
  std::error_code missing;
  const size_t key = std::hash<std::string>()(fs::absolute(lockFile).string());
  const fs::path file =
      fs::temp_directory_path(missing) / (".talveron-" + std::to_string(key) + ".lock");
  return Descriptor(open(file.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
}

}  // namespace

FileLock::FileLock(const fs::path& lockFile)
    : file_(open(lockFile.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
  // A file that can't be opened also gives 0 and leaves `file_` empty. In the end `file_` is open
  // only when the lock is held.
  const int error = file_ ? Lock(file_) : 0;
  if (error == 0) return;
  file_ = IsUnknownThere(error) ? StandIn(lockFile) : Descriptor();
  if (file_ && Lock(file_) != 0) file_.Close();
}
