// Overwrites passwords, credentials and keys in memory, in a way that no compiler leaves out.
// Whoever uses this links OpenSSL::Crypto.

#pragma once

#include <openssl/crypto.h>

// The bytes that `buffer` holds now; its size stays.
template <class Buffer>
void Wipe(Buffer& buffer) {
  OPENSSL_cleanse(buffer.data(), buffer.size());
}

// Wipes a buffer at the end of the scope, on every path. A buffer that grows in between leaves its
// old bytes behind: give it its room first.
template <class Buffer>
class WipeAtEnd {
 public:
  explicit WipeAtEnd(Buffer& buffer) : buffer_(buffer) {}
  ~WipeAtEnd() { Wipe(buffer_); }
  WipeAtEnd(const WipeAtEnd&) = delete;
  WipeAtEnd& operator=(const WipeAtEnd&) = delete;

 private:
  Buffer& buffer_;
};
