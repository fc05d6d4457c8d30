// Everything about one drive, from its records. The drive itself is asked only when a user wants
// them anew.

#include <algorithm>

#include "Dev/App/DD/DRIVEFEAT/drive_feat.h"
#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/json_utility.h"

namespace {

constexpr char kFunction[] = "_GetOneDiskInfo";

using JsonUtility::BytesOf;
using Details = DDFeatMsg::BASIC_DEVICE_INFO_LIST;

// Links are known to a fraction: PCIe 1 has 2.5.
uint32_t Whole(double value) { return static_cast<uint32_t>(std::max(value, 0.0)); }

void FillCommon(const IDIComm& record, Details& drive) {
  drive.physicalDrive = record.GetPhysicalDriveNumber();
  drive.model = record.GetModelName();
  drive.serialNumber = record.GetSerialNo();
  drive.firmware = record.GetFWRevision();
  drive.volumeCount = static_cast<uint32_t>(record.GetLogicalVolumeCnt());
  drive.capacity = record.GetCapacity();
  drive.usedCapacity = record.GetTotalVolumeUsedCapacity();
  drive.isSsd = record.IsSSD();
  drive.isUsb = record.IsRemovable();
  drive.isMakers = record.IsOrvendaSSD();
  drive.isMakersOem = record.IsOrvendaOEM();
  drive.isMakersPortable = record.IsOrvendaRIRA();
  drive.isMakersSsdInEnclosure = record.isOrvendaSSDWithEnclosure();
  drive.needsHmbDriver = record.IsHMBSupprotedUnderRS1WithSC();
  drive.isHmbDisabled = record.IsHMBSupprotedDisabledOverRS2();
  drive.isHmbEnabled = record.IsHMBEnabled();
  drive.isTcgLocked = record.IsTCGLocked();
}

VOLUME_INFO _FillOneVolInfo(const IDIComm::VOLUME_INFO& record) {
  constexpr uint32_t kLastState = 4, kLocked = 2;
  VOLUME_INFO volume;
  volume.device = BytesOf(record.volumeLetter);
  volume.name = BytesOf(record.volumeName);
  volume.fileSystem = BytesOf(record.fileSystem);
  volume.totalSpace = record.totalSize;
  volume.freeSpace = record.freeSize;
  volume.partitionNumber = static_cast<int32_t>(record.partitionNumber);
  volume.isLocked = record.encryptionState >= kLocked;
  volume.isFusion = record.isFusion;
  volume.state = record.sizeStatus <= kLastState ? record.sizeStatus : 0;
  return volume;
}

void FillHealth(const ISICommon& record, Details& drive) {
  constexpr uint32_t kHealth[] = {3, 2, 1, 0};  // by the record's: not evaluated, critical, ...
  const uint32_t health = record.GetHealthStatus();
  drive.health = health < std::size(kHealth) ? kHealth[health] : kHealth[0];
  drive.bytesWritten = record.GetTBW();
  drive.temperature = record.GetTemperatureCelsius();
}

// ---- Interfaces ----

void FillSata(const IDISata& record, Details& drive) {
  const uint32_t mode = record.GetAhciMode();
  drive.sataMode = mode <= 2 ? mode : 0;
  drive.currentSpeed = record.GetCurSataMode();
  drive.deviceMaxSpeed = record.GetMaxSupportedSataMode();
  drive.sataSystemMaxSpeed = record.GetSystemMaxSataMode();
  drive.sataSlotMaxSpeed = record.GetSlotMaxSataMode();
  drive.maxSpeed = std::min(drive.deviceMaxSpeed, drive.sataSystemMaxSpeed);
}

void FillNvme(const IDINVMe& record, Details& drive) {
  drive.nvmeDriver = record.GetCtrlDescription();
  drive.currentSpeed = record.GetPCIGeneration();
  drive.maxSpeed = record.GetMaxPCIGeneration();
  drive.currentWidth = Whole(record.GetPCICurLinkWidth());
  drive.pcieSlotMaxSpeed = Whole(record.GetPCISlotMaxLinkSpeed());
  drive.slotMaxWidth = Whole(record.GetPCISlotMaxLinkWidth());
  drive.pcieSystemMaxSpeed = Whole(record.GetPCISysMaxLinkSpeed());
  drive.systemMaxWidth = Whole(record.GetPCISysMaxLinkWidth());
  drive.deviceMaxWidth = Whole(record.GetPCIDeviceMaxWidth());
  drive.deviceMaxSpeed = Whole(record.GetPCIDeviceMaxSpeed());
}

// From a portable drive's record or a card's.
template <class Record>
void FillUsbSpeeds(const Record& record, Details& drive) {
  drive.usbSlotMaxSpeed = record.GetCurrentUSBSlotSpeed();
  drive.usbSystemMaxSpeed = record.GetSystemMaxUSBSlotSpeed();
  drive.usbDeviceMaxSpeed = record.GetCurrentDeviceSpeed();
}

bool IsEarlierPortable(const Details& drive) {
  const std::string model = tp_strutils::LowerCase(drive.model);
  const auto isNamed = [&](const char* word) { return model.find(word) != std::string::npos; };
  const auto& words = product::kEarlierPortableWords;
  return drive.isMakersPortable && std::any_of(std::begin(words), std::end(words), isNamed);
}

void FillUsb(const IDIUsb& record, eDIM_IntfType type, Details& drive) {
  drive.usbProtocol = record.GetUsbProtocol();
  drive.usbSpeed = record.GetUsbSpeed();
  if (type == DIM_USB_NVME || IsEarlierPortable(drive)) FillUsbSpeeds(record, drive);
}

void FillCard(const IDIMM_UFD_SDC& record, eDIM_IntfType type, Details& drive) {
  drive.usbProtocol = record.GetUfdSdcProtocol();
  drive.usbSpeed = record.GetUfdSdcSpeed();
  if (type == DIM_USB_FLASH_DRIVE) FillUsbSpeeds(record, drive);
  if (type == DIM_USB_NVME_SD_CARD) return;
  drive.cardIdentification = record.GetCID();
  drive.controllerVersion = record.GetCtrlVersion();
}

// What the user interface calls an interface.
uint32_t NumberOf(eDIM_IntfType type) {
  constexpr eDIM_IntfType kTypes[] = {DIM_UNKNOWN,
                                      DIM_SATA,
                                      DIM_NVME,
                                      DIM_USB_SATA,
                                      DIM_USB_NVME,
                                      DIM_SD_CARD_USB_READER,
                                      DIM_USB_FLASH_DRIVE,
                                      DIM_SD_CARD_SD_HOST,
                                      DIM_USB_NVME_SD_CARD};
  const auto* found = std::find(std::begin(kTypes), std::end(kTypes), type);
  return found == std::end(kTypes) ? 0 : static_cast<uint32_t>(found - kTypes);
}

void FillInterface(const IDIM& drives, unsigned index, Details& drive) {
  const eDIM_IntfType type = drives.GetIntfTypeOfDev(index);
  drive.interfaceType = NumberOf(type);
  switch (type) {
    case DIM_SATA:
      if (const Owned<IDISata> record{drives.GetNewDiskInfo_ExtSata(index)}) {
        return FillSata(*record, drive);
      }
      TP_LOG_AS(kFunction, kModule, Failure, "SATA disk object not found");
      return;
    case DIM_NVME:
      if (const Owned<IDINVMe> record{drives.GetNewDiskInfo_ExtNVMe(index)}) {
        return FillNvme(*record, drive);
      }
      TP_LOG_AS(kFunction, kModule, Failure, "NVMe disk object not found");
      return;
    case DIM_USB_SATA:
    case DIM_USB_NVME:
      drive.isUsb = true;
      if (const Owned<IDIUsb> record{drives.GetNewDiskInfo_ExtUSB(index)}) {
        FillUsb(*record, type, drive);
      }
      return;
    case DIM_SD_CARD_USB_READER:
    case DIM_USB_FLASH_DRIVE:
    case DIM_SD_CARD_SD_HOST:
    case DIM_USB_NVME_SD_CARD:
      drive.isUsb |= type != DIM_SD_CARD_SD_HOST;
      drive.isCardOrFlashDrive = type != DIM_USB_NVME_SD_CARD;
      if (const Owned<IDIMM_UFD_SDC> record{drives.GetNewDiskInfo_ExtSDC_UFD(index)}) {
        FillCard(*record, type, drive);
      }
      return;
    default:
      TP_LOG_AS(kFunction, kModule, Failure, "Not sata or nvme");
  }
}

// Whose a card is, the record says for all drives; it is told of its own kind alone.
void FillCardMaker(const IDIComm& record, eDIM_IntfType type, Details& drive) {
  drive.isMakersCard =
      record.isOrvendaSDC() && (type == DIM_SD_CARD_USB_READER || type == DIM_SD_CARD_SD_HOST);
  drive.isMakersFlash = record.isOrvendaUFD() && type == DIM_USB_FLASH_DRIVE;
  drive.isMakersNvmeCard = record.isOrvendaSDXCNVMe() && type == DIM_USB_NVME_SD_CARD;
}

}  // namespace

