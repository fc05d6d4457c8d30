// The identity of an ATA drive: the command that asks for it, and how its block is read.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"
#include "Dev/ZOR/ZORCommon/ata_drive_data.h"

class ByteView;

class ATAIdentifyDevice : public IATAIdentifyDevice, private ATACommandBase {
 public:
  explicit ATAIdentifyDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetIdentifyData(IdentifyData& data) override;
  bool IsInternalSSDMac() override { return false; }

  // The block that `GetIdentifyData` reads, for whoever needs more of it than the record holds.
  std::vector<uint8_t> ReadBlock();

 private:
  void _DoIdentifyDevice(std::vector<uint8_t>& block);
};

class ATAIdentifyDeviceParser {
 public:
  // Generation, major version, world-wide name and the lock and TRIM flags are only written when
  // the block has them: start from a fresh record.
  static void Parse(IATAIdentifyDevice::IdentifyData& data, const std::vector<uint8_t>& block);

  // All 20 characters, blanks included, by which the drive itself compares. In the record the
  // blanks around it are missing.
  static std::string WholeSerialNumber(const std::vector<uint8_t>& block);

 private:
  static void ParseModel(IATAIdentifyDevice::IdentifyData& data);
};
