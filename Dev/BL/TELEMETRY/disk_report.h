// The drives in the SMART report.

#pragma once

#include <json/json.h>

#include <optional>

#include "Dev/BL/TELEMETRY/attached_drives.h"

// What is known of the solid-state drives at one moment, for one report or update.
class FITDiskInfo {
 public:
  // Without a disk information manager nothing is known, and nothing below does anything.
  FITDiskInfo(const IDIM* drives, const Storage& storage);

  // An array with the drives that are attached, and the portable ones that were since the last
  // report; null when there are none. Those of the SATA family come first.
  Json::Value MakeAllDiskInfo();

  // Once that report is stored, its portable drives needn't be remembered any longer.
  void RenewRIRAAllDiskInfoFile() const;

  // Remembers the portable drives that are attached. False: it couldn't.
  bool UpdateRIRAAllDiskInfoFile() const;

 private:
  std::optional<AttachedDrives> attached_;
  DriveRecords remembered_;  // those in the report
};
