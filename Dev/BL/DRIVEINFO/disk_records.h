// The records as the manager fills and stores them. They are plain values; receivers see their
// interfaces (records.h).

#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/BL/SYSINFO/link_records.h"

// What all records have. `Index` is the type in which the interface takes a drive's index.
template <class Interface, class Index = unsigned>
class DriveRecord : public Interface {
 public:
  // There is no default constructor, so a record can't exist without the index of its drive.
  explicit DriveRecord(uint32_t drive) : drive_(drive) {}
  // Only for a record made with new, as NewCopy makes them. One that lies in a store or in a local
  // variable must not be released.
  void Release() const override { delete this; }
  // With a 64-bit `Index` the stored number is widened and the argument isn't cut, so 4294967296
  // doesn't pass for drive 0.
  bool CheckDevIdx(Index drive) const override { return drive == drive_; }

 private:
  uint32_t drive_;
};

// The volumes and partitions of one physical drive. Only copies of its parts leave the manager, in
// common records.
struct DiskInfoVolume {
  // UsedCapacity counts only volumes with the first value, and SetRawPartition turns the third
  // into the second.
  static constexpr uint32_t kSizesRead = 1, kRawPartition = 2, kPerhapsRaw = 5;  // of `sizeStatus`

  // The first volume on this partition that may be raw is. On this platform none may be.
  void SetRawPartition(uint32_t partitionNumber) {
    for (IDIComm::VOLUME_INFO& volume : volumes) {
      if (volume.partitionNumber != partitionNumber || volume.sizeStatus != kPerhapsRaw) continue;
      // The new status also takes the volume out of later searches. If two volumes of one
      // partition have kPerhapsRaw, the first call marks the first and a second call the other.
      volume.sizeStatus = kRawPartition;
      return;
    }
  }

  // A volume that doesn't know its size has that of its partition.
  void SetVolumeEmptySize() {
    for (IDIComm::VOLUME_INFO& volume : volumes) {
      // Zero stands for an unknown size. A size that is already there isn't overwritten, so a
      // second run does no harm.
      if (volume.totalSize != 0) continue;
      const auto partition = std::find_if(
          partitions.begin(), partitions.end(),
          [&](const auto& one) { return one.partitionNumber == volume.partitionNumber; });
      // The partitions must be filled in before this. Without a matching one the size stays 0.
      // `sizeStatus` isn't touched, so a size borrowed here doesn't by itself make the volume
      // count in UsedCapacity.
      if (partition != partitions.end()) volume.totalSize = partition->size;
    }
  }

  // Of the volumes whose sizes are known.
  uint64_t UsedCapacity() const {
    uint64_t used = 0;
    for (const IDIComm::VOLUME_INFO& volume : volumes) {
      if (volume.sizeStatus != kSizesRead) continue;
      // The smaller of the two keeps the difference from going below zero: 100 in total with 30
      // free adds 70, and 100 with a reported 120 free adds 0.
      used += volume.totalSize - std::min(volume.freeSize, volume.totalSize);
    }
    return used;
  }
  // Counts every partition, whether or not a volume lies on it, and gives 0 when there are none.
  // SetVolumes takes this as the capacity of a Fusion drive.
  uint64_t SizeOfPartitions() const {
    uint64_t size = 0;
    for (const IDIComm::PARTITION_INFO& partition : partitions) size += partition.size;
    return size;
  }

  // Volumes refer to partitions by `partitionNumber`, not by position, so the two lists may differ
  // in order and length.
  std::vector<IDIComm::VOLUME_INFO> volumes;
  std::vector<IDIComm::PARTITION_INFO> partitions;
  bool isOsDisk = false, isRemovable = false, isDynamicDisk = false, isFusionDisk = false;
};

// Gathers what is known of a drive from several sides: the public fields are filled directly,
// SetVolumes adds what lies on the drive, and CopyPolicyFrom carries over what the setters stored
// earlier. A getter mostly just returns its field, so a record is only as complete as the steps
// that have run on it.
class DiskInfoCommon : public DriveRecord<IDIComm, uint64_t> {
 public:
  using DriveRecord::DriveRecord;

