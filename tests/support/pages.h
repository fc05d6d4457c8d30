// Pages of bytes, as drives take and give them.

#pragma once

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <string>
#include <vector>

using Bytes = std::vector<unsigned char>;

struct Piece {
  std::size_t at;
  Bytes bytes;
};

// With pieces at their places.
inline Bytes Page(std::size_t length, std::initializer_list<Piece> pieces) {
  Bytes page(length);
  for (const auto& [at, bytes] : pieces) std::copy(bytes.begin(), bytes.end(), page.begin() + at);
  return page;
}
inline Bytes Page(std::initializer_list<Piece> pieces) { return Page(512, pieces); }

inline Bytes Text(const std::string& text, std::size_t length = 0) {
  Bytes bytes(text.begin(), text.end());
  bytes.resize(std::max(length, bytes.size()));
  return bytes;
}
