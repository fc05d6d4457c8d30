#include "Dev/BL/WHOLEDISK/disk_number.h"

std::optional<unsigned char> DiskNumberOf(const ISILDevIndexList& drives, unsigned position) {
  constexpr unsigned kUnknown = 255;
  // In this order: the entry may be replaced in between, by that of the returned drive.
  if (!drives.IsThere(position)) return std::nullopt;
  const ISILDevIndex* drive = nullptr;
  if (drives.GetDevIndex(&drive, position) != ZOR_OK || drive == nullptr) return std::nullopt;
  if (drive->PhyDrvNo() >= kUnknown) return std::nullopt;
  return static_cast<unsigned char>(drive->PhyDrvNo());
}
