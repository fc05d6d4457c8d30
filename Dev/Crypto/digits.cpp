/*
 * Adds, multiplies, squares and divides arrays of 32-bit digits, with 64-bit intermediates that
 * pass carries and borrows on to the next digit. DivideInPlace estimates each digit of the
 * quotient from the upper digits, subtracts that multiple of the divisor and corrects an estimate
 * that was too high. CC_DWD_Div runs it on copies, CC_DWD_Classical_REDC on the operand itself.
 * The callers answer for the room in the arrays.
 */
#include "Dev/Crypto/digits.h"

#include <algorithm>

#include "Dev/Crypto/scratch.h"

namespace {

constexpr uint32_t kTopDigit = UINT32_MAX;

// The upper digit of `high:low` shifted left by `bits` below 32.
uint32_t ShiftedDigit(uint32_t high, uint32_t low, int bits) {
  return uint32_t(((uint64_t(high) << 32 | low) << bits) >> 32);
}

// x := x - m * factor, n digits. Returns what is to be taken from the digit above.
uint32_t SubtractMultiple(uint32_t* x, const uint32_t* m, uint32_t n, uint32_t factor) {
  uint32_t borrow = 0;
  for (uint32_t i = 0; i < n; ++i) {
    uint64_t product = uint64_t(m[i]) * factor + borrow;
    // Cannot overflow: the product is at most 2^32 * (2^32 - 1), and when its upper half is 2^32 -
    // 1 the lower half is 0, so no 1 is added.
    borrow = uint32_t(product >> 32) + (x[i] < uint32_t(product));
    x[i] -= uint32_t(product);
  }
  return borrow;
}

// How often m goes into top:x, both of n digits below `top`: right, or up to two too many. It looks
// at the upper digits as if both were shifted until m's highest bit is set, and shifts neither.
uint32_t EstimateQuotient(uint32_t top, const uint32_t* x, const uint32_t* m, uint32_t n) {
  auto below = [n](const uint32_t* digits, uint32_t place) {
    return n >= place ? digits[n - place] : 0;
  };
  // The top digit of m must not be zero, for which the builtin is undefined. For 5 divided by 3
  // the shift is 30, divisor is 3 * 2^30 and high:low is 5 * 2^30, which gives 1.
  int shift = __builtin_clz(m[n - 1]);
  uint32_t divisor = ShiftedDigit(m[n - 1], below(m, 2), shift);
  uint32_t high = ShiftedDigit(top, x[n - 1], shift);
  uint32_t low = ShiftedDigit(x[n - 1], below(x, 2), shift);
  // The division below would give more than 32 bits here. The true digit fits, because top:x is
  // below m * 2^32.
  if (high >= divisor) return kTopDigit;
  return uint32_t((uint64_t(high) << 32 | low) / divisor);
}

}  // namespace

uint32_t SignificantDigits(const uint32_t* x, uint32_t count) {
  while (count > 0 && x[count - 1] == 0) --count;
  return count;
}

int CompareDigits(const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny) {
  nx = SignificantDigits(x, nx);
  ny = SignificantDigits(y, ny);
  if (nx != ny) return nx < ny ? -1 : 1;
  while (nx > 0 && x[nx - 1] == y[nx - 1]) --nx;
  if (nx == 0) return 0;
  return x[nx - 1] < y[nx - 1] ? -1 : 1;
}

uint32_t AddDigits(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny) {
  uint64_t sum = 0;
  for (uint32_t i = 0; i < nx; ++i) {
    sum = (sum >> 32) + x[i] + (i < ny ? y[i] : 0);
    if (out) out[i] = uint32_t(sum);
  }
  return uint32_t(sum >> 32);
}

void SubtractDigits(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny) {
  uint32_t borrow = 0;
  for (uint32_t i = 0; i < nx; ++i) {
    uint64_t difference = uint64_t(x[i]) - (i < ny ? y[i] : 0) - borrow;
    out[i] = uint32_t(difference);
    borrow = uint32_t(difference >> 32) & 1;
  }
}

