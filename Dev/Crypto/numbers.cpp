/*
 * Keeps each number as a sign and a magnitude: the functions here settle lengths, signs and room,
 * and leave the work on the magnitudes to the digit routines. Products and quotients are built in
 * scratch records and reach the result through Store at the end, so an operand may be the result
 * and a lack of room shows before anything is written. Sums and shifts work straight in the result
 * and check its room beforehand.
 */
#include "Dev/Crypto/numbers.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "Dev/Crypto/scratch.h"

namespace {

constexpr uint32_t sanDWD_Zero[2] = {0, 0};
constexpr uint32_t sanDWD_One[2] = {1, 0};
// The cast only fits the field's type: the digits are constant, so neither record may ever be a
// result.
constexpr CC_BN sstBN_Zero = {0, 0, 2, const_cast<uint32_t*>(sanDWD_Zero)};
constexpr CC_BN sstBN_One = {0, 1, 2, const_cast<uint32_t*>(sanDWD_One)};

bool Negative(const CC_BN* a) { return a->sign != 0; }

// Negated as unsigned, since the lowest int32_t has no positive counterpart: -2147483648 gives
// 0x80000000.
uint32_t Magnitude(int32_t value) { return value < 0 ? 0u - uint32_t(value) : uint32_t(value); }

// `used` may count zeros on top, as after CC_BN_Rand, but divisions and room checks need the true
// length.
uint32_t Used(const CC_BN* a) { return SignificantDigits(a->digits, a->used); }

// Gives r its length and sign after `used` digits were written.
int32_t Finish(CC_BN* r, uint32_t used, bool negative) {
  r->used = SignificantDigits(r->digits, used);
  r->sign = negative;
  return 0;
}

// Puts a result from elsewhere into r.
int32_t Store(CC_BN* r, const uint32_t* digits, uint32_t count, bool negative) {
  // Stripped before the room is checked, so that a product with an empty top digit still fits a
  // shorter r.
  count = SignificantDigits(digits, count);
  if (r->allocated < count) return cc::kNoRoom;
  std::copy_n(digits, count, r->digits);
  return Finish(r, count, negative);
}

int32_t AddMagnitudes(CC_BN* r, const CC_BN* a, const CC_BN* b, bool negative) {
  if (Used(a) < Used(b)) std::swap(a, b);
  uint32_t n = Used(a), nb = Used(b);
  // Without a digit to spare, a trial run that writes nothing tells whether a carry would come.
  // 0xFFFFFFFF + 1 into one digit is refused while r is still whole; 5 + 1 goes through.
  bool tight = r->allocated <= n;
  if (r->allocated < n || (tight && AddDigits(nullptr, a->digits, n, b->digits, nb) > 0)) {
    return cc::kNoRoom;
  }
  uint32_t carry = AddDigits(r->digits, a->digits, n, b->digits, nb);
  if (carry) r->digits[n++] = carry;
  return Finish(r, n, negative);
}

// |a| - |b| for |a| >= |b|.
int32_t SubtractMagnitudes(CC_BN* r, const CC_BN* a, const CC_BN* b, bool negative) {
  // r needs the digits of a even if the difference is shorter: 2^32 - 1 has one digit but is
  // computed in two.
  uint32_t n = Used(a);
  if (r->allocated < n) return cc::kNoRoom;
  SubtractDigits(r->digits, a->digits, n, b->digits, Used(b));
  return Finish(r, n, negative);
}

// a + b, where b counts with the sign given.
int32_t AddSigned(CC_BN* r, const CC_BN* a, const CC_BN* b, bool b_negative) {
  if (Used(b) == 0) return CC_BN_Copy(r, a);
  if (Used(a) == 0) return Store(r, b->digits, b->used, b_negative);
  if (Negative(a) == b_negative) return AddMagnitudes(r, a, b, b_negative);
  // With different signs the smaller magnitude comes off the larger, whose sign wins: 5 + -8
  // becomes 8 - 5 with the sign of b, so -3.
  if (CC_BN_Cmp(a, b) >= 0) return SubtractMagnitudes(r, a, b, Negative(a));
  return SubtractMagnitudes(r, b, a, b_negative);
}

}  // namespace

const CC_BN* const BN_Zero = &sstBN_Zero;
const CC_BN* const BN_One = &sstBN_One;

// Rounded up so that records can stand back to back, each one aligned. With a header of 24 bytes,
// 3 digits make 36 bytes, rounded to 40 for an alignment of 8.
size_t CC_BN_RecordSize(uint32_t digits) {
  size_t size = sizeof(CC_BN) + size_t(digits) * sizeof(uint32_t);
  return (size + alignof(CC_BN) - 1) / alignof(CC_BN) * alignof(CC_BN);
}

CC_BN* CC_BN_Alloc(void* memory, uint32_t digits) {
  if (!memory) return nullptr;
  std::memset(memory, 0, sizeof(CC_BN) + size_t(digits) * sizeof(uint32_t));
  CC_BN* a = static_cast<CC_BN*>(memory);
  a->allocated = digits;
  a->digits = reinterpret_cast<uint32_t*>(a + 1);
  return a;
}

