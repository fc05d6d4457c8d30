// The data that a drive holds: a sparse image file for each of its areas.
//
// What was never written reads as zeros. Damage is that of the options `bad`, `badKept` and
// `badWrite`, in the drive's own sectors, and lies in the user's area only.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Sectors of the user's area, counted in the drive's own. They answer how many of them were moved
// before a damaged one; `drive.limit` makes longer transfers fail at once. The caller has judged
// bounds and lock. The counters of use grow.
std::uint64_t ReadSectors(Drive&, std::uint64_t first, std::uint64_t count, std::uint8_t* data);
std::uint64_t WriteSectors(Drive&, std::uint64_t first, std::uint64_t count,
                           const std::uint8_t* data);
// Reads for a caller, who gets as much as he has room for.
std::uint64_t GiveSectors(Drive&, std::uint64_t first, std::uint64_t count, const Transfer&);

// All user data is gone, table and volumes too. Inside a change.
void EraseUserData(Drive&);

// The secure area's image.
void ReadSecureImage(const Drive&, std::uint64_t offset, void* data, std::uint64_t length);
void WriteSecureImage(const Drive&, std::uint64_t offset, const void* data, std::uint64_t length);
void EmptySecureImage(const Drive&);

// A file of the drive's own: `disks/DRIVE.<suffix>`.
std::string DriveFile(const Drive&, const std::string& suffix);

}  // namespace mac::drives
