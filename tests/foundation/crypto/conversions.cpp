/*
 * Checks conversions between number records and octets, raw memory and texts against values worked
 * out by hand. Digits have 32 bits, the lowest at index 0, and `used` says how many of them count.
 * Memory that the library returns belongs to the caller, so it goes straight into a unique_ptr
 * with Free.
 */
#include <gtest/gtest.h>

#include <string>

#include "tests/foundation/crypto/numbers_of_openssl.h"

namespace {

using Bytes = std::vector<uint8_t>;

Number FromOctets(const Bytes& bytes) {
  Number number(CC_BN_Init(4));
  EXPECT_EQ(0, CC_OS2BN(bytes.data(), uint32_t(bytes.size()), number.get()));
  return number;
}

TEST(Conversions, OctetsAreBigEndianAndFilledOnTheLeft) {
  Number one = FromOctets({0, 0, 1});
  EXPECT_EQ(1u, one->used);
  // Zero octets still take up a digit: two of them give a used of 1, whereas the empty input below
  // gives 0.
  EXPECT_EQ(1u, FromOctets({0, 0})->used);
  const uint8_t nothing = 0;
  EXPECT_EQ(0, CC_OS2BN(&nothing, 0, one.get()));
  EXPECT_EQ(0u, one->used);

  Number five_bytes = FromOctets({1, 2, 3, 4, 5});
  five_bytes->digits[2] = 0xFFFFFFFF;  // not in use, so it is no part of the value
  Bytes out(9), expected = {0, 0, 0, 0, 1, 2, 3, 4, 5};
  CC_I2OSP(five_bytes.get(), 9, out.data());
  EXPECT_EQ(expected, out);
  EXPECT_EQ(0, CC_BN2OS(five_bytes.get(), 5, out.data()));
  EXPECT_EQ(cc::kNoRoom, CC_BN2OS(five_bytes.get(), 4, out.data()));
  EXPECT_EQ(cc::kMissing, CC_BN2OS(nullptr, 4, out.data()));
  // Null is refused even with length 0, so the empty input above has to point at a real byte.
  EXPECT_EQ(cc::kInvalid, CC_OS2BN(nullptr, 0, one.get()));

  Number small(CC_BN_Init(1));
  EXPECT_EQ(cc::kNoRoom, CC_OS2BN(expected.data(), 9, small.get()));
}

TEST(Conversions, RawMemoryGoesBothWays) {
  Number number(CC_BN_Init(2));
  const Bytes bytes = {1, 2, 3, 4, 5};
  EXPECT_EQ(0, CC_BIN2BN(number.get(), bytes.data(), 5));
  EXPECT_EQ(0x04030201u, number->digits[0]);
  // Two digits hold 8 bytes, so 9 are refused and the five from before stay. They come back as
  // whole digits: 2 * 4 = 8 bytes, the last three zero.
  EXPECT_EQ(cc::kNoRoom, CC_BIN2BN(number.get(), bytes.data(), 9));
  uint32_t length;
  std::unique_ptr<uint8_t, Free> raw(CC_BN2BIN(&length, number.get()));
  EXPECT_EQ(Bytes({1, 2, 3, 4, 5, 0, 0, 0}), Bytes(raw.get(), raw.get() + length));
  EXPECT_EQ(0, CC_BIN2BN(number.get(), nullptr, 0));
  EXPECT_TRUE(CC_BN_isZero(number.get()));
}

TEST(Conversions, HexadecimalTexts) {
  Number number(CC_BN_Init(2));
  EXPECT_EQ(0, CC_HEX2BN("-1", number.get()));
  EXPECT_EQ(-1, number->sign ? -int(number->digits[0]) : 0);
  EXPECT_EQ(0, CC_HEX2BN("1aBcdef012", number.get()));
  EXPECT_EQ(0x1Au, number->digits[1]);
  EXPECT_EQ(0xBCDEF012u, number->digits[0]);
  EXPECT_EQ(cc::kInvalid, CC_HEX2BN("1G", number.get()));
  EXPECT_EQ(cc::kNoRoom, CC_HEX2BN("11111111222222223", number.get()));

  uint32_t length;
  // With an odd count the first character fills a byte alone. The length is 2 afterwards, so the 0
  // in the loop's first round comes from the failing call.
  std::unique_ptr<uint8_t, Free> bytes(CC_HEXSTR2OS(&length, "abc"));
  EXPECT_EQ(Bytes({0x0A, 0xBC}), Bytes(bytes.get(), bytes.get() + length));
  for (const char* bad : {"", "0x1", static_cast<const char*>(nullptr)}) {
    EXPECT_EQ(nullptr, CC_HEXSTR2OS(&length, bad));
    EXPECT_EQ(0u, length);
  }
}

TEST(Conversions, DigitTexts) {
  struct Case {
    uint32_t value;
    std::string binary, four;
  };
  // Zero has no binary digits but one in base four. 16 is 10000 in binary and, by pairs of bits
  // from the right, 100 in base four.
  for (const Case& c : {Case{0, "", "0"}, Case{5, "101", "11"}, Case{16, "10000", "100"}}) {
    uint32_t length;
    std::unique_ptr<char, Free> binary(CC_BN2STRBIN(&length, Word(c.value).get()));
    EXPECT_EQ(c.binary, binary.get());
    EXPECT_EQ(c.binary.size(), length);
    std::unique_ptr<char, Free> four(CC_BN2STRFOUR(&length, Word(c.value).get()));
    EXPECT_EQ(c.four, four.get());
    EXPECT_EQ(c.four.size(), length);
  }
  char text[12];
  // The lowest digit comes first, and a negative value gives a count of 0.
  EXPECT_EQ(3, itochar(123, text, 10));
  EXPECT_STREQ("321", text);
  EXPECT_EQ(0, itochar(-1, text, 10));
}

TEST(Conversions, PrintedLine) {
  Number number = Word(0x1234);
  number->sign = 1;
  testing::internal::CaptureStdout();
  CC_PrintBN("x", number.get());
  EXPECT_EQ(std::string(14, ' ') + "x-1 :00001234 \n", testing::internal::GetCapturedStdout());
}

}  // namespace
