// The NVMe admin commands that travel on several roads: to the drive as they are, through the
// system's driver, or through a bridge. Commands of one road alone stand with it.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/nvme_records.h"

namespace nvme {

inline constexpr uint32_t kAllNamespaces = 0xFFFFFFFF;

// When a drive is to use new firmware.
enum FirmwareUse : uint32_t { AFTER_RESET = 1, AT_ONCE = 3 };

NVMeAdminCommandSet IdentifyController();
NVMeAdminCommandSet IdentifyNamespace(uint32_t nsid);

// Sizes and offsets are bytes, multiples of 4; a size isn't 0.
NVMeAdminCommandSet GetLogPage(uint8_t page, uint32_t size);
NVMeAdminCommandSet DownloadFirmware(uint32_t size, uint32_t offset);
NVMeAdminCommandSet CommitFirmware(uint32_t slot, FirmwareUse use);

// How many drives agree to use new firmware after the next reset: with an error.
bool NeedsReset(const NVMeCQE& completion);

NVMeAdminCommandSet SecuritySend(uint8_t protocol, uint16_t function, uint32_t length);
NVMeAdminCommandSet SecurityReceive(uint8_t protocol, uint16_t function, uint32_t length);

}  // namespace nvme
