// The command block of SECURITY PROTOCOL IN and OUT, with a length in bytes.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/Foun/byte_view.h"

struct SecurityBlock {
  enum Operation : uint8_t { IN = 0xA2, OUT = 0xB5 };

  std::vector<uint8_t> ToRaw() const {
    std::vector<uint8_t> block(12);
    block[0] = operation;
    block[1] = protocol;
    PutBig(block, 2, spsp, 2);
    PutBig(block, 6, length, 4);
    return block;
  }

  uint8_t operation = 0;
  uint8_t protocol = 0;
  uint16_t spsp = 0;  // "security protocol specific": what the protocol is to do
  uint32_t length = 0;
};
