/*
 * Converts between raw bytes and numbers, texts and state values. Widths are in bytes, up to the 8
 * that a 64-bit number holds, and the caller vouches for that much room.
 */
#include "mac/drives/bytes.h"

#include <algorithm>

#include "mac/machine/texts.h"

namespace mac::drives {

std::uint64_t Little(const std::uint8_t* at, std::size_t width) {
  // Goes from the last byte to the first, so that the most significant is shifted in first: 34 12
  // gives 0x1234.
  std::uint64_t number = 0;
  while (width--) number = number << 8 | at[width];
  return number;
}

std::uint64_t Big(const std::uint8_t* at, std::size_t width) {
  std::uint64_t number = 0;
  for (std::size_t i = 0; i < width; ++i) number = number << 8 | at[i];
  return number;
}

void PutLittle(std::uint8_t* at, std::size_t width, std::uint64_t number) {
  for (std::size_t i = 0; i < width; ++i, number >>= 8) at[i] = static_cast<std::uint8_t>(number);
}

void PutBig(std::uint8_t* at, std::size_t width, std::uint64_t number) {
  // Fills from the back: 0x123456 in width 3 gives 12 34 56. Higher bits that do not fit are
  // dropped.
  for (; width--; number >>= 8) at[width] = static_cast<std::uint8_t>(number);
}

void PutText(std::uint8_t* at, std::size_t width, const std::string& text) {
  const std::size_t used = std::min(width, text.size());
  // copy_n returns the end of the text, where the blanks begin. No zero byte ends the field.
  std::fill(std::copy_n(text.begin(), used, at), at + width, ' ');
}

Value ToValue(const Bytes& bytes) { return Value::data(std::string(bytes.begin(), bytes.end())); }

Bytes ToBytes(const Value& value) {
  const std::string text = value.asString();
  return Bytes(text.begin(), text.end());
}

std::string Hex(const std::uint8_t* at, std::size_t length) {
  return machine::Hex({reinterpret_cast<const char*>(at), length});
}

}  // namespace mac::drives
