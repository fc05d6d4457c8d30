/*
 * Compares the device path of the disk with that of each mounted volume, and keeps the volumes for
 * which they are equal.
 */
#include "Dev/Foun/mounted_volumes.h"

#include "Dev/Foun/registry_walk.h"

namespace {

// Equal for a disk, its partitions and the volumes of its containers.
mac::Value DeviceOf(const mac::DADiskRef& disk) {
  return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionDevicePathKey];
}

}  // namespace

std::vector<mac::StatFs> MountedVolumesOf(unsigned diskNumber) {
  const mac::DASessionRef session = mac::DASessionCreate();
  const mac::Value device =
      DeviceOf(mac::DADiskCreateFromBSDName(session, DiskName(diskNumber)));
  std::vector<mac::StatFs> volumes;
  // Must come before the loop: a volume without a device path could otherwise equal the missing
  // one.
  if (!device.exists()) return volumes;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (DeviceOf(mac::DADiskCreateFromVolumePath(session, volume.f_mntonname)) == device)
      volumes.push_back(volume);
  }
  return volumes;
}
