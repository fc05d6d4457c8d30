// Volumes and partitions of all physical drives, and which of them hold the running system.

#pragma once

#include "Dev/BL/DRIVEINFO/disk_records.h"
#include "Dev/BL/DRIVEINFO/store.h"
#include "Dev/CPL/disk.h"

using VolumeMap = Store<DiskInfoVolume>::Records;  // by physical drive number

// Both are false when the platform layer doesn't tell.
//
// Adds all volumes that have a file system or are encrypted. The drive of the running system gets
// its mark and an entry also when nothing could be listed.
bool _ScanAllDiskVolumeInfo(const ICPLManager* platform, VolumeMap& drives);

// Adds the partitions of one drive, by ascending offset.
bool _ScanOneDiskPartitionInfo(const ICPLManager* platform, unsigned physicalDrive,
                               DiskInfoVolume& drive);