  // Like the other texts here, this points into the record. It ends with Release(), so a receiver
  // that needs it longer must copy it first.
  const char* GetSerialNo() const override { return serialNo.c_str(); }
  const char* GetFWRevision() const override { return firmwareRevision.c_str(); }
  const char* GetModelName() const override { return modelName.c_str(); }
  const char* GetReadBuffer() const override { return readBuffer.c_str(); }
  const char* GetORVersion() const override { return orVersion.c_str(); }
  const char* GetManufacturer() const override { return manufacturer.c_str(); }
  bool IsSSD() const override { return isSsd; }
  uint64_t GetCapacity() const override { return capacity; }
  uint64_t GetMaxLBA() const override { return maxLba; }
  uint64_t GetLogicalSectorSize() const override { return sectorSize; }
  const char* GetBBVersion() const override { return bridgeVersion.c_str(); }
  uint32_t GetSAreaVersion() const override { return secureAreaVersion; }
  uint8_t GetRiraMode() const override { return portableMode; }
  uint32_t GetInterface() const override { return interfaceType; }
  bool GetTrimStatus() const override { return trim; }
  bool IsRemovable() const override { return isRemovable; }
  bool IsOsDisk() const override { return isOsDisk; }
  bool IsDynamicDisk() const override { return isDynamicDisk; }
  bool IsFusionDisk() const override { return isFusionDisk; }
  bool IsOrvendaSSD() const override { return isOrvendaSsd; }
  bool IsOrvendaOEM() const override { return isOrvendaOem; }
  bool IsOrvendaRIRA() const override { return isOrvendaPortable; }
  bool IsSareaUpdateRequired() const override { return secureAreaUpdateRequired; }
  bool IsOrvendaCandidate() const override { return isCandidate; }
  bool IsOrvendaNVMeCandidateWithSC() const override { return isNvmeCandidate; }
  bool IsOrvendaNVMeDriverSupported() const override { return isNvmeDriverSupported; }
  // A fresh record has mode 5 and therefore answers false until a mode is stored.
  bool IsOrvendaRIRAPwdSet() const override { return portableMode == 3 || portableMode == 4; }
  bool isOrvendaSDC() const override { return isOrvendaCard; }
  bool isOrvendaSDXCNVMe() const override { return isOrvendaExpressCard; }
  bool isOrvendaSSDWithEnclosure() const override { return isOrvendaEnclosed; }
  bool isOrvendaUFD() const override { return isOrvendaFlash; }
  uint32_t GetPhysicalDriveNumber() const override { return physicalDrive; }
  eDIM_AuthMode GetAuthMode() const override { return authMode; }
  uint64_t GetLogicalVolumeCnt() const override { return volumes.size(); }
  const wchar_t* GetDriveVolumeLetter(unsigned volume) const override {
    // With two volumes, 0 and 1 give a letter and 2 gives null, so callers have to check or stay
    // below GetLogicalVolumeCnt.
    return volume < volumes.size() ? volumes[volume].volumeLetter.c_str() : nullptr;
  }
  // A reference to the record's own list, not a copy; it must not be used after Release().
  const std::vector<VOLUME_INFO>& GetVolumeInfoList() const override { return volumes; }
  uint64_t GetPartitionCnt() const override { return partitions.size(); }
  const std::vector<PARTITION_INFO>& GetPartitionInfoList() const override { return partitions; }
  // The sum that SetVolumes stored. It isn't worked out again when `volumes` is changed directly.
  uint64_t GetTotalVolumeUsedCapacity() const override { return usedCapacity; }
  bool IsHMBSupprotedUnderRS1WithSC() const override { return isHmbSupportedUnderRs1; }
  bool IsHMBSupprotedDisabledOverRS2() const override { return isHmbDisabledOverRs2; }
  bool IsHMBEnabled() const override { return isHmbEnabled; }
  bool IsTCGLocked() const override { return isTcgLocked; }
  void SetVardenSupported(bool supported, const wchar_t* notice) override {
    vardenSupported = supported;
    // Null means no new text, so the former notice stays. To clear it, pass an empty text.
    if (notice != nullptr) vardenNotice = notice;
  }
  bool GetVardenSupported() const override { return vardenSupported; }
  const wchar_t* GetVardenNotice() const override { return vardenNotice.c_str(); }

