#include "Dev/Crypto/conversions.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

void Strip(CC_BN* a) { a->used = SignificantDigits(a->digits, a->used); }

uint8_t OctetAt(const CC_BN* a, uint32_t place) {
  return place / 4 < a->used ? uint8_t(a->digits[place / 4] >> (8 * (place % 4))) : 0;
}

void WriteOctets(const CC_BN* a, uint32_t length, uint8_t* out) {
  for (uint32_t place = 0; place < length; ++place) out[length - 1 - place] = OctetAt(a, place);
}

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// The value of group `index` of a text that is cut into groups of `width` characters from its end.
bool ReadHexGroup(const char* text, size_t length, size_t width, size_t index, uint32_t* value) {
  size_t end = length - index * width, begin = end > width ? end - width : 0;
  *value = 0;
  for (size_t i = begin; i < end; ++i) {
    if (text[i] == '-') continue;
    int digit = HexDigit(text[i]);
    if (digit < 0) return false;
    *value = *value << 4 | uint32_t(digit);
  }
  return true;
}

// The magnitude, `bits` (1 or 2) to a character, in at least `least` characters.
char* DigitText(const CC_BN* a, uint32_t bits, uint32_t least, uint32_t* length) {
  uint32_t count = std::max((CC_BN_num_bits(a) + bits - 1) / bits, least);
  char* text = static_cast<char*>(std::calloc(size_t(count) + 1, 1));
  if (!text) return nullptr;
  for (uint32_t i = 0; i < count; ++i) {
    uint32_t place = i * bits;
    uint32_t digit = place / 32 < a->used ? a->digits[place / 32] >> (place % 32) : 0;
    text[count - 1 - i] = char('0' + (digit & ((1u << bits) - 1)));
  }
  *length = count;
  return text;
}

}  // namespace

int32_t CC_OS2BN(const uint8_t* bytes, uint32_t length, CC_BN* r) {
  if (!bytes || !r) return cc::kInvalid;
  uint32_t zeros = 0;
  while (zeros < length && bytes[zeros] == 0) ++zeros;
  uint32_t significant = length - zeros;
  uint32_t digits = std::max((significant + 3) / 4, length > 0 ? 1u : 0u);
  if (r->allocated < digits) return cc::kNoRoom;
  CC_BN_Clr(r);
  for (uint32_t i = 0; i < significant; ++i) {
    r->digits[i / 4] |= uint32_t(bytes[length - 1 - i]) << (8 * (i % 4));
  }
  r->used = digits;
  return 0;
}

int32_t CC_I2OSP(CC_BN* a, uint32_t length, uint8_t* out) {
  Strip(a);
  WriteOctets(a, length, out);
  return 0;
}

int32_t CC_BN2OS(CC_BN* a, uint32_t length, uint8_t* out) {
  if (!a || !out) return cc::kMissing;
  Strip(a);
  uint32_t sign_length = a->sign ? 1 : 0;
  if ((CC_BN_num_bits(a) + 7) / 8 + sign_length > length) return cc::kNoRoom;
  if (a->sign) *out = '-';
  WriteOctets(a, length - sign_length, out + sign_length);
  return 0;
}

int32_t CC_BIN2BN(CC_BN* r, const uint8_t* bytes, uint32_t length) {
  if (length > uint64_t(r->allocated) * 4) return cc::kNoRoom;
  std::fill_n(r->digits, r->allocated, 0);
  if (length > 0) std::memcpy(r->digits, bytes, length);
  r->used = (length + 3) / 4;
  return 0;
}

uint8_t* CC_BN2BIN(uint32_t* length, const CC_BN* a) {
  uint8_t* bytes = static_cast<uint8_t*>(std::calloc(size_t(a->used) * 4 + 1, 1));
  if (!bytes) return nullptr;
  *length = a->used * 4;
  std::memcpy(bytes, a->digits, *length);
  return bytes;
}

int32_t CC_HEX2BN(const char* text, CC_BN* r) {
  if (!text || !r) return cc::kInvalid;
  size_t length = std::strlen(text), digits = (length + 7) / 8;
  if (r->allocated < digits) return cc::kNoRoom;
  r->sign = *text == '-';
  r->used = uint32_t(digits);
  std::fill_n(r->digits, digits, 0);
  for (size_t i = 0; i < digits; ++i) {
    if (!ReadHexGroup(text, length, 8, i, r->digits + i)) return cc::kInvalid;
  }
  return 0;
}

uint8_t* CC_HEXSTR2OS(uint32_t* length, const char* text) {
  *length = 0;
  size_t characters = text ? std::strlen(text) : 0, count = (characters + 1) / 2;
  uint8_t* bytes = count > 0 ? static_cast<uint8_t*>(std::malloc(count)) : nullptr;
  if (!bytes) return nullptr;
  for (size_t i = 0; i < count; ++i) {
    uint32_t value;
    if (!ReadHexGroup(text, characters, 2, i, &value)) {
      std::free(bytes);
      return nullptr;
    }
    bytes[count - 1 - i] = uint8_t(value);
  }
  *length = uint32_t(count);
  return bytes;
}

char* CC_BN2STRBIN(uint32_t* length, const CC_BN* a) { return DigitText(a, 1, 0, length); }

char* CC_BN2STRFOUR(uint32_t* length, const CC_BN* a) { return DigitText(a, 2, 1, length); }

int32_t itochar(int32_t value, char* out, int32_t radix) {
  int32_t count = 0;
  for (; value > 0 && radix > 1; value /= radix) out[count++] = char('0' + value % radix);
  out[count] = 0;
  return count;
}

void CC_PrintBN(const char* title, const CC_BN* a) {
  std::printf(a->sign ? "%15s-%d :" : "%15s %d :", title, int(a->used));
  for (uint32_t i = a->used; i-- > 0;) std::printf("%08x ", a->digits[i]);
  std::printf("\n");
}
