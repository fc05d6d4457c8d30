/*
 * Checks RSA encryption and signatures against OpenSSL in both directions: what one side makes,
 * the other must read. Key parts travel as big-endian bytes, and the length of n fixes the block
 * length k. Later tests cover refused keys and identifiers, data without an encoding, a failing
 * random source and a new key pair. The operations report failure by their return value, while a
 * bad signature is a successful call with a verdict of -1.
 */
#include "Dev/Crypto/rsa.h"

#include <gtest/gtest.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>

#include <memory>
#include <random>
#include <vector>

#include "mac/control/control.h"
#include "tests/foundation/crypto/numbers_of_openssl.h"
#include "tests/support/macctl.h"

namespace {

using Bytes = std::vector<uint8_t>;
// An identifier has the hash in its upper 16 bits and is combined with the scheme by OR.
constexpr uint32_t kSha256 = uint32_t(CC_HASH_SHA256) << 16;

uint32_t Length(const Bytes& bytes) { return uint32_t(bytes.size()); }

// A key pair of OpenSSL.
struct Pair {
  explicit Pair(unsigned bits)
      : key(EVP_RSA_gen(bits), EVP_PKEY_free),
        n(Part(OSSL_PKEY_PARAM_RSA_N)),
        e(Part(OSSL_PKEY_PARAM_RSA_E)),
        d(Part(OSSL_PKEY_PARAM_RSA_D)) {}

  Bytes Part(const char* name) const {
    // Starting from null makes OpenSSL allocate the number, which `owned` then frees. The bytes
    // have no leading zeros, so n is exactly as long as the modulus.
    BIGNUM* value = nullptr;
    EVP_PKEY_get_bn_param(key.get(), name, &value);
    Reference owned(value);
    Bytes bytes(size_t(BN_num_bytes(value)));
    BN_bn2bin(value, bytes.data());
    return bytes;
  }

  // The key must be declared before n, e and d: members are initialised in this order, and Part
  // reads the key.
  std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key;
  Bytes n, e, d;
};

// The modulus of 545 bits has a PSS block of one byte less.
const std::vector<Pair>& Pairs() {
  // Making keys is slow, so they are made on first use and shared. 545 bits take 69 bytes, but PSS
  // uses one bit less than the modulus: 544 bits, or 68 bytes.
  static const std::vector<Pair> pairs = [] {
    std::vector<Pair> made;
    for (unsigned bits : {544, 545, 640, 1024}) made.emplace_back(bits);
    return made;
  }();
  return pairs;
}

using Context = std::unique_ptr<EVP_PKEY_CTX, void (*)(EVP_PKEY_CTX*)>;

// The order matters: a context takes settings only after its init call, and the OAEP hash and the
// PSS salt length only once the padding is chosen.
Context Prepare(const Pair& pair, int (*init)(EVP_PKEY_CTX*), int padding) {
  Context context(EVP_PKEY_CTX_new(pair.key.get(), nullptr), EVP_PKEY_CTX_free);
  init(context.get());
  EVP_PKEY_CTX_set_rsa_padding(context.get(), padding);
  if (padding == RSA_PKCS1_OAEP_PADDING) {
    EVP_PKEY_CTX_set_rsa_oaep_md(context.get(), EVP_sha256());
  }
  if (init == EVP_PKEY_sign_init || init == EVP_PKEY_verify_init) {
    EVP_PKEY_CTX_set_signature_md(context.get(), EVP_sha256());
  }
  if (padding == RSA_PKCS1_PSS_PADDING) EVP_PKEY_CTX_set_rsa_pss_saltlen(context.get(), 32);
  return context;
}

using Step = int (*)(EVP_PKEY_CTX*, uint8_t*, size_t*, const uint8_t*, size_t);

Bytes Theirs(const Context& context, Step step, const Bytes& in) {
  Bytes out(200);
  size_t length = out.size();
  // A failed step gives an empty result, which cannot equal a message, as those have at least one
  // byte. The 200 bytes exceed the 128 of the largest modulus.
  if (step(context.get(), out.data(), &length, in.data(), in.size()) != 1) length = 0;
  out.resize(length);
  return out;
}

Bytes RandomBytes(std::mt19937& random, size_t length) {
  Bytes bytes(length);
  for (uint8_t& byte : bytes) byte = uint8_t(random());
  return bytes;
}

// 1,000 random messages, each way.
void CompareEncryption(uint32_t id, int padding, uint32_t overhead) {
  mac::control::TestMachine machine;
  std::mt19937 random;
  for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) {
    const Pair& pair = Pairs()[size_t(i) % Pairs().size()];
    uint32_t k = Length(pair.n), length;
    // Lengths run from 1 to the longest that fits. With the 544-bit key k is 68, so OAEP leaves
    // room for 1 or 2 bytes and PKCS #1 v1.5 for up to 57.
    Bytes message = RandomBytes(random, random() % (k - overhead) + 1);
    Bytes cipher(k), plain(k);
    ASSERT_EQ(0, cc_RSA_encrypt(id, pair.n.data(), k, pair.e.data(), Length(pair.e), message.data(),
                                Length(message), cipher.data(), &length));
    EXPECT_EQ(k, length);
    EXPECT_EQ(message,
              Theirs(Prepare(pair, EVP_PKEY_decrypt_init, padding), EVP_PKEY_decrypt, cipher));

    // Now the other way round: OpenSSL encrypts, and the private exponent goes to our side.
    cipher = Theirs(Prepare(pair, EVP_PKEY_encrypt_init, padding), EVP_PKEY_encrypt, message);
    ASSERT_EQ(0, cc_RSA_decrypt(id, pair.n.data(), k, pair.d.data(), Length(pair.d), cipher.data(),
                                k, plain.data(), &length));
    plain.resize(length);
    EXPECT_EQ(message, plain);
  }
}

