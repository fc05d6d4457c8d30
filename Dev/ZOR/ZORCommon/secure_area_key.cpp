#include "Dev/ZOR/ZORCommon/secure_area_key.h"

#include <openssl/sha.h>

#include <algorithm>
#include <array>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/installation.h"
#include "Dev/ZOR/ZORCommon/wipe.h"

std::optional<SecureAreaKey> SecureAreaKey::OfInstallation() {
  auto key = InstallationKey("SAreaKey", kLength);
  if (!key) return {};
  return SecureAreaKey(std::move(*key));
}

SecureAreaKey::SecureAreaKey(std::vector<unsigned char> key) : scrambled_(std::move(key)) {
  tp_cipher::Encrypt(scrambled_);
}

void SecureAreaKey::AppendProof(const unsigned char* challenge,
                                std::vector<unsigned char>& chunk) const {
  std::array<unsigned char, 2 * kLength> secret;
  const WipeAtEnd wipe(secret);
  std::copy(scrambled_.begin(), scrambled_.end(), secret.begin());
  tp_cipher::Decrypt(reinterpret_cast<char*>(secret.data()), kLength);
  std::copy_n(challenge, kLength, &secret[kLength]);

  const size_t end = chunk.size();
  chunk.resize(end + kProofLength);
  SHA256(secret.data(), secret.size(), &chunk[end]);
}
