/*
 * Makes RSA keys and encrypts, decrypts, signs and verifies with them, on numbers given as bytes
 * with the highest first. These four operations check the key, take a scratch block as long as the
 * modulus and share Raise for the power. Encryption and signing pad the block and then raise it;
 * decryption and verification raise first and then take the padding apart. The lower half of the
 * id picks the padding, the upper half the hash. Key generation stands apart and draws primes
 * until the public exponent has an inverse.
 */
#include "Dev/Crypto/rsa.h"

#include <algorithm>

#include "Dev/Crypto/conversions.h"
#include "Dev/Crypto/modular.h"
#include "Dev/Crypto/primes.h"
#include "Dev/Crypto/scratch.h"

namespace {

// Borrows the caller's bytes for the length of one call.
struct Key {
  const uint8_t* modulus;
  uint32_t length;  // of the modulus, and so of each block
  const uint8_t* exponent;
  uint32_t exponent_length;

  // The modulus may come from a device. A power modulo an even number cannot be computed here.
  bool Usable() const {
    // A length of 0 counts as all zeros, so the last byte, which decides between odd and even, is
    // read only if there is one.
    return modulus && exponent && _AllZeroCheck(modulus, length) == 0 && modulus[length - 1] % 2;
  }
};

uint16_t Encoding(uint32_t id) { return uint16_t(id); }
uint32_t HashOf(uint32_t id) { return id >> 16; }

// out := in ^ exponent mod n, as one block.
int32_t Raise(const Key& key, const uint8_t* in, uint32_t inLen, uint8_t* out) {
  // Twice the digits of the modulus and one more: 256 bytes are 64 digits, which makes 129.
  ScratchNumbers numbers(4, key.length / 2 + 1);
  if (!numbers) return -2;
  CC_BN *n = numbers[0], *exponent = numbers[1], *base = numbers[2], *power = numbers[3];
  if (CC_OS2BN(key.modulus, key.length, n) != 0 || CC_OS2BN(in, inLen, base) != 0 ||
      CC_OS2BN(key.exponent, key.exponent_length, exponent) != 0) {
    return -1;
  }
  int32_t status = CC_BN_ModExpWin(power, base, exponent, n);
  return status != 0 ? status : CC_I2OSP(power, key.length, out);
}

int32_t AlignRight(uint8_t* block, uint32_t k, const uint8_t* data, uint32_t length) {
  // Needs length <= k, which cc_RSA_encrypt and cc_RSA_sign check, or k - length would wrap. Zeros
  // in front leave the value of the number as it is.
  std::fill_n(block, k - length, 0);
  std::copy_n(data, length, block + k - length);
  return 0;
}

int32_t EncodeMessage(uint32_t id, uint8_t* EM, uint32_t k, const uint8_t* M, uint32_t mLen) {
  switch (Encoding(id)) {
    case CC_RSA_RAW:
      return AlignRight(EM, k, M, mLen);
    case CC_RSAES_OAEP:
      return ODRM_Enpad_Rsaes_oaep(EM, M, mLen, k, HashOf(id));
    case CC_RSAES_PKCS1_V15:
      return ODRM_Enpad_Rsaes_pkcs15(EM, M, mLen, k);
  }
  return -1;
}

int32_t DecodeMessage(uint32_t id, const uint8_t* EM, uint32_t k, uint8_t* M, uint32_t* mLen) {
  switch (Encoding(id)) {
    case CC_RSA_RAW:
      // A raw message comes back as the whole block, zeros in front included, so M needs k bytes.
      std::copy_n(EM, k, M);
      if (mLen) *mLen = k;
      return 0;
    case CC_RSAES_OAEP:
      return ODRM_Depad_Rsaes_oaep(M, mLen, EM, k, k, HashOf(id));
    case CC_RSAES_PKCS1_V15:
      return ODRM_Depad_Rsaes_pkcs15(M, mLen, EM, k, k);
  }
  return -1;
}

uint32_t BitLength(const Key& key) {
  // The search for a byte other than 0 ends because Usable has refused a modulus of zeros. The
  // bytes 00 01 FF have one zero byte in front, so 8 * (3 - 1 - 1) + 1 = 9 bits.
  uint32_t zeros = 0;
  while (key.modulus[zeros] == 0) ++zeros;
  uint32_t top = key.modulus[zeros];
  return 8 * (key.length - zeros - 1) + CC_UINT32_num_bits(&top);
}

int32_t EncodeHash(uint32_t id, uint8_t* EM, const Key& key, const uint8_t* H, uint32_t hLen) {
  switch (Encoding(id)) {
    case CC_RSA_RAW:
      return AlignRight(EM, key.length, H, hLen);
    case CC_RSASSA_PSS:
      return ODRM_Enpad_Rsassa_pss(EM, BitLength(key), H, hLen, key.length, HashOf(id));
    case CC_RSASSA_PKCS1_V15:
      return ODRM_Enpad_Rsassa_pkcs15(EM, key.length, H, hLen, HashOf(id));
  }
  return -1;
}

// 1: the block belongs to H.
int32_t CheckHash(uint32_t id, const uint8_t* EM, const Key& key, const uint8_t* H, uint32_t hLen) {
  const uint8_t* tail = EM + key.length - hLen;
  switch (Encoding(id)) {
    case CC_RSA_RAW:
      // Without padding, the hash must fill the tail and everything before it must be 0, as
      // AlignRight lays it out.
      return std::count(EM, tail, 0) == tail - EM && std::equal(H, H + hLen, tail) ? 1 : -1;
    case CC_RSASSA_PSS:
      return ODRM_Depad_Rsassa_pss(EM, BitLength(key), H, hLen, key.length, HashOf(id));
    case CC_RSASSA_PKCS1_V15:
      return ODRM_Depad_Rsassa_pkcs15(EM, key.length, H, hLen, HashOf(id));
  }
  return -1;
}

bool KnowsSignature(uint32_t id) {
  // Must name the same schemes as EncodeHash and CheckHash.
  uint16_t encoding = Encoding(id);
  return encoding == CC_RSA_RAW || encoding == CC_RSASSA_PSS || encoding == CC_RSASSA_PKCS1_V15;
}

// The shorter the key, the likelier one test takes a composite number for a prime.
uint32_t PrimeTests(uint32_t key_bits) {
  if (key_bits >= 2048) return 3;
  if (key_bits >= 1024) return 5;
  return key_bits >= 240 ? 15 : 30;
}

// A random prime with its highest bit set.
int32_t DrawPrime(CC_BN* prime, uint32_t bits, uint32_t tests) {
  int32_t status;
  do {
    if (CC_BN_Rand(prime, bits) != 0) return -1;
    // Makes the number odd and exactly `bits` bits long: for 40 bits, bit 7 of digit 1 is set.
    // CC_BN_Rand counts all these digits as used, so the top bit belongs to the number without a
    // change to `used`.
    prime->digits[0] |= 1;
    prime->digits[(bits - 1) / 32] |= 1u << ((bits - 1) % 32);
    status = CC_BN_MILLER_RABIN(prime, tests);
  } while (status == cc::kInvalid);
  return status == 0 ? 0 : -2;
}

}  // namespace

