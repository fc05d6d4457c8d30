#include "Dev/BL/TELEMETRY/disk_report.h"

#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/logger.h"

FITDiskInfo::FITDiskInfo(const IDIM* drives, const Storage& storage) : time_(Nanoseconds()) {
  if (drives != nullptr) {
    attached_ = ReadAttachedDrives(*drives, storage, time_);
  } else {
    TP_LOG(L"TELEMETRY", Failure, L"Disk Manager not found");
  }
}

Json::Value FITDiskInfo::MakeAllDiskInfo() const {
  return attached_ ? InArray(WithRememberedDrives(attached_->all)) : Json::Value();
}

void FITDiskInfo::RenewRIRAAllDiskInfoFile() const {
  if (attached_) ForgetPortableDrivesBefore(time_, attached_->portable);
}

bool FITDiskInfo::UpdateRIRAAllDiskInfoFile() const {
  return attached_ && RememberPortableDrives(attached_->portable);
}