FeatureAnswer DRIVEFEAT::_GetOneDiskInfo(DDPresMsg& request) {
  const IDIM& drives = *host_->GetDIM();
  const unsigned index = request.diskIndex;
  if (request.needUpdate) {
    const DriveClaim claim(drives, index);
    if (claim) {
      claim->UpdateOneDiskInfo();
    } else {
      TP_LOG(kModule, Failure, "Failed to claim disk no update[" << index << "]");
    }
  }

  DDFeatMsg answer(DDFeatMsg::kDetails);
  answer.needUpdate = request.needUpdate;
  if (const Owned<IDIComm> record{drives.GetNewDiskInfo_Common(index)}) {
    FillCommon(*record, answer.drive);
    FillCardMaker(*record, drives.GetIntfTypeOfDev(index), answer.drive);
    for (const IDIComm::VOLUME_INFO& volume : record->GetVolumeInfoList()) {
      answer.drive.volumes.push_back(_FillOneVolInfo(volume));
      answer.drive.volumes.back().classification = _FillOneVolClassifyInfo(volume);
    }
  } else {
    TP_LOG(kModule, Failure, "Failed to get disk object [" << index << "]");
  }
  if (const Owned<ISICommon> record{drives.GetNewSmartInfo_Common(index)}) {
    FillHealth(*record, answer.drive);
  } else {
    TP_LOG(kModule, Failure, "smart disk object not found");
  }
  FillInterface(drives, index, answer.drive);
  return answer.ToStr();
}

// What the last scan of the whole volume has found.
std::vector<CLASSIFY_INFO> DRIVEFEAT::_FillOneVolClassifyInfo(
    const IDIComm::VOLUME_INFO& volume) const {
  constexpr uint32_t kSizesRead = 1;
  if (!logic_ || volume.sizeStatus != kSizesRead) return {};
  const Owned<IClassifyResult> result(
      logic_->GetVolumeClassifyResult(tp_strutils::WideToUTF8(volume.volumeLetter)));
  return result ? TotalsOf(result->GetDetails()) : std::vector<CLASSIFY_INFO>();
}
