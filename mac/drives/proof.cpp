#include "mac/drives/proof.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

#include <stdexcept>

#include "mac/machine/files.h"
#include "mac/machine/places.h"

namespace mac::drives {
namespace {

// "DriveAuthKey", then "SAreaKey", as the build has drawn them.
Bytes Key(int number) {
  const std::string keys = machine::ReadFile(machine::kDriveKeys).value_or("");
  if (keys.size() != 64) throw std::runtime_error("the drives' keys cannot be read");
  return Bytes(keys.begin() + 32 * number, keys.begin() + 32 * (number + 1));
}

}  // namespace

Bytes Sha256(const Bytes& bytes) {
  Bytes digest(SHA256_DIGEST_LENGTH);
  SHA256(bytes.data(), bytes.size(), digest.data());
  return digest;
}

Bytes Random(std::size_t length) {
  Bytes bytes(length);
  if (RAND_bytes(bytes.data(), static_cast<int>(length)) != 1)
    throw std::runtime_error("no random bytes");
  return bytes;
}

Bytes operator+(Bytes front, const Bytes& back) {
  front.insert(front.end(), back.begin(), back.end());
  return front;
}

Bytes GenuineAnswer(const Drive& drive, const Bytes& challenge) {
  const std::string genuine = drive.Option("genuine");
  if (genuine == "refuse") throw Refused();
  if (genuine == "0") return Random(32);
  const Bytes key = Key(0);
  Bytes answer(32);
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), challenge.data(), challenge.size(),
       answer.data(), nullptr);
  return answer;
}

void TakeChallenge(Drive& drive, const std::uint8_t* page) {
  const Bytes answer = GenuineAnswer(drive, Bytes(page + 32, page + 64));
  drive.Change([&] { drive.Set("link.answer", ToValue(answer)); });
}

Bytes TakeAnswer(Drive& drive) {
  Bytes page;
  drive.Change([&] {
    page = ToBytes(drive["link.answer"]);
    if (page.empty()) throw Refused();
    drive.Set("link.answer", Value());
  });
  page.resize(512);
  return page;
}

Bytes AreaDigest(const Bytes& challenge) { return Sha256(Key(1) + challenge); }

}  // namespace mac::drives
