// Looks for a secret in each block of memory at the moment when it is given back.
//
//   FreedMemory freed("a password in the clear");
//   Encrypt(...);
//   EXPECT_EQ(freed.Traces(), 0);
//
// It replaces `free`: include it in one source file of a test program. Sanitizers of addresses and
// threads have a `free` of their own, so such tests stand within `#ifdef WATCHES_FREED_MEMORY`.

#pragma once

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define WATCHES_FREED_MEMORY

#include <malloc.h>

#include <algorithm>
#include <string>

class FreedMemory {
 public:
  explicit FreedMemory(std::string secret) : secret_(std::move(secret)) { watching_ = this; }
  ~FreedMemory() { watching_ = nullptr; }
  FreedMemory(const FreedMemory&) = delete;

  int Traces() const { return traces_; }

  // As text, or as the digits of a number, which begin at the other end.
  bool HoldsSecret(const void* memory, size_t size) const {
    const auto* begin = static_cast<const char*>(memory);
    const auto* end = begin + size;
    return std::search(begin, end, secret_.begin(), secret_.end()) != end ||
           std::search(begin, end, secret_.rbegin(), secret_.rend()) != end;
  }

  static void Look(void* memory) {
    if (watching_ && memory && watching_->HoldsSecret(memory, malloc_usable_size(memory))) {
      ++watching_->traces_;
    }
  }

 private:
  inline static FreedMemory* watching_ = nullptr;

  const std::string secret_;
  int traces_ = 0;
};

extern "C" void __libc_free(void* memory);
extern "C" void free(void* memory) {
  FreedMemory::Look(memory);
  __libc_free(memory);
}

#endif
