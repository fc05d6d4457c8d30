// What the Mac runs from, and what its user works from: the volumes with "/" and
// `UserDataFolder()`. The disk, partition or container that holds one of them is never erased,
// formatted, deleted or sent away from the bus, whoever asks for it.

#pragma once

#include "mac/registry.h"

// Of the registry entry of a whole disk or of a partition. Asks the system each time. What nobody
// finds at this moment may be any disk, and counts as vital.
bool IsVital(const mac::io_service_t& medium);
// "disk4" with the number 4.
bool IsVitalDisk(unsigned number);
