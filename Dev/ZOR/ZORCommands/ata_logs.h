// Whole pages to and from an ATA drive: SMART logs, the read buffer, and the maker's secure area.
//
// Each object is used for one command on a transfer of its own. All operations throw
// `ZORCommandsLExcept`. Buffers are whole pages of 512 bytes, 128 at most; their size is what is
// transferred.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATAReadBuffer : private ATACommandBase {
 public:
  struct ReadBufferData {
    std::string rbufText;  // "12345678" for the bytes 12h 34h 56h 78h
  };

  explicit ATAReadBuffer(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void GetReadBufferData(ReadBufferData& data);

 private:
  void _DoReadBuffer(std::vector<uint8_t>& buffer);
  static void _Parse(ReadBufferData& data, const std::vector<uint8_t>& page);

  // Each half of a byte as a number of its own.
  static void _ExtractATAString(std::string& out, const std::vector<uint8_t>& bytes,
                                unsigned offset, unsigned count);
};

// The secure area of the portable drives with a Morvel controller. The drive's status is not looked
// at: its next state page says whether it has a valid image.
class ATASMBRAccess : private ATACommandBase {
 public:
  explicit ATASMBRAccess(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void DoSMBRAccess(const std::vector<uint8_t>& buffer, uint8_t feature);
};

// The drive's status is looked at for some log addresses only (ata_logs.cpp). Whoever reads another
// judges its content.
class ATASmartReadLogSector : private ATACommandBase {
 public:
  explicit ATASmartReadLogSector(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void DoSmartReadLogSector(std::vector<uint8_t>& buffer, uint8_t logAddress);
};

class ATASmartWriteLogSector : private ATACommandBase {
 public:
  explicit ATASmartWriteLogSector(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it

  void DoSmartWriteLogSector(const std::vector<uint8_t>& buffer, uint8_t logAddress);
};
