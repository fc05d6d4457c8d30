/*
 * Finds a drive by its index and asks the device list for the disk number it has at the moment. No
 * number is kept between calls.
 */
#include "Dev/App/FeatCommon/whole_drive.h"

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/BL/WHOLEDISK/disk_number.h"
#include "Dev/Foun/vital_disks.h"

std::optional<WholeDrive> WholeDrive::At(IFeatCommonObjs& host, unsigned index, SystemDisk system) {
  const Owned<IDIComm> record(host.GetDIM()->GetNewDiskInfo_Common(index));
  if (!record) return std::nullopt;
  const WholeDrive drive(*host.GetDevIndexList(), index);
  const auto number = drive.DiskNumber();
  // A vital disk gives none just like a missing drive: the caller can't tell them apart.
  if (!number || (system != kAlsoTheSystems && IsVitalDisk(*number))) return std::nullopt;
  return drive;
}

std::optional<unsigned char> WholeDrive::DiskNumber() const {
  return DiskNumberOf(*drives_, index_);
}

// The two claims are never held together.
bool UpdateRecord(IFeatCommonObjs& host, uint8_t diskIndex) {
  const IDIM& drives = *host.GetDIM();
  // This temporary claim ends with the statement, before the next one claims the single drive.
  AllDrivesClaim(drives)->UpdateVolumeAndPartitionInfo();
  const DriveClaim claim(drives, diskIndex);
  if (!claim) return false;
  if (DiskNumberOf(*host.GetDevIndexList(), diskIndex)) claim->UpdateOneDiskInfo();
  return true;
}