TEST(Rsa, OaepAgreesWithOpenSsl) {
  // OAEP adds two SHA-256 hashes and two bytes, 2 * 32 + 2 = 66.
  CompareEncryption(kSha256 | CC_RSAES_OAEP, RSA_PKCS1_OAEP_PADDING, 66);
}

TEST(Rsa, Pkcs1EncryptionAgreesWithOpenSsl) {
  // Three fixed bytes and at least eight of filling make 11. The identifier names no hash, as this
  // padding uses none.
  CompareEncryption(CC_RSAES_PKCS1_V15, RSA_PKCS1_PADDING, 11);
}

// 1,000 random hashes, each way.
void CompareSignatures(uint32_t id, int padding) {
  mac::control::TestMachine machine;
  std::mt19937 random;
  for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) {
    const Pair& pair = Pairs()[size_t(i) % Pairs().size()];
    uint32_t k = Length(pair.n);
    Bytes hash = RandomBytes(random, 32), signature(k);
    ASSERT_EQ(0, cc_RSA_sign(id, pair.n.data(), k, pair.d.data(), Length(pair.d), hash.data(), 32,
                             signature.data(), nullptr));
    Context verify = Prepare(pair, EVP_PKEY_verify_init, padding);
    EXPECT_EQ(1, EVP_PKEY_verify(verify.get(), signature.data(), k, hash.data(), 32));

    signature = Theirs(Prepare(pair, EVP_PKEY_sign_init, padding), EVP_PKEY_sign, hash);
    // The first round checks the true hash and then flips one of its bits, so the second must get
    // -1. The call itself returns 0 both times; a caller has to look at the verdict.
    for (int32_t expected : {1, -1}) {
      int32_t verdict = 0;
      EXPECT_EQ(0, cc_RSA_verify(id, pair.n.data(), k, pair.e.data(), Length(pair.e), hash.data(),
                                 32, signature.data(), k, &verdict));
      EXPECT_EQ(expected, verdict);
      hash[size_t(i) % 32] ^= 1;
    }
  }
}

TEST(Rsa, PssAgreesWithOpenSsl) {
  CompareSignatures(kSha256 | CC_RSASSA_PSS, RSA_PKCS1_PSS_PADDING);
}

TEST(Rsa, Pkcs1SignaturesAgreeWithOpenSsl) {
  CompareSignatures(kSha256 | CC_RSASSA_PKCS1_V15, RSA_PKCS1_PADDING);
}

// Runs all four operations with one identifier and key; true when each of them answers -1.
bool AllRefuse(uint32_t id, const Bytes& n, const Bytes& exponent) {
  const Bytes data(32, 7);
  Bytes out(n.size());
  int32_t verdict = 0;
  uint32_t k = Length(n), e = Length(exponent);
  return cc_RSA_encrypt(id, n.data(), k, exponent.data(), e, data.data(), 32, out.data(),
                        nullptr) == -1 &&
         cc_RSA_decrypt(id, n.data(), k, exponent.data(), e, data.data(), 32, out.data(),
                        nullptr) == -1 &&
         cc_RSA_sign(id, n.data(), k, exponent.data(), e, data.data(), 32, out.data(), nullptr) ==
             -1 &&
         cc_RSA_verify(id, n.data(), k, exponent.data(), e, data.data(), 32, data.data(), 32,
                       &verdict) == -1 &&
         verdict != 1 && out == Bytes(n.size());
}

