/*
 * Creates files under temporary names that no other process or thread picks at the same time, and
 * removes them again unless they are kept. The process number inside each name later tells whether
 * its maker may still be at work.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>

#include "mac/process.h"

namespace {

constexpr char kPrefix[] = ".TalBR-";

constexpr int kBitsOfCount = 32;  // behind the number of the process

// Process 500 starts at 500 * 2^32, so its first name ends in 2147483648001; shifting that right
// by 32 bits gives 500 again.
std::string NextName() {
  static std::atomic<uint64_t> last{static_cast<uint64_t>(getpid()) << kBitsOfCount};
  return kPrefix + std::to_string(++last);
}

}  // namespace

bool IsUnfinishedFile(const std::string& name) {
  constexpr size_t kLength = sizeof kPrefix - 1;
  return name.size() > kLength && name.compare(0, kLength, kPrefix) == 0 &&
         name.find_first_not_of("0123456789", kLength) == std::string::npos;
}

// Expects a name that IsUnfinishedFile accepts, as it skips the prefix unchecked.
bool IsLeftBehind(const std::string& name) {
  const uint64_t number = std::strtoull(name.c_str() + sizeof kPrefix - 1, nullptr, 10);
  const pid_t maker = static_cast<pid_t>(number >> kBitsOfCount);
  // Numbers are used again, but not for another service.
  return maker == getpid() || mac::proc_name(maker) != mac::proc_name(getpid());
}

UnfinishedFile::UnfinishedFile(const Folder& folder, mode_t mode) : folder_(folder.descriptor()) {
  do {
    name_ = NextName();
    file_ =
        Descriptor(openat(folder_, name_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  } while (!file_ && errno == EEXIST);
  // Nothing was created, so the destructor has nothing to remove.
  if (!file_) Keep();
}

UnfinishedFile::~UnfinishedFile() {
  if (name_.empty()) return;
  // Callers may read errno for the failure that brought them here.
  const int error = errno;
  unlinkat(folder_, name_.c_str(), 0);
  errno = error;
}
