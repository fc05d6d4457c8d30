// Prime numbers, common factors and random numbers.

#pragma once

#include "Dev/Crypto/numbers.h"

extern "C" {

// 0: no common factor; cc::kRemains: there is one.
int32_t CC_BN_CheckRelativelyPrime(const CC_BN* a, const CC_BN* b);

uint32_t CC_DIGIT_Gcd(uint32_t x, uint32_t y);

// 0 when the candidate is prime, as far as trial division and `tests` random bases can tell;
// cc::kInvalid when it is not. Primes below 272 count as composite.
int32_t CC_BN_MILLER_RABIN(const CC_BN* candidate, uint32_t tests);

// A random number below 2 ^ bits. The digits that hold so many bits all count as used.
int32_t CC_BN_Rand(CC_BN* r, uint32_t bits);
}
