#include "Dev/BL/SRVCOMM/message_cipher.h"

#include <limits>
#include <vector>

#include "Dev/BL/SRVCOMM/openssl_objects.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/wipe.h"

namespace {

constexpr size_t kBlock = 16, kKeyLength = 32;

// Whole blocks, each on its own. `out` has room for them.
void Run(int direction, const unsigned char* in, size_t length, unsigned char* out,
         SRVCOMMLExcept::Code failure) {
  auto key = InstallationKey("ServerKey", kKeyLength);
  if (!key) throw SRVCOMMLExcept{failure};
  const WipeAtEnd wiped(*key);

  const CipherContext cipher(EVP_CIPHER_CTX_new());
  int written = 0;
  // With padding OpenSSL would hold the last block back when it decrypts.
  if (!cipher || length > size_t{std::numeric_limits<int>::max()} ||
      EVP_CipherInit_ex(cipher.get(), EVP_aes_256_ecb(), nullptr, key->data(), nullptr,
                        direction) != 1 ||
      EVP_CIPHER_CTX_set_padding(cipher.get(), 0) != 1 ||
      EVP_CipherUpdate(cipher.get(), out, &written, in, static_cast<int>(length)) != 1 ||
      static_cast<size_t>(written) != length)
    throw SRVCOMMLExcept{failure};
}

}  // namespace

std::string AES256AndBase64Encode(const std::string& text) {
  std::vector<unsigned char> bytes((text.size() + kBlock - 1) / kBlock * kBlock, ' ');
  std::copy(text.begin(), text.end(), bytes.begin());
  Run(1, bytes.data(), bytes.size(), bytes.data(), SRVCOMMLExcept::EncryptionFailed);
  std::string encoded;
  tp_encoder::Base64Encode(encoded, bytes);
  return encoded;
}

std::unique_ptr<char[]> AES256AndBase64Decode(const std::string& text) {
  std::vector<unsigned char> bytes;
  tp_encoder::Base64Decode(bytes, text);
  if (bytes.empty() || bytes.size() % kBlock != 0)
    throw SRVCOMMLExcept{SRVCOMMLExcept::DecryptionFailed};
  auto decoded = std::make_unique<char[]>(bytes.size() + 1);
  Run(0, bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(decoded.get()),
      SRVCOMMLExcept::DecryptionFailed);
  return decoded;
}
