// The objects that scan a drive: one reads its sectors, range by range, the other rewrites those
// that could not be read. The manager makes them, for `kInterfaceDevDmaRead` and
// `kInterfaceDevDmaWrite`.
//
// One thread at a time uses an object. The order of the virtual operations is part of the contract
// with separately built plug-ins.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/interface_ids.h"

// Every value but 1 is a failure. Who scans reads sector by sector where many could not be read at
// once, and ends when the drive answers nowhere.
enum eScanResult : int32_t {
  SCAN_OK = 1,
  SCAN_UNREACHABLE = 2,
  SCAN_STD_EXCEPTION = 5,
  SCAN_FAILED = 6,  // refused by the drive, or unsent because no command can carry it
  SCAN_BUSY = 7,
  SCAN_UNCORRECTABLE = 10,  // the drive says that the sectors cannot be read
};

class ISILDevDMARead {
 public:
  static constexpr const char* kInterface = kInterfaceDevDmaRead;

  virtual ~ISILDevDMARead() = default;
  virtual void Release() = 0;

  // Whether the drive can read all of these sectors. Nobody gets their data. Of a single sector the
  // answer is OK, UNCORRECTABLE, or UNREACHABLE for whatever else kept the drive from reading it: a
  // sector that counts as bad is overwritten later.
  virtual int ExecDMARead(unsigned long long firstLba, unsigned long long sectors,
                          unsigned long long bytesPerSector) = 0;

  // Comes first: the getters tell what it found. The drive number is not looked at.
  virtual int ExecIdentifyDisk(unsigned driveNumber) = 0;
  virtual unsigned long long GetMaxLBA() = 0;  // a number of sectors
  virtual unsigned long long GetSectorSize() = 0;
  virtual unsigned GetMaxXferLen() = 0;  // bytes for one `ExecDMARead`, never 0
};

class ISILDevDMAWrite {
 public:
  static constexpr const char* kInterface = kInterfaceDevDmaWrite;

  virtual ~ISILDevDMAWrite() = default;
  virtual void Release() = 0;

  // Fills these sectors with zeros, at once or not at all. Read them right before, also before
  // another attempt.
  virtual int ExecDMAWrite(unsigned long long firstLba, unsigned long long sectors,
                           unsigned long long bytesPerSector) = 0;
};
