// Result codes of registry, user clients, drives and kernel. They keep the platform's values.

#pragma once

#include <cstdint>

namespace mac {

using IOReturn = std::uint32_t;
inline constexpr IOReturn kIOReturnSuccess = 0, kIOReturnError = 0xE00002BC,
                          kIOReturnNoMemory = 0xE00002BD, kIOReturnNoDevice = 0xE00002C0,
                          kIOReturnBadArgument = 0xE00002C2, kIOReturnUnsupported = 0xE00002C7,
                          kIOReturnInternalError = 0xE00002C9, kIOReturnBusy = 0xE00002D5,
                          kIOReturnTimeout = 0xE00002D6, kIOReturnNotPermitted = 0xE00002E2,
                          kIOReturnNoPower = 0xE00002E3, kIOReturnAborted = 0xE00002EB,
                          kIOReturnNotFound = 0xE00002F0;

}  // namespace mac
