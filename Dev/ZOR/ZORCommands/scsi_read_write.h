// Reads and writes of sectors by SCSI commands, for drives behind USB-NVMe bridges.

#pragma once

#include <vector>

#include "Dev/ZOR/ZORCommon/transfer.h"

// Both operations throw `ZORCommandsLExcept` unless the drive has moved every sector: OPEN_FAILED
// when it isn't there, BUSY when it may be asked again, UNCORRECTABLE when its medium is damaged.
// The transfer is open no longer than a command.
class ScsiReadWrite {
 public:
  explicit ScsiReadWrite(IScsiXfer* transfer) : transfer_(transfer) {}  // takes it over

  // Nobody gets the data.
  void ReadExecute(unsigned long long firstLba, unsigned long long sectors,
                   unsigned long long bytesPerSector);
  void WriteExecute(unsigned long long firstLba, unsigned long long sectors,
                    unsigned long long bytesPerSector, const std::vector<unsigned char>& data);

 private:
  const Owned<IScsiXfer> transfer_;
  std::vector<unsigned char> data_;  // kept: fresh memory costs more than the read
};
