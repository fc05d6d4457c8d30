// The form in which requests and answers travel: padded with blanks to whole blocks, encrypted with
// AES-256 in ECB mode under the key that the server shares, as Base64.

#pragma once

#include <memory>
#include <string>

// The code tells what failed. It never leaves the library.
struct SRVCOMMLExcept {
  enum Code : unsigned { EncryptionFailed = 3, DecryptionFailed = 4 };
  unsigned code;
  std::string message{};
};

// Both throw SRVCOMMLExcept.
std::string AES256AndBase64Encode(const std::string& text);
// A new text with a NUL at its end. The blanks of the other side stay. Whoever is done with it
// wipes it: it may hold the key of a package.
std::unique_ptr<char[]> AES256AndBase64Decode(const std::string& text);
