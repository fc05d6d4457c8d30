// Raw commands to internal drives. Result 0: the drive answered; whether it agreed is in the
// command. kIOReturnNoDevice, kIOReturnTimeout: no such object, the drive has left, or it was too
// slow. kIOReturnUnsupported: the other kind of drive, or a Mac that gives no such access.

#pragma once

#include <array>
#include <cstdint>

#include "mac/io_return.h"

namespace mac {

struct AtaCommand {  // registers to the drive; status, error, count and lba come back
  bool ext = false;
  std::uint16_t features = 0, count = 0;
  std::uint64_t lba = 0;
  std::uint8_t device = 0, command = 0, status = 0, error = 0;
};
struct NvmeCommand {
  std::array<std::uint8_t, 64> submission{};
  std::array<std::uint8_t, 16> completion{};
};

// `service`: id of the object with the SMART service, the number after "smart_if_id:" in a device
// path. `direction`: 0 none, 1 to the drive, 2 from the drive.
IOReturn SendAtaCommand(std::uint64_t service, AtaCommand&, void* data, std::uint64_t length,
                        int direction, std::uint32_t seconds);
IOReturn SendNvmeCommand(std::uint64_t service, NvmeCommand&, void* data, std::uint64_t length,
                         int direction, std::uint32_t seconds);

}  // namespace mac
