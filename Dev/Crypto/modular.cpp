/*
 * Computes powers and inverses modulo a number. Powers use Montgomery's form, where x stands as x
 * * R mod N and Reduce divides each product by R; for a modulus of k digits, R is 2^(32(k + 1)).
 * CC_MONT_Set prepares N, RR and n_inverse for this and accepts odd moduli only. Within a power,
 * the class Montgomery takes numbers through Enter, then Multiply and Square, then Leave. Inverses
 * come from Euclid's algorithm on plain numbers, without a context.
 */
#include "Dev/Crypto/modular.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "Dev/Crypto/scratch.h"

namespace {

// -1 / odd modulo 2^32. Each round doubles the bits that are right, from three at the start.
uint32_t NegativeInverse(uint32_t odd) {
  // An odd number is its own inverse modulo 8, and four rounds lift these 3 bits to 6, 12, 24 and
  // 48, past the 32 needed. For 3 the function returns 0x55555555, as 3 * 0x55555555 is 2^32 - 1.
  uint32_t inverse = odd;
  for (int round = 0; round < 4; ++round) inverse *= 2 - odd * inverse;
  return 0 - inverse;
}

// Digits in which a product of `used` digits can be reduced.
uint32_t ProductRoom(uint32_t used, const CC_MONT_CTX* context) {
  return std::max(used, 2 * context->ri / 32 + 1) + 1;
}

// r := t / R mod N. Each pass adds the multiple of N that makes the lowest digit left zero. Uses t
// up, which has ProductRoom.
int32_t Reduce(CC_BN* r, CC_BN* t, bool negative, const CC_MONT_CTX* context) {
  const CC_BN* N = context->N;
  uint32_t k = N->used;
  // These are k + 1 passes, not k: they clear k + 1 digits and so divide by 2^(32(k + 1)).
  // CC_MONT_Set builds RR for the same R, so the two must change together.
  for (uint32_t i = 0; i <= k; ++i) {
    uint32_t* part = t->digits + i;
    uint32_t carry = AddMultiple(part, N->digits, k, part[0] * context->n_inverse);
    for (uint32_t* next = part + k; carry; ++next) {
      *next += carry;
      carry = *next < carry;
    }
  }
  uint32_t* rest = t->digits + k + 1;
  // What is left can still be N or more, so a division brings it below N, where it fits k digits.
  DivideInPlace(nullptr, rest, t->allocated - k - 1, N->digits, k);
  const CC_BN result = {negative, SignificantDigits(rest, k), k, rest};
  return CC_BN_Copy(r, &result);
}

bool Bit(const CC_BN* a, uint32_t bit) { return a->digits[bit / 32] >> (bit % 32) & 1; }

// How many bits of the exponent one multiplication covers at most.
uint32_t WindowWidth(uint32_t exponent_bits) {
  if (exponent_bits > 671) return 6;
  if (exponent_bits > 239) return 5;
  if (exponent_bits > 79) return 4;
  return exponent_bits >= 24 ? 3 : 1;
}

struct ContextDeleter {
  void operator()(CC_MONT_CTX* context) const { CC_MONT_Free(context); }
};

// Numbers in Montgomery's form and their products. All memory is taken at the start, so that no
// product fails half-way through a power.
class Montgomery {
 public:
  // The last number serves as product_, which must therefore be declared after numbers_. The 2 *
  // used + 2 digits cover what ProductRoom asks for. Callers check status() before they use a
  // number.
  Montgomery(const CC_BN* m, uint32_t count)
      : context_(CC_MONT_Init(m->used)),
        numbers_(count + 1, 2 * m->used + 2),
        product_(numbers_[count]) {
    status_ = context_ && numbers_ ? CC_MONT_Set(context_.get(), m) : cc::kNoMemory;
  }

  int32_t status() const { return status_; }
  CC_BN* operator[](uint32_t i) const { return numbers_[i]; }

  // r := the form of a, which may be of any size and sign.
  int32_t Enter(CC_BN* r, const CC_BN* a) {
    int32_t status = CC_BN_ModRed(r, a, context_->N);
    if (status != 0) return status;
    // A negative a is turned around: for -5 modulo 7 the magnitude leaves 5, and 7 - 5 gives 2. r
    // may not be a, whose sign is read after that of r is cleared.
    r->sign = 0;
    if (a->sign) CC_BN_Sub(r, context_->N, r);
    Multiply(r, r, context_->RR);
    return 0;
  }

