/*
 * Turns bytes into text and back, and runs the byte scrambler. The Base64 functions build their
 * result in a local and move it into `out` at the end. The scrambler's three-round functions
 * repeat the one-round ones on their own copy of the bytes, and its tables come from
 * cipher_tables.h.
 */
#include "Dev/Foun/encoding.h"

#include <cstdint>
#include <string_view>
#include <utility>

#include "Dev/Foun/cipher_tables.h"

namespace tp_encoder {
namespace {

constexpr std::string_view BASE64_CHARS =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

}  // namespace

void Base64Encode(std::string& out, const std::vector<unsigned char>& bytes) {
  std::string text;
  for (size_t i = 0; i < bytes.size(); i += 3) {
    uint32_t group = 0;
    // Bytes past the end count as 0, so the last group also yields four characters.
    for (size_t j = i; j < i + 3; ++j) group = group << 8 | (j < bytes.size() ? bytes[j] : 0);
    for (int shift = 18; shift >= 0; shift -= 6) text += BASE64_CHARS[group >> shift & 0x3F];
  }
  // 1 byte leaves 2 characters to overwrite, 2 bytes leave 1, and 3 leave none: "M" becomes "TQAA"
  // and then "TQ==".
  const size_t missing = (3 - bytes.size() % 3) % 3;
  text.replace(text.size() - missing, missing, missing, '=');
  out = std::move(text);
}

void Base64Decode(std::vector<unsigned char>& out, const std::string& text) {
  std::vector<unsigned char> bytes;
  bytes.reserve(text.size());  // decoded secrets leave no copies behind
  uint32_t bits = 0;
  int held = 0;
  for (const char character : text) {
    const size_t value = BASE64_CHARS.find(character);
    if (value == std::string::npos) break;
    // Old bits run out at the top of the unsigned number; the lowest `held` bits are those still
    // to be used.
    bits = bits << 6 | static_cast<uint32_t>(value);
    held += 6;
    if (held >= 8) {
      held -= 8;
      bytes.push_back(static_cast<unsigned char>(bits >> held));
    }
  }
  out = std::move(bytes);
}

std::string Hex(const std::string& bytes) {
  std::string digits;
  for (const unsigned char byte : bytes) {
    digits += "0123456789abcdef"[byte >> 4];
    digits += "0123456789abcdef"[byte & 15];
  }
  return digits;
}

// The bit that falls out on the right comes back as the highest: 0x82 gives 0x41, "A".
std::string ConvertBackToBase64String(const std::vector<unsigned char>& bytes) {
  std::string text;
  for (size_t i = 0; i < bytes.size(); i += 2)
    text += static_cast<char>(bytes[i] >> 1 | bytes[i] << 7);
  return text;
}

}  // namespace tp_encoder

namespace tp_cipher {

void Encrypt(std::vector<unsigned char>& bytes) {
  // The key restarts every 32 bytes, counted from the start of the buffer, so a piece cut from the
  // middle decrypts only if it began at a multiple of 32.
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = SBOX[bytes[i]] ^ KEY[i % KEY.size()];
}

void Decrypt(std::vector<unsigned char>& bytes) {
  Decrypt(reinterpret_cast<char*>(bytes.data()), bytes.size());
}

void Decrypt(char* bytes, size_t length) {
  for (size_t i = 0; i < length; ++i) {
    const auto masked = static_cast<unsigned char>(bytes[i]);
    // Encrypt's steps in reverse: first the key comes off, then RSBOX is looked up, which must be
    // the inverse of SBOX.
    bytes[i] = static_cast<char>(RSBOX[masked ^ KEY[i % KEY.size()]]);
  }
}

std::vector<unsigned char> Encryption(std::vector<unsigned char> bytes) {
  for (int round = 0; round < 3; ++round) Encrypt(bytes);
  return bytes;
}

std::vector<unsigned char> Decryption(std::vector<unsigned char> bytes) {
  for (int round = 0; round < 3; ++round) Decrypt(bytes);
  return bytes;
}

}  // namespace tp_cipher
