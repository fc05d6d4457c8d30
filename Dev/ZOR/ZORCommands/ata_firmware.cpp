#include "Dev/ZOR/ZORCommands/ata_firmware.h"

void ATAFwUpdateDevice::UpdateFW(const unsigned char* block, unsigned blockNumber) {
  _DoFWUpdateDevice(block, blockNumber);
}

void ATAFwUpdateDevice::_DoFWUpdateDevice(const unsigned char* block, unsigned blockNumber) {
  constexpr uint8_t kDownloadMicrocode = 0x92, kWithOffsetsAndSave = 0x03, kOneBlock = 1;

  AtaInput_H2D in = TaskFile(kDownloadMicrocode, kWithOffsetsAndSave, kOneBlock);
  in.lbaMid = static_cast<uint8_t>(blockNumber);
  in.lbaHigh = static_cast<uint8_t>(blockNumber >> 8);
  _CheckFisAndThrow(SendDataOut(__func__, in, {block, block + kBlock}, kSlowTimeout));
}