  int32_t Leave(CC_BN* r, const CC_BN* a) {
    CC_BN_Clr(product_);
    CC_BN_Copy(product_, a);
    return Reduce(r, product_, false, context_.get());
  }

  void Multiply(CC_BN* r, const CC_BN* a, const CC_BN* b) {
    // Reduce reads product_ up to its allocated size, so the digits of an earlier product must go
    // first. r may be a or b, because it is written last.
    CC_BN_Clr(product_);
    CC_DWD_Mul2(product_->digits, a->digits, a->used, b->digits, b->used);
    Reduce(r, product_, false, context_.get());
  }

  void Square(CC_BN* r, const CC_BN* a) {
    CC_BN_Clr(product_);
    CC_BN_Square(a->digits, a->used, product_->digits);
    Reduce(r, product_, false, context_.get());
  }

 private:
  std::unique_ptr<CC_MONT_CTX, ContextDeleter> context_;
  ScratchNumbers numbers_;
  CC_BN* product_;
  int32_t status_;
};

}  // namespace

CC_MONT_CTX* CC_MONT_Init(uint32_t digits) {
  // The context and its three numbers share one block, so a single free releases them. calloc
  // leaves ri at 0, which marks a context without a modulus.
  size_t size = CC_BN_RecordSize(digits);
  auto* context = static_cast<CC_MONT_CTX*>(std::calloc(1, sizeof(CC_MONT_CTX) + 3 * size));
  if (!context) return nullptr;
  char* records = reinterpret_cast<char*>(context + 1);
  context->RR = CC_BN_Alloc(records, digits);
  context->N = CC_BN_Alloc(records + size, digits);
  context->spare = CC_BN_Alloc(records + 2 * size, digits);
  return context;
}

int32_t CC_MONT_Set(CC_MONT_CTX* context, const CC_BN* modulus) {
  if (!context || !modulus) return cc::kInvalid;
  for (CC_BN** number : {&context->RR, &context->N}) {
    if (!*number) *number = CC_BN_Init(modulus->allocated);
    if (!*number) return cc::kNoMemory;
  }
  if (context->ri > 0 && CC_BN_Cmp(context->N, modulus) == 0) return 0;

  uint32_t k = SignificantDigits(modulus->digits, modulus->used);
  if (k == 0 || modulus->digits[0] % 2 == 0) return cc::kInvalid;
  if (context->N->allocated < k || context->RR->allocated < k) return cc::kNoRoom;
  ScratchNumbers scratch(1, 2 * k + 3);
  if (!scratch) return cc::kNoMemory;
  const CC_BN positive = {0, k, k, modulus->digits};
  // RR becomes R^2 mod N, with which Enter turns a into a * R. The 1 lands in digit 2k + 2, hence
  // the 2k + 3 digits of scratch.
  CC_BN_SHL(scratch[0], BN_One, 64 * (k + 1));
  int32_t status = CC_BN_ModRed(context->RR, scratch[0], &positive);
  if (status != 0) return status;

  CC_BN_Clr(context->N);
  CC_BN_Copy(context->N, &positive);
  context->ri = 32 * k;
  context->n_inverse = NegativeInverse(modulus->digits[0]);
  return 0;
}

void CC_MONT_Free(CC_MONT_CTX* context) {
  if (!context) return;
  for (CC_BN* number : {context->RR, context->N}) {
    if (number) OPENSSL_cleanse(number->digits, number->allocated * sizeof(uint32_t));
  }
  OPENSSL_cleanse(context, sizeof(*context));
  std::free(context);
}

int32_t CC_MONT_Rzn2zn(CC_BN* r, const CC_BN* a, const CC_MONT_CTX* context) {
  if (context->ri == 0 || a->used == 0) return CC_BN_Clr(r);
  ScratchNumbers scratch(1, ProductRoom(a->used, context));
  if (!scratch) return cc::kNoMemory;
  // Reduce uses its operand up, so it gets a copy; this also lets r be a.
  CC_BN_Copy(scratch[0], a);
  return Reduce(r, scratch[0], a->sign != 0, context);
}

int32_t CC_MONT_Mul(CC_BN* r, const CC_BN* a, const CC_BN* b, const CC_MONT_CTX* context) {
  ScratchNumbers scratch(1, a->used + b->used);
  if (!scratch) return cc::kNoMemory;
  int32_t status = CC_BN_Mul(scratch[0], a, b);
  return status != 0 ? status : CC_MONT_Rzn2zn(r, scratch[0], context);
}

