// Numbers in the bytes that come from a drive and go to it.

#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

// Bytes that came from a drive. Reading past their end gives 0, so a short answer is never a crash.
class ByteView {
 public:
  ByteView(const uint8_t* data, size_t length) : data_(data), length_(data ? length : 0) {}
  explicit ByteView(const std::vector<uint8_t>& bytes) : ByteView(bytes.data(), bytes.size()) {}

  size_t size() const { return length_; }
  const uint8_t* begin() const { return data_; }
  const uint8_t* end() const { return data_ + length_; }

  // False for a zeroed buffer that nobody has written to.
  bool HoldsData() const {
    return std::any_of(begin(), end(), [](uint8_t byte) { return byte != 0; });
  }

  uint8_t operator[](size_t at) const { return at < length_ ? data_[at] : 0; }
  bool Bit(size_t at, unsigned bit) const { return (*this)[at] >> bit & 1; }

  uint16_t Little16(size_t at) const { return static_cast<uint16_t>(Little(at, 2)); }
  uint32_t Little32(size_t at) const { return static_cast<uint32_t>(Little(at, 4)); }
  uint64_t Little64(size_t at) const { return Little(at, 8); }
  uint16_t Big16(size_t at) const {
    return static_cast<uint16_t>((*this)[at] << 8 | (*this)[at + 1]);
  }
  uint32_t Big32(size_t at) const { return uint32_t{Big16(at)} << 16 | Big16(at + 2); }

  // At most `length` bytes from `at` on.
  ByteView Part(size_t at, size_t length) const {
    if (at >= length_) return ByteView(nullptr, 0);
    return ByteView(data_ + at, length < length_ - at ? length : length_ - at);
  }

 private:
  uint64_t Little(size_t at, int bytes) const {
    uint64_t value = 0;
    for (int i = bytes - 1; i >= 0; --i) value = value << 8 | (*this)[at + i];
    return value;
  }

  const uint8_t* data_;
  size_t length_;
};

// Write the lowest `width` bytes of a number. There must be room.
template <class Bytes>
void PutLittle(Bytes& bytes, size_t at, uint64_t value, size_t width) {
  for (size_t i = 0; i < width; ++i) bytes[at + i] = static_cast<uint8_t>(value >> 8 * i);
}
template <class Bytes>
void PutBig(Bytes& bytes, size_t at, uint64_t value, size_t width) {
  for (size_t i = width; i-- > 0; value >>= 8) bytes[at + i] = static_cast<uint8_t>(value);
}