  // What others have stored in the drive's former record; a refresh keeps it.
  void CopyPolicyFrom(const DiskInfoCommon& from) {
    // Fields that aren't listed here keep what this record already holds, so a new field that is
    // to outlive a refresh needs a line of its own. The notice is assigned directly, which carries
    // over an empty one as well.
    vardenSupported = from.vardenSupported;
    vardenNotice = from.vardenNotice;
    authMode = from.authMode;
    isOrvendaSsd = from.isOrvendaSsd;
    isOrvendaCard = from.isOrvendaCard;
    isOrvendaFlash = from.isOrvendaFlash;
    isOrvendaEnclosed = from.isOrvendaEnclosed;
    benchProfile = from.benchProfile;
    tempCriteria = from.tempCriteria;
  }

  // What lies on the drive. A Fusion drive is as large as all that it consists of.
  void SetVolumes(const DiskInfoVolume& drive) {
    isOsDisk = drive.isOsDisk;
    isRemovable = drive.isRemovable;
    isDynamicDisk = drive.isDynamicDisk;
    isFusionDisk = drive.isFusionDisk;
    // Both lists are copied, so this record stays valid and unchanged when the volume record is
    // replaced later.
    volumes = drive.volumes;
    partitions = drive.partitions;
    // Worked out once, from the same volumes that were just copied, so that the sum and the list
    // agree.
    usedCapacity = drive.UsedCapacity();
    // Replaces the capacity read from the drive itself: partitions of 500 and 1500 give 2000.
    // Store the drive's own capacity before calling SetVolumes, or it would overwrite this sum.
    // `maxLba` and `sectorSize` aren't adapted. For other drives the capacity is left alone.
    if (isFusionDisk) capacity = drive.SizeOfPartitions();
  }

  std::string serialNo, firmwareRevision, modelName, readBuffer, orVersion, manufacturer;
  std::string bridgeVersion;
  uint32_t secureAreaVersion = 0;
  uint8_t portableMode = 5;
  uint32_t interfaceType = 0;
  bool isSsd = false;
  uint64_t capacity = 0, maxLba = 0, sectorSize = 0;
  bool trim = false;
  bool isOsDisk = false, isRemovable = false, isDynamicDisk = false, isFusionDisk = false;
  uint32_t physicalDrive = 0;
  bool isOrvendaSsd = false, isOrvendaOem = false, isOrvendaPortable = false;
  bool secureAreaUpdateRequired = false;
  bool isCandidate = false, isNvmeCandidate = false, isNvmeDriverSupported = false;
  bool isHmbSupportedUnderRs1 = false, isHmbDisabledOverRs2 = false, isHmbEnabled = false;
  bool isTcgLocked = false;
  bool isOrvendaCard = false, isOrvendaExpressCard = false, isOrvendaEnclosed = false;
  bool isOrvendaFlash = false;
  uint64_t usedCapacity = 0;
  // Stays so until SetAuthMode stores another mode or CopyPolicyFrom brings one over.
  eDIM_AuthMode authMode = DIM_AUTH_NONE;
  std::vector<VOLUME_INFO> volumes;
  std::vector<PARTITION_INFO> partitions;
  bool vardenSupported = false;
  std::wstring vardenNotice;
};

// All answers come from `link`, which can be assigned as a whole. Apart from the index the record
// holds nothing of its own, so a new property belongs in NVMeProperties and needs only a getter
// here.
class DiskInfoNVMe : public DriveRecord<IDINVMe> {
 public:
  using DriveRecord::DriveRecord;

