// Memory for keys, passwords and what is computed from them: it leaves nothing behind.

#pragma once

#include <openssl/crypto.h>

#include <cstdint>
#include <cstdlib>

#include "Dev/Crypto/numbers.h"

// A plain record that is wiped at the end of its block.
template <class T>
struct Wiped : T {
  ~Wiped() { OPENSSL_cleanse(static_cast<T*>(this), sizeof(T)); }
};

// Zeroed bytes of one operation. False when there is no memory.
class Scratch {
 public:
  explicit Scratch(size_t size)
      : size_(size), bytes_(static_cast<uint8_t*>(std::calloc(size + 1, 1))) {}
  ~Scratch() {
    if (bytes_) OPENSSL_cleanse(bytes_, size_);
    std::free(bytes_);
  }
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;

  explicit operator bool() const { return bytes_; }
  uint8_t* get() const { return bytes_; }

 private:
  size_t size_;
  uint8_t* bytes_;
};

// Numbers of one operation, each with room for the same count of digits. False when there is no
// memory.
class ScratchNumbers {
 public:
  ScratchNumbers(uint32_t count, uint32_t digits)
      : pitch_(CC_BN_RecordSize(digits)), memory_(count * pitch_) {
    for (uint32_t i = 0; memory_ && i < count; ++i) CC_BN_Alloc((*this)[i], digits);
  }

  explicit operator bool() const { return bool(memory_); }
  CC_BN* operator[](uint32_t i) const {
    return reinterpret_cast<CC_BN*>(memory_.get() + i * pitch_);
  }

 private:
  size_t pitch_;
  Scratch memory_;
};
