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

namespace {

bool WriteAll(int file, std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = write(file, content.data(), content.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    content.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

// A rename lasts only once the folder itself has been written out.
void SyncFolder(const fs::path& folder) {
  const int file = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (file < 0) return;
  fsync(file);
  close(file);
}

}  // namespace

bool ReplaceFile(const fs::path& link, std::string_view content, unsigned mode) {
  std::error_code failed;
  const fs::path resolved = fs::canonical(link, failed);
  const fs::path& file = failed ? link : resolved;
  struct stat old {};
  const bool replaces = !failed && stat(file.c_str(), &old) == 0;

  std::string beside = file.string() + ".XXXXXX";
  const int out = mkostemp(beside.data(), O_CLOEXEC);
  if (out < 0) return false;
  const bool whole = WriteAll(out, content) &&
                     fchmod(out, replaces ? old.st_mode & 07777 : mode) == 0 && fsync(out) == 0;
  if (close(out) != 0 || !whole || rename(beside.c_str(), file.c_str()) != 0) {
    unlink(beside.c_str());
    return false;
  }
  SyncFolder(file.parent_path());
  return true;
}

std::optional<std::string> ReadWholeFile(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  if (!in) return {};
  std::string content(std::istreambuf_iterator<char>(in), {});
  if (in.bad()) return {};
  return content;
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
