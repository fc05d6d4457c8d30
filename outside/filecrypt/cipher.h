// AES-256 with the key of one operation.

#pragma once

#include <openssl/evp.h>

#include <algorithm>
#include <cstddef>
#include <memory>

#include "outside/filecrypt/failure.h"

inline constexpr size_t kKeyLength = 32, kBlock = 16;
constexpr size_t WholeBlocks(size_t length) { return (length + kBlock - 1) / kBlock * kBlock; }

// Throws when OpenSSL refuses, which is no matter of the file.
class Cipher {
 public:
  enum Direction { kDecrypt = 0, kEncrypt = 1 };

  Cipher(const EVP_CIPHER* mode, Direction direction, const unsigned char* key,
         const unsigned char* nonce = nullptr)
      : context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free) {
    // With padding on, the last block would be held back.
    Check(context_ && EVP_CipherInit_ex(get(), mode, nullptr, key, nonce, direction) &&
          EVP_CIPHER_CTX_set_padding(get(), 0));
  }

  // `out` may be `in`; it is null for data that is only authenticated. ECB takes whole blocks.
  void Run(const unsigned char* in, size_t length, unsigned char* out) {
    constexpr size_t kMost = 1 << 30;  // lengths are of type int
    for (size_t done = 0; done < length;) {
      const size_t piece = std::min(length - done, kMost);
      int written = 0;
      Check(EVP_CipherUpdate(get(), out ? out + done : nullptr, &written, in + done,
                             static_cast<int>(piece)));
      done += piece;
    }
  }

  // False: the tag belongs to other data or another key.
  bool Finish() {
    unsigned char none[kBlock];
    int written = 0;
    return EVP_CipherFinal_ex(get(), none, &written);
  }

  EVP_CIPHER_CTX* get() const { return context_.get(); }

  static void Check(bool done) {
    if (!done) throw Failure(kReadFailed, "The cipher failed");
  }

 private:
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context_;
};
