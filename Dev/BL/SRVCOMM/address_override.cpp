#include "Dev/BL/SRVCOMM/address_override.h"

#include <openssl/sha.h>

#include <algorithm>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/texts.h"

bool MayReplaceAddress(const std::string& text, const std::string& allowed) {
  std::string digest(SHA256_DIGEST_LENGTH, '\0');
  SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(),
         reinterpret_cast<unsigned char*>(digest.data()));
  const auto list = tp_strutils::Split(InstallationText(allowed).value_or(""), ' ');
  return std::find(list.begin(), list.end(), tp_encoder::Hex(digest)) != list.end();
}