int32_t _AllZeroCheck(const uint8_t* bytes, uint32_t length) {
  return std::count(bytes, bytes + length, 0) == length ? -1 : 0;
}

int32_t cc_RSA_genKeypair(uint32_t bits, uint8_t* n, uint32_t* nLen, uint8_t* e, uint32_t* eLen,
                          uint8_t* d, uint32_t* dLen) {
  if (!n || !e || !d || bits < 64 || bits % 16 != 0) return -1;
  ScratchNumbers numbers(6, bits / 16 + 1);
  if (!numbers) return -2;
  CC_BN *p = numbers[0], *q = numbers[1], *modulus = numbers[2], *phi = numbers[3];
  CC_BN *public_exponent = numbers[4], *private_exponent = numbers[5];
  CC_BN_SetWord(public_exponent, 65537);

  int32_t status;
  do {
    for (CC_BN* prime : {p, q}) {
      status = DrawPrime(prime, bits / 2, PrimeTests(bits));
      if (status != 0) return status;
    }
    status = CC_BN_Mul(modulus, p, q);
    // The modulus is finished, so p and q can turn into p - 1 and q - 1 for phi: 11 and 13 give
    // 143 first and then 10 * 12 = 120.
    CC_BN_Sub(p, p, BN_One);
    CC_BN_Sub(q, q, BN_One);
    if (status == 0) status = CC_BN_Mul(phi, p, q);
    // Answers cc::kNoInverse when 65537 divides phi; then both primes are drawn anew.
    if (status == 0) status = CC_BN_ModInv(private_exponent, public_exponent, phi);
  } while (status == cc::kNoInverse);
  if (status != 0) return -2;

  // Both primes have their top bit set, so the modulus fills bits / 8 bytes. The exponents are
  // written just as long, with zeros in front, and each of the three buffers must hold that many.
  uint32_t length = bits / 8;
  CC_I2OSP(modulus, length, n);
  CC_I2OSP(public_exponent, length, e);
  CC_I2OSP(private_exponent, length, d);
  for (uint32_t* out : {nLen, eLen, dLen}) {
    if (out) *out = length;
  }
  return 0;
}

