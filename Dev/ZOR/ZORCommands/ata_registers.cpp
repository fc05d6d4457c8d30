#include "Dev/ZOR/ZORCommands/ata_registers.h"

#include "Dev/ZOR/ZORCommon/byte_view.h"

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
