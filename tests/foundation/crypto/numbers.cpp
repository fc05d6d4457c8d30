/*
 * Checks the arithmetic on signed numbers of many digits: random operands against OpenSSL first,
 * then fixed cases for room, signs, zero divisors and allocation. Compare is the core of the
 * random part: it runs one operation three times, with the result apart from the operands and in
 * place of either. Operations with another signature are wrapped in lambdas to fit it.
 */
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "tests/foundation/crypto/numbers_of_openssl.h"

namespace {

using Operation = std::function<int32_t(CC_BN*, const CC_BN*, const CC_BN*)>;

// The result in a record of its own with no digit to spare, in place of a and in place of b; and
// the operands as they were.
void Compare(const char* name, const Operation& operation, const BIGNUM* a, const BIGNUM* b,
             const BIGNUM* expected) {
  SCOPED_TRACE(std::string(name) + " " + Text(a) + " " + Text(b));
  uint32_t room = 0;
  for (const BIGNUM* number : {a, b, expected}) {
    // Bytes are rounded up to digits, so 5 bytes need 2. The operands count as well: 2^64 - (2^64
    // - 1) is 1, yet the result gets the 3 digits of 2^64.
    room = std::max(room, uint32_t(BN_num_bytes(number) + 3) / 4);
  }
  // The two spare digits of each operand hold garbage, which spoils the result if an operation
  // reads beyond the used ones.
  Number x = Ours(a, 2), y = Ours(b, 2), tight(CC_BN_Init(room));
  EXPECT_EQ(0, operation(tight.get(), x.get(), y.get()));
  EXPECT_TRUE(Same(tight.get(), expected));
  EXPECT_TRUE(Same(x.get(), a) && Same(y.get(), b));

  Number in_a = Ours(a, room), in_b = Ours(b, room);
  operation(in_a.get(), in_a.get(), y.get());
  operation(in_b.get(), x.get(), in_b.get());
  EXPECT_TRUE(Same(in_a.get(), expected) && Same(in_b.get(), expected));
}

TEST(Numbers, ArithmeticAgreesWithOpenSsl) {
  Draw draw;
  for (int i = 0; i < 2000 && !HasFailure(); ++i) {
    Reference a = draw.Number(12, true), b = draw.Number(12, true), result = Zero();
    BN_add(result.get(), a.get(), b.get());
    Compare("add", CC_BN_Add, a.get(), b.get(), result.get());
    BN_sub(result.get(), a.get(), b.get());
    Compare("subtract", CC_BN_Sub, a.get(), b.get(), result.get());
    BN_mul(result.get(), a.get(), b.get(), Context());
    Compare("multiply", CC_BN_Mul, a.get(), b.get(), result.get());

    int bits = int(draw.Below(200));
    // A shift has one operand, so the third parameter is ignored and a is passed twice. For a
    // negative number the magnitude is shifted: -5 shifted right by 1 is -2.
    auto left = [&](CC_BN* r, const CC_BN* x, const CC_BN*) {
      return CC_BN_SHL(r, x, uint32_t(bits));
    };
    auto right = [&](CC_BN* r, const CC_BN* x, const CC_BN*) {
      return CC_BN_SHR(r, x, uint32_t(bits));
    };
    BN_lshift(result.get(), a.get(), bits);
    Compare("shift left", left, a.get(), a.get(), result.get());
    BN_rshift(result.get(), a.get(), bits);
    Compare("shift right", right, a.get(), a.get(), result.get());
  }
}

TEST(Numbers, DivisionAgreesWithOpenSsl) {
  Draw draw;
  for (int i = 0; i < 3000 && !HasFailure(); ++i) {
    Reference a = draw.Number(14, true), b = draw.Number(8, true), quotient = Zero(), rest = Zero();
    if (BN_is_zero(b.get())) continue;
    BN_div(quotient.get(), rest.get(), a.get(), b.get(), Context());
    SCOPED_TRACE(Text(a.get()) + " / " + Text(b.get()));

    Number x = Ours(a.get()), y = Ours(b.get()), r(CC_BN_Init(y->used));
    // kRemains is no failure: it says that the division left a rest, and both results are valid.
    int32_t status = BN_is_zero(rest.get()) ? 0 : cc::kRemains;
    // x is dividend and quotient at once. The quotient is cut towards zero and the rest takes the
    // sign of the dividend: -7 / 3 is -2, rest -1.
    EXPECT_EQ(status, CC_BN_Div(x.get(), r.get(), x.get(), y.get()));
    EXPECT_TRUE(Same(x.get(), quotient.get()) && Same(r.get(), rest.get()));
    EXPECT_TRUE(Same(y.get(), b.get()));
  }
}

TEST(Numbers, ReductionAgreesWithOpenSsl) {
  Draw draw;
  for (int i = 0; i < 2000 && !HasFailure(); ++i) {
    Reference a = draw.Number(12), b = draw.Number(12), m = draw.Odd(8), result = Zero();
    Number modulus = Ours(m.get());
    auto reduced = [&](int32_t (*f)(CC_BN*, const CC_BN*, const CC_BN*, const CC_BN*)) {
      // The pointer f is a parameter of the outer lambda and gone once that returns, so it is
      // captured by value. The modulus outlives the calls and can be captured by reference.
      return [&modulus, f](CC_BN* r, const CC_BN* x, const CC_BN* y) {
        return f(r, x, y, modulus.get());
      };
    };
    BN_mod_add(result.get(), a.get(), b.get(), m.get(), Context());
    Compare("add", reduced(CC_BN_ModAdd), a.get(), b.get(), result.get());
    BN_mod_sub(result.get(), a.get(), b.get(), m.get(), Context());
    Compare("subtract", reduced(CC_BN_ModSub), a.get(), b.get(), result.get());
    BN_mod_mul(result.get(), a.get(), b.get(), m.get(), Context());
    Compare("multiply", reduced(CC_BN_ModMul), a.get(), b.get(), result.get());
    EXPECT_TRUE(Same(modulus.get(), m.get()));
  }
}

TEST(Numbers, DigitArrays) {
  // The lowest digit comes first, so the divisor is 0x1FFFFFFFF. A product has 3 + 2 = 5 digits
  // and a quotient 5 - 2 + 1 = 4.
  const uint32_t divisor[] = {0xFFFFFFFF, 1}, x[] = {5, 6, 7};
  uint32_t product[5], square[6], again[6], quotient[4], rest[2];
  CC_DWD_Mul2(product, x, 3, divisor, 2);
  EXPECT_EQ(0, CC_DWD_Div(quotient, rest, product, 5, divisor, 2));
  EXPECT_TRUE(std::equal(x, x + 3, quotient));
  // One more than a multiple leaves a rest of 1. The lowest digit was 0xFFFFFFFB, so nothing
  // carries. The reduction afterwards works in place and leaves just that 1.
  ++product[0];
  EXPECT_EQ(1, CC_DWD_Div(quotient, nullptr, product, 5, divisor, 2));
  EXPECT_EQ(0, CC_DWD_Classical_REDC(product, 5, divisor, 2));
  EXPECT_EQ(1u, product[0]);
  EXPECT_EQ(0u, product[1]);

  // CC_BN_Square takes its result last, CC_DWD_Mul2 first.
  CC_BN_Square(x, 3, square);
  CC_DWD_Mul2(again, x, 3, x, 3);
  EXPECT_TRUE(std::equal(square, square + 6, again));
}

TEST(Numbers, ResultWithoutRoomIsLeftAlone) {
  Number big(CC_BN_IntInit(1, UINT32_MAX)), small(CC_BN_IntInit(1, 7));
  for (auto operation : {CC_BN_Add, CC_BN_Mul}) {
    EXPECT_EQ(cc::kNoRoom, operation(small.get(), big.get(), big.get()));
    EXPECT_EQ(7u, small->digits[0]);
  }
  // 7 has 3 bits, and 3 + 30 = 33 do not fit into one digit.
  EXPECT_EQ(cc::kNoRoom, CC_BN_SHL(small.get(), small.get(), 30));
  EXPECT_EQ(7u, small->digits[0]);

  // A quotient without room leaves the remainder alone, too.
  Number wide(CC_BN_IntInit(3, 1)), quotient(CC_BN_IntInit(1, 5)), two = Word(2);
  // 2^70 halved is 2^69, which needs three digits where the quotient has one.
  ASSERT_EQ(0, CC_BN_SHL(wide.get(), wide.get(), 70));
  EXPECT_EQ(cc::kNoRoom, CC_BN_Div(quotient.get(), small.get(), wide.get(), two.get()));
  EXPECT_EQ(7u, small->digits[0]);
  EXPECT_EQ(5u, quotient->digits[0]);
}

TEST(Numbers, ZeroDivisorIsRefused) {
  Number r = Word(1), ten = Word(10);
  EXPECT_EQ(cc::kInvalid, CC_BN_Div(r.get(), nullptr, ten.get(), BN_Zero));
  EXPECT_EQ(cc::kInvalid, CC_BN_ModRed(r.get(), ten.get(), BN_Zero));
  EXPECT_EQ(cc::kInvalid, CC_BN_ModMul(r.get(), ten.get(), ten.get(), BN_Zero));
}

TEST(Numbers, SignsAndOrder) {
  Number five = Word(5), minus = Word(5), r = Word(0);
  CC_BN_SetWord(minus.get(), -5);
  CC_BN_Add(r.get(), minus.get(), five.get());
  EXPECT_TRUE(CC_BN_isZero(r.get()));
  // The sum is a zero with its sign set, so the sign alone does not tell that a number is below
  // zero.
  EXPECT_EQ(1, r->sign);
  // CC_BN_Cmp looks at magnitudes alone, so 5 equals -5; CC_BN_Cmp_sign tells them apart.
  EXPECT_EQ(0, CC_BN_Cmp(five.get(), minus.get()));
  EXPECT_EQ(1, CC_BN_Cmp_sign(five.get(), minus.get()));
  CC_BN_SetWord(r.get(), -6);
  EXPECT_EQ(-1, CC_BN_Cmp_sign(r.get(), minus.get()));
  EXPECT_EQ(3u, CC_INT_num_bits(-5));

  Number three = Word(3), minus_two = Word(2);
  CC_BN_SetWord(minus_two.get(), -2);
  // The rest of -5 by 3 is -2 and not 1: CC_BN_ModRed keeps the sign of the dividend.
  CC_BN_ModRed(r.get(), minus.get(), three.get());
  EXPECT_EQ(0, CC_BN_Cmp_sign(r.get(), minus_two.get()));
}

TEST(Numbers, GroupOfRecordsIsOneAllocation) {
  std::unique_ptr<CC_BN*, Free> group(CC_BN_MassInit(3, 5));
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(3u, group.get()[i]->allocated);
    // 1 shifted by 95 fills all three digits of a record. The first one is measured after the rest
    // were written, so an overlap with a neighbour could show.
    EXPECT_EQ(0, CC_BN_SHL(group.get()[i], BN_One, 95));
  }
  EXPECT_EQ(96u, CC_BN_num_bits(group.get()[0]));
}

}  // namespace
