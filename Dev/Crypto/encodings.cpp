/*
 * Turns messages and SHA-256 hashes into blocks as long as the modulus, and back: type 2 and OAEP
 * blocks for encryption, type 1 and PSS blocks for signatures. The encoders check lengths, then
 * draw random bytes where they need them, and write EM last, so a failure leaves EM as it was. The
 * decoders for encryption look for the message behind its padding and copy it out, while the
 * checks of signatures rebuild the expected block or hash and compare. OAEP and PSS both rest on
 * ApplyMask.
 */
#include "Dev/Crypto/encodings.h"

#include <algorithm>

#include "Dev/Crypto/random.h"
#include "Dev/Crypto/scratch.h"

namespace {

constexpr uint32_t kHashLength = 32;
constexpr uint32_t kSaltLength = 32;
constexpr uint32_t kLeastFiller = 8;  // bytes between the block type and the message

// The head of a DigestInfo with SHA-256.
constexpr uint8_t ODRM_DER_SHA256[19] = {0x30, 0x31, 0x30, 0x0d, 0x06, 0x09, 0x60, 0x86, 0x48, 0x01,
                                         0x65, 0x03, 0x04, 0x02, 0x01, 0x05, 0x00, 0x04, 0x20};

struct Hash {
  uint8_t bytes[kHashLength];
};

bool NotZero(uint8_t byte) { return byte != 0; }

bool IsSha256(uint32_t hashId, uint32_t hLen) {
  return hashId == CC_HASH_SHA256 && hLen == kHashLength;
}

// An encryption block behind its leading zero byte, k - 1 bytes, or null when it is none.
const uint8_t* BlockBody(const uint8_t* EM, uint32_t emLen, uint32_t k) {
  if (k == 0) return nullptr;
  if (emLen == k && EM[0] == 0) return EM + 1;
  return emLen == k - 1 ? EM : nullptr;
}

// M is not measured here: it needs room for up to k - 11 bytes from a type 2 block and k - 66 from
// OAEP.
int32_t Deliver(const uint8_t* begin, const uint8_t* end, uint8_t* M, uint32_t* mLen) {
  if (mLen) *mLen = uint32_t(end - begin);
  std::copy(begin, end, M);
  return 0;
}

// Lays the mask that grows from the seed over the data; a second time takes it off.
void ApplyMask(uint8_t* data, uint32_t length, const uint8_t* seed, uint32_t seedLen) {
  Wiped<CC_SHA256_CTX> context;
  Wiped<Hash> piece;
  // Piece n of the mask is the hash of the seed followed by n as four big-endian bytes, and the
  // last piece may be used in part. The seed is read anew for each piece, so it must not overlap
  // data.
  for (uint32_t counter = 0, done = 0; done < length; ++counter) {
    const uint8_t octets[4] = {uint8_t(counter >> 24), uint8_t(counter >> 16),
                               uint8_t(counter >> 8), uint8_t(counter)};
    const CC_CHUNK chunks[] = {{seed, seedLen}, {octets, sizeof(octets)}};
    CC_SHA256_Operate(&context, chunks, 2, piece.bytes);
    for (uint32_t i = 0; i < kHashLength && done < length; ++i) data[done++] ^= piece.bytes[i];
  }
}

// A PSS block has one bit less than the modulus: `skipped` zero bytes, then
// masked (zeros, 01, salt) | hash of H and salt | BC, with zeros for the bits on top.
struct PssLayout {
  // With modBits 2048 and k 256 the block has 256 bytes: none skipped, 223 masked, top_bits 0x7F.
  // With 1025 and 129 it has 128 bytes: one skipped, 95 masked, top_bits 0xFF. When valid is false
  // the other fields may have wrapped and must not be used.
  PssLayout(uint32_t modBits, uint32_t k) {
    uint32_t bits = modBits > 0 ? modBits - 1 : 0;
    uint32_t length = bits / 8 + (bits % 8 != 0);
    valid = length > kHashLength + 1 && length <= k;
    skipped = k - length;
    masked = length - kHashLength - 1;
    top_bits = uint8_t(0xFF >> (8 * length - bits));
  }
  bool valid;
  uint32_t skipped, masked;
  uint8_t top_bits;
};

void HashWithSalt(const uint8_t* H, const uint8_t* salt, uint32_t saltLen, uint8_t* digest) {
  const uint8_t zeros[8] = {};
  const CC_CHUNK chunks[] = {{zeros, sizeof(zeros)}, {H, kHashLength}, {salt, saltLen}};
  _GetHash(chunks, 3, digest);
}

}  // namespace

void _GetHash(const CC_CHUNK* chunks, uint32_t count, uint8_t* digest) {
  Wiped<CC_SHA256_CTX> context;
  CC_SHA256_Operate(&context, chunks, count, digest);
}

void ODRM_MGF1(uint32_t hashId, uint8_t* mask, const uint8_t* seed, uint32_t seedLen,
               uint32_t maskLen) {
  if (hashId != CC_HASH_SHA256) return;
  std::fill_n(mask, maskLen, 0);
  ApplyMask(mask, maskLen, seed, seedLen);
}

