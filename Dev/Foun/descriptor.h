// An open file or folder, closed with its owner.

#pragma once

#include <unistd.h>

#include <utility>

class Descriptor {
 public:
  // -1: none, and `errno` tells why.
  explicit Descriptor(int number = -1) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(other.Release()) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~Descriptor() { Close(); }

  explicit operator bool() const { return number_ >= 0; }
  int number() const { return number_; }

  // False: errno. A full disk may show only now.
  bool Close() { return number_ < 0 || close(Release()) == 0; }
  int Release() { return std::exchange(number_, -1); }

 private:
  int number_;
};
