// What is known of a drive: one common record, one for its kind of connection, one for its health.
//
// The manager (manager.h) hands out copies, each of which belongs to its receiver, who frees it by
// its `Release` (an `Owned` does that). A copy doesn't follow later refreshes, and any thread may
// read it. Texts belong to the record; they are never null, except where it says so.

#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// How a drive is attached, and so which record it has beside the common one.
enum eDIM_IntfType : uint32_t {
  DIM_UNKNOWN = 0,             // none
  DIM_SATA = 1,                // IDISata
  DIM_NVME = 2,                // IDINVMe
  DIM_USB_SATA = 4,            // IDIUsb
  DIM_USB_NVME = 5,            // IDIUsb
  DIM_SD_CARD_USB_READER = 6,  // this one and those below: IDIMM_UFD_SDC
  DIM_USB_FLASH_DRIVE = 7,
  DIM_SD_CARD_SD_HOST = 8,
  DIM_USB_NVME_SD_CARD = 9,
};

// How a drive shows that it is genuine.
enum eDIM_AuthMode : uint8_t {
  DIM_AUTH_NONE = 0,      // it doesn't: nobody has said so, or it counts as none of the maker's
  DIM_AUTH_REQUIRED = 1,  // by a proof
  DIM_AUTH_TRUSTED = 2,   // it needs no proof
};

// Of every drive.
class IDIComm {
 public:
  // A volume, or a container with its volumes.
  struct VOLUME_INFO {
    std::wstring volumeLetter;  // "disk2s1"; of a container its own disk, "disk3"
    std::wstring volumeName;
    std::wstring fileSystem;  // "apfs", "exfat", ...
    uint64_t totalSize = 0;   // bytes
    uint64_t freeSize = 0;
    uint64_t reservedValue = 0;  // as the platform layer gives it
    uint64_t partitionOffset = 0;
    uint32_t partitionNumber = 0;  // of the partition that carries it
    uint32_t driveType = 0;        // as the platform layer gives it
    // 1 sizes read, 2 raw partition, 3 sizes couldn't be read, 4 no name or no kind of file system.
    uint32_t sizeStatus = 0;
    uint32_t encryptionState = 0;  // 0 not encrypted, 1 encrypted and unlocked, 2 locked
    std::vector<VOLUME_INFO> containedVolumes;
    bool isFusion = false;
  };

  struct PARTITION_INFO {
    uint32_t partitionNumber = 0;
    uint32_t partitionStyle = 0;  // this and the next as the platform layer gives them
    uint8_t partitionFlag = 0;
    bool isFusionMember = false;
    std::wstring partitionName;
    uint64_t size = 0;         // bytes
    uint64_t startOffset = 0;  // bytes from the start of the drive
  };

  virtual ~IDIComm() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(uint64_t driveIndex) const = 0;

  virtual const char* GetSerialNo() const = 0;
  virtual const char* GetFWRevision() const = 0;
  virtual const char* GetModelName() const = 0;
  virtual const char* GetReadBuffer() const = 0;
  virtual const char* GetORVersion() const = 0;
  virtual const char* GetManufacturer() const = 0;
  virtual bool IsSSD() const = 0;
  virtual uint64_t GetCapacity() const = 0;  // bytes
  virtual uint64_t GetMaxLBA() const = 0;
  virtual uint64_t GetLogicalSectorSize() const = 0;  // bytes

  // Of the maker's portable drives only.
  virtual const char* GetBBVersion() const = 0;  // firmware of the bridge
  virtual uint32_t GetSAreaVersion() const = 0;  // secure area
  // 1 not set up, 2 no password, 3 password set and unlocked, 4 locked, 5 not read.
  virtual uint8_t GetRiraMode() const = 0;