// 00 02 | filler without zeros | 00 | M
int32_t ODRM_Enpad_Rsaes_pkcs15(uint8_t* EM, const uint8_t* M, uint32_t mLen, uint32_t k) {
  // k is tested first so that k - 11 cannot wrap. With k = 256 a message may have up to 245 bytes,
  // and one of 32 gets 221 bytes of filler.
  if (k < 3 + kLeastFiller || mLen > k - 3 - kLeastFiller) return -2;
  uint32_t length = k - mLen - 3;
  Scratch filler(length);
  if (!filler) return -2;
  if (tlRand(filler.get(), length) != 0) return -1;
  for (uint8_t* byte = filler.get(); byte < filler.get() + length; ++byte) {
    // A zero would end the filler early for the decoder, so it is drawn again until it is
    // something else.
    while (*byte == 0) {
      if (tlRand(byte, 1) != 0) return -1;
    }
  }
  EM[0] = 0;
  EM[1] = 2;
  std::copy_n(filler.get(), length, EM + 2);
  EM[2 + length] = 0;
  std::copy_n(M, mLen, EM + 3 + length);
  return 0;
}

int32_t ODRM_Depad_Rsaes_pkcs15(uint8_t* M, uint32_t* mLen, const uint8_t* EM, uint32_t emLen,
                                uint32_t k) {
  const uint8_t* body = BlockBody(EM, emLen, k);
  if (!body || k < 2 || body[0] != 2) return -1;
  const uint8_t *filler = body + 1, *end = body + k - 1;
  const uint8_t* zero = std::find(filler, end, 0);
  if (zero == end || zero - filler < kLeastFiller) return -1;
  return Deliver(zero + 1, end, M, mLen);
}

// 00 | masked seed | masked (hash of nothing, zeros, 01, M)
int32_t ODRM_Enpad_Rsaes_oaep(uint8_t* EM, const uint8_t* M, uint32_t mLen, uint32_t k,
                              uint32_t hashId) {
  constexpr uint32_t overhead = 2 * kHashLength + 2;
  if (hashId != CC_HASH_SHA256 || k < overhead || mLen > k - overhead) return -1;
  Wiped<Hash> random;
  if (tlRand(random.bytes, kHashLength) != 0) return -1;

  // With k = 256 and a message of 32 bytes, the seed lies at 1, the 223 bytes of data at 33 and
  // the message at 224, behind 158 zeros and the 01.
  uint8_t *seed = EM + 1, *data = seed + kHashLength, *message = EM + k - mLen;
  uint32_t length = k - 1 - kHashLength;
  EM[0] = 0;
  std::copy_n(random.bytes, kHashLength, seed);
  _GetHash(nullptr, 0, data);
  std::fill(data + kHashLength, message - 1, 0);
  message[-1] = 1;
  std::copy_n(M, mLen, message);
  // The data are masked from the plain seed, then the seed from the masked data. The decoder has
  // to undo this in reverse order, because it can only start from the masked data.
  ApplyMask(data, length, seed, kHashLength);
  ApplyMask(seed, kHashLength, data, length);
  return 0;
}

int32_t ODRM_Depad_Rsaes_oaep(uint8_t* M, uint32_t* mLen, const uint8_t* EM, uint32_t emLen,
                              uint32_t k, uint32_t hashId) {
  const uint8_t* body = BlockBody(EM, emLen, k);
  if (!body || hashId != CC_HASH_SHA256 || k < 2 * kHashLength + 2) return -1;
  Scratch block(k - 1);
  if (!block) return -2;
  uint8_t *seed = block.get(), *data = seed + kHashLength, *end = seed + k - 1;
  std::copy_n(body, k - 1, seed);
  ApplyMask(seed, kHashLength, data, uint32_t(end - data));
  ApplyMask(data, uint32_t(end - data), seed, kHashLength);

  uint8_t no_label[kHashLength];
  _GetHash(nullptr, 0, no_label);
  // The first byte that is not zero has to be the 01, so zeros at the start of the message itself
  // survive.
  const uint8_t* one = std::find_if(data + kHashLength, end, NotZero);
  if (!std::equal(no_label, no_label + kHashLength, data) || one == end || *one != 1) return -1;
  return Deliver(one + 1, end, M, mLen);
}

// 00 01 | FF ... | 00 | DigestInfo with H
int32_t ODRM_EMSA_PKCS1_v1_5_Encode(uint8_t* EM, uint32_t k, const uint8_t* H, uint32_t hLen,
                                    uint32_t hashId) {
  // 19 bytes of head and 32 of hash make 51, so k must be at least 62. A block of 256 bytes gets
  // 202 bytes of FF.
  constexpr uint32_t info = sizeof(ODRM_DER_SHA256) + kHashLength;
  if (!IsSha256(hashId, hLen) || k < 3 + kLeastFiller + info) return -1;
  EM[0] = 0;
  EM[1] = 1;
  std::fill_n(EM + 2, k - 3 - info, 0xFF);
  EM[k - info - 1] = 0;
  std::copy_n(ODRM_DER_SHA256, sizeof(ODRM_DER_SHA256), EM + k - info);
  std::copy_n(H, kHashLength, EM + k - kHashLength);
  return 0;
}

