// What an analysis says of the space without partitions.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/BL/PROVLOGIC/manager.h"

// In bytes.
struct UnusedSpace {
  int64_t all = 0, exceptTarget = 0;  // over-provisioning takes its target
};

inline UnusedSpace UnusedSpaceIn(const std::vector<PARTITION_INFO_>& partitions) {
  UnusedSpace space;
  for (const PARTITION_INFO_& part : partitions) {
    if (part.type != PARTITION_UNALLOCATED && part.type != PARTITION_FREE) continue;
    const auto length = static_cast<int64_t>(part.length);
    space.all += length;
    if (part.isTarget == 0) space.exceptTarget += length;
  }
  return space;
}

// As users see it, rounded; 0 of a disk without a size.
inline int64_t _GetPercentageValue(int64_t part, int64_t disk) {
  if (disk <= 0) return 0;
  return static_cast<int64_t>(static_cast<float>(part) * 100 / static_cast<float>(disk) + 0.5F);
}
