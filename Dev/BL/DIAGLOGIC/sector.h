// What a drive says of a single sector. Whatever is called damaged is overwritten later, so only
// its own word counts.

#pragma once

#include "Dev/BL/DIAGLOGIC/diagnosis.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"

enum class Sector {
  kSound,
  kDamaged,
  kSilent,   // the drive answers elsewhere, but says nothing of this one
  kUnknown,  // it has gone, is busy, or the run was interrupted
};

// Half the drive away: what is silent often has silent neighbours.
inline uint64_t FarFrom(uint64_t lba, ISILDevDMARead& reader) {
  const uint64_t half = reader.GetMaxLBA() / 2;
  return lba < half ? lba + half : lba - half;
}

inline Sector AskForSector(ISILDevDMARead& reader, uint64_t lba, const DIS_Run& run) {
  const auto ask = [&](uint64_t sector) {
    const int result = reader.ExecDMARead(sector, 1, reader.GetSectorSize());
    if (result == SCAN_OK) return Sector::kSound;
    return result == SCAN_UNCORRECTABLE ? Sector::kDamaged : Sector::kUnknown;
  };
  const Sector first = ask(lba);
  if (first != Sector::kUnknown || run.IsInterrupted()) return first;
  if (ask(FarFrom(lba, reader)) == Sector::kUnknown || run.IsInterrupted()) return Sector::kUnknown;
  const Sector second = ask(lba);
  return second == Sector::kUnknown ? Sector::kSilent : second;
}