int32_t cc_RSA_encrypt(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* e,
                       uint32_t eLen, const uint8_t* M, uint32_t mLen, uint8_t* C, uint32_t* cLen) {
  const Key key = {n, nLen, e, eLen};
  if (!key.Usable() || !M || !C || nLen < mLen) return -1;
  Scratch block(nLen);
  if (!block) return -2;
  int32_t status = EncodeMessage(id, block.get(), nLen, M, mLen);
  if (status == 0) status = Raise(key, block.get(), nLen, C);
  if (status == 0 && cLen) *cLen = nLen;
  return status;
}

int32_t cc_RSA_decrypt(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* d,
                       uint32_t dLen, const uint8_t* C, uint32_t cLen, uint8_t* M, uint32_t* mLen) {
  const Key key = {n, nLen, d, dLen};
  if (!key.Usable() || !C || !M || nLen < cLen) return -1;
  Scratch block(nLen);
  if (!block) return -2;
  int32_t status = Raise(key, C, cLen, block.get());
  return status != 0 ? status : DecodeMessage(id, block.get(), nLen, M, mLen);
}

int32_t cc_RSA_sign(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* d, uint32_t dLen,
                    const uint8_t* H, uint32_t hLen, uint8_t* S, uint32_t* sLen) {
  const Key key = {n, nLen, d, dLen};
  if (!key.Usable() || !H || !S || nLen < hLen) return -1;
  Scratch block(nLen);
  if (!block) return -2;
  int32_t status = EncodeHash(id, block.get(), key, H, hLen);
  if (status == 0) status = Raise(key, block.get(), nLen, S);
  if (status == 0 && sLen) *sLen = nLen;
  return status;
}

// Gives two answers: the return value is 0 if the check could run, and the verdict is 1 if the
// signature belongs to H. When Raise fails, the verdict stays as it was, so the return value has
// to be looked at first.
int32_t cc_RSA_verify(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* e, uint32_t eLen,
                      const uint8_t* H, uint32_t hLen, const uint8_t* S, uint32_t sLen,
                      int32_t* verdict) {
  const Key key = {n, nLen, e, eLen};
  if (!key.Usable() || !H || !S || !verdict || nLen < hLen) return -1;
  if (!KnowsSignature(id)) {
    *verdict = -1;
    return -1;
  }
  Scratch block(nLen);
  if (!block) return -2;
  int32_t status = Raise(key, S, sLen, block.get());
  if (status != 0) return status;
  *verdict = CheckHash(id, block.get(), key, H, hLen);
  return 0;
}
