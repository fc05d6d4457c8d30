// Scans of NVMe drives behind USB bridges: the drive says by the bridge's identify command how it
// wants to be read, and is then read and written by plain SCSI.

#pragma once

#include "Dev/ZOR/ZORCommands/scsi_read_write.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ZORUsbNVMeDevReadSCSI : public ISILDevDMARead {
 public:
  ZORUsbNVMeDevReadSCSI(const wchar_t* module, Owned<IScsiXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }
  int ExecDMARead(unsigned long long firstLba, unsigned long long sectors,
                  unsigned long long bytesPerSector) override;
  int ExecIdentifyDisk(unsigned driveNumber) override;
  unsigned long long GetMaxLBA() override { return sectors_; }
  unsigned long long GetSectorSize() override { return sectorSize_; }
  unsigned GetMaxXferLen() override { return longestTransfer_; }

 private:
  const wchar_t* const module_;
  const Owned<IScsiXfer> transfer_;
  ScsiReadWrite command_{transfer_->Clone()};
  uint64_t sectorSize_ = 512;
  uint64_t sectors_ = 0;
  unsigned longestTransfer_ = 4096;
};

class ZORUsbNVMeDevWriteSCSI : public ISILDevDMAWrite {
 public:
  ZORUsbNVMeDevWriteSCSI(const wchar_t* module, Owned<IScsiXfer> transfer)
      : module_(module), command_(transfer.release()) {}

  void Release() override { delete this; }
  int ExecDMAWrite(unsigned long long firstLba, unsigned long long sectors,
                   unsigned long long bytesPerSector) override;

 private:
  const wchar_t* const module_;
  ScsiReadWrite command_;
};
