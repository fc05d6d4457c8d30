// A genuine drive shares a key with the maker. Its answer to a challenge begins with the
// HMAC-SHA-256 of a part of it under that key.

#include "outside/include/dauth.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <array>
#include <vector>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "mac/host.h"

namespace {

constexpr wchar_t kModule[] = L"DAUTH";
constexpr size_t kChallenge = 512;
constexpr size_t kSigned = 32, kSignedLength = 32;  // all that reaches a card

// None when there is no key.
bool Sign(const std::vector<unsigned char>& challenge, std::array<unsigned char, 32>& proof) {
  auto key = InstallationKey("DriveAuthKey", 32);
  if (!key) return false;
  const WipeAtEnd wipe(*key);
  return HMAC(EVP_sha256(), key->data(), static_cast<int>(key->size()), &challenge[kSigned],
              kSignedLength, proof.data(), nullptr) != nullptr;
}

bool Proves(ISILDevSSDAuth& drive) {
  std::vector<unsigned char> challenge(kChallenge);
  if (mac::SecRandomCopyBytes(challenge.data(), challenge.size()) != 0) {
    TP_LOG(kModule, Failure, L"No random bytes for a challenge");
    return false;
  }
  std::array<unsigned char, 32> proof;
  if (!Sign(challenge, proof)) {
    TP_LOG(kModule, Failure, L"No key to check an answer with");
    return false;
  }
  // 1 says that the exchange took place, not that the drive has answered.
  drive.SetPayload(challenge);
  if (drive.Execute() != 1) return false;
  const std::vector<unsigned char>& answer = drive.GetPayload();
  return answer.size() >= proof.size() &&
         CRYPTO_memcmp(answer.data(), proof.data(), proof.size()) == 0;
}

}  // namespace

extern "C" EXPORTED int AuthenticateDrive(const ISILManager* manager, const ISILDevIndex* drive) {
  return AtBoundary(kModule, __func__, 2, [&] {
    if (manager == nullptr || drive == nullptr) return 2;
    const auto proof = Make<ISILDevSSDAuth>(*manager, *drive);
    return proof && Proves(*proof) ? 1 : 2;
  });
}