uint32_t AddMultiple(uint32_t* out, const uint32_t* x, uint32_t n, uint32_t factor) {
  uint64_t sum = 0;
  for (uint32_t i = 0; i < n; ++i) {
    sum = uint64_t(x[i]) * factor + out[i] + (sum >> 32);
    out[i] = uint32_t(sum);
  }
  return uint32_t(sum >> 32);
}

void DivideInPlace(uint32_t* quotient, uint32_t* x, uint32_t nx, const uint32_t* m, uint32_t nm) {
  // Starts one place above x, where top counts as 0, and goes down; what remains after each place
  // is below m. With nx < nm the loop does not run.
  for (uint32_t place = nx + 1; place-- > nm;) {
    uint32_t* part = x + (place - nm);
    uint32_t top = place < nx ? part[nm] : 0;
    uint32_t digit = EstimateQuotient(top, part, m, nm);
    int64_t rest = int64_t(top) - SubtractMultiple(part, m, nm, digit);
    // A negative rest shows that the estimate was too high. Each m added back carries 1 into the
    // rest and takes 1 from the digit, until the rest is 0.
    for (; rest < 0; --digit) rest += AddDigits(part, part, nm, m, nm);
    if (place < nx) part[nm] = 0;
    if (quotient) quotient[place - nm] = digit;
  }
}

int32_t CC_DWD_Mul2(uint32_t* out, const uint32_t* x, uint32_t nx, const uint32_t* y, uint32_t ny) {
  std::fill_n(out, nx + ny, 0);
  for (uint32_t i = 0; i < ny; ++i) out[i + nx] = AddMultiple(out + i, x, nx, y[i]);
  return 0;
}

// Each product of two different digits counts twice: their sum is doubled while the squares of the
// single digits are added.
void CC_BN_Square(const uint32_t* x, uint32_t n, uint32_t* out) {
  std::fill_n(out, 2 * n, 0);
  for (uint32_t i = 0; i + 1 < n; ++i) {
    out[i + n] = AddMultiple(out + 2 * i + 1, x + i + 1, n - i - 1, x[i]);
  }
  uint64_t sum = 0;
  uint32_t shifted_out = 0;
  for (uint32_t i = 0; i < 2 * n; ++i) {
    // Digit i gets the lower or the upper half of a square. For the digits 3 and 5 the cross
    // product 15 doubles to 30, and the result is 9, 30, 25, 0.
    uint64_t square = uint64_t(x[i / 2]) * x[i / 2];
    uint32_t doubled = out[i] << 1 | shifted_out;
    shifted_out = out[i] >> 31;
    sum = (sum >> 32) + doubled + uint32_t(i % 2 ? square >> 32 : square);
    out[i] = uint32_t(sum);
  }
}

int32_t CC_DWD_Div(uint32_t* quotient, uint32_t* remainder, const uint32_t* x, uint32_t nx,
                   const uint32_t* y, uint32_t ny) {
  if (ny == 0 || y[ny - 1] == 0) return cc::kInvalid;
  uint32_t n = std::max(nx, ny);
  ScratchNumbers scratch(2, n);
  if (!scratch) return cc::kNoMemory;
  uint32_t *rest = scratch[0]->digits, *divisor = scratch[1]->digits;
  // The copies let quotient and remainder lie over x or y. When nx < ny, x itself is the
  // remainder, and its upper digits rely on scratch numbers that start as zeros.
  std::copy_n(x, nx, rest);
  std::copy_n(y, ny, divisor);

  DivideInPlace(quotient, rest, nx, divisor, ny);
  if (remainder) std::copy_n(rest, ny, remainder);
  return SignificantDigits(rest, n) > 0;
}

int32_t CC_DWD_Classical_REDC(uint32_t* x, uint32_t nx, const uint32_t* m, uint32_t nm) {
  if (nm == 0 || m[nm - 1] == 0) return cc::kInvalid;
  DivideInPlace(nullptr, x, nx, m, nm);
  return 0;
}
