/*
 * Tests numbers for primality and common factors, and draws random ones. CC_BN_MILLER_RABIN tries
 * cheap divisions by small primes first and then raises bases from RandomBase, whose bytes come
 * through CC_BN_Rand from tlRand. The two tests on long numbers answer 0 for the good case; other
 * values can also be errors.
 */
#include "Dev/Crypto/primes.h"

#include <algorithm>
#include <utility>

#include "Dev/Crypto/modular.h"
#include "Dev/Crypto/random.h"
#include "Dev/Crypto/scratch.h"

namespace {

constexpr uint32_t miniPrimes[58] = {
    2,   3,   5,   7,   11,  13,  17,  19,  23,  29,  31,  37,  41,  43,  47,
    53,  59,  61,  67,  71,  73,  79,  83,  89,  97,  101, 103, 107, 109, 113,
    127, 131, 137, 139, 149, 151, 157, 163, 167, 173, 179, 181, 191, 193, 197,
    199, 211, 223, 227, 229, 233, 239, 241, 251, 257, 263, 269, 271,
};

bool Divides(uint32_t divisor, const CC_BN* a) {
  uint64_t rest = 0;
  // Long division from the top digit. The rest stays below the divisor, so together with the next
  // digit it fits in 64 bits.
  for (uint32_t i = a->used; i-- > 0;) rest = (rest << 32 | a->digits[i]) % divisor;
  return rest == 0;
}

// A random number below c, or zero without random bytes.
void RandomBase(CC_BN* x, const CC_BN* c) {
  if (CC_BN_Rand(x, CC_BN_num_bits(c)) != 0) return;
  // A top digit below that of c makes the whole number smaller than c. c must come without zeros
  // on top, so that the divisor here is not 0.
  x->digits[c->used - 1] %= c->digits[c->used - 1];
  x->used = SignificantDigits(x->digits, x->used);
}

}  // namespace

int32_t CC_BN_CheckRelativelyPrime(const CC_BN* a, const CC_BN* b) {
  ScratchNumbers scratch(2, std::max(a->used, b->used));
  if (!scratch) return cc::kNoMemory;
  CC_BN *x = scratch[0], *y = scratch[1];
  CC_BN_Copy(x, a);
  CC_BN_Copy(y, b);
  while (SignificantDigits(y->digits, y->used) > 0) {
    int32_t status = CC_BN_ModRed(x, x, y);
    if (status != 0) return status;
    // Euclid's step, done by exchanging pointers: 8 and 15 become 15 and 8, then 8 and 7, 7 and 1,
    // 1 and 0. The last x is the common factor.
    std::swap(x, y);
  }
  return CC_BN_Cmp(x, BN_One) == 0 ? 0 : cc::kRemains;
}

uint32_t CC_DIGIT_Gcd(uint32_t x, uint32_t y) {
  while (y != 0) x = std::exchange(y, x % y);
  return x;
}

// With c - 1 = 2^s * d and d odd: for a prime c, x^d is 1, or squaring it reaches -1 in fewer than
// s steps.
int32_t CC_BN_MILLER_RABIN(const CC_BN* candidate, uint32_t tests) {
  const CC_BN c = {0, SignificantDigits(candidate->digits, candidate->used), candidate->allocated,
                   candidate->digits};
  if (CC_BN_Cmp(&c, BN_One) <= 0) return cc::kInvalid;
  for (uint32_t prime : miniPrimes) {
    if (Divides(prime, &c)) return cc::kInvalid;
  }

  ScratchNumbers scratch(3, c.used);
  if (!scratch) return cc::kNoMemory;
  CC_BN *minus_one = scratch[0], *d = scratch[1], *y = scratch[2];
  CC_BN_Sub(minus_one, &c, BN_One);
  // c is odd by now, so bit 0 of c - 1 is clear and a higher one is set. For c = 281, 280 = 2^3 *
  // 35 gives s = 3 and d = 35.
  int32_t s = 1;
  while (!CC_BN_is_bit_set(minus_one, s)) ++s;
  CC_BN_SHR(d, minus_one, uint32_t(s));

  for (uint32_t test = 0; test < tests; ++test) {
    RandomBase(y, &c);
    int32_t status = CC_BN_ModExpWin(y, y, d, &c);
    if (status == 0 && CC_BN_Cmp(y, BN_One) == 0) continue;
    for (int32_t i = 1; status == 0 && i < s && CC_BN_Cmp(y, minus_one) != 0; ++i) {
      status = CC_BN_ModMul(y, y, y, &c);
    }
    if (status != 0) return status;
    if (CC_BN_Cmp(y, minus_one) != 0) return cc::kInvalid;
  }
  return 0;
}

int32_t CC_BN_Rand(CC_BN* r, uint32_t bits) {
  uint32_t digits = bits / 32 + (bits % 32 != 0);
  if (r->allocated < digits) return cc::kNoRoom;
  CC_BN_Clr(r);
  int32_t status = tlRand(r->digits, digits * uint32_t(sizeof(uint32_t)));
  if (status != 0) {
    CC_BN_Clr(r);
    return status;
  }
  // 40 bits leave 8 in digit 1. For a multiple of 32 the mask would be 0 and wipe a digit that is
  // wanted whole.
  if (bits % 32 != 0) r->digits[digits - 1] &= (1u << (bits % 32)) - 1;
  r->used = digits;
  return 0;
}
