// Reads and writes of sectors by SCSI commands, for drives behind USB-NVMe bridges.

#pragma once

#include <vector>

#include "Dev/ZOR/ZORCommon/transfer.h"

// Both operations throw `ZORCommandsLExcept` unless the drive has moved every sector.
class ScsiReadWrite {
 public:
  explicit ScsiReadWrite(IScsiXfer* transfer) : transfer_(transfer) {}  // takes it over

  // The data is thrown away.
  void ReadExecute(unsigned long long firstLba, unsigned long long sectors,
                   unsigned long long bytesPerSector);
  void WriteExecute(unsigned long long firstLba, unsigned long long sectors,
                    unsigned long long bytesPerSector, const std::vector<unsigned char>& data);

 private:
  const Owned<IScsiXfer> transfer_;
};
