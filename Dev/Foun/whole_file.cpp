#include "Dev/Foun/whole_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <iterator>
#include <system_error>

namespace fs = ghc::filesystem;

bool ReachesDisk(const fs::path& path) {
  const int file = open(path.empty() ? "." : path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const bool reached = fsync(file) == 0;
  close(file);
  return reached;
}

Replacement::Replacement(const fs::path& file, unsigned mode)
    : file_(file),
      beside_(file.string() + ".XXXXXX"),
      out_(mkostemp(beside_.data(), O_CLOEXEC)),
      mode_(mode) {
  struct stat old {};
  if (lstat(file_.c_str(), &old) == 0 && S_ISREG(old.st_mode)) mode_ = old.st_mode & 07777;
}

Replacement::~Replacement() {
  if (out_ < 0) return;
  close(out_);
  unlink(beside_.c_str());
}

bool Replacement::Write(std::string_view piece) {
  while (!piece.empty()) {
    const ssize_t written = write(out_, piece.data(), piece.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    piece.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

bool Replacement::Finish() {
  if (fchmod(out_, mode_) != 0 || fsync(out_) != 0 || rename(beside_.c_str(), file_.c_str()) != 0)
    return false;
  close(out_);
  out_ = -1;
  ReachesDisk(file_.parent_path());
  return true;
}

bool ReplaceFile(const fs::path& link, std::string_view content, unsigned mode) {
  std::error_code failed;
  const fs::path file = fs::canonical(link, failed);
  Replacement replacement(failed ? link : file, mode);
  return replacement.Write(content) && replacement.Finish();
}

bool PutDamagedAside(const fs::path& file) {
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

FileLock::FileLock(const fs::path& lockFile)
    : file_(open(lockFile.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
  while (file_ >= 0 && flock(file_, LOCK_EX) != 0) {
    if (errno == EINTR) continue;
    close(file_);
    file_ = -1;
  }
}

FileLock::~FileLock() {
  if (file_ >= 0) close(file_);
}
