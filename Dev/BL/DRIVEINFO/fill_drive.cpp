// A drive's common record: its identity, its security, and whose it is.

#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/BL/DRIVEINFO/model_rules.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

namespace {

// The helpers below log under this one name, so that their messages don't carry the name of
// whichever helper failed.
constexpr char kFunction[] = "_FillOneDiskInfo";

// ---- TCG security ----

bool HasTcg(const Drive& drive) {
  // Only SATA drives are asked. NVMe drives are taken to have TCG security without a query, and
  // all other types to have none.
  if (drive.device.IntfType() != DeviceInterface::SATA) {
    return drive.device.IntfType() == DeviceInterface::NVME;
  }
  const auto object = Make<ISILTCGInfo>(*drive.ask.storage, drive.device);
  if (!object) {
    TP_LOG_AS(kFunction, kModule, Failure, L"Failed to get dev object [" << drive.index << L"]");
    return false;
  }
  const int result = object->Execute();
  const ISILTCGInfo::Information* information = object->GetInformation();
  // Both are needed: the call must succeed and the object must have information, else the drive
  // counts as one without TCG security.
  if (result == DEV_OK && information != nullptr) return information->isSupported;
  TP_LOG_AS(kFunction, kModule, Failure, L"Failed to get information [" << drive.index << L"]");
  return false;
}

// False means unlocked, without TCG security, or not to be found out; only the log tells a failed
// query from an unlocked drive. Whether there is TCG security is settled first, so other drives
// never get a status query.
bool IsTcgLocked(const Drive& drive) {
  if (!HasTcg(drive)) return false;
  const auto object = Make<ISILDevTCGStatus>(*drive.ask.storage, drive.device);
  if (!object) {
    TP_LOG_AS(kFunction, kModule, Failure, L"Failed to create object [" << drive.index << L"]");
    return false;
  }
  const auto status =
      HandedOut<ITCGStatus>([&](ITCGStatus** out) { return object->GetStatus(out); });
  if (status) return status->IsLocked();
  TP_LOG_AS(kFunction, kModule, Failure, L"Failed to get TCG status [" << drive.index << L"]");
  return false;
}

// ---- Portable drives ----

// What a portable drive says of itself and its security.
struct PortableState {
  // Tells only that Init succeeded. It stays true when the status check fails afterwards, while
  // the fields below keep their defaults.
  bool isReady = false;  // it can be asked
  std::string model, serialNo, firmwareRevision;
  uint8_t mode = 5;
  uint32_t secureAreaVersion = 0;
};

// Init comes first, then the status check, and only then the getters. A failure at either step
// returns early with empty names, which makes the caller fall back on what the storage layer told.
PortableState AskPortable(const Drive& drive) {
  PortableState state;
  const auto object = Make<ISIL_PortableSSD>(*drive.ask.storage, drive.device);
  state.isReady = object && object->Init(false) == ISIL_PortableSSD::eResult_Done;
  if (!state.isReady) return state;
  if (object->CheckStatus() != ISIL_PortableSSD::eResult_Done) return state;
  state.model = object->GetModelNumber();
  state.serialNo = object->GetSerialNumber();
  state.firmwareRevision = object->GetFirmware();
  state.mode = object->GetMode();
  state.secureAreaVersion = object->GetSAreaVersion();
  return state;
}

// The portable mark is set even when the drive could not be asked; mode and version are then the
// defaults of PortableState, 5 and 0.
void SetPortable(const Drive& drive, const PortableState& state, DiskInfoCommon& record) {
  record.isOrvendaPortable = true;
  record.bridgeVersion = TextOr(drive.info.GetBBVersion(), "");
  record.portableMode = state.mode;
  record.secureAreaVersion = state.secureAreaVersion;
  // Also when the drive could be asked, but didn't answer.
  record.secureAreaUpdateRequired = state.isReady && state.secureAreaVersion == 0 &&
                                    drive.device.IntfType() == DeviceInterface::USB_NVME;
}

// ---- The record ----

void SetMakersMarks(const Drive& drive, DiskInfoCommon& record) {
  // Reads the model name and manufacturer from the record, so both must be filled in before this
  // is called.
  const DeviceInterface::eIntfType type = drive.device.IntfType();
  const std::string& model = record.modelName;
  record.isOrvendaOem = _CheckIsModelNameOEM(model);
  record.isCandidate = _CheckIsModelNameOrvendaCandidate(model);
  record.isOrvendaExpressCard =
      _CheckIsModelNameOrvendaSDXCWithNVMe(model, record.manufacturer, type);
  record.isNvmeCandidate = _CheckIsModelNameOrvendaNVMeCandidateWithSC(model, type);
  record.isNvmeDriverSupported = _CheckIsModelNameOrvendaNVMeDriverSupported(model, type);

  // An exact comparison: a manufacturer in another letter case, or with more text around it,
  // doesn't count as the maker here.
  const bool isMakers = record.manufacturer == product::kMakerLower;
  record.isOrvendaCard = isMakers && (type == DeviceInterface::SD_CARD_USB_READER ||
                                      type == DeviceInterface::SD_CARD_SD_HOST);
  record.isOrvendaFlash = isMakers && type == DeviceInterface::USB_FLASH_DRIVE;
}

// The last two flags exclude each other, as they split at Windows 10 RS2. With support present but
// the buffer off, an older system gives only isHmbSupportedUnderRs1, and RS2 or later only
// isHmbDisabledOverRs2. Without support both are false.
void SetHostMemoryBuffer(ISILDevInfo& info, DiskInfoCommon& record) {
  const bool isSupported = info.IsHMBSupported();
  const bool isManagedByHost = OSAL::SystemUtilsImplMac::IsWindowsVersion10RS2OrGreater();
  record.isHmbEnabled = info.IsHMBEnabled();
  record.isHmbSupportedUnderRs1 = isSupported && !isManagedByHost;
  record.isHmbDisabledOverRs2 = isSupported && isManagedByHost && !record.isHmbEnabled;
}

}  // namespace

