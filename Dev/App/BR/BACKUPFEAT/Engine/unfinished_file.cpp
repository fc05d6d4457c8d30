#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace {

constexpr char kPrefix[] = ".TalBR-";

// The service of another user may work in the same folder, and take the file for left behind. So no
// process ever uses a name of another one's: it would put half a file into place.
std::string NextName() {
  static std::atomic<uint64_t> last{static_cast<uint64_t>(getpid()) << 32};
  return kPrefix + std::to_string(++last);
}

}  // namespace

bool IsUnfinishedFile(const std::string& name) {
  constexpr size_t kLength = sizeof kPrefix - 1;
  return name.size() > kLength && name.compare(0, kLength, kPrefix) == 0 &&
         name.find_first_not_of("0123456789", kLength) == std::string::npos;
}

UnfinishedFile::UnfinishedFile(const Folder& folder, mode_t mode) : folder_(folder.descriptor()) {
  do {
    name_ = NextName();
    file_ =
        Descriptor(openat(folder_, name_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  } while (!file_ && errno == EEXIST);
  if (!file_) Keep();
}

UnfinishedFile::~UnfinishedFile() {
  if (name_.empty()) return;
  const int error = errno;
  unlinkat(folder_, name_.c_str(), 0);
  errno = error;
}
