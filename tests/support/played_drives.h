// A disk information manager that a test fills with drives of its own.

#pragma once

#include <algorithm>
#include <functional>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

// A drive is described by what it is; all else is 0, false or empty.
struct PlayedDrive {
  // Each field has an initializer and the struct has no constructor, so braces may fill just the
  // first few: {"A", "B"} sets model and serial, and the rest keep their defaults. Moving a field
  // changes what such braces mean.
  std::string model{}, serial{}, revision{};
  // PlayedDrives::GetIntfTypeOfDev reports this one, while the record's GetInterface reports
  // `interface`. Neither follows the other, so a test that needs them to agree sets both.
  eDIM_IntfType type = DIM_UNKNOWN;
  uint32_t interface = 0;  // of its device index; mostly the same number as `type`
  bool ssd = false, removable = false, osDisk = false;
  // No flag is derived from another: with `card` alone, isOrvendaSDC is true while IsOrvendaSSD
  // and IsRemovable stay false.
  bool makersSsd = false, oem = false, portable = false, flashDrive = false, card = false,
       nvmeCard = false;
  bool wantsNvmeDriver = false, driverSupported = false, wantsNewerSystem = false;
  uint32_t number = 255;  // "disk255"
  std::string bridge{};
  uint32_t secureArea = 0;
  uint8_t mode = 0;
  std::string cid{};
  uint32_t powerCycles = 0;
  // False makes New return null for the common, card and health records alike. The drive still
  // counts in GetDiskCount and keeps its type.
  bool hasRecord = true;
  std::string readBuffer{};
  bool accelerated = false;  // may be, by the drive acceleration
  bool locked = false;
  std::vector<IDIComm::VOLUME_INFO> volumes{};
};

// Answers from its own copy of a PlayedDrive, made when the record is made. A later change in
// PlayedDrives::drives doesn't reach records already handed out; only a new record shows it.
// Getters with no field behind them give constants.
class PlayedRecord : public IDIComm {
 public:
  explicit PlayedRecord(const PlayedDrive& drive) : drive_(drive) {}

  // Records come from `new` in PlayedDrives::New, and whoever asked for one must release it
  // exactly once. One that a test puts on the stack must not be released.
  void Release() const override { delete this; }
  bool CheckDevIdx(uint64_t) const override { return true; }
  // The pointer leads into the record's copy and ends with Release; text that is needed longer has
  // to be copied first.
  const char* GetSerialNo() const override { return drive_.serial.c_str(); }
  const char* GetFWRevision() const override { return drive_.revision.c_str(); }
  const char* GetModelName() const override { return drive_.model.c_str(); }
  const char* GetReadBuffer() const override { return drive_.readBuffer.c_str(); }
  const char* GetORVersion() const override { return ""; }
  const char* GetManufacturer() const override { return ""; }
  bool IsSSD() const override { return drive_.ssd; }
  uint64_t GetCapacity() const override { return 0; }
  uint64_t GetMaxLBA() const override { return 0; }
  uint64_t GetLogicalSectorSize() const override { return 0; }
  const char* GetBBVersion() const override { return drive_.bridge.c_str(); }
  uint32_t GetSAreaVersion() const override { return drive_.secureArea; }
  uint8_t GetRiraMode() const override { return drive_.mode; }
  uint32_t GetInterface() const override { return drive_.interface; }
  bool GetTrimStatus() const override { return false; }
  bool IsRemovable() const override { return drive_.removable; }
  bool IsOsDisk() const override { return drive_.osDisk; }
  bool IsDynamicDisk() const override { return false; }
  bool IsFusionDisk() const override { return false; }
  bool IsOrvendaSSD() const override { return drive_.makersSsd; }
  bool IsOrvendaOEM() const override { return drive_.oem; }
  bool IsOrvendaRIRA() const override { return drive_.portable; }
  bool IsSareaUpdateRequired() const override { return false; }
  bool IsOrvendaCandidate() const override { return false; }
  bool IsOrvendaNVMeCandidateWithSC() const override { return drive_.wantsNvmeDriver; }
  bool IsOrvendaNVMeDriverSupported() const override { return drive_.driverSupported; }
  bool IsOrvendaRIRAPwdSet() const override { return false; }
  bool isOrvendaSDC() const override { return drive_.card; }
  bool isOrvendaSDXCNVMe() const override { return drive_.nvmeCard; }
  bool isOrvendaSSDWithEnclosure() const override { return false; }
  bool isOrvendaUFD() const override { return drive_.flashDrive; }
  uint32_t GetPhysicalDriveNumber() const override { return drive_.number; }
  eDIM_AuthMode GetAuthMode() const override { return DIM_AUTH_NONE; }
  // Counted from the same vector that GetVolumeInfoList returns, so the two can't disagree.
  uint64_t GetLogicalVolumeCnt() const override { return drive_.volumes.size(); }
  // Null even for an index below GetLogicalVolumeCnt: volumes are described by GetVolumeInfoList
  // alone.
  const wchar_t* GetDriveVolumeLetter(unsigned) const override { return nullptr; }
  const std::vector<VOLUME_INFO>& GetVolumeInfoList() const override { return drive_.volumes; }
  uint64_t GetPartitionCnt() const override { return 0; }
  const std::vector<PARTITION_INFO>& GetPartitionInfoList() const override { return partitions_; }
  uint64_t GetTotalVolumeUsedCapacity() const override { return 0; }
  bool IsHMBSupprotedUnderRS1WithSC() const override { return drive_.wantsNewerSystem; }
  bool IsHMBSupprotedDisabledOverRS2() const override { return false; }
  bool IsHMBEnabled() const override { return false; }
  bool IsTCGLocked() const override { return drive_.locked; }
  // Ignored. GetVardenSupported goes on answering from `accelerated`, so a value set here can't be
  // read back.
  void SetVardenSupported(bool, const wchar_t*) override {}
  bool GetVardenSupported() const override { return drive_.accelerated; }
  const wchar_t* GetVardenNotice() const override { return L""; }

