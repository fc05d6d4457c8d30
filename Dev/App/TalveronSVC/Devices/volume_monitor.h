// Memory cards and flash drives, as disk arbitration tells that they come and go. They are known by
// their disk number alone ("disk_num:4,product_name:usbstor#disk&ruz_idi"), which the next one may
// get. So one thread tells of both, in the order in which it happens.

#pragma once

#include <cstdint>
#include <set>
#include <thread>

#include "Dev/App/TalveronSVC/Devices/device_callback.h"
#include "mac/disks.h"
#include "mac/run_loop.h"

class VolumeMonitor {
 public:
  // Reports what comes and goes from now on, and disks that are there without being mounted.
  // `callback` runs on the monitor's own thread.
  explicit VolumeMonitor(DeviceCallback callback);
  ~VolumeMonitor();  // no callback runs any more when it returns

 private:
  void MountCallBack(const mac::DADiskRef& disk) const;
  void UnmountCallBack(const mac::DADiskRef& disk) const;
  void Tell(_eDeviceNotificationType type, const mac::DADiskRef& disk) const;

  const DeviceCallback callback_;
  // Of whole disks that were mounted at the beginning, by their registry entries: unlike numbers,
  // these are never used again.
  std::set<std::uint64_t> mounted_;
  const mac::DASessionRef session_;
  mac::CFRunLoopRef loop_;  // the thread's
  std::thread thread_;
};