int32_t ODRM_Enpad_Rsassa_pkcs15(uint8_t* EM, uint32_t k, const uint8_t* H, uint32_t hLen,
                                 uint32_t hashId) {
  return ODRM_EMSA_PKCS1_v1_5_Encode(EM, k, H, hLen, hashId);
}

int32_t ODRM_Depad_Rsassa_pkcs15(const uint8_t* EM, uint32_t emLen, const uint8_t* H, uint32_t hLen,
                                 uint32_t hashId) {
  if (emLen == 0) return -1;
  // A block that does not begin with 0 counts as one without its leading zero: 255 bytes are
  // compared with bytes 1 to 255 of an expected block of 256.
  uint32_t missing = EM[0] == 0 ? 0 : 1, k = emLen + missing;
  Scratch expected(k);
  if (!expected) return -2;
  if (ODRM_EMSA_PKCS1_v1_5_Encode(expected.get(), k, H, hLen, hashId) != 0) return -1;
  return std::equal(EM, EM + emLen, expected.get() + missing) ? 1 : -1;
}

int32_t ODRM_Enpad_Rsassa_pss(uint8_t* EM, uint32_t modBits, const uint8_t* H, uint32_t hLen,
                              uint32_t k, uint32_t hashId) {
  const PssLayout layout(modBits, k);
  if (!layout.valid || layout.masked < kSaltLength + 1 || !IsSha256(hashId, hLen)) return -1;
  uint8_t random[kSaltLength];
  if (tlRand(random, kSaltLength) != 0) return -1;

  uint8_t *data = EM + layout.skipped, *hash = data + layout.masked, *salt = hash - kSaltLength;
  std::fill(EM, salt - 1, 0);
  salt[-1] = 1;
  std::copy_n(random, kSaltLength, salt);
  // The hash must be taken while the salt is still plain: the mask grows from this hash and then
  // covers the salt.
  HashWithSalt(H, salt, kSaltLength, hash);
  ApplyMask(data, layout.masked, hash, kHashLength);
  // Clears what the mask has set above modBits - 1 bits, so that the block as a number keeps to
  // that size.
  data[0] &= layout.top_bits;
  hash[kHashLength] = 0xBC;
  return 0;
}

int32_t ODRM_Depad_Rsassa_pss(const uint8_t* EM, uint32_t modBits, const uint8_t* H, uint32_t hLen,
                              uint32_t k, uint32_t hashId) {
  const PssLayout layout(modBits, k);
  if (!layout.valid || !IsSha256(hashId, hLen)) return -1;
  const uint8_t *masked = EM + layout.skipped, *hash = masked + layout.masked;
  if (std::any_of(EM, masked, NotZero) || masked[0] & ~layout.top_bits) return -1;
  if (hash[kHashLength] != 0xBC) return -1;

  Scratch scratch(layout.masked);
  if (!scratch) return -2;
  uint8_t *data = scratch.get(), *end = data + layout.masked;
  std::copy(masked, hash, data);
  ApplyMask(data, layout.masked, hash, kHashLength);
  // The encoder cleared these bits after masking, so taking the mask off leaves the mask's own
  // bits there, which would hide the 01.
  data[0] &= layout.top_bits;
  const uint8_t* one = std::find_if(data, end, NotZero);
  if (one == end || *one != 1) return -1;

  uint8_t expected[kHashLength];
  // The salt is whatever follows the 01, so its length is free and may be 0.
  HashWithSalt(H, one + 1, uint32_t(end - one - 1), expected);
  return std::equal(expected, expected + kHashLength, hash) ? 1 : -1;
}

int32_t pkcs_1_v1_5_decode(const uint8_t* msg, uint32_t msgLen, uint32_t modBits, uint8_t* out,
                           uint32_t* outLen, int32_t* valid) {
  *valid = 0;
  uint32_t k = modBits / 8 + (modBits % 8 != 0);
  if (msgLen > k || k < 3 + kLeastFiller) return -1;
  if (msgLen < 3 || msg[0] != 0) return -2;
  const uint8_t *filler = msg + 2, *end = msg + msgLen, *last = msg + std::min(msgLen, k - 1);
  const uint8_t* zero = std::find(filler, last, 0);
  if (zero == last || zero - filler < kLeastFiller) return -2;

  // The room is read before outLen takes the length of the message. On -3 the caller finds there
  // how much is needed, while valid stays 0 and out is untouched.
  uint32_t room = *outLen;
  *outLen = uint32_t(end - zero - 1);
  if (room < *outLen) return -3;
  std::copy(zero + 1, end, out);
  *valid = 1;
  return 0;
}