int32_t CC_MONT_Sqr(CC_BN* r, const CC_BN* a, const CC_MONT_CTX* context) {
  return CC_MONT_Mul(r, a, a, context);
}

int32_t CC_BN_ModExp(CC_BN* r, const CC_BN* base, const CC_BN* exponent, const CC_BN* m) {
  Montgomery form(m, 2);
  CC_BN *factor = form[0], *power = form[1];
  int32_t status = form.status();
  if (status == 0) status = form.Enter(factor, base);
  if (status == 0) status = form.Enter(power, BN_One);
  if (status != 0) return status;
  // A base that is a multiple of m gives 0, whatever the exponent.
  if (factor->used == 0) return CC_BN_Clr(r);

  // Goes from the top bit down: exponent 5, binary 101, takes power through base, base^2, base^4
  // and base^5.
  for (uint32_t bit = CC_BN_num_bits(exponent); bit-- > 0;) {
    form.Square(power, power);
    if (Bit(exponent, bit)) form.Multiply(power, power, factor);
  }
  return form.Leave(r, power);
}

int32_t CC_BN_ModExpWin(CC_BN* r, const CC_BN* base, const CC_BN* exponent, const CC_BN* m) {
  uint32_t left = CC_BN_num_bits(exponent);
  if (left == 0) return CC_BN_SetWord(r, 1);
  uint32_t width = WindowWidth(left), odd_powers = 1u << (width - 1);
  Montgomery form(m, odd_powers + 2);
  CC_BN *power = form[odd_powers], *square = form[odd_powers + 1];
  int32_t status = form.status();
  if (status == 0) status = form.Enter(form[0], base);
  if (status == 0) status = form.Enter(power, BN_One);
  if (status != 0) return status;

  // Number i is base ^ (2i + 1).
  form.Square(square, form[0]);
  for (uint32_t i = 1; i < odd_powers; ++i) form.Multiply(form[i], form[i - 1], square);

  while (left > 0) {
    if (!Bit(exponent, left - 1)) {
      form.Square(power, power);
      --left;
      continue;
    }
    // A window begins and ends with a bit that is set.
    uint32_t end = left > width ? left - width : 0, value = 0;
    while (!Bit(exponent, end)) ++end;
    // With a width of 3 and 1011 as the last bits, the window is 101: three squarings, then base^5
    // from number 2. The 1 that remains adds a squaring and base, so these bits contribute
    // base^11. A value is always odd, which is why value / 2 finds its power.
    for (; left > end; --left) {
      form.Square(power, power);
      value = value << 1 | Bit(exponent, left - 1);
    }
    form.Multiply(power, power, form[value / 2]);
  }
  return form.Leave(r, power);
}

// Euclid's algorithm on m and a. Each remainder x is kept with a factor f for which f * a is x or
// -x modulo m, in turns.
int32_t CC_BN_ModInv(CC_BN* r, const CC_BN* a, const CC_BN* m) {
  if (a->sign) return cc::kNegative;
  ScratchNumbers scratch(6, std::max(a->used, m->used) + 1);
  if (!scratch) return cc::kNoMemory;
  CC_BN *u = scratch[0], *v = scratch[1], *u_factor = scratch[2], *v_factor = scratch[3];
  CC_BN *quotient = scratch[4], *product = scratch[5];
  CC_BN_Copy(u, m);
  if (m->used > 0) CC_BN_ModRed(v, a, m);
  CC_BN_SetWord(v_factor, 1);

  // negative tells that v_factor * a is -v modulo m. For a = 3 and m = 7, v is 3 with factor 1,
  // then 1 with factor 2 and negative set, so the inverse is 7 - 2 = 5.
  for (bool negative = false; CC_BN_num_bits(v) > 0; negative = !negative) {
    if (CC_BN_Cmp(v, BN_One) == 0) {
      return negative ? CC_BN_Sub(r, m, v_factor) : CC_BN_Copy(r, v_factor);
    }
    int32_t status = CC_BN_Div(quotient, u, u, v);
    // A remainder is the usual case here, so kRemains goes on like success.
    if (status == 0 || status == cc::kRemains) status = CC_BN_Mul(product, quotient, v_factor);
    if (status != 0) return status;
    CC_BN_Add(u_factor, u_factor, product);
    std::swap(u, v);
    std::swap(u_factor, v_factor);
  }
  // v came down to 0 without passing 1: a and m share a factor, or a is a multiple of m.
  CC_BN_Clr(r);
  return cc::kNoInverse;
}
