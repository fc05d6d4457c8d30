#include "mac/machine/texts.h"

#include <charconv>
#include <cstdint>

namespace mac::machine {
namespace {

constexpr char kBase64Digits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string InDigits(std::string_view bytes, const char* sixteen) {
  std::string digits;
  digits.reserve(bytes.size() * 2);
  for (unsigned char byte : bytes) {
    digits += sixteen[byte >> 4];
    digits += sixteen[byte & 15];
  }
  return digits;
}

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return -1;
}

bool Blank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

}  // namespace

std::string Utf8(char32_t code) {
  std::string bytes;
  auto follow = [&](int shift) { bytes += static_cast<char>(0x80 | ((code >> shift) & 0x3F)); };
  if (code < 0x80) {
    bytes += static_cast<char>(code);
  } else if (code < 0x800) {
    bytes += static_cast<char>(0xC0 | (code >> 6));
    follow(0);
  } else if (code < 0x10000) {
    bytes += static_cast<char>(0xE0 | (code >> 12));
    follow(6), follow(0);
  } else {
    bytes += static_cast<char>(0xF0 | (code >> 18));
    follow(12), follow(6), follow(0);
  }
  return bytes;
}

std::string Digits(const Value& number) {
  char text[64];
  char* end = text;
  if (number.kind() == Value::Real) {
    end = std::to_chars(text, text + sizeof text, number.asReal()).ptr;
    std::string digits(text, end);
    return digits.find_first_of(".en") == std::string::npos ? digits + ".0" : digits;
  }
  bool negative = number.asReal() < 0;
  end = negative ? std::to_chars(text, text + sizeof text, number.asInt()).ptr
                 : std::to_chars(text, text + sizeof text, number.asUInt()).ptr;
  return std::string(text, end);
}

std::optional<double> RealNumber(const std::string& text) {
  const char* begin = text.data();
  const char* end = begin + text.size();
  while (begin < end && Blank(*begin)) ++begin;
  while (begin < end && Blank(end[-1])) --end;
  if (begin < end && *begin == '+') ++begin;
  double number = 0;
  auto [rest, error] = std::from_chars(begin, end, number);
  if (error != std::errc() || rest != end) return {};
  return number;
}

std::string Hex(std::string_view bytes) { return InDigits(bytes, "0123456789ABCDEF"); }
std::string LowerHex(std::string_view bytes) { return InDigits(bytes, "0123456789abcdef"); }

std::optional<std::string> FromHex(const std::string& digits) {
  if (digits.size() % 2) return {};
  std::string bytes;
  bytes.reserve(digits.size() / 2);
  for (std::size_t i = 0; i < digits.size(); i += 2) {
    int high = HexDigit(digits[i]), low = HexDigit(digits[i + 1]);
    if (high < 0 || low < 0) return {};
    bytes += static_cast<char>(high << 4 | low);
  }
  return bytes;
}

std::string Base64(const std::string& bytes) {
  std::string digits;
  for (std::size_t i = 0; i < bytes.size(); i += 3) {
    std::uint32_t group = 0;
    for (std::size_t j = 0; j < 3; ++j) {
      group = group << 8 | (i + j < bytes.size() ? static_cast<unsigned char>(bytes[i + j]) : 0);
    }
    for (std::size_t j = 0; j < 4; ++j) {
      bool padding = i + j > bytes.size();
      digits += padding ? '=' : kBase64Digits[group >> (18 - 6 * j) & 63];
    }
  }
  return digits;
}

std::optional<std::string> FromBase64(const std::string& digits) {
  static const std::string kDigits = kBase64Digits;
  std::string bytes;
  std::uint32_t group = 0;
  int bits = 0;
  bool ended = false;
  for (char c : digits) {
    if (Blank(c)) continue;
    if (c == '=') {
      ended = true;
      continue;
    }
    std::size_t digit = kDigits.find(c);
    if (ended || digit == std::string::npos) return {};
    group = group << 6 | static_cast<std::uint32_t>(digit);
    bits += 6;
    if (bits >= 8) bytes += static_cast<char>(group >> (bits -= 8));
  }
  return bytes;
}

}  // namespace mac::machine
