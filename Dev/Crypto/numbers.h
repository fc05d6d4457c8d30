// Signed integers of any size, and the plain arithmetic on them.
//
// A result may be the same record as an operand, unless said otherwise, and operands are never
// changed. A result record needs the digits of its value, for a sum or difference also those of the
// longer operand; without them it stays as it was and the answer is cc::kNoRoom. Twice the digits
// of the modulus and one more are enough for everything that is done with remainders.

#pragma once

#include <cstddef>
#include <cstdint>

#include "Dev/Crypto/digits.h"

extern "C" {

// One piece of memory: these fields, then the digits.
struct CC_BN {
  int32_t sign;        // not 0: negative; results have 0 or 1
  uint32_t used;       // significant digits; 0 is the value zero, whatever the sign
  uint32_t allocated;  // digits there are; those from `used` on count as zero, whatever they hold
  uint32_t* digits;    // least significant first
};

extern const CC_BN* const BN_Zero;
extern const CC_BN* const BN_One;

// Records from the heap, zeroed, or null. The caller frees them: a group with one call, on the
// array of its records.
CC_BN* CC_BN_Init(uint32_t digits);
CC_BN* CC_BN_IntInit(uint32_t digits, uint32_t value);
CC_BN** CC_BN_MassInit(uint32_t digits, uint32_t count);

// Lays a record out in memory of the caller, CC_BN_RecordSize bytes, and zeroes it.
CC_BN* CC_BN_Alloc(void* memory, uint32_t digits);
size_t CC_BN_RecordSize(uint32_t digits);

int32_t CC_BN_Clr(CC_BN* a);  // clears all digits, too
int32_t CC_BN_Copy(CC_BN* r, const CC_BN* a);
int32_t CC_BN_SetWord(CC_BN* a, int32_t value);

int32_t CC_BN_isZero(const CC_BN* a);
int32_t CC_BN_is_bit_set(CC_BN* a, int32_t bit);  // of the magnitude; strips zeros on top of a
uint32_t CC_BN_num_bits(const CC_BN* a);
uint32_t CC_UINT32_num_bits(const uint32_t* word);
uint32_t CC_INT_num_bits(int32_t value);  // of the magnitude

// -1, 0 or 1 as a is below, equal to or above b: the magnitudes, or the signed values.
int32_t CC_BN_Cmp(const CC_BN* a, const CC_BN* b);
int32_t CC_BN_Cmp_sign(const CC_BN* a, const CC_BN* b);

// The magnitude moves, the sign stays.
int32_t CC_BN_SHL(CC_BN* r, const CC_BN* a, uint32_t bits);
int32_t CC_BN_SHR(CC_BN* r, const CC_BN* a, uint32_t bits);

int32_t CC_BN_Add(CC_BN* r, const CC_BN* a, const CC_BN* b);
int32_t CC_BN_Sub(CC_BN* r, const CC_BN* a, const CC_BN* b);
int32_t CC_BN_Mul(CC_BN* r, const CC_BN* a, const CC_BN* b);

// Rounds toward zero; the remainder r has the sign of a. Either result may be null. Answers 0 when
// nothing remains, and cc::kRemains, which is no failure, when something does.
int32_t CC_BN_Div(CC_BN* q, CC_BN* r, const CC_BN* a, const CC_BN* b);

// Remainders of a positive m. Magnitudes are reduced, so a negative value stays negative.
int32_t CC_BN_ModRed(CC_BN* r, const CC_BN* a, const CC_BN* m);
int32_t CC_BN_ModAdd(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m);
int32_t CC_BN_ModSub(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m);
int32_t CC_BN_ModMul(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m);
}
