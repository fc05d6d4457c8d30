// A drive's disk without its volumes, for as long as something is done to the whole of it. What was
// mounted is mounted again at the end.
//
//   UnmountedDisk disk(drive, platform);
//   if (disk && Erase()) disk.Forget();

#pragma once

#include <string>
#include <vector>

#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/CPL/manager.h"

class UnmountedDisk {
 public:
  // Waits up to ten seconds for those who use the volumes.
  UnmountedDisk(const WholeDrive& drive, const ICPLManager& platform);
  ~UnmountedDisk();
  UnmountedDisk(const UnmountedDisk&) = delete;
  UnmountedDisk& operator=(const UnmountedDisk&) = delete;

  // False: a volume stayed mounted, or the drive has left.
  explicit operator bool() const { return unmounted_; }
  void Forget() { volumes_.clear(); }  // they are no more

 private:
  const WholeDrive drive_;
  const std::optional<unsigned char> number_;
  std::vector<std::string> volumes_;  // "/dev/disk5s1", in the order of mounting
  bool unmounted_ = false;
};
