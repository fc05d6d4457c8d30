// Numbers in both libraries: ours as records, OpenSSL's to compare with.

#pragma once

#include <openssl/bn.h>

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "Dev/Crypto/conversions.h"
#include "Dev/Crypto/numbers.h"

struct Free {
  void operator()(void* memory) const { free(memory); }
  void operator()(BIGNUM* number) const { BN_free(number); }
  void operator()(BN_CTX* context) const { BN_CTX_free(context); }
};
using Number = std::unique_ptr<CC_BN, Free>;
using Reference = std::unique_ptr<BIGNUM, Free>;

inline BN_CTX* Context() {
  static std::unique_ptr<BN_CTX, Free> context(BN_CTX_new());
  return context.get();
}

inline std::string Text(const BIGNUM* value) {
  char* text = BN_bn2hex(value);
  std::string result = text;
  OPENSSL_free(text);
  return result;
}

inline Reference Zero() { return Reference(BN_new()); }

// With exactly the digits that it needs, and `spare` ones that hold garbage.
inline Number Ours(const BIGNUM* value, uint32_t spare = 0) {
  std::vector<uint8_t> bytes(size_t(BN_num_bytes(value)));
  BN_bn2bin(value, bytes.data());
  uint32_t digits = uint32_t(bytes.size() + 3) / 4;
  Number number(CC_BN_Init(digits + spare));
  if (!bytes.empty()) CC_OS2BN(bytes.data(), uint32_t(bytes.size()), number.get());
  number->sign = BN_is_negative(value);
  for (uint32_t i = digits; i < digits + spare; ++i) number->digits[i] = 0xA5A5A5A5;
  return number;
}

inline Number Word(uint32_t value) {
  Reference reference = Zero();
  BN_set_word(reference.get(), value);
  return Ours(reference.get(), 1);
}

inline Reference Theirs(const CC_BN* number) {
  Reference value(BN_lebin2bn(reinterpret_cast<const uint8_t*>(number->digits),
                              int(number->used * 4), nullptr));
  BN_set_negative(value.get(), number->sign);
  return value;
}

// Equal, and in normal form.
inline bool Same(const CC_BN* ours, const BIGNUM* theirs) {
  bool normal = ours->used == 0 || ours->digits[ours->used - 1] != 0;
  return normal && BN_cmp(Theirs(ours).get(), theirs) == 0;
}

// Random numbers of up to `digits` digits, the same in each run. Many digits are all zeros or all
// ones, where carries and estimates go wrong.
class Draw {
 public:
  uint32_t Below(uint32_t limit) { return uint32_t(engine_() % limit); }

  Reference Number(uint32_t digits, bool with_sign = false) {
    std::vector<uint32_t> value(Below(digits + 1));
    for (uint32_t& digit : value) {
      uint32_t kind = Below(4);
      digit = kind == 0 ? 0 : kind == 1 ? UINT32_MAX : uint32_t(engine_());
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(value.data());
    Reference number(BN_lebin2bn(bytes, int(value.size() * 4), nullptr));
    if (with_sign) BN_set_negative(number.get(), int(Below(2)));
    return number;
  }

  Reference Odd(uint32_t digits) {
    Reference number = Number(digits);
    BN_set_bit(number.get(), 0);
    return number;
  }

 private:
  std::mt19937 engine_;
};