CC_BN* CC_BN_Init(uint32_t digits) {
  return CC_BN_Alloc(std::malloc(CC_BN_RecordSize(digits)), digits);
}

CC_BN* CC_BN_IntInit(uint32_t digits, uint32_t value) {
  CC_BN* a = digits > 0 ? CC_BN_Init(digits) : nullptr;
  if (!a) return nullptr;
  a->digits[0] = value;
  a->used = 1;
  return a;
}

CC_BN** CC_BN_MassInit(uint32_t digits, uint32_t count) {
  size_t size = CC_BN_RecordSize(digits);
  CC_BN** group = static_cast<CC_BN**>(std::malloc(count * (sizeof(CC_BN*) + size)));
  if (!group) return nullptr;
  // The records follow the pointers in the same block, so freeing the array frees them, too.
  char* records = reinterpret_cast<char*>(group + count);
  for (uint32_t i = 0; i < count; ++i) group[i] = CC_BN_Alloc(records + i * size, digits);
  return group;
}

int32_t CC_BN_Clr(CC_BN* a) {
  std::fill_n(a->digits, a->allocated, 0);
  return Finish(a, 0, false);
}

int32_t CC_BN_Copy(CC_BN* r, const CC_BN* a) {
  if (r->allocated < a->used) return cc::kNoRoom;
  std::copy_n(a->digits, a->used, r->digits);
  r->used = a->used;
  r->sign = a->sign;
  return 0;
}

int32_t CC_BN_SetWord(CC_BN* a, int32_t value) {
  uint32_t magnitude = Magnitude(value);
  return Store(a, &magnitude, 1, value < 0);
}

int32_t CC_BN_isZero(const CC_BN* a) { return a->used == 0; }

int32_t CC_BN_is_bit_set(CC_BN* a, int32_t bit) {
  a->used = Used(a);
  if (bit < 0 || uint32_t(bit) / 32 >= a->used) return 0;
  return a->digits[bit / 32] >> (bit % 32) & 1;
}

uint32_t CC_UINT32_num_bits(const uint32_t* word) {
  return *word == 0 ? 0 : 32 - uint32_t(__builtin_clz(*word));
}

uint32_t CC_INT_num_bits(int32_t value) {
  uint32_t magnitude = Magnitude(value);
  return CC_UINT32_num_bits(&magnitude);
}

uint32_t CC_BN_num_bits(const CC_BN* a) {
  uint32_t used = Used(a);
  return used == 0 ? 0 : 32 * (used - 1) + CC_UINT32_num_bits(a->digits + used - 1);
}

int32_t CC_BN_Cmp(const CC_BN* a, const CC_BN* b) {
  return CompareDigits(a->digits, a->used, b->digits, b->used);
}

int32_t CC_BN_Cmp_sign(const CC_BN* a, const CC_BN* b) {
  if (Negative(a) != Negative(b)) return Negative(a) ? -1 : 1;
  // Of two negative values the one with the larger magnitude is lower, hence the swap: -7 against
  // -3 compares 3 with 7 and gives -1.
  return Negative(a) ? CC_BN_Cmp(b, a) : CC_BN_Cmp(a, b);
}

// From the top digit down, so that r may be a.
int32_t CC_BN_SHL(CC_BN* r, const CC_BN* a, uint32_t bits) {
  uint32_t used = Used(a), places = bits / 32, shift = bits % 32;
  if (used == 0) return Finish(r, 0, Negative(a));
  // The exact length of the result, computed in 64 bits because the sum could wrap in 32.
  uint64_t needed = (uint64_t(CC_BN_num_bits(a)) + bits + 31) / 32;
  if (r->allocated < needed) return cc::kNoRoom;
  for (uint32_t i = uint32_t(needed); i-- > places;) {
    uint32_t from = i - places;
    uint64_t high = from < used ? a->digits[from] : 0;
    uint64_t low = from > 0 ? a->digits[from - 1] : 0;
    // Takes the upper half of two neighbours shifted together. For 0x80000001 shifted by 4, digit
    // 1 gets the 8 that leaves digit 0, and digit 0 becomes 0x10.
    r->digits[i] = uint32_t((high << 32 | low) << shift >> 32);
  }
  std::fill_n(r->digits, places, 0);
  return Finish(r, uint32_t(needed), Negative(a));
}

int32_t CC_BN_SHR(CC_BN* r, const CC_BN* a, uint32_t bits) {
  uint32_t used = Used(a), places = bits / 32, shift = bits % 32;
  if (places >= used) return Finish(r, 0, false);
  // The minimum keeps the difference from wrapping when the shift passes the top bit: 40 bits
  // shifted by 63 leave no digit, shifted by 36 they leave one.
  uint32_t left = (CC_BN_num_bits(a) - std::min(bits, CC_BN_num_bits(a)) + 31) / 32;
  if (r->allocated < left) return cc::kNoRoom;
  for (uint32_t i = 0; i < left; ++i) {
    uint32_t from = i + places;
    uint64_t high = from + 1 < used ? a->digits[from + 1] : 0;
    r->digits[i] = uint32_t((high << 32 | a->digits[from]) >> shift);
  }
  return Finish(r, left, Negative(a));
}

