// Memory cards and flash drives, as disk arbitration tells that they come and go. They are known by
// their disk number alone ("disk_num:4,product_name:usbstor#disk&ruz_idi"), which the next one may
// get. So one thread tells of both, in the order in which it happens.

#pragma once

#include <cstdint>
#include <set>

#include "Dev/App/TalveronSVC/Devices/device_callback.h"
#include "Dev/Foun/loop_thread.h"
#include "mac/disks.h"

class VolumeMonitor {
 public:
  // Reports what comes and goes from now on, and disks that are there without being mounted.
  // `callback` runs on the monitor's own thread, and no more after its end.
  explicit VolumeMonitor(DeviceCallback callback);

 private:
  void MountCallBack(const mac::DADiskRef& disk) const;
  void UnmountCallBack(const mac::DADiskRef& disk) const;
  void Tell(_eDeviceNotificationType type, const mac::DADiskRef& disk) const;

  const DeviceCallback callback_;
  // Of whole disks that were mounted at the beginning, by their registry entries: unlike numbers,
  // these are never used again.
  std::set<std::uint64_t> mounted_;
  const mac::DASessionRef session_;
  const LoopThread thread_;
};
