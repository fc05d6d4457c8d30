/*
 * Converts between UTF-8 and wide text with one code point in each wchar_t, and offers small
 * helpers for trimming, splitting, comparing and copying. One table drives both the decoder and
 * the encoder. The decoder moves its pointer only on success, which lets the strict conversion
 * give up and the lenient one step over a single byte. Narrow and wide forms of splitting and
 * copying share a template.
 */
#include "Dev/Foun/texts.h"

#include <strings.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <cwchar>
#include <limits>
#include <locale>
#include <sstream>

#include "Dev/Foun/boundary.h"

namespace tp_strutils {
namespace {

constexpr char kWhiteSpace[] = " \t\n\v\f\r";

// Surrogates are no characters of their own. A negative wchar_t, cast to unsigned, is above the
// limit and is refused as well.
bool IsCharacter(uint32_t code) { return code <= 0x10FFFF && !(code >= 0xD800 && code <= 0xDFFF); }

// The lengths of UTF-8 characters: what marks their first byte, and the least code that needs them.
struct Form {
  uint8_t mask, mark;
  uint32_t least;
};
// The index of an entry is also the number of bytes that follow the first one.
constexpr Form kForms[] = {
    {0x80, 0x00, 0}, {0xE0, 0xC0, 0x80}, {0xF0, 0xE0, 0x800}, {0xF8, 0xF0, 0x10000}};

// Takes one character off the front of `text`. False when there is no valid one.
bool TakeCharacter(const char*& text, wchar_t& character) {
  const auto first = static_cast<uint8_t>(*text);
  size_t following = 0;
  // For 0xE2 the third entry fits, as 0xE2 & 0xF0 is 0xE0: two bytes follow. A continuation byte
  // such as 0x82 fits no entry.
  while (following < std::size(kForms) &&
         (first & kForms[following].mask) != kForms[following].mark)
    ++following;
  if (following == std::size(kForms)) return false;

  uint32_t code = first & ~kForms[following].mask;
  for (size_t i = 1; i <= following; ++i) {
    const auto next = static_cast<uint8_t>(text[i]);  // the NUL at the end stops here, too
    if ((next & 0xC0) != 0x80) return false;
    // Each following byte adds six bits: E2 82 AC gives 2, then 0x82, then 0x20AC.
    code = code << 6 | (next & 0x3F);
  }
  // Refuses a character written longer than needed: C0 80 would give 0, but two bytes start at
  // 0x80.
  if (code < kForms[following].least || !IsCharacter(code)) return false;
  text += 1 + following;
  character = static_cast<wchar_t>(code);
  return true;
}

void AppendCharacter(std::string& out, uint32_t code) {
  size_t following = std::size(kForms) - 1;
  while (code < kForms[following].least) --following;
  // 0x20AC takes the third form: 0xE0 | 0x20AC >> 12 is 0xE2, and the loop below adds 0x82 and
  // 0xAC.
  out += static_cast<char>(kForms[following].mark | code >> (6 * following));
  while (following-- > 0) out += static_cast<char>(0x80 | (code >> (6 * following) & 0x3F));
}

template <class Text, class Char>
std::vector<Text> Pieces(const Text& text, Char delimiter) {
  std::vector<Text> pieces;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find(delimiter, start), text.size());
    pieces.push_back(text.substr(start, end - start));
    // Steps over the delimiter. For "a," this gives 2, the size of the text, and the loop ends
    // without an empty last piece.
    start = end + 1;
  }
  return pieces;
}

template <class Char>
size_t Copy(Char* destination, size_t size, const Char* source) {
  const size_t length = std::char_traits<Char>::length(source);
  // With a size of 0 there is no room even for the terminator, and nothing is written. "abcdef"
  // into a size of 5 copies four characters and returns 6, so a result not below the size means
  // that the text was cut.
  if (size > 0) {
    const size_t copied = std::min(length, size - 1);
    std::char_traits<Char>::copy(destination, source, copied);
    destination[copied] = 0;
  }
  return length;
}

