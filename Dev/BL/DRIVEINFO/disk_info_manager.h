// The one implementation of the disk information manager.
//
// It keeps the records and the claims. What it stores is read by the functions of drive_reader.h
// and volumes.h, which know nothing of it.
//
// Locks: the volume store's before the common store's; no other two are held together, but for a
// claim, which may wait at the gate with the claim table locked. So nobody else gets a claim or
// gives one back while all drives are claimed, and the first one is the first to go on.

#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/claim_gate.h"
#include "Dev/BL/DRIVEINFO/disk_records.h"
#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/DRIVEINFO/store.h"

class DiskInfoManager : public IDIM {
 public:
  void Release() const override { delete this; }
  void SetZOR(ISILDevIndexList* drives, ISILManager* manager) override {
    drives_ = drives;
    ask_.storage = manager;
  }
  void SetSIM(ISIM* systemInfo) override { ask_.systemInfo = systemInfo; }
  void SetHOSTOPS(const ICPLManager* platform) override { ask_.platform = platform; }

  int ClaimDeviceLock(unsigned char drive, IDIMOwningDev** token) const override;
  int ReleaseDeviceLock(unsigned char drive) const override;
  int ClaimAllDeviceLock(IDIMOwningAllDev** token) const override;
  int ReleaseAllDeviceLock() const override;

  int UpdateDiskInfo() override;
  int UpdateDiskInfoHome() override;
  int UpdateVolumeAndPartitionInfo() override;
  int UpdateOneDiskInfo(unsigned char drive) override;
  int UpdateSMARTInfo(unsigned char drive) override;
  int UpdateCleanupInfoTargetVolume(unsigned char drive, std::wstring target,
                                    uint64_t freedBytes) override;

  unsigned GetDiskCount() const override;
  IDIComm* GetNewDiskInfo_Common(uint64_t drive) const override;
  IDINVMe* GetNewDiskInfo_ExtNVMe(unsigned drive) const override;
  IDISata* GetNewDiskInfo_ExtSata(unsigned drive) const override;
  IDIUsb* GetNewDiskInfo_ExtUSB(unsigned drive) const override;
  IDIMM_UFD_SDC* GetNewDiskInfo_ExtSDC_UFD(unsigned drive) const override;
  ISICommon* GetNewSmartInfo_Common(unsigned drive) const override;
  eDIM_IntfType GetIntfTypeOfDev(unsigned drive) const override;
  const char* GetDevPath(unsigned drive) const override;
  const char* GetDetail(unsigned drive) const override;

  void SetIsOrvendaSSD(unsigned drive, bool is) override;
  void SetIsOrvendaUFD(unsigned drive, bool is) override;
  void SetIsOrvendaSDC(unsigned drive, bool is) override;
  void SetIsOrvendaSDXCNVMe(unsigned drive, bool is) override;
  void SetIsOrvendaSSDWithEnclosure(unsigned drive, bool is) override;
  void SetAuthMode(unsigned drive, eDIM_AuthMode mode) override;
  void SetArrangedDiskIndex(unsigned drive) override;
  void ResetArrangedDiskIndexVec() override;
  std::vector<unsigned> GetArrangedDiskIndex() const override;
  void SetTempCriteria(unsigned drive, unsigned warning, unsigned critical) override;
  void SetVardenSupported(unsigned drive, bool supported, const wchar_t* notice) override;
  void SetBenchProfile(unsigned drive, int seqReadChunk, int seqReadQueue, int seqReadThreads,
                       int seqWriteChunk, int seqWriteQueue, int seqWriteThreads,
                       int randomReadChunk, int randomReadQueue, int randomReadThreads,
                       int randomWriteChunk, int randomWriteQueue, int randomWriteThreads, int runs,
                       int sandboxSize) override;

 private:
  class OwningDev : public IDIMOwningDev {
   public:
    OwningDev(DiskInfoManager& manager, unsigned char drive) : manager_(manager), drive_(drive) {}
    int UpdateOneDiskInfo() override { return manager_.UpdateOneDiskInfo(drive_); }
    int UpdateSMARTInfo() override { return manager_.UpdateSMARTInfo(drive_); }
    int UpdateCleanupInfoTargetVolume(std::wstring target, uint64_t freedBytes) override {
      return manager_.UpdateCleanupInfoTargetVolume(drive_, std::move(target), freedBytes);
    }

   private:
    DiskInfoManager& manager_;
    const unsigned char drive_;
  };

  class OwningAllDev : public IDIMOwningAllDev {
   public:
    explicit OwningAllDev(DiskInfoManager& manager) : manager_(manager) {}
    int UpdateDiskInfoHome() override { return manager_.UpdateDiskInfoHome(); }
    int UpdateVolumeAndPartitionInfo() override { return manager_.UpdateVolumeAndPartitionInfo(); }

   private:
    DiskInfoManager& manager_;
  };

  // Who holds which drive. A claim changes nothing that the manager knows, hence its const
  // operations.
  struct Claims {
    explicit Claims(DiskInfoManager& owner) : manager(owner), allDrives(owner) {}

    DiskInfoManager& manager;
    OwningAllDev allDrives;
    std::mutex mutex;  // of the table
    std::map<unsigned char, OwningDev> table;
    ClaimGate gate;
  };

  // Null when the list has no such drive; the second logs that for `function`.
  const ISILDevIndex* _Listed(unsigned drive) const;
  const ISILDevIndex* _FindDevice(unsigned drive, const char* function) const;
  unsigned _CountDrives() const;

  // What becomes of a drive's old record when the drive doesn't answer, and of what the setters
  // have stored in it: a full refresh drops both.
  enum Refresh { kKeeping, kFull, kFullAgain };

  void _ScanAllDevices(const char* function, Refresh refresh);
  void _ScanOneDevice(unsigned drive, Refresh refresh);
  void _FillAnew(unsigned drive);
  bool _FillOneDiskInfo(unsigned drive, Refresh refresh);  // false: the drive hasn't answered
  void _FileCommon(DiskInfoCommon common, unsigned drive, Refresh refresh);
  void _Forget(unsigned drive);
  void _ForgetExtensions(unsigned drive);
  void _FillExtension(const Drive& drive);
  void _FileNvme(DiskInfoNVMe record, unsigned drive);
  int _UpdateHealth(unsigned char drive, Refresh refresh);

  // Calls `change` with the drive's common record, if there is one.
  template <class Change>
  void _ChangeCommon(unsigned drive, Change&& change) {
    common_.Use([&](auto& records) {
      const auto found = records.find(drive);
      if (found != records.end()) change(found->second);
    });
  }

  ISILDevIndexList* drives_ = nullptr;  // not ours, as the sources
  Sources ask_;

  mutable Claims claims_{*this};

  Store<eDIM_IntfType> interfaceTypes_;
  Store<DiskInfoCommon> common_;
  Store<DiskInfoSATA> sata_;
  Store<DiskInfoNVMe> nvme_;
  Store<DiskInfoUSB> usb_;
  Store<DiskInfoSDCAndUFD> cards_;
  Store<DiskInfoVolume> volumes_;  // by physical drive number
  Store<SmartInfoCommon> smart_;   // by the index's low 8 bits

  mutable std::mutex arrangedMutex_;
  std::vector<unsigned> arranged_;
};
