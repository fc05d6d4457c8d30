// Looks into each block of memory at the moment when it is given back.

#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <vector>

#include "Dev/Crypto/rsa.h"

#ifndef __SANITIZE_ADDRESS__  // which has a free of its own

namespace {

constexpr uint8_t kSecret[] = "a password in the clear";
constexpr uint32_t kLength = sizeof(kSecret) - 1;
bool watching = false;
int traces = 0;

// As text, or as the digits of a number, which begin at the other end.
bool HoldsSecret(const void* memory, size_t size) {
  const auto* begin = static_cast<const uint8_t*>(memory);
  const auto* end = begin + size;
  using Backwards = std::reverse_iterator<const uint8_t*>;
  return std::search(begin, end, kSecret, kSecret + kLength) != end ||
         std::search(begin, end, Backwards(kSecret + kLength), Backwards(kSecret)) != end;
}

}  // namespace

extern "C" void __libc_free(void* memory);
extern "C" void free(void* memory) {
  if (watching && memory && HoldsSecret(memory, malloc_usable_size(memory))) ++traces;
  __libc_free(memory);
}

TEST(Traces, NoOperationLeavesASecretInMemory) {
  const std::vector<uint8_t> n(64, 0xFF), one = {1}, too_long(1000, 1);
  std::vector<uint8_t> out(64);
  auto encrypt = [&](const std::vector<uint8_t>& exponent) {
    watching = true;
    int32_t status =
        cc_RSA_encrypt(CC_RSA_RAW, n.data(), 64, exponent.data(), uint32_t(exponent.size()),
                       kSecret, kLength, out.data(), nullptr);
    watching = false;
    return status;
  };
  EXPECT_EQ(0, encrypt(one));
  EXPECT_EQ(-1, encrypt(too_long));
  EXPECT_EQ(0, traces);

  // The message to the power of one is the message: so there was something to find.
  auto* copy = new std::vector<uint8_t>(out);
  watching = true;
  delete copy;
  watching = false;
  EXPECT_EQ(1, traces);
}

#endif
