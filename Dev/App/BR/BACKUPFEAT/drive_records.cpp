// Drives and their volumes, as the user interfaces are told of them.

#include <algorithm>

#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/json_utility.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

namespace {

using JsonUtility::BytesOf;
using Volume = BRFeatMsg::VOLUME_INFO;

void FillTargetDiskOneVolInfo(Volume& record, const CPLVolumeInfo& volume) {
  record.freeSpace = volume.freeSpace;
  record.totalSpace = volume.totalSpace;
  record.errType = volume.sizeStatus <= 4 ? static_cast<uint8_t>(volume.sizeStatus) : 0;
  record.partitionNum = volume.partitionNumber;
  record.isVolFusion = volume.isFusion;
  record.isVolEncrypted = volume.encryptionStatus >= CPLVOL_LOCKED;
  record.driveLetter = BytesOf(volume.bsdName);
  record.volumeName = BytesOf(volume.volumeName);
}

// Lists the volumes that can take part in a backup, and all locked ones, which the user may unlock
// first.
class VolumeList {
 public:
  VolumeList(ICPLDisk& disk, int diskNumber) : disk_(disk), diskNumber_(diskNumber) {
    isRead_ = disk_.GetDiskVolumeList(volumes_, diskNumber, true, false);
    for (const CPLVolumeInfo& volume : volumes_) Add(volume);
  }

  bool IsRead() const { return isRead_; }
  const std::vector<Volume>& records() const { return records_; }
  bool IsLocked() const { return locked_ != 0 && locked_ == records_.size(); }

 private:
  // A container is listed once for each of its volumes, with one more each time.
  void Add(const CPLVolumeInfo& volume) {
    Volume record, container;
    if (volume.apfsVolumes.empty() && Describe(volume, volume, record)) records_.push_back(record);
    for (const CPLVolumeInfo& inner : volume.apfsVolumes) {
      Volume& listed = container.apfsVolList.emplace_back();
      if (Describe(inner, volume, listed)) {
        records_.push_back(container);
      } else {
        container.apfsVolList.pop_back();
      }
    }
  }

  bool Describe(const CPLVolumeInfo& volume, const CPLVolumeInfo& outer, Volume& record) {
    const bool isLocked = volume.encryptionStatus == CPLVOL_LOCKED;
    locked_ += isLocked;
    if (!isLocked && !disk_.IsVolEligibleForBKP(volume.bsdName, volume.fileSystem)) return false;
    FillTargetDiskOneVolInfo(record, volume);
    // A locked volume doesn't tell its size, its partition does.
    if (outer.encryptionStatus == CPLVOL_LOCKED) SetSizeOfPartition(record);
    return true;
  }

  void SetSizeOfPartition(Volume& record) {
    if (partitions_.empty()) disk_.GetDiskPartitionList(partitions_, diskNumber_, false);
    for (const CPLPartitionInfo& partition : partitions_) {
      if (partition.partitionNumber != record.partitionNum) continue;
      record.totalSpace = partition.partitionSize;
      return;
    }
  }

  ICPLDisk& disk_;
  const int diskNumber_;
  std::vector<CPLVolumeInfo> volumes_;
  std::vector<CPLPartitionInfo> partitions_;
  std::vector<Volume> records_;
  size_t locked_ = 0;
  bool isRead_;
};

}  // namespace

std::optional<unsigned> BACKUPFEAT::DriveNumber(unsigned diskIndex) {
  const auto drive = WholeDrive::At(*host_, diskIndex, WholeDrive::kAlsoTheSystems);
  if (!drive) return std::nullopt;
  return drive->DiskNumber();
}

// The EFI partition is none of a drive's volumes. Since the drive was plugged in anew, it may have
// the device name that one of its volumes had before.
bool BACKUPFEAT::HasVolume(unsigned diskIndex, const std::string& device) {
  constexpr char kEfi[] = "C12A7328-F81F-11D2-BA4B-00A0C93EC93B";
  const std::optional<unsigned> number = DriveNumber(diskIndex);
  const mac::io_service_t medium = DiskNamed(device);
  if (!number || !medium) return false;
  if (mac::IORegistryEntryCreateCFProperty(medium, "Content").asString() == kEfi) return false;
  const std::vector<mac::io_service_t> drives = WholeDrivesOf(device);
  return std::find(drives.begin(), drives.end(), DiskNamed(DiskName(*number))) != drives.end();
}

// Its device may be another disk's since the drive was plugged in anew, and its UUID that of a
// volume that was chosen before. False: neither names a volume of the drive.
bool BACKUPFEAT::FindVolume(ICPLDisk& disk, unsigned diskIndex, PATH_INFO& volume) {
  const bool isFound =
      HasVolume(diskIndex, volume.path) &&
      (disk.GetVolumeGUIDFromDriveLetter(volume.path, volume.volGuid) || volume.volGuid.empty());
  if (isFound) return true;
  volume.path.clear();
  disk.GetBSDName(volume.volGuid, volume.path);
  return HasVolume(diskIndex, volume.path);
}

std::optional<std::string> BACKUPFEAT::SerialNumber(unsigned diskIndex) {
  const Owned<IDIComm> record(host_->GetDIM()->GetNewDiskInfo_Common(diskIndex));
  if (!record || !DriveNumber(diskIndex)) return std::nullopt;
  return record->GetSerialNo();
}

// Those that share their disk with a known one don't count.
std::vector<unsigned> BACKUPFEAT::OtherDrives(const std::vector<unsigned>& diskIndexes) {
  std::vector<std::optional<unsigned>> known = {std::nullopt};
  for (const unsigned diskIndex : diskIndexes) known.push_back(DriveNumber(diskIndex));
  std::vector<unsigned> others;
  for (const unsigned diskIndex : host_->GetDIM()->GetArrangedDiskIndex()) {
    if (std::find(known.begin(), known.end(), DriveNumber(diskIndex)) == known.end()) {
      others.push_back(diskIndex);
    }
  }
  return others;
}

bool BACKUPFEAT::SetBasicDeviceInfo(unsigned diskIndex, Drive& drive) {
  const Owned<IDIComm> record(host_->GetDIM()->GetNewDiskInfo_Common(diskIndex));
  const std::optional<unsigned> number = DriveNumber(diskIndex);
  if (!record || !number) {
    TP_LOG(kModule, Failure, "Failed to get disk object [" << diskIndex << "]");
    return false;
  }
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  drive.modelName = record->GetModelName();
  drive.serialNum = record->GetSerialNo();
  drive.diskIndex = diskIndex;
  drive.phyDriveNumber = *number;
  long long size = 0;
  disk->GetDiskSize(*number, &size);
  drive.capacity = size;

  const VolumeList volumes(*disk, static_cast<int>(*number));
  drive.areVolumesRead = volumes.IsRead();
  drive.volInfoList = volumes.records();
  drive.volCnt = static_cast<uint32_t>(drive.volInfoList.size());
  drive.isDiskLocked =
      volumes.IsLocked() || record->GetRiraMode() == ISIL_PortableSSD::eMode_Locked;
  return true;
}
