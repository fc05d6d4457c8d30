// Whole pages to and from an ATA drive: SMART logs, the read buffer, and the maker's secure area.
//
// Each object is used for one command on a transfer of its own. All operations throw
// `ZORCommandsLExcept`. Buffers are whole pages of 512 bytes, 128 at most; their size is what is
// transferred.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/transfer.h"

class ATAReadBuffer {
 public:
  struct ReadBufferData {
    std::string rbufText;  // "12345678" for the bytes 12h 34h 56h 78h
  };

  explicit ATAReadBuffer(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void GetReadBufferData(ReadBufferData& data);

 private:
  void _DoReadBuffer(std::vector<uint8_t>& buffer);

  Owned<IAtaXfer> transfer_;
};

// The secure area of the portable drives with a Morvel controller. The drive's status is not looked
// at: who sends the area reads it back.
class ATASMBRAccess {
 public:
  explicit ATASMBRAccess(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void DoSMBRAccess(const std::vector<uint8_t>& buffer, uint8_t feature);

 private:
  Owned<IAtaXfer> transfer_;
};

// The drive's status is looked at for some log addresses only (ata_logs.cpp). Whoever reads another
// judges its content.
class ATASmartReadLogSector {
 public:
  explicit ATASmartReadLogSector(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void DoSmartReadLogSector(std::vector<uint8_t>& buffer, uint8_t logAddress);

 private:
  Owned<IAtaXfer> transfer_;
};

class ATASmartWriteLogSector {
 public:
  explicit ATASmartWriteLogSector(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void DoSmartWriteLogSector(const std::vector<uint8_t>& buffer, uint8_t logAddress);

 private:
  Owned<IAtaXfer> transfer_;
};
