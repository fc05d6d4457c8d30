#include "Dev/BL/TELEMETRY/disk_report.h"

#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/logger.h"

FITDiskInfo::FITDiskInfo(const IDIM* drives, const Storage& storage) {
  if (drives != nullptr) {
    attached_ = ReadAttachedDrives(*drives, storage, Nanoseconds());
  } else {
    TP_LOG(L"TELEMETRY", Failure, L"Disk Manager not found");
  }
}

Json::Value FITDiskInfo::MakeAllDiskInfo() {
  if (!attached_) return {};
  remembered_ = RememberedDrives();
  return InArray(WithMissing(attached_->all, remembered_));
}

void FITDiskInfo::RenewRIRAAllDiskInfoFile() const {
  if (attached_) ForgetPortableDrives(remembered_, attached_->portable);
}

bool FITDiskInfo::UpdateRIRAAllDiskInfoFile() const {
  return attached_ && RememberPortableDrives(attached_->portable);
}
