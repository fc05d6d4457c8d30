// A password out of a message, where it travels scrambled and in Base64.
//
//   const Password password(request.encodedPwd);
//   return manager->Unlock(disk, password);
//
// Whoever uses this links OpenSSL::Crypto.

#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/wipe.h"

// In the clear for as long as it is needed: its memory is wiped at the end of the scope. What
// doesn't decode becomes some other text, which the drive refuses.
class Password {
 public:
  explicit Password(const std::string& encoded) {
    std::vector<unsigned char> bytes;
    tp_encoder::Base64Decode(bytes, encoded);
    bytes = tp_cipher::Decryption(std::move(bytes));
    const WipeAtEnd wiped(bytes);
    text_.resize(bytes.size());  // its room at once: growing would leave copies behind
    std::copy(bytes.begin(), bytes.end(), text_.begin());
  }
  operator const std::string&() const { return text_; }

 private:
  std::string text_;
  const WipeAtEnd<std::string> wiped_{text_};
};
