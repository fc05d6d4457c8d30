// What a drive says of a single sector. Whatever is called damaged is overwritten later, so only
// its own word counts.

#pragma once

#include "Dev/ZOR/ZORCommon/scan_objects.h"

enum class Sector { kSound, kDamaged, kUnknown };

inline Sector AskForSector(ISILDevDMARead& reader, uint64_t lba, uint64_t sectorSize) {
  const int result = reader.ExecDMARead(lba, 1, sectorSize);
  if (result == SCAN_OK) return Sector::kSound;
  return result == SCAN_UNCORRECTABLE ? Sector::kDamaged : Sector::kUnknown;
}