  virtual uint32_t GetInterface() const = 0;  // DeviceInterface::eIntfType of its device index
  virtual bool GetTrimStatus() const = 0;     // of the host
  virtual bool IsRemovable() const = 0;       // always false: the platform layer tells of none
  virtual bool IsOsDisk() const = 0;          // holds the running system, or a part of it
  virtual bool IsDynamicDisk() const = 0;
  virtual bool IsFusionDisk() const = 0;

  // What the maker's drives are told by. Those that the manager has a setter for are false until
  // somebody has called it, except for cards and flash drives that name the maker.
  virtual bool IsOrvendaSSD() const = 0;
  virtual bool IsOrvendaOEM() const = 0;
  virtual bool IsOrvendaRIRA() const = 0;
  virtual bool IsSareaUpdateRequired() const = 0;
  virtual bool IsOrvendaCandidate() const = 0;
  virtual bool IsOrvendaNVMeCandidateWithSC() const = 0;
  virtual bool IsOrvendaNVMeDriverSupported() const = 0;
  virtual bool IsOrvendaRIRAPwdSet() const = 0;
  virtual bool isOrvendaSDC() const = 0;
  virtual bool isOrvendaSDXCNVMe() const = 0;
  virtual bool isOrvendaSSDWithEnclosure() const = 0;
  virtual bool isOrvendaUFD() const = 0;

  virtual uint32_t GetPhysicalDriveNumber() const = 0;  // 4 is "disk4"; 255 unknown
  virtual eDIM_AuthMode GetAuthMode() const = 0;

  virtual uint64_t GetLogicalVolumeCnt() const = 0;
  virtual const wchar_t* GetDriveVolumeLetter(unsigned volume) const = 0;  // null beyond the last
  virtual const std::vector<VOLUME_INFO>& GetVolumeInfoList() const = 0;
  virtual uint64_t GetPartitionCnt() const = 0;
  // By ascending offset.
  virtual const std::vector<PARTITION_INFO>& GetPartitionInfoList() const = 0;
  virtual uint64_t GetTotalVolumeUsedCapacity() const = 0;  // bytes

  virtual bool IsHMBSupprotedUnderRS1WithSC() const = 0;
  virtual bool IsHMBSupprotedDisabledOverRS2() const = 0;
  virtual bool IsHMBEnabled() const = 0;
  virtual bool IsTCGLocked() const = 0;

  // Drive acceleration. Without a notice the old one stays.
  virtual void SetVardenSupported(bool supported, const wchar_t* notice) = 0;
  virtual bool GetVardenSupported() const = 0;
  virtual const wchar_t* GetVardenNotice() const = 0;

  // As `SetBenchProfile` and `SetTempCriteria` of the manager were given them, 0 before.
  std::array<int32_t, 14> benchProfile{};
  std::array<uint32_t, 2> tempCriteria{};  // warning, critical
};

// The link of an NVMe drive. Speeds are lane rates, widths lane counts.
class IDINVMe {
 public:
  virtual ~IDINVMe() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(unsigned driveIndex) const = 0;
  virtual double GetPCIMaxBandWidth() const = 0;
  virtual double GetPCICurBandWidth() const = 0;
  virtual double GetPCICurLinkSpeed() const = 0;
  virtual double GetPCIMaxLinkSpeed() const = 0;
  virtual double GetPCISlotMaxLinkSpeed() const = 0;
  virtual double GetPCISlotMaxLinkWidth() const = 0;
  virtual double GetPCISysMaxLinkSpeed() const = 0;
  virtual double GetPCISysMaxLinkWidth() const = 0;
  virtual double GetPCICurLinkWidth() const = 0;
  virtual double GetPCIMaxLinkWidth() const = 0;
  virtual double GetPCIDeviceMaxWidth() const = 0;
  virtual double GetPCIDeviceMaxSpeed() const = 0;
  virtual uint32_t GetPCIGeneration() const = 0;
  virtual uint32_t GetMaxPCIGeneration() const = 0;
  virtual const char* GetCtrlDescription() const = 0;
  virtual const char* GetDriverVersion() const = 0;
  virtual const char* GetDriverProvider() const = 0;
};

