// How a SATA, NVMe or USB drive is attached.

#include <cstring>

#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/Foun/ProductData/model_names.h"
#include "Dev/Foun/logger.h"

namespace {

// The result points to a literal and is never null; versions outside 4 to 8 give an empty text.
const char* AtaStandard(int version) {
  switch (version) {
    case 4:
      return "ATA/ATAPI-4";
    case 5:
      return "ATA/ATAPI-5";
    case 6:
      return "ATA/ATAPI-6";
    case 7:
      return "ATA/ATAPI-7";
    case 8:
      return "ATA8-ACS";
    default:
      return "";
  }
}

// What the system information library can't know: these drives have few fast lanes or many slow
// ones, as the slot wants it.
void _AdjustDeviceMaxFor_Gen5x2_Gen4x4_device(const char* model, NVMeProperties& link) {
  // The model may be null, which strstr must not get.
  if (model == nullptr || std::strstr(model, product::kTwoFormLink) == nullptr) return;
  // The link's present generation decides: 4 gives 4 lanes of generation 4, and anything else,
  // also a slower slot, gives 2 lanes of generation 5. Both forms carry about the same, since
  // generation 5 doubles the rate of a lane.
  const bool isGeneration4 = link.PCIGeneration == 4;
  link.PCIDeviceMaxSpeed = isGeneration4 ? 4 : 5;
  link.PCIDeviceMaxWidth = isGeneration4 ? 4 : 2;
}

// False, and logged for `function`, when nobody tells of links.
bool HasSystemInfo(const Drive& drive, const char* function) {
  if (drive.ask.systemInfo != nullptr) return true;
  TP_LOG_AS(function, kModule, Failure, L"SIM not found");
  return false;
}

}  // namespace

// Without the system information library the record stays at its defaults, even in the fields that
// the drive itself could fill.
DiskInfoSATA _FillDiskInfoSata(const Drive& drive) {
  DiskInfoSATA record(drive.index);
  if (!HasSystemInfo(drive, __func__)) return record;
  // SATA and USB links are looked up by physical drive number, NVMe links by device path.
  drive.ask.systemInfo->GetSataToCtrlInfo(&record.link, drive.device.PhyDrvNo());
  record.currentMode = drive.info.GetCurrentSataMode();
  record.highestMode = drive.info.GetHighestSataMode();
  record.securityLocked = drive.info.IsSecurityLocked();
  record.multiSector = static_cast<uint8_t>(drive.info.GetMultiSector());
  record.worldWideId = drive.info.GetWWID();
  record.trimSupported = drive.info.IsTrimSupported();
  record.ataStandard = AtaStandard(drive.info.GetAtaStd());
  return record;
}

DiskInfoNVMe _FillDiskInfoNVMe(const Drive& drive) {
  DiskInfoNVMe record(drive.index);
  if (!HasSystemInfo(drive, __func__)) return record;
  drive.ask.systemInfo->GetNVMeToCtrlInfo(&record.link, drive.device.DevPath());
  // Must follow the query, since it reads the generation found there and overwrites the device's
  // maximum speed and width.
  _AdjustDeviceMaxFor_Gen5x2_Gen4x4_device(drive.info.GetMN(), record.link);
  return record;
}

DiskInfoUSB _FillDiskInfoUSB(const Drive& drive) {
  DiskInfoUSB record(drive.index);
  // ReadUsbLink copes with a missing library too; this check adds the log entry.
  if (HasSystemInfo(drive, __func__)) record.link = ReadUsbLink(drive);
  return record;
}

// Shared with the card records. A missing library gives a default link without a log entry, so
// callers that want one must write it themselves.
UsbLink ReadUsbLink(const Drive& drive) {
  UsbLink link;
  if (drive.ask.systemInfo == nullptr) return link;
  USBProperties found;
  drive.ask.systemInfo->GetUSBToCtrlInfo(&found, drive.device.PhyDrvNo());
  link.protocol = found.UsbProtocol;
  link.speed = found.UsbSpeed;
  // The library gives a number; anything but 0 counts as optimal.
  link.isOptimal = found.Optimal != 0;
  link.systemMaxSpeed = found.SystemMaxUSBSlotSpeed;
  link.slotSpeed = found.CurrentUSBSlotSpeed;
  link.deviceSpeed = found.CurrentDeviceSpeed;
  return link;
}
