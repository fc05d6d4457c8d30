// Texts: wide inside the system, UTF-8 outside. Nothing here looks at or changes the process
// locale, and nothing throws for bad text.

#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace tp_strutils {

// Up to the first NUL. Text that is not valid UTF-8 gives an empty result.
std::wstring UTF8ToWide(const std::string& text);
std::wstring MBToWide(const std::string& text);
// For people to read: each byte that belongs to no character is a "?".
std::wstring AnyTextToWide(const std::string& text);

// Up to the first NUL or the first character outside Unicode.
std::string WideToUTF8(const std::wstring& text);
std::string WideToMB(const std::wstring& text);

// The platform's own texts; none gives an empty text.
std::wstring NSStringToStringW(const std::optional<std::string>& text);
std::string StringWToNSString(const std::wstring& text);

// White space at the end, or at both ends, is removed in place.
std::string& TrimStrRight(std::string& text);
std::string& TrimStr(std::string& text);

// "a,,b" gives three pieces; a delimiter at the very end gives no empty last one, and an empty text
// none at all.
std::vector<std::string> Split(const std::string& text, char delimiter);
std::vector<std::wstring> Split(const std::wstring& text, wchar_t delimiter);

// With one NUL at the end, but none for an empty text.
void StrToChVec(std::vector<char>& out, const std::string& text);
// Without.
void StrToUChVec(std::vector<unsigned char>& out, const std::string& text);

// "1A", "0x1A" and "1AZ" are 26. 0 without digits, the largest number when it is beyond 32 bits.
unsigned int HexStringToUint(const std::string& text);

// ASCII letters alone.
std::string LowerCase(std::string text);
std::string UpperCase(std::string text);

// 0 when equal but for the case of ASCII letters; else less or greater than 0.
int StrCmpICase(const char* left, const char* right);
int StrCmpICase(const wchar_t* left, const wchar_t* right);

// Copies at most `size` - 1 characters and a terminator, and returns the length of `source`.
// `count` does NOT limit the copy; callers rely on that.
size_t StrNCpySecure(char* destination, size_t size, const char* source, size_t count);
size_t WStrNCpySecure(wchar_t* destination, size_t size, const wchar_t* source, size_t count);

}  // namespace tp_strutils
