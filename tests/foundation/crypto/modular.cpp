/*
 * Checks modular powers, Montgomery products, inverses, the primality test and random numbers,
 * mostly by giving the same random operands to OpenSSL. Operands start as OpenSSL numbers, are
 * copied into records with Ours, and the results are compared with Same, which also demands a
 * nonzero top digit. The loops stop at the first failure, and Draw repeats its sequence in each
 * run, so a failure can be reproduced.
 */
#include "Dev/Crypto/modular.h"

#include <gtest/gtest.h>

#include "Dev/Crypto/primes.h"
#include "mac/control/control.h"
#include "tests/foundation/crypto/numbers_of_openssl.h"
#include "tests/support/macctl.h"

namespace {

using Power = int32_t (*)(CC_BN*, const CC_BN*, const CC_BN*, const CC_BN*);
constexpr Power kPowers[] = {CC_BN_ModExp, CC_BN_ModExpWin};

// Exponents of every length, and so of every window; bases and moduli without a digit to spare.
TEST(Modular, PowersAgreeWithOpenSsl) {
  Draw draw;
  for (int i = 0; i < 2000 && !HasFailure(); ++i) {
    // Most exponents have up to 128 bits; one round in ten allows 768.
    uint32_t exponent_digits = i % 10 == 0 ? 24 : 4;
    Reference base = draw.Number(10, true), exponent = draw.Number(exponent_digits);
    Reference m = draw.Odd(8), result = Zero();
    BN_mod_exp(result.get(), base.get(), exponent.get(), m.get(), Context());
    // A zero exponent and a modulus of 1 have results of their own, which PowersAtTheEdge fixes.
    if (BN_is_zero(exponent.get()) || BN_is_one(m.get())) continue;  // below
    Number x = Ours(base.get()), e = Ours(exponent.get()), modulus = Ours(m.get(), 1);
    for (Power power : kPowers) {
      Number r(CC_BN_Init(modulus->used));
      EXPECT_EQ(0, power(r.get(), x.get(), e.get(), modulus.get()));
      EXPECT_TRUE(Same(r.get(), result.get())) << Text(base.get());
      // Here the result overwrites the modulus, so the function must not read the modulus after it
      // starts to write.
      Number in_place = Ours(m.get());
      EXPECT_EQ(0, power(in_place.get(), x.get(), e.get(), in_place.get()));
      EXPECT_TRUE(Same(in_place.get(), result.get()));
    }
    EXPECT_TRUE(Same(x.get(), base.get()) && Same(modulus.get(), m.get()));
  }
}

TEST(Modular, PowersAtTheEdge) {
  struct Case {
    uint32_t base, exponent, modulus, plain, windows;
  };
  // The two functions differ in one case: 0 to the power 0 is 0 for the plain one and 1 with
  // windows. A base of 14 is a multiple of 7, so its power is 0, and modulo 1 nothing but 0 is
  // left.
  for (const Case& c : {Case{4, 13, 497, 445, 445}, Case{5, 0, 7, 1, 1}, Case{14, 3, 7, 0, 0},
                        Case{0, 0, 7, 0, 1}, Case{3, 5, 1, 0, 0}}) {
    Number r = Word(0), base = Word(c.base), exponent = Word(c.exponent), m = Word(c.modulus);
    EXPECT_EQ(0, CC_BN_ModExp(r.get(), base.get(), exponent.get(), m.get()));
    EXPECT_EQ(0, CC_BN_Cmp(r.get(), Word(c.plain).get()));
    EXPECT_EQ(0, CC_BN_ModExpWin(r.get(), base.get(), exponent.get(), m.get()));
    EXPECT_EQ(0, CC_BN_Cmp(r.get(), Word(c.windows).get()));
  }
}

TEST(Modular, ZeroAndEvenModuliAreRefused) {
  Number r = Word(9), three = Word(3);
  for (uint32_t modulus : {0, 10}) {
    Number m = Word(modulus);
    for (Power power : kPowers) {
      EXPECT_EQ(cc::kInvalid, power(r.get(), three.get(), three.get(), m.get()));
    }
  }
  // The same record served all four refused calls, so a write by one of them would show here.
  EXPECT_EQ(0, CC_BN_Cmp(r.get(), Word(9).get()));
}

// R is one digit longer than the modulus.
TEST(Modular, MontgomeryProducts) {
  Draw draw;
  for (int i = 0; i < 1500 && !HasFailure(); ++i) {
    Reference m = draw.Odd(6), radix = Zero(), a = draw.Number(6), b = draw.Number(6);
    if (BN_is_one(m.get())) continue;
    Number modulus = Ours(m.get());
    BN_mod(a.get(), a.get(), m.get(), Context());
    BN_mod(b.get(), b.get(), m.get(), Context());
    // For a modulus of 6 digits R is 2 to the power 32 * 7 = 224. The next line replaces it by its
    // inverse, which exists because the modulus is odd.
    BN_set_bit(radix.get(), int(32 * (modulus->used + 1)));
    BN_mod_inverse(radix.get(), radix.get(), m.get(), Context());

    std::unique_ptr<CC_MONT_CTX, void (*)(CC_MONT_CTX*)> context(CC_MONT_Init(modulus->used),
                                                                 CC_MONT_Free);
    Number x = Ours(a.get()), y = Ours(b.get()), r(CC_BN_Init(modulus->used));
    // Before CC_MONT_Set the context has no modulus, and a reduction gives zero.
    CC_MONT_Rzn2zn(r.get(), x.get(), context.get());
    EXPECT_TRUE(CC_BN_isZero(r.get()));
    ASSERT_EQ(0, CC_MONT_Set(context.get(), modulus.get()));
    CC_MONT_Mul(r.get(), x.get(), y.get(), context.get());
    // The references turn into the expected values a * b / R and a * a / R. The product has to
    // come first, as it needs the a that the square overwrites; x and y are copies and keep the
    // operands.
    BN_mod_mul(b.get(), a.get(), b.get(), m.get(), Context());
    BN_mod_mul(b.get(), b.get(), radix.get(), m.get(), Context());
    EXPECT_TRUE(Same(r.get(), b.get()));
    CC_MONT_Sqr(r.get(), x.get(), context.get());
    BN_mod_sqr(a.get(), a.get(), m.get(), Context());
    BN_mod_mul(a.get(), a.get(), radix.get(), m.get(), Context());
    EXPECT_TRUE(Same(r.get(), a.get()));
  }
}

TEST(Modular, InversesAgreeWithOpenSsl) {
  Draw draw;
  for (int i = 0; i < 2000 && !HasFailure(); ++i) {
    Reference a = draw.Number(8), m = draw.Number(8), result = Zero();
    if (BN_is_zero(m.get()) || BN_is_one(m.get())) continue;
    // OpenSSL returns null when the two share a factor. Ours must then leave zero in the result,
    // and the check for relative primes must answer kRemains.
    bool exists = BN_mod_inverse(result.get(), a.get(), m.get(), Context());
    Number x = Ours(a.get()), modulus = Ours(m.get()), r(CC_BN_Init(modulus->used));
    EXPECT_EQ(exists ? 0 : cc::kNoInverse, CC_BN_ModInv(r.get(), x.get(), modulus.get()));
    EXPECT_TRUE(exists ? Same(r.get(), result.get()) : CC_BN_isZero(r.get()));
    EXPECT_EQ(exists ? 0 : cc::kRemains, CC_BN_CheckRelativelyPrime(x.get(), modulus.get()));
  }
  Number r = Word(3), m = Word(11);
  r->sign = 1;
  EXPECT_EQ(cc::kNegative, CC_BN_ModInv(r.get(), r.get(), m.get()));
  EXPECT_EQ(6u, CC_DIGIT_Gcd(12, 18));
  EXPECT_EQ(5u, CC_DIGIT_Gcd(0, 5));
}

TEST(Modular, PrimeTestsAgreeWithOpenSsl) {
  mac::control::TestMachine machine;
  Draw draw;
  int primes = 0;
  for (int i = 0; i < 3000 && !HasFailure(); ++i) {
    Reference candidate = draw.Odd(4);
    if (BN_num_bits(candidate.get()) < 40) continue;  // a random base is no witness there
    int prime = BN_check_prime(candidate.get(), Context(), nullptr);
    EXPECT_EQ(prime ? 0 : cc::kInvalid, CC_BN_MILLER_RABIN(Ours(candidate.get()).get(), 12));
    primes += prime;
  }
  // Without enough primes among the candidates, a function that refuses everything would pass.
  EXPECT_GT(primes, 20);
  // 2, 3 and 271 are primes and refused all the same, so kInvalid does not prove a small number
  // composite. 561 = 3 * 11 * 17 is a Carmichael number.
  for (uint32_t small : {0, 1, 2, 3, 271, 561}) {
    EXPECT_EQ(cc::kInvalid, CC_BN_MILLER_RABIN(Word(small).get(), 3)) << small;
  }
}

TEST(Modular, RandomNumbersKeepTheirBits) {
  mac::control::TestMachine machine;
  Number r(CC_BN_Init(3));
  for (int i = 0; i < 20; ++i) {
    ASSERT_EQ(0, CC_BN_Rand(r.get(), 33));
    // 33 bits take one bit of the second digit. That digit counts as used even when it is 0, so
    // the number need not be in normal form.
    EXPECT_EQ(2u, r->used);
    EXPECT_LE(r->digits[1], 1u);
  }
  Macctl("fault random");
  EXPECT_NE(0, CC_BN_Rand(r.get(), 33));
  EXPECT_EQ(0u, r->used);
}

}  // namespace
