/*
 * Checks the RSA paddings on blocks alone, without any key: the longest message that fits, damage
 * to a single byte, blocks too short for PSS, and the decoder for block types 1 and 2. Encoders
 * fill a block that the matching decoder then reads. Success is 0 for the encryption paddings and
 * 1 for the signature checks.
 */
#include "Dev/Crypto/encodings.h"

#include <gtest/gtest.h>

#include <vector>

#include "mac/control/control.h"

namespace {

using Bytes = std::vector<uint8_t>;
constexpr uint32_t k = 256;

TEST(Encodings, LongestMessages) {
  mac::control::TestMachine machine;
  const Bytes message(k, 5);
  Bytes block(k), out(k);
  uint32_t length;
  // OAEP takes two hashes and two bytes: 256 - 2 * 32 - 2 = 190. PKCS #1 v1.5 below takes 11
  // bytes, which leaves 245.
  EXPECT_EQ(-1, ODRM_Enpad_Rsaes_oaep(block.data(), message.data(), 191, k, CC_HASH_SHA256));
  EXPECT_EQ(0, ODRM_Enpad_Rsaes_oaep(block.data(), message.data(), 190, k, CC_HASH_SHA256));
  // The block starts with a zero byte, which is lost when it is handled as a number; decoding must
  // work with and without it.
  for (uint32_t missing : {0, 1}) {
    EXPECT_EQ(0, ODRM_Depad_Rsaes_oaep(out.data(), &length, block.data() + missing, k - missing, k,
                                       CC_HASH_SHA256));
    EXPECT_EQ(190u, length);
  }
  EXPECT_EQ(-2, ODRM_Enpad_Rsaes_pkcs15(block.data(), message.data(), 246, k));
  EXPECT_EQ(0, ODRM_Enpad_Rsaes_pkcs15(block.data(), message.data(), 245, k));
  for (uint32_t missing : {0, 1}) {
    EXPECT_EQ(0,
              ODRM_Depad_Rsaes_pkcs15(out.data(), &length, block.data() + missing, k - missing, k));
    EXPECT_EQ(245u, length);
  }
}

// Each byte of a block counts, wherever it is changed.
TEST(Encodings, ChangedBlocksDoNotDecode) {
  mac::control::TestMachine machine;
  const Bytes hash(32, 1);
  Bytes oaep(k), pss(k), plain(k), out(k);
  ODRM_Enpad_Rsaes_oaep(oaep.data(), hash.data(), 32, k, CC_HASH_SHA256);
  ODRM_Enpad_Rsassa_pss(pss.data(), 8 * k, hash.data(), 32, k, CC_HASH_SHA256);
  ODRM_Enpad_Rsassa_pkcs15(plain.data(), k, hash.data(), 32, CC_HASH_SHA256);
  auto oaep_result = [&] {
    return ODRM_Depad_Rsaes_oaep(out.data(), nullptr, oaep.data(), k, k, CC_HASH_SHA256);
  };
  auto pss_result = [&] {
    return ODRM_Depad_Rsassa_pss(pss.data(), 8 * k, hash.data(), 32, k, CC_HASH_SHA256);
  };
  auto plain_result = [&] {
    return ODRM_Depad_Rsassa_pkcs15(plain.data(), k, hash.data(), 32, CC_HASH_SHA256);
  };
  EXPECT_EQ(0, oaep_result());
  EXPECT_EQ(1, pss_result());
  EXPECT_EQ(1, plain_result());
  for (uint32_t i = 0; i < k; ++i) {
    // The same XOR after the checks restores the byte, so each round has one changed byte per
    // block. The lambdas hold references and therefore see the change.
    for (Bytes* block : {&oaep, &pss, &plain}) (*block)[i] ^= 0x80;
    EXPECT_EQ(-1, oaep_result()) << i;
    EXPECT_EQ(-1, pss_result()) << i;
    EXPECT_EQ(-1, plain_result()) << i;
    for (Bytes* block : {&oaep, &pss, &plain}) (*block)[i] ^= 0x80;
  }
}

TEST(Encodings, PssOfShortBlocks) {
  const Bytes hash(32, 1), block(40, 0);
  // With a 32-byte hash, PSS needs at least 34 bytes: the hash, a 0x01 and the 0xBC at the end. A
  // block of 34 zeros is long enough and still refused.
  for (uint32_t length : {0, 1, 33, 34}) {
    EXPECT_EQ(-1, ODRM_Depad_Rsassa_pss(block.data(), 8 * length, hash.data(), 32, length,
                                        CC_HASH_SHA256));
  }
}

// A block of type 1 or 2, cut where the caller says.
TEST(Encodings, DecodesEitherBlockType) {
  Bytes block(64, 0xFF), out(64);
  block[0] = 0;
  block[60] = 0;
  block[63] = 9;
  struct Case {
    uint8_t type;
    uint32_t given, room;
    int32_t result;
    uint32_t length;
  };
  // The zero at 60 ends the filling, so 64 bytes carry 3 of data and 62 carry 1, while 60 have no
  // end mark. Too little room gives -3 and the length needed; 65 bytes exceed the 512 bits and
  // leave the length alone.
  for (const Case& c : {Case{1, 64, 64, 0, 3}, Case{2, 64, 3, 0, 3}, Case{2, 64, 2, -3, 3},
                        Case{2, 65, 64, -1, 64}, Case{2, 62, 64, 0, 1}, Case{2, 60, 64, -2, 64}}) {
    block[1] = c.type;
    uint32_t length = c.room;
    int32_t valid = 7;
    EXPECT_EQ(c.result,
              pkcs_1_v1_5_decode(block.data(), c.given, 512, out.data(), &length, &valid));
    EXPECT_EQ(c.length, length);
    EXPECT_EQ(c.result == 0, valid == 1);
  }
}

}  // namespace