  double GetPCIMaxBandWidth() const override { return link.PCIMaxBandWidth; }
  double GetPCICurBandWidth() const override { return link.PCICurBandWidth; }
  double GetPCICurLinkSpeed() const override { return link.PCICurLinkSpeed; }
  double GetPCIMaxLinkSpeed() const override { return link.PCIMaxLinkSpeed; }
  double GetPCISlotMaxLinkSpeed() const override { return link.PCISlotMaxLinkSpeed; }
  double GetPCISlotMaxLinkWidth() const override { return link.PCISlotMaxLinkWidth; }
  double GetPCISysMaxLinkSpeed() const override { return link.PCISysMaxLinkSpeed; }
  double GetPCISysMaxLinkWidth() const override { return link.PCISysMaxLinkWidth; }
  double GetPCICurLinkWidth() const override { return link.PCICurLinkWidth; }
  double GetPCIMaxLinkWidth() const override { return link.PCIMaxLinkWidth; }
  double GetPCIDeviceMaxWidth() const override { return link.PCIDeviceMaxWidth; }
  double GetPCIDeviceMaxSpeed() const override { return link.PCIDeviceMaxSpeed; }
  uint32_t GetPCIGeneration() const override { return link.PCIGeneration; }
  uint32_t GetMaxPCIGeneration() const override { return link.MaxPCIGeneration; }
  const char* GetCtrlDescription() const override { return link.CtrlDescription.c_str(); }
  const char* GetDriverVersion() const override { return link.DriverVersion.c_str(); }
  const char* GetDriverProvider() const override { return link.DriverProvider.c_str(); }

  NVMeProperties link;
};

// Mixes two sources: the AHCI mode and the highest modes of system and slot come from `link`,
// while the current mode, the drive's highest mode and the rest are fields of the record. Filling
// one part leaves the other at its defaults.
class DiskInfoSATA : public DriveRecord<IDISata> {
 public:
  using DriveRecord::DriveRecord;

  uint32_t GetAhciMode() const override { return link.AhciMode; }
  const char* GetAtaStandard() const override { return ataStandard; }
  uint32_t GetCurSataMode() const override { return currentMode; }
  uint32_t GetMaxSupportedSataMode() const override { return highestMode; }
  uint32_t GetSystemMaxSataMode() const override { return link.SystemMaxSataMode; }
  uint32_t GetSlotMaxSataMode() const override { return link.SlotMaxSataMode; }
  uint8_t GetMultiSector() const override { return multiSector; }
  uint64_t GetWWID() const override { return worldWideId; }
  bool GetTrimSupported() const override { return trimSupported; }
  bool GetSecurityLocked() const override { return securityLocked; }

  SATAProperties link;
  // Only the pointer is copied with the record, and nobody frees it. It must therefore point to a
  // text that lasts as long as the program, such as a literal, and not into a string.
  const char* ataStandard = "";  // a constant text
  uint32_t currentMode = 0, highestMode = 0;
  uint8_t multiSector = 0;
  uint64_t worldWideId = 0;
  bool trimSupported = false, securityLocked = false;
};

// A USB link, as far as a record tells it. Nothing is known at first.
struct UsbLink {
  // These two start at 0xFFFF but the three speeds below at 0, so a test for an unknown value has
  // to suit the field.
  uint16_t protocol = 0xFFFF, speed = 0xFFFF;
  // True at first, so a link of which nothing is known isn't reported as a poor one.
  bool isOptimal = true;
  uint16_t systemMaxSpeed = 0, slotSpeed = 0, deviceSpeed = 0;
};

// Shares UsbLink with DiskInfoSDCAndUFD, so a change of its defaults shows in both kinds of
// record.
class DiskInfoUSB : public DriveRecord<IDIUsb> {
 public:
  using DriveRecord::DriveRecord;

  uint16_t GetUsbProtocol() const override { return link.protocol; }
  uint16_t GetUsbSpeed() const override { return link.speed; }
  bool IsOptimal() const override { return link.isOptimal; }
  uint16_t GetSystemMaxUSBSlotSpeed() const override { return link.systemMaxSpeed; }
  uint16_t GetCurrentUSBSlotSpeed() const override { return link.slotSpeed; }
  uint16_t GetCurrentDeviceSpeed() const override { return link.deviceSpeed; }