wchar_t LowerAscii(wchar_t c) { return c >= L'A' && c <= L'Z' ? c - L'A' + L'a' : c; }

}  // namespace

std::wstring UTF8ToWide(const std::string& text) {
  std::wstring wide;
  for (const char* rest = text.c_str(); *rest;) {
    wchar_t character;
    if (!TakeCharacter(rest, character)) return {};
    wide += character;
  }
  return wide;
}

std::wstring MBToWide(const std::string& text) { return UTF8ToWide(text); }

std::wstring AnyTextToWide(const std::string& text) {
  std::wstring wide;
  for (const char* rest = text.c_str(); *rest;) {
    wchar_t character = L'?';
    if (!TakeCharacter(rest, character)) ++rest;
    wide += character;
  }
  return wide;
}

std::string WideToUTF8(const std::wstring& text) {
  std::string narrow;
  for (const wchar_t character : text) {
    const auto code = static_cast<uint32_t>(character);
    // Stopping at NUL keeps the result the same for callers that read it as a C string.
    if (code == 0 || !IsCharacter(code)) break;
    AppendCharacter(narrow, code);
  }
  return narrow;
}

std::string WideToMB(const std::wstring& text) { return WideToUTF8(text); }

std::wstring NSStringToStringW(const std::optional<std::string>& text) {
  return UTF8ToWide(text.value_or(""));
}

std::string StringWToNSString(const std::wstring& text) { return WideToUTF8(text); }

std::string& TrimStrRight(std::string& text) {
  // For nothing but white space the search gives npos, and npos + 1 is 0, so the whole text goes.
  return text.erase(text.find_last_not_of(kWhiteSpace) + 1);
}

std::string& TrimStr(std::string& text) {
  TrimStrRight(text);
  return text.erase(0, text.find_first_not_of(kWhiteSpace));
}

std::vector<std::string> Split(const std::string& text, char delimiter) {
  return Pieces(text, delimiter);
}

std::vector<std::wstring> Split(const std::wstring& text, wchar_t delimiter) {
  return Pieces(text, delimiter);
}

void StrToChVec(std::vector<char>& out, const std::string& text) {
  out.assign(text.begin(), text.end());
  if (!out.empty()) out.push_back('\0');
}

void StrToUChVec(std::vector<unsigned char>& out, const std::string& text) {
  out.assign(text.begin(), text.end());
}

unsigned int HexStringToUint(const std::string& text) {
  unsigned int number = 0;
  AtBoundary(L"FOUNDATION", __func__, [&] {
    std::istringstream stream(text);
    // A new stream takes the global C++ locale, whose digit grouping could change what is read.
    stream.imbue(std::locale::classic());
    stream >> std::hex >> number;
  });
  return number;
}

std::string LowerCase(std::string text) {
  for (char& c : text) {
    // Bytes of longer UTF-8 characters are outside this range and stay, so the text remains valid.
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return text;
}

std::string UpperCase(std::string text) {
  for (char& c : text) {
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  }
  return text;
}

int StrCmpICase(const char* left, const char* right) { return strcasecmp(left, right); }

int StrCmpICase(const wchar_t* left, const wchar_t* right) {
  while (*left && LowerAscii(*left) == LowerAscii(*right)) ++left, ++right;
  // The loop stops at the first difference or at the end of `left`. A text that is the start of
  // the other meets its NUL here and counts as less; two equal ones both give 0.
  const wchar_t l = LowerAscii(*left), r = LowerAscii(*right);
  return l < r ? -1 : l > r;
}

size_t StrNCpySecure(char* destination, size_t size, const char* source, size_t) {
  return Copy(destination, size, source);
}

size_t WStrNCpySecure(wchar_t* destination, size_t size, const wchar_t* source, size_t) {
  return Copy(destination, size, source);
}

}  // namespace tp_strutils
