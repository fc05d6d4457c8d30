// The drives that the service knows from its last scan, as devices that come and go are compared
// with them. Such a scan may be long ago: what has left meanwhile is remembered here. Any thread
// may call.

#pragma once

#include <mutex>
#include <set>
#include <string>

#include "Dev/BL/DRIVEINFO/manager.h"

class KnownDrives {
 public:
  // Whether the device that came is one of them. The maker's SD cards never are: one may have taken
  // the place of another.
  bool Know(const IDIM& drives, const std::string& path);

  // The device with this path has left. Its record; null when it wasn't among them.
  Owned<IDIComm> Left(const IDIM& drives, const std::string& path);

 private:
  bool IsPresent(const char* entry);

  std::mutex mutex_;
  // Those that have left, by the text of their entry in the service's list. Each scan makes new
  // texts, and the old ones are kept: so what it lists is present, whatever it is called.
  std::set<const char*> left_;
};
