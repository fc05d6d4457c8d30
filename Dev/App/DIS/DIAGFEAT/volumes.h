// Which volume of a drive a short scan can use.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/CPL/disk.h"

struct UsableVolumes {
  std::wstring chosen;  // "disk4s1": the first with room for the test file; empty: there is none
  bool areThere = false;
  bool areAllLocked = false;
};

// `mayWrite`: test files that a killed service has left are removed first, since they take the
// room.
UsableVolumes FindVolume(ICPLDisk& disk, const std::vector<IDIComm::VOLUME_INFO>& volumes,
                         bool mayWrite);

// Whether the disk of this number has the volume now.
bool HasVolume(ICPLDisk& disk, unsigned char diskNumber, const std::wstring& name);