int32_t CC_BN_Add(CC_BN* r, const CC_BN* a, const CC_BN* b) {
  return AddSigned(r, a, b, Negative(b));
}

int32_t CC_BN_Sub(CC_BN* r, const CC_BN* a, const CC_BN* b) {
  return a == b ? CC_BN_Clr(r) : AddSigned(r, a, b, !Negative(b));
}

int32_t CC_BN_Mul(CC_BN* r, const CC_BN* a, const CC_BN* b) {
  uint32_t na = Used(a), nb = Used(b);
  if (na == 0 || nb == 0) return CC_BN_Clr(r);
  ScratchNumbers scratch(1, na + nb);
  if (!scratch) return cc::kNoMemory;
  uint32_t* product = scratch[0]->digits;
  CC_DWD_Mul2(product, a->digits, na, b->digits, nb);
  return Store(r, product, na + nb, Negative(a) != Negative(b));
}

int32_t CC_BN_Div(CC_BN* q, CC_BN* r, const CC_BN* a, const CC_BN* b) {
  uint32_t na = Used(a), nb = Used(b);
  if (nb == 0) return cc::kInvalid;
  bool negative = Negative(a), quotient_negative = negative != Negative(b);
  uint32_t quotient_digits = na < nb ? 0 : na - nb + 1;
  ScratchNumbers scratch(2, std::max(na, quotient_digits));
  if (!scratch) return cc::kNoMemory;
  uint32_t *quotient = scratch[0]->digits, *rest = scratch[1]->digits;
  std::copy_n(a->digits, na, rest);
  DivideInPlace(quotient, rest, na, b->digits, nb);

  const uint32_t rest_used = SignificantDigits(rest, na);
  const uint32_t quotient_used = SignificantDigits(quotient, quotient_digits);
  // Both results are checked before either is written, so a lack of room leaves q and r as they
  // were. The signs were read earlier, since q or r may be a or b. -7 / 2 stores -3 and -1 and
  // answers cc::kRemains.
  if ((r && r->allocated < rest_used) || (q && q->allocated < quotient_used)) return cc::kNoRoom;
  if (r) Store(r, rest, rest_used, negative);
  if (q) Store(q, quotient, quotient_used, quotient_negative);
  return rest_used > 0 ? cc::kRemains : 0;
}

int32_t CC_BN_ModRed(CC_BN* r, const CC_BN* a, const CC_BN* m) {
  if (Used(m) == 0) return cc::kInvalid;
  if (CC_BN_Cmp(a, m) < 0) return CC_BN_Copy(r, a);
  ScratchNumbers scratch(1, a->used);
  if (!scratch) return cc::kNoMemory;
  CC_BN* rest = scratch[0];
  CC_BN_Copy(rest, a);
  DivideInPlace(nullptr, rest->digits, rest->used, m->digits, Used(m));
  return Store(r, rest->digits, rest->used, Negative(a));
}

int32_t CC_BN_ModAdd(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m) {
  // One digit more than the longer operand holds the sum with its carry, so CC_BN_Add cannot run
  // out of room and its answer is not looked at.
  ScratchNumbers scratch(1, std::max(a->used, b->used) + 1);
  if (!scratch) return cc::kNoMemory;
  CC_BN_Add(scratch[0], a, b);
  return CC_BN_ModRed(r, scratch[0], m);
}

int32_t CC_BN_ModSub(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m) {
  ScratchNumbers scratch(2, std::max({a->used, b->used, m->used}) + 1);
  if (!scratch) return cc::kNoMemory;
  CC_BN *x = scratch[0], *y = scratch[1];
  int32_t status = CC_BN_ModRed(x, a, m);
  if (status == 0) status = CC_BN_ModRed(y, b, m);
  if (status != 0) return status;
  bool negative = Negative(x);
  if (CC_BN_Cmp(x, y) < 0) {
    // Lifts x by m so that the subtraction does not pass below zero: 3 - 5 modulo 7 becomes 10 - 5
    // = 5. The extra scratch digit is for the carry of this sum.
    AddMagnitudes(x, x, m, false);
    negative = Negative(m);
  }
  SubtractMagnitudes(x, x, y, negative);
  return CC_BN_Copy(r, x);
}

int32_t CC_BN_ModMul(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_BN* m) {
  uint32_t na = Used(a), nb = Used(b), nm = Used(m);
  if (nm == 0) return cc::kInvalid;
  ScratchNumbers scratch(1, na + nb);
  if (!scratch) return cc::kNoMemory;
  uint32_t* product = scratch[0]->digits;
  CC_DWD_Mul2(product, a->digits, na, b->digits, nb);
  // Reduced where it stands, so r needs room only for the remainder, not for the product.
  DivideInPlace(nullptr, product, na + nb, m->digits, nm);
  return Store(r, product, na + nb, Negative(a) != Negative(b));
}
