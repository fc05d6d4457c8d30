// The solid-state drives that are attached, as records (drive_records.h).

#pragma once

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/TELEMETRY/drive_objects.h"
#include "Dev/BL/TELEMETRY/portable_drives.h"

struct AttachedDrives {
  DriveRecords all, portable;  // the latter are among the former, too
};

// In the manager's order, stamped with this time.
AttachedDrives ReadAttachedDrives(const IDIM& drives, const Storage& storage, int64_t time);
