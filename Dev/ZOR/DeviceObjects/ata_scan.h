// Scans of ATA drives, internal and behind USB bridges.

#pragma once

#include <optional>

#include "Dev/ZOR/ZORCommands/ata_dma.h"
#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ZORDevDMAReadATA : public ISILDevDMARead {
 public:
  ZORDevDMAReadATA(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }
  int ExecDMARead(unsigned long long firstLba, unsigned long long sectors,
                  unsigned long long bytesPerSector) override;
  int ExecIdentifyDisk(unsigned driveNumber) override;
  unsigned long long GetMaxLBA() override { return identity_.UserAddressableSectors; }
  unsigned long long GetSectorSize() override { return identity_.LogicalSectorSize; }
  unsigned GetMaxXferLen() override { return 1 << 20; }

 private:
  const wchar_t* const module_;
  const Owned<IAtaXfer> transfer_;
  ATADevDMARead command_{transfer_->Clone()};
  IATAIdentifyDevice::IdentifyData identity_;
};

// Asks the drive once whether it takes 48-bit addresses.
class ZORDevDMAWriteATA : public ISILDevDMAWrite {
 public:
  ZORDevDMAWriteATA(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }
  int ExecDMAWrite(unsigned long long firstLba, unsigned long long sectors,
                   unsigned long long bytesPerSector) override;

 private:
  const wchar_t* const module_;
  const Owned<IAtaXfer> transfer_;
  ATADevDMAwrite command_{transfer_->Clone()};
  std::optional<bool> lba48_;
};

using ZORUsbAtaDevDMARead = ZORDevDMAReadATA;
using ZORUsbAtaDevDMAWrite = ZORDevDMAWriteATA;
