// Whether a disk is there, and taking it offline.

#include "Dev/CPL/HOSTOPS/changed_disk.h"
#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/device_path.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "mac/clock.h"
#include "mac/disks.h"

using std::chrono::milliseconds;
using std::chrono::seconds;

namespace {

// Equal for a disk, its partitions and the volumes of its containers.
mac::Value DevicePath(const mac::DADiskRef& disk) {
  return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionDevicePathKey];
}

}  // namespace

int CPLDiskImplMac::OpenDisk(unsigned long diskNumber, const CPLDiskFlags& flags) {
  return OpenDisk(DiskName(diskNumber), flags);
}

// The handle is the lower half of the registry entry's id, which is never 0. It holds nothing.
int CPLDiskImplMac::OpenDisk(const std::string& disk, const CPLDiskFlags&) {
  const std::optional<std::string> number = DevPathValue(disk, "disk_num:");
  const mac::io_service_t service = DiskNamed(number ? "disk" + *number : disk);
  return service ? static_cast<int>(mac::IORegistryEntryGetRegistryEntryID(service)) : 0;
}

bool CPLDiskImplMac::CheckDiskHandleValid(int handle) { return handle != 0; }
bool CPLDiskImplMac::CloseDisk(int) { return true; }

bool CPLDiskImplMac::CheckDeviceIsAccessible(unsigned char diskNumber, bool shortWait) {
  for (int attempts = shortWait ? 5 : 30; attempts > 0; --attempts) {
    if (CheckDiskHandleValid(OpenDisk(diskNumber, {}))) return true;
    mac::Sleep(seconds(1));
  }
  return false;
}

bool CPLDiskImplMac::GetDiskOnlineStatus(unsigned char, bool& online) { return online = true; }

bool CPLDiskImplMac::SetDiskOffline(unsigned long diskNumber) {
  for (int looks = 0; looks <= 20; ++looks) {
    bool online = false;
    GetDiskOnlineStateOrSetToOffline(diskNumber, online, false);
    // Whoever changes it takes its volumes off, too.
    if (ChangedDisk::IsBeingChanged(static_cast<unsigned>(diskNumber))) break;
    if (!online) return true;
    if (looks == 0) {
      GetDiskOnlineStateOrSetToOffline(diskNumber, online, true);
    } else {
      mac::Sleep(milliseconds(500));
    }
  }
  TP_LOG(kDiskModule, Failure, L"Failed to set offline disk");
  return false;
}

bool CPLDiskImplMac::GetDiskOnlineStateOrSetToOffline(unsigned long diskNumber, bool& online,
                                                      bool setOffline) {
  // Without a description nobody knows what is mounted: a disk that is there counts as online.
  online = CheckDiskHandleValid(OpenDisk(diskNumber, {}));
  const mac::DASessionRef session = mac::DASessionCreate();
  const mac::Value device =
      DevicePath(mac::DADiskCreateFromBSDName(session, "/dev/" + DiskName(diskNumber)));
  if (!device.exists()) return true;

  online = false;
  for (const mac::StatFs& mounted : mac::getmntinfo()) {
    const auto volume = mac::DADiskCreateFromVolumePath(session, mounted.f_mntonname);
    if (DevicePath(volume) != device) continue;
    if (setOffline) {
      mac::DADiskUnmount(volume, true);
    } else {
      online = true;
    }
    break;
  }
  return true;
}
