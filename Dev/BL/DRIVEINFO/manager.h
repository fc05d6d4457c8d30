// The disk information manager: the records of all drives, and who may use a drive.
//
// One object serves the whole process. Its maker wires it (`SetZOR`, `SetSIM`, `SetHOSTOPS`), calls
// `UpdateDiskInfo` once, and lends it to everybody. A drive is named by its index, which is its
// position in the device index list. Between two drives there may be indexes of others that are
// away, and have no record.
//
//   const Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(i));
//   if (drive && drive->IsOsDisk()) ...
//
// Any thread may call any operation once it is wired. Claims are advisory: nothing here checks
// them, they only order those who take them (claims.h). No operation takes a claim by itself.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/Foun/release.h"

class ICPLManager;
class ISILDevIndexList;
class ISILManager;
class ISIM;

// What the holder of a drive may have done with it; results as of the operations of IDIM.
class IDIMOwningDev {
 public:
  virtual int UpdateOneDiskInfo() = 0;
  virtual int UpdateSMARTInfo() = 0;
  virtual int UpdateCleanupInfoTargetVolume(std::wstring target, uint64_t freedBytes) = 0;

 protected:
  ~IDIMOwningDev() = default;  // it goes with its claim
};

// The same for the holder of all drives.
class IDIMOwningAllDev {
 public:
  virtual int UpdateDiskInfoHome() = 0;
  virtual int UpdateVolumeAndPartitionInfo() = 0;

 protected:
  ~IDIMOwningAllDev() = default;
};

// Results are 1 for success and 2 for failure.
class IDIM {
 public:
  virtual ~IDIM() = default;
  // Give back all claims first.
  virtual void Release() const = 0;

  // All four objects stay their owner's, who keeps them until the manager's end. What the list
  // tells may change, while all drives are claimed.
  virtual void SetZOR(ISILDevIndexList* drives, ISILManager* manager) = 0;
  virtual void SetSIM(ISIM* systemInfo) = 0;
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;

  // Claims; `DriveClaim` and `AllDrivesClaim` give them back on every way out. One drive: refused
  // only for an index that isn't there, else it waits for as long as the drive, or all drives, are
  // another's; at least 50 ms. Who holds a drive must not claim it again, nor all drives, and the
  // other way round. Any thread may give a claim back.
  virtual int ClaimDeviceLock(unsigned char drive, IDIMOwningDev** token) const = 0;
  virtual int ReleaseDeviceLock(unsigned char drive) const = 0;
  virtual int ClaimAllDeviceLock(IDIMOwningAllDev** token) const = 0;
  virtual int ReleaseAllDeviceLock() const = 0;

  // Reads everything anew, all drives at the same time. Each keeps its record until the new one is
  // there, and loses it when it doesn't answer twice. What the setters below have stored is
  // forgotten.
  virtual int UpdateDiskInfo() = 0;
  // Reads all drives anew, but not the volumes; keeps what the setters have stored, and the old
  // record of a drive that doesn't answer.
  virtual int UpdateDiskInfoHome() = 0;
  // Lists volumes and partitions; the drives' records show them when they are read anew. 2: some
  // could not be read, and are as they were.
  virtual int UpdateVolumeAndPartitionInfo() = 0;
  virtual int UpdateOneDiskInfo(unsigned char drive) = 0;
  // 1 also when the drive's health data stayed damaged; the old record remains then.
  virtual int UpdateSMARTInfo(unsigned char drive) = 0;
  // `freedBytes` were freed on the volume that the text names.
  virtual int UpdateCleanupInfoTargetVolume(unsigned char drive, std::wstring target,
                                            uint64_t freedBytes) = 0;

  // The highest index in use, plus one.
  virtual unsigned GetDiskCount() const = 0;

  // Copies, which belong to the caller; null when there is no such record.
  virtual IDIComm* GetNewDiskInfo_Common(uint64_t drive) const = 0;
  virtual IDINVMe* GetNewDiskInfo_ExtNVMe(unsigned drive) const = 0;
  virtual IDISata* GetNewDiskInfo_ExtSata(unsigned drive) const = 0;
  virtual IDIUsb* GetNewDiskInfo_ExtUSB(unsigned drive) const = 0;
  virtual IDIMM_UFD_SDC* GetNewDiskInfo_ExtSDC_UFD(unsigned drive) const = 0;
  virtual ISICommon* GetNewSmartInfo_Common(unsigned drive) const = 0;

  virtual eDIM_IntfType GetIntfTypeOfDev(unsigned drive) const = 0;
  // Of the drive's device index, whose texts they are; empty when there is none.
  virtual const char* GetDevPath(unsigned drive) const = 0;
  virtual const char* GetDetail(unsigned drive) const = 0;

  // What others found out, stored in the drive's common record; nothing without one.
  virtual void SetIsOrvendaSSD(unsigned drive, bool is) = 0;
  virtual void SetIsOrvendaUFD(unsigned drive, bool is) = 0;
  virtual void SetIsOrvendaSDC(unsigned drive, bool is) = 0;
  virtual void SetIsOrvendaSDXCNVMe(unsigned drive, bool is) = 0;
  virtual void SetIsOrvendaSSDWithEnclosure(unsigned drive, bool is) = 0;
  virtual void SetAuthMode(unsigned drive, eDIM_AuthMode mode) = 0;

  // An order of drives that callers keep here: each call appends one.
  virtual void SetArrangedDiskIndex(unsigned drive) = 0;
  virtual void ResetArrangedDiskIndexVec() = 0;
  virtual std::vector<unsigned> GetArrangedDiskIndex() const = 0;

  virtual void SetTempCriteria(unsigned drive, unsigned warning, unsigned critical) = 0;
  virtual void SetVardenSupported(unsigned drive, bool supported, const wchar_t* notice) = 0;
  // For reading and writing in sequence, then at random: chunk size, queue depth, threads of each;
  // runs; size of the test file.
  virtual void SetBenchProfile(unsigned drive, int seqReadChunk, int seqReadQueue,
                               int seqReadThreads, int seqWriteChunk, int seqWriteQueue,
                               int seqWriteThreads, int randomReadChunk, int randomReadQueue,
                               int randomReadThreads, int randomWriteChunk, int randomWriteQueue,
                               int randomWriteThreads, int runs, int sandboxSize) = 0;
};

// 1, and a manager that belongs to the caller; else nothing is stored.
extern "C" int GetNewDIM(IDIM** manager);
