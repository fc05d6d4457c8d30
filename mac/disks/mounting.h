// Mounting and unmounting, inside a change of the state.
#pragma once

#include <string>
#include <vector>

#include "mac/disks/layout.h"
#include "mac/disks/picture.h"

namespace mac::disks {

// Mounts what the system mounts by itself on this drive: all volumes but locked ones, EFI
// partitions and the roles that only the system uses. With `before`, only volumes that are new
// since then. A fault can hold it back.
void MountByItself(const std::string& drive, const State* before = nullptr);

// Nothing when it is mounted. False: refused, or there is no place for it.
bool MountVolume(const Entry& disk, Access);
void UnmountVolumes(const std::vector<std::string>& uuids);  // those that are still there

// Files and working folders of all processes at this moment, as far as they lie on volumes.
class OpenFiles {
 public:
  OpenFiles();
  bool On(const VolumeRow&) const;  // or the volume is marked as busy

 private:
  std::vector<std::string> paths_;
};

}  // namespace mac::disks
