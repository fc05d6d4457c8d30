// The disks of internal drives, as their scanners write them into device paths.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "mac/registry.h"

struct InternalDisk {
  int32_t unit;
  std::string path;  // its items of the device path: "disk_num:2,smart_if_id:4294967591,"
};

// The disk below a controller or block storage device. `offersSmart` knows the entry that offers
// the system's SMART service; without one above the disk the path says 0. None: there is no disk.
std::optional<InternalDisk> DiskBelow(const mac::io_service_t& service,
                                      bool (*offersSmart)(const mac::io_service_t&));
