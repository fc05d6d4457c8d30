/*
 * Reads whole regular files, whatever size they claim to have, and maps the start of a file for
 * sharing between processes.
 */
#include "mac/machine/files.h"

#include <sys/mman.h>
#include <sys/stat.h>

#include <cerrno>
#include <stdexcept>

namespace mac::machine {

std::optional<std::string> ReadFile(const std::string& path) {
  // O_NONBLOCK keeps open() from waiting at a pipe without a writer; the S_ISREG test then turns
  // it away.
  Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (!file || fstat(file.Number(), &status) != 0 || !S_ISREG(status.st_mode)) return {};
  std::string content(static_cast<std::size_t>(status.st_size) + 4096, '\0');  // /proc says 0
  for (std::size_t length = 0;;) {
    ssize_t count = read(file.Number(), &content[length], content.size() - length);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return {};
    length += static_cast<std::size_t>(count);
    // A full buffer must grow before the next read, since a read into no space returns 0 and would
    // pass for the end.
    if (length == content.size()) content.resize(2 * length);
    if (count > 0) continue;
    content.resize(length);
    return content;
  }
}

void* MapShared(const Descriptor& file, std::size_t length) {
  void* place = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, file.Number(), 0);
  if (place == MAP_FAILED) throw std::runtime_error("a file of the machine cannot be mapped");
  return place;
}

}  // namespace mac::machine
