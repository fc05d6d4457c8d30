// The secure area of the maker's portable drives: the disk image that a locked drive shows.
//
// The host replaces it as a whole. A control page begins the transfer, the chunks follow in image
// order, a second page ends it, and a last one finishes with the image's version. Some families
// want a proof behind each chunk: the digest of a secret key and of a challenge that the drive has
// just given.

#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Dev/ZOR/DeviceObjects/portable_page.h"

// The control pages.
PortablePage SecureAreaBegin(uint64_t size, bool write);  // `write` false: it will be read back
PortablePage SecureAreaEnd();
PortablePage SecureAreaFinish(const std::vector<uint8_t>& version);  // throws `FieldOverflow`

// What a finish page carries: the version record, and what followed it in the image's file.
inline constexpr PageField kSecureAreaVersion{48, 8}, kSecureAreaTrailer{56, 258};

// The number in a version record of 8 bytes; 0 when there is none.
uint32_t SecureAreaVersion(ByteView record);

// The key that proves to a drive that its secure area comes from us. Scrambled in the
// installation's settings and here.
class SecureAreaKey {
 public:
  // None when the installation has no such key, or none of the right length.
  static std::optional<SecureAreaKey> Load();

  // The page to send behind a chunk; `challenge` is the page that the drive gave.
  std::vector<uint8_t> Proof(ByteView challenge) const;

 private:
  explicit SecureAreaKey(std::vector<uint8_t> scrambled) : scrambled_(std::move(scrambled)) {}

  std::vector<uint8_t> scrambled_;
};
