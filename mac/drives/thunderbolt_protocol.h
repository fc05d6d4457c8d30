// Security protocol FDh of the Thunderbolt portable drive: name, passwords, secure area, factory
// reset. Passwords travel under the drive's RSA key, each with a challenge that serves once.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

inline constexpr std::uint8_t kThunderboltProtocol = 0xFD;

// Throws an NvmeStatus.
void RunThunderboltProtocol(Drive&, std::uint16_t specific, const Transfer&, bool toDrive);

}  // namespace mac::drives