// An internal SATA drive.
class IDISata {
 public:
  virtual ~IDISata() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(unsigned driveIndex) const = 0;
  virtual uint32_t GetAhciMode() const = 0;
  virtual const char* GetAtaStandard() const = 0;
  virtual uint32_t GetCurSataMode() const = 0;
  virtual uint32_t GetMaxSupportedSataMode() const = 0;
  virtual uint32_t GetSystemMaxSataMode() const = 0;
  virtual uint32_t GetSlotMaxSataMode() const = 0;
  virtual uint8_t GetMultiSector() const = 0;
  virtual uint64_t GetWWID() const = 0;
  virtual bool GetTrimSupported() const = 0;
  virtual bool GetSecurityLocked() const = 0;
};

// The USB link of a portable drive. Speeds and protocol are the codes of the system information
// library; protocol and speed are 65535 when nobody could tell them.
class IDIUsb {
 public:
  virtual ~IDIUsb() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(unsigned driveIndex) const = 0;
  virtual uint16_t GetUsbProtocol() const = 0;
  virtual uint16_t GetUsbSpeed() const = 0;
  virtual bool IsOptimal() const = 0;
  virtual uint16_t GetSystemMaxUSBSlotSpeed() const = 0;
  virtual uint16_t GetCurrentUSBSlotSpeed() const = 0;
  virtual uint16_t GetCurrentDeviceSpeed() const = 0;
};

// A memory card or a flash drive. Its link data are those of IDIUsb.
class IDIMM_UFD_SDC {
 public:
  virtual ~IDIMM_UFD_SDC() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(unsigned driveIndex) const = 0;
  virtual const char* GetCID() const = 0;
  virtual const char* GetCtrlVersion() const = 0;
  virtual uint32_t GetHealthStatus() const = 0;
  virtual uint16_t GetUfdSdcProtocol() const = 0;
  virtual uint16_t GetUfdSdcSpeed() const = 0;
  virtual bool IsOptimal() const = 0;
  virtual bool GetIsOrvendaHighPerformanceCardReader() const = 0;
  virtual uint16_t GetSystemMaxUSBSlotSpeed() const = 0;
  virtual uint16_t GetCurrentUSBSlotSpeed() const = 0;
  virtual uint16_t GetCurrentDeviceSpeed() const = 0;
};

// The health of a drive, with its attribute table.
class ISICommon {
 public:
  virtual ~ISICommon() = default;
  virtual void Release() const = 0;
  virtual bool CheckDevIdx(unsigned driveIndex) const = 0;
  virtual uint32_t GetPOC() const = 0;           // power cycles
  virtual uint64_t GetTBW() const = 0;           // bytes written
  virtual uint32_t GetTbwStatus() const = 0;     // 1 good, 2 fair, 3 critical, 0 not evaluated
  virtual uint32_t GetHealthStatus() const = 0;  // 1 critical, 2 fair, 3 good, 0 not evaluated
  virtual uint16_t GetTemperatureCelsius() const = 0;
  virtual uint8_t GetSmartIDCount() const = 0;        // rows
  virtual uint8_t GetSmartAttrTypeCount() const = 0;  // columns
  // Throws std::out_of_range beyond the last column.
  virtual const char* GetSmartHeader(unsigned char column) const = 0;
  // Null beyond the last cell.
  virtual const char* GetSmartValue(unsigned char row, unsigned char column) const = 0;
  virtual const char* GetSmartDataBuf() const = 0;  // the table as one text
  virtual bool IsSmartChecksumValidate() const = 0;
  virtual bool IsTempAbnormal() const = 0;
  virtual bool IsHealthFair() const = 0;
  virtual bool IsHealthCritical() const = 0;
  virtual bool IsReadOnlyMode() const = 0;
};
