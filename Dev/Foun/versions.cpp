/*
 * Takes one part after the other off the front of both versions until two differ. Parts stay text,
 * so a number of any length can't overflow. Unless both versions have dots and otherwise only
 * digits, plain text order decides.
 */
#include "Dev/Foun/versions.h"

#include <algorithm>

namespace {

template <class Text>
bool HasDots(const Text& version) {
  const bool plain = std::all_of(version.begin(), version.end(), [](auto character) {
    return character == '.' || (character >= '0' && character <= '9');
  });
  return plain && version.find('.') != version.npos;
}

// Takes the first part off, without its leading zeros: of two numbers, the longer one is greater.
template <class Text>
Text NextPart(Text& version) {
  const size_t end = std::min(version.find('.'), version.size());
  Text part = version.substr(0, end);
  version.remove_prefix(std::min(end + 1, version.size()));
  // A part of zeros becomes empty, just like a part of a version that has ended; so 8.3 and 8.3.0
  // are equal.
  part.remove_prefix(std::min(part.find_first_not_of('0'), part.size()));
  return part;
}

template <class Text>
bool Older(Text version, Text than) {
  if (!HasDots(version) || !HasDots(than)) return version < than;
  while (!version.empty() || !than.empty()) {
    const Text left = NextPart(version), right = NextPart(than);
    // Without leading zeros more digits mean a greater number: "9" is shorter than "10", so 5.9 is
    // older than 5.10.
    if (left.size() != right.size()) return left.size() < right.size();
    if (left != right) return left < right;
  }
  return false;
}

}  // namespace

bool IsOlder(std::string_view version, std::string_view than) { return Older(version, than); }
bool IsOlder(std::wstring_view version, std::wstring_view than) { return Older(version, than); }
