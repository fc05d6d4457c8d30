#include "Dev/BL/SRVCOMM/address_override.h"

#include <openssl/sha.h>

#include <algorithm>

#include "Dev/Foun/installation.h"
#include "Dev/Foun/texts.h"

bool MayReplaceAddress(const std::string& text, const std::string& allowed) {
  unsigned char digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
  std::string digits;
  for (const unsigned char byte : digest) {
    digits += "0123456789abcdef"[byte >> 4];
    digits += "0123456789abcdef"[byte & 15];
  }
  const auto list = tp_strutils::Split(InstallationText(allowed).value_or(""), ' ');
  return std::find(list.begin(), list.end(), digits) != list.end();
}
