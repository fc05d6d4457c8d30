// Reads and writes of an ATA drive's sectors.
//
// The short commands reach the first 2^28 sectors and move up to 256 of them, the extended ones
// 2^48 and 65,536. What doesn't fit is refused unsent: a cut-off address is that of another sector.

#pragma once

#include "Dev/ZOR/ZORCommands/ata_command.h"

// All operations throw `ZORCommandsLExcept` unless the drive has moved every sector: OPEN_FAILED
// when it isn't there, BUSY when it may be asked again, UNCORRECTABLE when its medium is damaged.
// Some bridges tell nothing of a command: a read then counts as done, a write as failed.
class ATADevDMARead : private ATACommandBase {
 public:
  static constexpr unsigned kMostSectors = 256;  // of `ExecRead`

  explicit ATADevDMARead(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // Nobody gets the data.
  void ExecRead(unsigned long long firstLba, unsigned long long sectors,
                unsigned long long bytesPerSector);
  void ExecReadExt(unsigned long long firstLba, unsigned long long sectors,
                   unsigned long long bytesPerSector);

 private:
  std::vector<uint8_t> data_;  // kept: fresh memory costs more than the read
};

class ATADevDMAwrite : private ATACommandBase {
 public:
  explicit ATADevDMAwrite(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // They write zeros.
  void ExecWrite(unsigned long long firstLba, unsigned long long sectors,
                 unsigned long long bytesPerSector);
  void ExecWriteExt(unsigned long long firstLba, unsigned long long sectors,
                    unsigned long long bytesPerSector);
};
