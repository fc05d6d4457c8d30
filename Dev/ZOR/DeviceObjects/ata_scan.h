// Scans of ATA drives, internal and behind USB bridges.

#pragma once

#include <optional>

#include "Dev/ZOR/ZORCommands/ata_dma.h"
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
  unsigned long long GetMaxLBA() override { return m_MaxLBA; }
  unsigned long long GetSectorSize() override { return m_SectorSize; }
  unsigned GetMaxXferLen() override { return 1 << 20; }

 private:
  const wchar_t* const module_;
  const Owned<IAtaXfer> transfer_;
  ATADevDMARead command_{transfer_->Clone()};

  // What the drive said of itself.
  bool m_Is48bitSupported = false;
  uint64_t m_SectorSize = 0;
  uint64_t m_MaxLBA = 0;  // a number of sectors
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
