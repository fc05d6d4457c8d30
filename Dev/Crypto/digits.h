// Arithmetic on arrays of 32-bit digits, least significant first: what the numbers are made of.

#pragma once

#include <cstdint>

namespace cc {

// What the functions on digits and numbers answer; 0 is success.
enum Status : int32_t {
  kRemains = -3000,  // a remainder that is not zero, or a common factor
  kNoMemory = -3001,
  kMissing = -3002,  // no number or no buffer given
  kInvalid = -3003,  // an operand that the operation cannot work on, or no prime
  kNoInverse = -3012,
  kNegative = -3013,
  kNoRoom = -3015,  // the result does not fit and was left as it was
};

}  // namespace cc

// The count of digits without the zeros on top.
uint32_t SignificantDigits(const uint32_t* x, uint32_t count);

// -1, 0 or 1 as x is below, equal to or above y.
int CompareDigits(const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny);

// out := x + y, nx digits, for nx >= ny. Returns the carry. Without `out` only the carry.
uint32_t AddDigits(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny);

// out := x - y, nx digits, for x >= y and nx >= ny.
void SubtractDigits(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny);

// out := out + x * factor, n digits. Returns the carry, which belongs on top of them.
uint32_t AddMultiple(uint32_t* out, const uint32_t* x, uint32_t n, uint32_t factor);

// x := x mod m in place, and the quotient to `quotient` if given: nx - nm + 1 digits, which may not
// overlap x. The top digit of m is not zero.
void DivideInPlace(uint32_t* quotient, uint32_t* x, uint32_t nx, const uint32_t* m, uint32_t nm);

extern "C" {

// out := x * y, nx + ny digits. Neither factor may be `out`.
int32_t CC_DWD_Mul2(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny);

// out := x * x, 2n digits. x may not be `out`.
void CC_BN_Square(const uint32_t* x, uint32_t n, uint32_t* out);

// nx - ny + 1 digits of quotient, and ny digits of remainder if wanted. 1: there is a remainder, 0:
// there is none, -3001: no memory, -3003: the top digit of y is zero. Results may be operands.
int32_t CC_DWD_Div(uint32_t* quotient, uint32_t* remainder, const uint32_t* x, uint32_t nx,
                   const uint32_t* y, uint32_t ny);

// x := x mod m in place; nothing happens when nx < nm. -3003: the top digit of m is zero.
int32_t CC_DWD_Classical_REDC(uint32_t* x, uint32_t nx, const uint32_t* m, uint32_t nm);
}
