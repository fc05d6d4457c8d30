#include "Dev/ZOR/ZORCommands/ata_vendor_mode.h"

#include <algorithm>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/wipe.h"

namespace {

enum VendorMode : uint8_t { CLOSE = 0x83, OPEN = 0x85 };

}  // namespace

void ATAVuEnableDevice::EnableVU(const std::vector<uint8_t>& stepKeys,
                                 const std::vector<uint8_t>& sectorKey) {
  _Do1stVUE(stepKeys.at(0));
  _Do2ndVUE(stepKeys.at(1));
  _Do3rdVUE(stepKeys.at(2), sectorKey);
}

void ATAVuEnableDevice::_Do1stVUE(uint8_t key) {
  _CheckFisAndThrow(SendNonData(__func__, TaskFile(OPEN, key)));
}

void ATAVuEnableDevice::_Do2ndVUE(uint8_t key) {
  _CheckFisAndThrow(SendNonData(__func__, TaskFile(OPEN, key)));
}

void ATAVuEnableDevice::_Do3rdVUE(uint8_t key, const std::vector<uint8_t>& sectorKey) {
  std::vector<uint8_t> sector(kSector);
  const WipeAtEnd wipe(sector);
  std::copy_backward(sectorKey.begin(), sectorKey.end(), sector.end());
  _CheckFisAndThrow(SendDataOut(__func__, TaskFile(OPEN, key, Sectors(sector)), sector));
}

void ATAVuDisableDevice::_DoDisableVUE(uint8_t key) {
  _CheckFisAndThrow(SendNonData(__func__, TaskFile(CLOSE, key)));
}

// ---- Registers ----

namespace {

enum Direction : uint8_t { WRITE = 0x04, READ = 0x05 };

// The address travels where other commands have their block address, its last four bits in the
// sector count.
AtaInput_H2D RegisterTaskFile(Direction direction, uint64_t address) {
  AtaInput_H2D in;
  in.size = AtaInput_H2D::SHORT_COMMAND;
  in.features = direction;
  in.lbaLow = static_cast<uint8_t>(address);
  in.lbaMid = static_cast<uint8_t>(address >> 8);
  in.lbaHigh = static_cast<uint8_t>(address >> 16);
  in.device = address >> 24 & 0x0F;
  in.count = address >> 28 & 0x0F;
  in.command = 0x88;
  return in;
}

}  // namespace

void ATADevSFRRead::ReadSFRegister(unsigned long long& value) {
  std::vector<uint8_t> sector(kSector);
  _DoSFRReadDevice(sector);
  _Parse(value, sector);
}

void ATADevSFRRead::_Parse(unsigned long long& value, const std::vector<uint8_t>& sector) {
  value = ByteView(sector).Little32(0);
}

void ATADevSFRRead::_DoSFRReadDevice(std::vector<uint8_t>& sector) {
  _CheckFisAndThrow(SendDataIn(__func__, RegisterTaskFile(READ, address_), sector));
}

void ATADevSFRWrite::_DoSFRWriteDevice() {
  std::vector<uint8_t> sector(kSector);
  PutLittle(sector, 0, value_, 4);
  _CheckFisAndThrow(SendDataOut(__func__, RegisterTaskFile(WRITE, address_), sector));
}
