// What is mounted of a disk.

#pragma once

#include <vector>

#include "mac/disks.h"

// Of "disk4" with the number 4: its partitions, and the volumes of containers on it, in the order
// of mounting. Empty also when there is no such disk.
std::vector<mac::StatFs> MountedVolumesOf(unsigned diskNumber);
