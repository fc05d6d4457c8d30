// The pages of 512 bytes that the maker's portable drives take, and what several of their families
// have in common in them.

#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/wipe.h"

struct PageField {
  size_t offset, length;
};

// A value is longer than its field. It is never cut short.
struct FieldOverflow {};

// A page to send: zeros but for what is put in. Wiped at its end, since it may carry a password.
class PortablePage {
 public:
  static constexpr size_t kSize = 512;

  explicit PortablePage(uint8_t code = 0) : bytes(kSize) { bytes[0] = code; }
  ~PortablePage() { Wipe(bytes); }
  PortablePage(PortablePage&&) = default;

  // Texts and bytes travel as they are, without a terminator. Throws `FieldOverflow`.
  template <class Value>
  void Put(PageField field, const Value& value) {
    if (value.size() > field.length) throw FieldOverflow{};
    std::copy(value.begin(), value.end(), bytes.begin() + static_cast<ptrdiff_t>(field.offset));
  }

  // The lowest byte first; what the field has no room for is dropped.
  void PutNumber(PageField field, uint64_t number) {
    PutLittle(bytes, field.offset, number, field.length);
  }

  std::vector<uint8_t> bytes;
};

// Asks for a factory reset. Without a key (0) the drive's serial number isn't sent. Throws
// `FieldOverflow` for a serial number of more than 20 characters.
PortablePage FactoryResetPage(uint64_t key, const std::string& serialNumber);
