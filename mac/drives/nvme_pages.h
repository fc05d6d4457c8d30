// The pages that an NVMe drive tells of itself: identify, health, firmware slots.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

Bytes IdentifyController(const Drive&);  // 4096 bytes
Bytes IdentifyNamespace(const Drive&);
Bytes HealthLog(const Drive&);  // 512 bytes
Bytes FirmwareLog(const Drive&);
Bytes WearPage(const Drive&);      // of the maker: erase count and temperatures
Bytes BufferDigits(const Drive&);  // option `rbuf`, two digits to a byte: 4 bytes

}  // namespace mac::drives
