// The number of a drive's disk, by which the Mac's programs know it.

#pragma once

#include <optional>

#include "Dev/ZOR/ZORCommon/manager.h"

// 0 to 254, of the drive at this place in the list; none when it has left. A number is soon another
// drive's: ask right before each use.
std::optional<unsigned char> DiskNumberOf(const ISILDevIndexList& drives, unsigned position);
