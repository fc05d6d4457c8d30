#include "mac/drives/thunderbolt_key.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <stdexcept>

namespace mac::drives {

namespace {

constexpr char kState[] = "rsaKey";

template <auto Free>
struct Freed {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY_free>>;
using Context = std::unique_ptr<EVP_PKEY_CTX, Freed<EVP_PKEY_CTX_free>>;
using Number = std::unique_ptr<BIGNUM, Freed<BN_free>>;

Key FromBytes(const Bytes& bytes) {
  const std::uint8_t* at = bytes.data();
  return Key(d2i_AutoPrivateKey(nullptr, &at, static_cast<long>(bytes.size())));
}

Bytes MakeKey() {
  const Key key(EVP_RSA_gen(8 * kModulus));
  const int length = i2d_PrivateKey(key.get(), nullptr);
  if (length <= 0) throw std::runtime_error("no key for the drive");
  Bytes bytes(length);
  std::uint8_t* at = bytes.data();
  i2d_PrivateKey(key.get(), &at);
  return bytes;
}

}  // namespace

Bytes ModulusOf(Drive& drive) {
  if (!drive[kState].exists()) {
    const Bytes made = MakeKey();  // takes a while, so outside of the change
    drive.Change([&] {
      if (!drive[kState].exists()) drive.Set(kState, ToValue(made));
    });
  }
  const Key key = FromBytes(ToBytes(drive[kState]));
  BIGNUM* number = nullptr;
  EVP_PKEY_get_bn_param(key.get(), OSSL_PKEY_PARAM_RSA_N, &number);
  const Number modulus(number);
  Bytes bytes(kModulus);
  BN_bn2binpad(modulus.get(), bytes.data(), kModulus);
  return bytes;
}

Bytes Decipher(const Drive& drive, const std::uint8_t* cipher) {
  const Key key = FromBytes(ToBytes(drive[kState]));
  if (!key) throw Refused();
  const Context context(EVP_PKEY_CTX_new(key.get(), nullptr));
  Bytes plain(kModulus);
  std::size_t length = plain.size();
  if (EVP_PKEY_decrypt_init(context.get()) <= 0 ||
      EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_OAEP_PADDING) <= 0 ||
      EVP_PKEY_CTX_set_rsa_oaep_md(context.get(), EVP_sha256()) <= 0 ||
      EVP_PKEY_CTX_set_rsa_mgf1_md(context.get(), EVP_sha256()) <= 0 ||
      EVP_PKEY_decrypt(context.get(), plain.data(), &length, cipher, kModulus) <= 0)
    throw Refused();
  plain.resize(length);
  return plain;
}

}  // namespace mac::drives
