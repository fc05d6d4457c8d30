// What lies on a drive: rows of partitions and volumes, as they are made.
#pragma once

#include <cstdint>
#include <string>

#include "mac/disks/state.h"

namespace mac::disks {

// On a partition or in a container, with the next free number there. 1 MiB is in use.
VolumeRow& AddVolume(State&, const PartitionRow&, const std::string& kind, const std::string& name);

// What a drive of the table has on it when it is first attached.
void FillDrive(State&, const std::string& drive);
// All of the user's partitions go, and the table with them.
void EmptyDrive(State&, const std::string& drive);
// A locked portable drive shows one small volume instead of the user's.
void FillSecureArea(State&, const std::string& drive);

// Where the last partition of a disk may end.
std::uint64_t EndOfRoom(std::uint64_t diskSize);

}  // namespace mac::disks
