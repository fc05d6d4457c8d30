// A drive's disk without its volumes, for as long as something is done to the whole of it. What was
// mounted is mounted again at the end.
//
//   UnmountedDisk disk(*list, position, *platform);
//   if (disk && Erase()) disk.Forget();

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class UnmountedDisk {
 public:
  // Waits up to ten seconds for those who use the volumes. The disk that the Mac runs from, or its
  // user works from (vital_disks.h), isn't touched.
  UnmountedDisk(const ISILDevIndexList& drives, unsigned position, const ICPLManager& platform);
  ~UnmountedDisk();
  UnmountedDisk(const UnmountedDisk&) = delete;
  UnmountedDisk& operator=(const UnmountedDisk&) = delete;

  // False: a volume stayed mounted, or the drive has left.
  explicit operator bool() const { return unmounted_; }
  void Forget() { volumes_.clear(); }  // they are no more

 private:
  std::optional<unsigned char> NumberNow() const;

  const ISILDevIndexList& drives_;
  const unsigned position_;
  const std::optional<unsigned char> number_;
  std::vector<std::string> volumes_;  // "/dev/disk5s1", in the order of mounting
  bool unmounted_ = false;
};