 private:
  PlayedDrive drive_;
  // Stays empty, in step with GetPartitionCnt. It is a member because GetPartitionInfoList returns
  // a reference, which must outlast the call.
  std::vector<PARTITION_INFO> partitions_;
};

// Takes only the CID from the drive. PlayedDrives makes one for whichever drive has a record,
// whether or not `card` or `flashDrive` is set, so getting a PlayedCard doesn't prove that the
// drive is a card.
class PlayedCard : public IDIMM_UFD_SDC {
 public:
  explicit PlayedCard(const PlayedDrive& drive) : cid_(drive.cid) {}

  void Release() const override { delete this; }
  bool CheckDevIdx(unsigned) const override { return true; }
  const char* GetCID() const override { return cid_.c_str(); }
  const char* GetCtrlVersion() const override { return ""; }
  uint32_t GetHealthStatus() const override { return 0; }
  uint16_t GetUfdSdcProtocol() const override { return 0; }
  uint16_t GetUfdSdcSpeed() const override { return 0; }
  bool IsOptimal() const override { return false; }
  bool GetIsOrvendaHighPerformanceCardReader() const override { return false; }
  uint16_t GetSystemMaxUSBSlotSpeed() const override { return 0; }
  uint16_t GetCurrentUSBSlotSpeed() const override { return 0; }
  uint16_t GetCurrentDeviceSpeed() const override { return 0; }

 private:
  std::string cid_;
};

// Takes only the power cycles from the drive, for GetPOC. The other answers are constants that
// report no trouble, so a test can't model a failing drive without adding fields here.
class PlayedHealth : public ISICommon {
 public:
  explicit PlayedHealth(const PlayedDrive& drive) : powerCycles_(drive.powerCycles) {}

  void Release() const override { delete this; }
  bool CheckDevIdx(unsigned) const override { return true; }
  uint32_t GetPOC() const override { return powerCycles_; }
  uint64_t GetTBW() const override { return 0; }
  uint32_t GetTbwStatus() const override { return 0; }
  uint32_t GetHealthStatus() const override { return 0; }
  uint16_t GetTemperatureCelsius() const override { return 0; }
  uint8_t GetSmartIDCount() const override { return 0; }
  uint8_t GetSmartAttrTypeCount() const override { return 0; }
  const char* GetSmartHeader(unsigned char) const override { return ""; }
  // Null, where the header and the data buffer are empty texts. GetSmartIDCount is 0, so a loop
  // over the attributes doesn't get here.
  const char* GetSmartValue(unsigned char, unsigned char) const override { return nullptr; }
  const char* GetSmartDataBuf() const override { return ""; }
  bool IsSmartChecksumValidate() const override { return true; }
  bool IsTempAbnormal() const override { return false; }
  bool IsHealthFair() const override { return false; }
  bool IsHealthCritical() const override { return false; }
  bool IsReadOnlyMode() const override { return false; }

 private:
  uint32_t powerCycles_;
};

// Serves as the manager and also as its own token for the lock on all devices. A test fills
// `drives`; the getters look there at the time of the call and hand out new records, which their
// callers release.
class PlayedDrives : public IDIM, public IDIMOwningAllDev {
 public:
  // The position is the device index, so erasing a drive renumbers those after it. Nothing guards
  // the vector: change it only while no other thread asks for drives.
  std::vector<PlayedDrive> drives;
  // Runs within UpdateVolumeAndPartitionInfo, before that returns, so a test can change `drives`
  // in the middle of an update. The default does nothing; an empty function in its place would
  // throw when called.
  std::function<void()> whenVolumesAreRead = [] {};

