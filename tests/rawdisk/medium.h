// What the system's registry says of a drive's medium.

#pragma once

#include "tests/support/transfers.h"

inline uint64_t SectorsOf(const std::string& drive) {
  const auto medium = mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(DiskOf(drive)));
  return mac::IORegistryEntryCreateCFProperty(medium, "Size").asUInt() / 512;
}
