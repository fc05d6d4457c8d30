// The in-house cryptography leaves no secret behind in memory.

#include <gtest/gtest.h>

#include <vector>

#include "Dev/Crypto/rsa.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

TEST(Traces, NoOperationLeavesASecretInMemory) {
  const std::string secret = "a password in the clear";
  const std::vector<uint8_t> n(64, 0xFF), one = {1}, too_long(1000, 1);
  std::vector<uint8_t> out(64);
  const auto encrypt = [&](const std::vector<uint8_t>& exponent) {
    return cc_RSA_encrypt(CC_RSA_RAW, n.data(), 64, exponent.data(), uint32_t(exponent.size()),
                          reinterpret_cast<const uint8_t*>(secret.data()), uint32_t(secret.size()),
                          out.data(), nullptr);
  };
  const FreedMemory freed(secret);
  EXPECT_EQ(0, encrypt(one));
  EXPECT_EQ(-1, encrypt(too_long));
  EXPECT_EQ(0, freed.Traces());

  // The message to the power of one is the message: so there was something to find.
  delete new std::vector<uint8_t>(out);
  EXPECT_EQ(1, freed.Traces());
}

#endif
