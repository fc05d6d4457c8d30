#include "Dev/App/SE/ERASEFEAT/unmounted_disk.h"

#include "Dev/CPL/disk.h"
#include "Dev/Foun/program_output.h"
#include "mac/disks.h"

namespace {

// Equal for a disk, its partitions and the volumes of its containers.
mac::Value DeviceOf(const mac::DADiskRef& disk) {
  return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionDevicePathKey];
}

std::vector<std::string> MountedVolumesOf(unsigned char number) {
  const mac::DASessionRef session = mac::DASessionCreate();
  const mac::Value device =
      DeviceOf(mac::DADiskCreateFromBSDName(session, "disk" + std::to_string(number)));
  std::vector<std::string> volumes;
  if (!device.exists()) return volumes;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (DeviceOf(mac::DADiskCreateFromVolumePath(session, volume.f_mntonname)) == device)
      volumes.push_back(volume.f_mntfromname);
  }
  return volumes;
}

}  // namespace

UnmountedDisk::UnmountedDisk(const WholeDrive& drive, const ICPLManager& platform)
    : drive_(drive), number_(drive.DiskNumber()) {
  if (!number_) return;
  volumes_ = MountedVolumesOf(*number_);
  const auto disk = Make<ICPLDisk>(platform);
  unmounted_ = disk && disk->SetDiskOffline(*number_);
}

UnmountedDisk::~UnmountedDisk() {
  for (const std::string& volume : volumes_) {
    if (drive_.DiskNumber() != number_) return;  // the names are another drive's by now
    ProgramOutput("/usr/sbin/diskutil", {"mount", volume});
  }
}
