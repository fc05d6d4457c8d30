// How tests say which command was sent and with what kind of exception one failed.

#pragma once

#include <optional>
#include <string>

#include "Dev/ZOR/ZORCommon/errors.h"
#include "tests/support/fake_transfer.h"

// The first bytes, as hexadecimal digits.
inline std::string Hex(const Bytes& bytes, size_t count) {
  std::string text;
  char digits[3];
  for (size_t i = 0; i < count && i < bytes.size(); ++i) {
    std::snprintf(digits, sizeof digits, "%02X", bytes[i]);
    text += digits;
  }
  return text;
}

// None when the operation succeeds.
template <class Operation>
std::optional<int> KindThrown(Operation operation) {
  try {
    operation();
    return std::nullopt;
  } catch (const NVMeCmdException& e) {
    return e.kind;
  } catch (const ZORCommandsLExcept& e) {
    return e.kind;
  }
}

// The completion of a command that the drive refused.
inline INVMeXfer::NVMeCQE Refusal(unsigned type, unsigned code) {
  return {{0, 0, 0, type << 25 | code << 17}};
}
