#include "Dev/Pres/UIMGR/device_presence.h"

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Pres/UIMGR/platform_object.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/include/featmodules.h"

namespace {

// `disk` is a number or a device path. Looks into the device registry, and sends the drive nothing.
template <class Disk>
bool IsAttached(const ICPLManager* platform, const Disk& disk) {
  const auto disks = PlatformObject<ICPLDisk>(platform, "PingDevice",
                                              L"CPL Manger failed to create ICPLDisk instance");
  if (!disks) return false;
  const int handle = disks->OpenDisk(disk, CPLDiskFlags());
  const bool attached = disks->CheckDiskHandleValid(handle);
  if (attached) disks->CloseDisk(handle);
  return attached;
}

}  // namespace

std::string DevicePathOf(const UIMgrState& state, unsigned disk) {
  const ISILDevIndex* drive = nullptr;
  state.featModules.get()->GetDevIndexList()->GetDevIndex(&drive, disk);
  return drive && drive->DevPath() ? drive->DevPath() : "";
}

bool IsUpdated(UIMgrState& state, unsigned disk) {
  const std::string path = DevicePathOf(state, disk);
  std::lock_guard lock(state.listsMutex);
  return !path.empty() && state.updated.count(path) != 0;
}

void SetUpdated(UIMgrState& state, unsigned disk) {
  const std::string path = DevicePathOf(state, disk);
  std::lock_guard lock(state.listsMutex);
  state.updated.insert(path);
}

bool DevicePresence::PingDevice(const unsigned& disk) {
  return AtBoundary(L"UIMGR", __func__, false, [&] {
    FEATMODULES* modules = state_.featModules.get();
    const Owned<IDIComm> drive(modules ? modules->GetDIM()->GetNewDiskInfo_Common(disk) : nullptr);
    if (!drive) {
      TP_LOG_AS("PingDevice", L"UIMGR", Failure, L"Failed to create handle [" << disk << L"]");
      return false;
    }
    // Another one may have got its number.
    if (!modules->GetDevIndexList()->IsThere(disk)) return false;
    const unsigned long number = drive->GetPhysicalDriveNumber();
    return IsAttached(state_.hostOps, number);
  });
}

bool DevicePresence::PingDevice(const std::string& devicePath) {
  return AtBoundary(L"UIMGR", __func__, false,
                    [&] { return IsAttached(state_.hostOps, devicePath); });
}

void DevicePresence::AddDeviceSeq(const std::string& serialNumber) {
  std::lock_guard lock(state_.listsMutex);
  state_.arrivals.insert(serialNumber);
}

void DevicePresence::RemoveDeviceSeq(const std::string& serialNumber) {
  std::lock_guard lock(state_.listsMutex);
  state_.arrivals.erase(serialNumber);
}
