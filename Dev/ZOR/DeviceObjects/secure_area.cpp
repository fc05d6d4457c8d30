#include "Dev/ZOR/DeviceObjects/secure_area.h"

#include <openssl/sha.h>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/installation.h"

namespace {

enum Phase : uint8_t { BEGIN = 1, END = 2, FINISH = 3 };

constexpr PageField kMebibytes{16, 4}, kWrite{32, 1};
constexpr size_t kKeyLength = 32, kChallengeLength = 32;

}  // namespace

PortablePage SecureAreaBegin(uint64_t size, bool write) {
  PortablePage page(BEGIN);
  page.PutNumber(kMebibytes, size >> 20);
  page.PutNumber(kWrite, write);
  return page;
}

PortablePage SecureAreaEnd() { return PortablePage(END); }

PortablePage SecureAreaFinish(const std::vector<uint8_t>& version) {
  PortablePage page(FINISH);
  page.Put(kSecureAreaVersion, version);
  return page;
}

uint32_t SecureAreaVersion(ByteView record) {
  return record[0] == 'V' && record[7] == 'V' ? record.Big32(1) : 0;
}

std::optional<SecureAreaKey> SecureAreaKey::Load() {
  auto key = InstallationKey("SAreaKey", kKeyLength);
  if (!key) return {};
  return SecureAreaKey(std::move(*key));
}

std::vector<uint8_t> SecureAreaKey::Proof(ByteView challenge) const {
  std::vector<uint8_t> secret;
  secret.reserve(kKeyLength + kChallengeLength);
  secret = scrambled_;
  const WipeAtEnd wipe(secret);
  tp_cipher::Decrypt(secret);
  for (size_t i = 0; i < kChallengeLength; ++i) secret.push_back(challenge[i]);

  std::vector<uint8_t> page(PortablePage::kSize);
  SHA256(secret.data(), secret.size(), page.data());
  return page;
}
