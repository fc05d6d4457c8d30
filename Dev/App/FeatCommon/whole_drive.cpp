#include "Dev/App/FeatCommon/whole_drive.h"

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/vital_disks.h"
#include "Dev/ZOR/ZORCommon/manager.h"

std::optional<WholeDrive> WholeDrive::At(IFeatCommonObjs& host, unsigned index, SystemDisk system) {
  const Owned<IDIComm> record(host.GetDIM()->GetNewDiskInfo_Common(index));
  if (!record) return std::nullopt;
  const WholeDrive drive(*host.GetDevIndexList(), index);
  const auto number = drive.DiskNumber();
  if (!number || (system != kAlsoTheSystems && IsVitalDisk(*number))) return std::nullopt;
  return drive;
}

std::optional<unsigned char> WholeDrive::DiskNumber() const {
  constexpr unsigned kUnknown = 255;
  // In this order: the entry may be replaced in between, by that of the returned drive.
  if (!drives_->IsThere(index_)) return std::nullopt;
  const ISILDevIndex* drive = nullptr;
  if (drives_->GetDevIndex(&drive, index_) != ZOR_OK || drive == nullptr) return std::nullopt;
  if (drive->PhyDrvNo() >= kUnknown) return std::nullopt;
  return static_cast<unsigned char>(drive->PhyDrvNo());
}