TEST(Rsa, RefusesModuliOfABrokenDeviceAndUnknownEncodings) {
  const Bytes exponent = {1, 0, 1}, zero(256), odd(256, 0xFF);
  // Both numbers have 2048 bits and differ in the last one alone, which makes this one even.
  Bytes even = odd;
  even.back() = 0xFE;
  EXPECT_TRUE(AllRefuse(CC_RSA_RAW, zero, exponent));
  EXPECT_TRUE(AllRefuse(CC_RSA_RAW, even, exponent));
  EXPECT_TRUE(AllRefuse(CC_RSA_RAW, odd, Bytes(1000, 1))) << "an exponent beyond all room";
  EXPECT_TRUE(AllRefuse(1237, odd, exponent));
}

TEST(Rsa, WithoutEncodingTheDataStandOnTheRight) {
  const Pair& pair = Pairs()[0];
  uint32_t k = Length(pair.n);
  const Bytes hash(32, 9);
  Bytes signature(k), plain(k);
  auto verdict = [&](const uint8_t* data, uint32_t length) {
    int32_t result = 0;
    // The data are filled with zeros on the left up to k: 68 - 32 = 36 zero bytes, then the hash.
    cc_RSA_verify(CC_RSA_RAW, pair.n.data(), k, pair.e.data(), Length(pair.e), data, length,
                  signature.data(), k, &result);
    return result;
  };
  cc_RSA_sign(CC_RSA_RAW, pair.n.data(), k, pair.d.data(), Length(pair.d), hash.data(), 32,
              signature.data(), nullptr);
  EXPECT_EQ(1, verdict(hash.data(), 32));
  // All bytes of the hash are 9, so the last 31 match. What differs is the byte before them: 9 in
  // the signed block, but 0 in one filled for 31 bytes.
  EXPECT_EQ(-1, verdict(hash.data(), 31)) << "a byte before the hash is not zero";
}

TEST(Rsa, FailingRandomSourceIsAFailure) {
  mac::control::TestMachine machine;
  // The fault has to last through four calls, each needing random bytes: for the OAEP seed, the
  // PKCS #1 v1.5 filling, the PSS salt and the primes of a key.
  Macctl("fault random times=always");
  const Pair& pair = Pairs()[0];
  const Bytes hash(32, 1), untouched(pair.n.size());
  Bytes out = untouched, more = untouched, last = untouched;
  uint32_t k = Length(pair.n);
  EXPECT_EQ(-1, cc_RSA_encrypt(kSha256 | CC_RSAES_OAEP, pair.n.data(), k, pair.e.data(),
                               Length(pair.e), hash.data(), 1, out.data(), nullptr));
  EXPECT_EQ(-1, cc_RSA_encrypt(CC_RSAES_PKCS1_V15, pair.n.data(), k, pair.e.data(), Length(pair.e),
                               hash.data(), 1, out.data(), nullptr));
  EXPECT_EQ(-1, cc_RSA_sign(kSha256 | CC_RSASSA_PSS, pair.n.data(), k, pair.d.data(),
                            Length(pair.d), hash.data(), 32, out.data(), nullptr));
  EXPECT_EQ(
      -1, cc_RSA_genKeypair(512, out.data(), nullptr, more.data(), nullptr, last.data(), nullptr));
  // The four calls share `out`, so this holds only if none of them wrote to it before failing.
  EXPECT_EQ(untouched, out);
}

TEST(Rsa, NewKeyPairWorks) {
  mac::control::TestMachine machine;
  constexpr uint32_t k = 128;
  Bytes n(k), e(k), d(k), expected(k);
  uint32_t length = 0;
  ASSERT_EQ(0, cc_RSA_genKeypair(8 * k, n.data(), nullptr, e.data(), nullptr, d.data(), &length));
  EXPECT_EQ(k, length);
  // The public exponent is 65537, or 1, 0, 1 in bytes, filled with zeros on the left to all 128
  // bytes. It is used below at that length, so leading zeros in an exponent are accepted.
  expected[k - 3] = expected[k - 1] = 1;
  EXPECT_EQ(expected, e);
  const Bytes message = {1, 2, 3};
  Bytes cipher(k), plain(k);
  cc_RSA_encrypt(kSha256 | CC_RSAES_OAEP, n.data(), k, e.data(), k, message.data(), 3,
                 cipher.data(), nullptr);
  EXPECT_EQ(0, cc_RSA_decrypt(kSha256 | CC_RSAES_OAEP, n.data(), k, d.data(), k, cipher.data(), k,
                              plain.data(), &length));
  // `length` now holds the size of the message, 3, and no longer that of d.
  EXPECT_EQ(message, Bytes(plain.begin(), plain.begin() + length));
}

}  // namespace
