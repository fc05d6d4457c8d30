/*
 * Turns the platform layer's lists of volumes and partitions into entries of a map by physical
 * drive number. The volume scan comes first and creates the entries; the partition scan then
 * completes one entry at a time. Both add to what they are given, so a refresh starts with an
 * empty map. The mark of the running system comes from the mounted root instead of those lists,
 * and so doesn't depend on them.
 */
#include "Dev/BL/DRIVEINFO/volumes.h"

#include <algorithm>
#include <set>

#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "mac/disks.h"

namespace {

constexpr wchar_t kHostModule[] = L"DiskInfoManager";  // for failures of the platform layer

IDIComm::VOLUME_INFO VolumeOf(const CPLVolumeInfo& listed) {
  IDIComm::VOLUME_INFO volume;
  volume.volumeLetter = listed.bsdName;
  volume.volumeName = listed.volumeName;
  volume.fileSystem = listed.fileSystem;
  volume.totalSize = listed.totalSpace;
  volume.freeSize = listed.freeSpace;
  volume.reservedValue = listed.reservedValue;
  volume.partitionOffset = listed.partitionOffset;
  volume.partitionNumber = static_cast<uint32_t>(listed.partitionNumber);
  volume.driveType = listed.driveType;
  volume.sizeStatus = listed.sizeStatus;
  volume.encryptionState = listed.encryptionStatus;
  // A container brings its volumes along, converted by the same function, to whatever depth they
  // are nested.
  for (const CPLVolumeInfo& inside : listed.apfsVolumes) {
    volume.containedVolumes.push_back(VolumeOf(inside));
  }
  volume.isFusion = listed.isFusion;
  return volume;
}

IDIComm::PARTITION_INFO PartitionOf(const CPLPartitionInfo& listed) {
  IDIComm::PARTITION_INFO partition;
  partition.partitionNumber = static_cast<uint32_t>(listed.partitionNumber);
  partition.partitionStyle = static_cast<uint32_t>(listed.partitionScheme);
  partition.partitionFlag = listed.isBootable;
  partition.isFusionMember = listed.isComplexContainer;
  partition.partitionName = listed.partitionType;
  partition.size = listed.partitionSize;
  partition.startOffset = listed.partitionOffset;
  return partition;
}

// The drives on which the volume at "/" lies. What the boot query answers may be another one: the
// drive of the next start.
//
// Nobody else is asked than who must answer. What may not be emptied is more than these: the drive
// with the user's home has no mark (Dev/Foun/vital_disks.h).
std::set<unsigned> SystemDrives() {
  // A set, since the root volume may lie on several drives, and each counts once. It stays empty
  // when the root can't be queried, and then no drive gets the mark.
  std::set<unsigned> drives;
  mac::StatFs root;
  if (!mac::statfs("/", root)) return drives;
  for (const mac::io_service_t& drive : WholeDrivesOf(BsdName(root.f_mntfromname))) {
    const auto number = mac::IORegistryEntryCreateCFProperty(drive, "BSD Unit");
    drives.insert(static_cast<unsigned>(number.asUInt()));
  }
  return drives;
}

}  // namespace

// Null without a platform or when it makes no disk object. Either is logged here under the name in
// `function`, so the scans below just return false.
Owned<ICPLDisk> PlatformDisk(const ICPLManager* platform, const char* function) {
  auto disk = platform != nullptr ? Make<ICPLDisk>(*platform) : nullptr;
  if (!disk) {
    TP_LOG_AS(function, kHostModule, Failure, L"CPL Manger failed to create ICPLDisk instance");
  }
  return disk;
}

bool _ScanAllDiskVolumeInfo(const ICPLManager* platform, VolumeMap& drives) {
  // Must come before the first return: when the list fails, `UpdateVolumeAndPartitionInfo` still
  // copies this mark into the old entries it keeps.
  for (unsigned drive : SystemDrives()) drives[drive].isOsDisk = true;

  const Owned<ICPLDisk> disk = PlatformDisk(platform, __func__);
  if (!disk) return false;
  std::vector<CPLVolumeInfo> volumes;
  if (!disk->GetDiskVolumeList(volumes, -1, false, false)) {
    TP_LOG(kHostModule, Failure, L"ICPLDisk failed to retrive volume information");
    return false;
  }
  for (const CPLVolumeInfo& volume : volumes) {
    // An encrypted volume counts even if its file system has no name. A drive with nothing but
    // skipped volumes gets no entry here, and then its partitions aren't read either, unless it
    // holds the running system.
    if (volume.fileSystem.empty() && volume.encryptionStatus == CPLVOL_NOT_ENCRYPTED) continue;
    DiskInfoVolume& drive = drives[volume.diskNumber];
    drive.volumes.push_back(VolumeOf(volume));
    drive.isRemovable |= volume.spareFlag;  // never set
    drive.isFusionDisk |= volume.isFusion;
  }
  return true;
}

bool _ScanOneDiskPartitionInfo(const ICPLManager* platform, unsigned physicalDrive,
                               DiskInfoVolume& drive) {
  const Owned<ICPLDisk> disk = PlatformDisk(platform, __func__);
  if (!disk) return false;
  std::vector<CPLPartitionInfo> partitions;
  // On failure nothing has been added to `drive` yet; the caller then puts the old entry back, if
  // there is one.
  if (!disk->GetDiskPartitionList(partitions, static_cast<int>(physicalDrive), false)) {
    TP_LOG(kHostModule, Failure, L"ICPLDisk failed to retrive partition information");
    return false;
  }
  // The map sorts, and `emplace` leaves an earlier partition in place: offsets 40960, 0, 20480 and
  // 20480 again end up as 20480 and 40960.
  std::map<uint64_t, IDIComm::PARTITION_INFO> byOffset;  // the first of those at one place
  for (const CPLPartitionInfo& partition : partitions) {
    drive.isDynamicDisk |= partition.isDynamic;
    drive.isFusionDisk |= partition.isComplexContainer;
    if (partition.reservedFlag) drive.SetRawPartition(partition.reservedValue);  // never set
    byOffset.emplace(partition.partitionOffset, PartitionOf(partition));
  }
  // Done after the loop, so a partition at offset 0 isn't listed but has still contributed to the
  // drive's flags.
  byOffset.erase(0);
  for (auto& [offset, partition] : byOffset) drive.partitions.push_back(std::move(partition));
  drive.SetVolumeEmptySize();
  return true;
}
