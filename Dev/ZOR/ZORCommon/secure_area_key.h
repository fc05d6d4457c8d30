// The key that a portable drive wants to see before it takes a part of its secure area.
//
// For each chunk the drive gives a challenge. The chunk then travels with a page that proves that
// the sender has the key: the SHA-256 digest of key and challenge. Whoever uses this links
// OpenSSL::Crypto.

#pragma once

#include <optional>
#include <vector>

class SecureAreaKey {
 public:
  static constexpr size_t kLength = 32;  // of key and challenge
  static constexpr size_t kProofLength = 512;

  // None when the installation has no such key.
  static std::optional<SecureAreaKey> OfInstallation();

  // Adds the page for `challenge` to the chunk.
  void AppendProof(const unsigned char* challenge, std::vector<unsigned char>& chunk) const;

 private:
  explicit SecureAreaKey(std::vector<unsigned char> key);

  std::vector<unsigned char> scrambled_;  // plain only while a digest is made
};