  // Does nothing, unlike Release of the records: this object isn't made by New, and PlayedModules
  // holds one as a member, which must not be deleted.
  void Release() const override {}
  void SetZOR(ISILDevIndexList*, ISILManager*) override {}
  void SetSIM(ISIM*) override {}
  void SetHOSTOPS(const ICPLManager*) override {}
  // Gives 2, where the claim for all devices gives 1, and leaves the out pointer untouched.
  int ClaimDeviceLock(unsigned char, IDIMOwningDev**) const override { return 2; }
  int ReleaseDeviceLock(unsigned char) const override { return 2; }
  // The method is const but the token isn't, hence the cast. Nothing is really locked, so a second
  // claim without a release also gets the token and 1.
  int ClaimAllDeviceLock(IDIMOwningAllDev** token) const override {
    *token = const_cast<PlayedDrives*>(this);
    return 1;
  }
  int ReleaseAllDeviceLock() const override { return 1; }
  int UpdateDiskInfo() override { return 1; }
  int UpdateDiskInfoHome() override { return 1; }
  // The comma runs the hook first and then yields 1.
  int UpdateVolumeAndPartitionInfo() override { return whenVolumesAreRead(), 1; }
  int UpdateOneDiskInfo(unsigned char) override { return 1; }
  int UpdateSMARTInfo(unsigned char) override { return 1; }
  int UpdateCleanupInfoTargetVolume(unsigned char, std::wstring, uint64_t) override { return 1; }

  unsigned GetDiskCount() const override { return static_cast<unsigned>(drives.size()); }
  IDIComm* GetNewDiskInfo_Common(uint64_t i) const override { return New<PlayedRecord>(i); }
  IDINVMe* GetNewDiskInfo_ExtNVMe(unsigned) const override { return nullptr; }
  IDISata* GetNewDiskInfo_ExtSata(unsigned) const override { return nullptr; }
  IDIUsb* GetNewDiskInfo_ExtUSB(unsigned) const override { return nullptr; }
  IDIMM_UFD_SDC* GetNewDiskInfo_ExtSDC_UFD(unsigned i) const override { return New<PlayedCard>(i); }
  ISICommon* GetNewSmartInfo_Common(unsigned i) const override { return New<PlayedHealth>(i); }
  // An index past the end gives DIM_UNKNOWN. `hasRecord` plays no part, so a drive without records
  // still has its type.
  eDIM_IntfType GetIntfTypeOfDev(unsigned i) const override {
    return i < drives.size() ? drives[i].type : DIM_UNKNOWN;
  }
  const char* GetDevPath(unsigned) const override { return ""; }
  const char* GetDetail(unsigned) const override { return ""; }

  // The setters from here on drop what they get, and the records keep saying what PlayedDrive
  // says. To check such calls, a test uses the setters of the same names in PlayedModules, which
  // write them down.
  void SetIsOrvendaSSD(unsigned, bool) override {}
  void SetIsOrvendaUFD(unsigned, bool) override {}
  void SetIsOrvendaSDC(unsigned, bool) override {}
  void SetIsOrvendaSDXCNVMe(unsigned, bool) override {}
  void SetIsOrvendaSSDWithEnclosure(unsigned, bool) override {}
  void SetAuthMode(unsigned, eDIM_AuthMode) override {}
  void SetArrangedDiskIndex(unsigned) override {}
  void ResetArrangedDiskIndexVec() override {}
  std::vector<unsigned> GetArrangedDiskIndex() const override { return {}; }
  void SetTempCriteria(unsigned, unsigned, unsigned) override {}
  void SetVardenSupported(unsigned, bool, const wchar_t*) override {}
  void SetBenchProfile(unsigned, int, int, int, int, int, int, int, int, int, int, int, int, int,
                       int) override {}

 private:
  // Null when the index is past the end or the drive has no record. The range is checked first, so
  // drives[i] is read only for a valid index: with two drives, 0 and 1 can give records and 2
  // gives null.
  template <class Record>
  Record* New(uint64_t i) const {
    return i < drives.size() && drives[i].hasRecord ? new Record(drives[i]) : nullptr;
  }
};

// The storage layer knows none of them.
struct NoDevices : ISILDevIndexList {
  // Nothing to free: PlayedModules holds the list as a member.
  void Release() override {}
  unsigned GetCount() const override { return 0; }
  // The out pointer isn't written, so a caller has to check the result before using it.
  eZOR_Err GetDevIndex(const ISILDevIndex**, unsigned) const override { return ZOR_OUT_OF_RANGE; }
};
