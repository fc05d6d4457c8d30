/*
 * Reports whole removable disks by their numbers. The constructor notes which disks are mounted,
 * registers both callbacks and only then lets them run on the monitor's own thread. `mounted_`
 * isn't changed after that, so the callbacks read it without a lock.
 */
#include "Dev/App/TalveronSVC/Devices/volume_monitor.h"

#include <utility>

namespace {

constexpr char kApfsContainer[] = "EF57347C-0000-11AA-AA11-00306543ECAC";
constexpr char kDiskImage[] = "Virtual Interface";

std::uint64_t EntryOf(const mac::DADiskRef& disk) {
  return mac::IORegistryEntryGetRegistryEntryID(mac::DADiskCopyIOMedia(disk));
}

std::set<std::uint64_t> MountedDisks(const mac::DASessionRef& session) {
  std::set<std::uint64_t> disks;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    const auto disk = mac::DADiskCreateFromBSDName(session, volume.f_mntfromname);
    // Volumes lead to their whole disk: disk4s1 and disk4s2 both give disk4, which the set holds
    // once. Entry 0 means that there is no such disk.
    if (const auto entry = EntryOf(mac::DADiskCopyWholeDisk(disk))) disks.insert(entry);
  }
  return disks;
}

mac::Value RemovableDisks() {
  // A disk must meet all three conditions. The last keeps partitions from being reported beside
  // their disk.
  return mac::Value::dictionary({{mac::kDADiskDescriptionMediaEjectableKey, true},
                                 {mac::kDADiskDescriptionMediaRemovableKey, true},
                                 {mac::kDADiskDescriptionMediaWholeKey, true}});
}

}  // namespace

VolumeMonitor::VolumeMonitor(DeviceCallback callback)
    : callback_(std::move(callback)), session_(mac::DASessionCreate()) {
  if (!session_) return;
  mounted_ = MountedDisks(session_);
  const mac::Value match = RemovableDisks();
  mac::DARegisterDiskAppearedCallback(session_, match, [this](auto& disk) { MountCallBack(disk); });
  mac::DARegisterDiskDisappearedCallback(session_, match,
                                         [this](auto& disk) { UnmountCallBack(disk); });

  // This comes last because callbacks may run from here on, and they need `mounted_` complete.
  mac::DASessionScheduleWithRunLoop(session_, thread_.loop());
}

// Those that are there already are reported, too.
void VolumeMonitor::MountCallBack(const mac::DADiskRef& disk) const {
  if (mounted_.count(EntryOf(disk)) == 0) Tell(kDeviceArrived, disk);
}

void VolumeMonitor::UnmountCallBack(const mac::DADiskRef& disk) const {
  // `mounted_` is not asked: the departure of a disk mounted at the beginning is reported although
  // its arrival was not.
  Tell(kDeviceRemoved, disk);
}

void VolumeMonitor::Tell(_eDeviceNotificationType type, const mac::DADiskRef& disk) const {
  const mac::Value description = mac::DADiskCopyDescription(disk);
  const std::string name = mac::DADiskGetBSDName(disk);
  if (!description.exists() || name.empty()) return;  // it has left again
  if (description[mac::kDADiskDescriptionMediaContentKey] == kApfsContainer) return;
  if (description[mac::kDADiskDescriptionDeviceProtocolKey] == kDiskImage) return;
  // For "disk4", `sizeof "disk"` is 5 with the terminating zero, so 4 characters are cut off and
  // "4" remains.
  callback_(type,
            "disk_num:" + name.substr(sizeof "disk" - 1) + ",product_name:usbstor#disk&ruz_idi");
}
