// The command block of SECURITY PROTOCOL IN and OUT, with a length in bytes.

#pragma once

#include <cstdint>
#include <vector>

struct SecurityBlock {
  enum Operation : uint8_t { IN = 0xA2, OUT = 0xB5 };

  std::vector<uint8_t> ToRaw() const {
    const auto byte = [](uint32_t value, int shift) {
      return static_cast<uint8_t>(value >> shift);
    };
    std::vector<uint8_t> block(12);
    block[0] = operation;
    block[1] = protocol;
    for (int i = 0; i < 2; ++i) block[2 + i] = byte(spsp, 8 - 8 * i);
    for (int i = 0; i < 4; ++i) block[6 + i] = byte(length, 24 - 8 * i);
    return block;
  }

  uint8_t operation = 0;
  uint8_t protocol = 0;
  uint16_t spsp = 0;  // "security protocol specific": what the protocol is to do
  uint32_t length = 0;
};