DiskInfoCommon _FillDiskInfoComm(const Drive& drive) {
  ISILDevInfo& info = drive.info;
  const bool isNvme = drive.device.IntfType() == DeviceInterface::NVME;
  // Of the internal road's drives only the Thunderbolt one answers: it knows its names better.
  PortableState portable = isNvme ? AskPortable(drive) : PortableState();
  // The portable drive's own answer wins, then the storage layer's text, then the fixed fallback.
  // An empty text from the storage layer is kept; only null leads to the fallback.
  const auto nameOf = [](const std::string& own, const char* told, const char* otherwise) {
    return own.empty() ? TextOr(told, otherwise) : own;
  };

  DiskInfoCommon record(drive.index);
  record.modelName = nameOf(portable.model, info.GetMN(), "UNKNOWN DRIVE");
  record.serialNo = nameOf(portable.serialNo, info.GetSN(), "INVALID SERIAL NUMBER");
  record.firmwareRevision = nameOf(portable.firmwareRevision, info.GetFR(), "N/A");
  record.interfaceType = drive.device.IntfType();
  record.readBuffer = TextOr(info.GetRB(), "00000000");
  record.orVersion = TextOr(info.GetORV(), "N/A");
  record.manufacturer = TextOr(info.GetManufacturer(), "UNKNOWN");
  record.maxLba = info.GetMaxLba();
  record.sectorSize = info.GetSectorSize();
  // Takes maxLba as a number of sectors: 512 bytes times 2,000,000 gives 1,024,000,000 bytes.
  record.capacity = record.sectorSize * record.maxLba;
  record.isSsd = info.IsTypeSSD();
  record.physicalDrive = drive.device.PhyDrvNo();
  // Has to follow the names and the manufacturer above, which decide the marks.
  SetMakersMarks(drive, record);
  SetHostMemoryBuffer(info, record);
  record.isTcgLocked = IsTcgLocked(drive);

  // Trim is a setting of the system here, not an ability of the drive; without the library the
  // field keeps its default and the rest of the record is still good.
  if (drive.ask.systemInfo != nullptr) {
    record.trim = drive.ask.systemInfo->ReadTrim() != 0;
  } else {
    TP_LOG(kModule, Failure, L"SIM not found");
  }
  // An NVMe drive was asked at the start, and that answer is used again. Others are asked only
  // now, once the model name shows a portable one, so their names stay those of the storage layer
  // and only the portable fields gain from the answer.
  if (_CheckIsModelNameRIRA(record.modelName)) {
    if (!isNvme) portable = AskPortable(drive);
    SetPortable(drive, portable, record);
  }
  return record;
}
