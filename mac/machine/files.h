// Files of the host. Nothing here needs a machine: `mac-sign` is built from it, too.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cstddef>
#include <optional>
#include <string>
#include <utility>

namespace mac::machine {

// A file descriptor that is closed with its owner, never inherited, and never one of 0, 1 and 2.
class Descriptor {
 public:
  Descriptor() = default;
  explicit Descriptor(int number) : number_(number) {
    if (number_ < 0 || number_ > 2) return;
    number_ = fcntl(number, F_DUPFD_CLOEXEC, 3);
    ::close(number);
  }
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~Descriptor() { Close(); }

  explicit operator bool() const { return number_ >= 0; }
  int Number() const { return number_; }
  void Close() {
    if (number_ >= 0) ::close(std::exchange(number_, -1));
  }

 private:
  int number_ = -1;
};

// A whole file, those of /proc too. None: there is no such file, or it cannot be read.
std::optional<std::string> ReadFile(const std::string& path);

// Maps the beginning of a file, as all who map it see it, until the process ends. Throws
// std::runtime_error.
void* MapShared(const Descriptor& file, std::size_t length);

}  // namespace mac::machine
