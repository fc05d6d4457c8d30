// The drives that the service knows from its last scan, as memory cards and flash drives that come
// and go are compared with them. These are known by their disk's number alone, which the next one
// may get. Any thread may call.

#pragma once

#include <mutex>
#include <set>
#include <string>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "outside/include/feature_plugin.h"

class KnownDrives {
 public:
  // Whether the device that came is one of them. The maker's SD cards never are: one may have taken
  // the place of another.
  static bool Know(IFeatCommonObjs& host, const std::string& path);

  // The device with this path has left. Its record; null when it wasn't among them.
  Owned<IDIComm> Left(IFeatCommonObjs& host, const std::string& path);

  // A device came with this path. From now on the path doesn't mean any that had it before.
  void Arrived(IFeatCommonObjs& host, const std::string& path);

 private:
  bool IsReplaced(const char* entry);

  std::mutex mutex_;
  // Those whose path is another one's, by the text of their entry in the service's list. Each scan
  // makes new texts, and the old ones are kept.
  std::set<const char*> replaced_;
};
