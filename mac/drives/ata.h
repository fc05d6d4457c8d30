// The ATA commands that every SATA drive answers, directly or behind a bridge.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// A command's error register, and the sector that it is about.
struct AtaError {
  std::uint8_t error;
  std::optional<std::uint64_t> sector = {};
};

constexpr std::uint8_t kAtaAborted = 0x04, kAtaOutside = 0x10, kAtaUnreadable = 0x40;
constexpr std::uint8_t kReadLog = 0xD5, kWriteLog = 0xD6;  // features of command B0h

inline std::uint8_t LowLba(const AtaCommand& command) {
  return static_cast<std::uint8_t>(command.lba);
}

// Commands and logs of one kind of drive. Answers what it knows; false: not its own.
using OwnCommands = bool (*)(Drive&, const AtaCommand&, const Transfer&);

// Carries a command out. Its outcome stands in the registers.
void RunAta(Drive&, AtaCommand&, const Transfer&, OwnCommands);

}  // namespace mac::drives
