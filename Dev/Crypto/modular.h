// Powers and inverses modulo a number, by Montgomery's multiplication.
//
// In place of a value a, Montgomery's method computes with a * R mod N, so that each product is
// reduced by shifting instead of dividing. R has one digit more than the modulus N, which must be
// odd; an even or zero one is refused with cc::kInvalid.

#pragma once

#include "Dev/Crypto/numbers.h"

extern "C" {

struct CC_MONT_CTX {
  uint32_t ri;  // 32 bits for each digit of N; 0 until there is one
  CC_BN* RR;    // R * R mod N: a product with it leads into Montgomery's form
  CC_BN* N;
  CC_BN* spare;
  uint32_t n_inverse;  // -1 / N modulo 2^32
};

// A context for moduli of up to `digits` digits, or null.
CC_MONT_CTX* CC_MONT_Init(uint32_t digits);
int32_t CC_MONT_Set(CC_MONT_CTX* context, const CC_BN* modulus);
void CC_MONT_Free(CC_MONT_CTX* context);

// r := a / R, a * b / R and a * a / R, modulo N. r needs the digits of N.
int32_t CC_MONT_Rzn2zn(CC_BN* r, const CC_BN* a, const CC_MONT_CTX* context);
int32_t CC_MONT_Mul(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_MONT_CTX* context);
int32_t CC_MONT_Sqr(CC_BN* r, const CC_BN* a, const CC_MONT_CTX* context);

// r := base ^ exponent mod m. The second form looks at several bits of the exponent at once, takes
// negative bases, too, and answers 1 for 0 ^ 0, where the first answers 0.
int32_t CC_BN_ModExp(CC_BN* r, const CC_BN* base, const CC_BN* exponent, const CC_BN* m);
int32_t CC_BN_ModExpWin(CC_BN* r, const CC_BN* base, const CC_BN* exponent, const CC_BN* m);

// r := 1 / a mod m. cc::kNoInverse, and r is 0, when there is none; cc::kNegative for such an a.
int32_t CC_BN_ModInv(CC_BN* r, const CC_BN* a, const CC_BN* m);
}