  UsbLink link;
};

// Holds a card's or stick's own data next to the link that it is reached by. The link getters
// repeat those of DiskInfoUSB because the two interfaces are separate.
class DiskInfoSDCAndUFD : public DriveRecord<IDIMM_UFD_SDC> {
 public:
  using DriveRecord::DriveRecord;

  const char* GetCID() const override { return identification.c_str(); }
  const char* GetCtrlVersion() const override { return controllerVersion.c_str(); }
  uint32_t GetHealthStatus() const override { return health; }
  uint16_t GetUfdSdcProtocol() const override { return link.protocol; }
  uint16_t GetUfdSdcSpeed() const override { return link.speed; }
  bool IsOptimal() const override { return link.isOptimal; }
  bool GetIsOrvendaHighPerformanceCardReader() const override { return inFastReader; }
  uint16_t GetSystemMaxUSBSlotSpeed() const override { return link.systemMaxSpeed; }
  uint16_t GetCurrentUSBSlotSpeed() const override { return link.slotSpeed; }
  uint16_t GetCurrentDeviceSpeed() const override { return link.deviceSpeed; }

  std::string identification, controllerVersion;
  uint32_t health = 0;
  UsbLink link;
  // A bool has no third value for an unknown reader: false also stands for one that hasn't been
  // judged.
  bool inFastReader = false;
};

// Besides the single values it keeps a table of texts, stored row after row in one flat list.
// `rows`, `columns`, `headers` and `values` have to be filled in step, as nothing here checks that
// they agree.
class SmartInfoCommon : public DriveRecord<ISICommon> {
 public:
  using DriveRecord::DriveRecord;

  uint32_t GetPOC() const override { return powerCycles; }
  uint64_t GetTBW() const override { return bytesWritten; }
  uint32_t GetTbwStatus() const override { return bytesWrittenStatus; }
  uint32_t GetHealthStatus() const override { return health; }
  uint16_t GetTemperatureCelsius() const override { return temperature; }
  uint8_t GetSmartIDCount() const override { return rows; }
  uint8_t GetSmartAttrTypeCount() const override { return columns; }
  const char* GetSmartHeader(unsigned char column) const override {
    // A column beyond the headers throws std::out_of_range, unlike GetSmartValue, which answers
    // with null.
    return headers.at(column).c_str();
  }
  const char* GetSmartValue(unsigned char row, unsigned char column) const override {
    // With 4 columns, row 2 and column 1 give place 2 * 4 + 1 = 9. Only the place is checked, not
    // the column, so a caller must keep `column` below `columns`: row 0 and column 5 would be
    // place 5, which belongs to row 1.
    const size_t place = size_t{row} * columns + column;
    return place < values.size() ? values[place].c_str() : nullptr;
  }
  const char* GetSmartDataBuf() const override { return text.c_str(); }
  bool IsSmartChecksumValidate() const override { return isChecksumValid; }
  bool IsTempAbnormal() const override { return isTemperatureAbnormal; }
  bool IsHealthFair() const override { return isHealthFair; }
  bool IsHealthCritical() const override { return isHealthCritical; }
  bool IsReadOnlyMode() const override { return isReadOnly; }

  uint32_t powerCycles = 0;
  uint64_t bytesWritten = 0;
  uint16_t temperature = 0;
  uint32_t health = 0, bytesWrittenStatus = 0;
  std::string text;
  bool isChecksumValid = false, isTemperatureAbnormal = false;
  bool isHealthFair = false, isHealthCritical = false, isReadOnly = false;
  // Eight bits each, as in the interface, so a table has at most 255 rows and 255 columns. While
  // `columns` is 0 the row has no effect on the place that GetSmartValue looks up.
  uint8_t rows = 0, columns = 0;
  // One header for each column, and `rows` times `columns` values. An empty `values` makes
  // GetSmartValue give null for every place.
  std::vector<std::string> headers, values;
};
