#include "Dev/ZOR/ZORCommands/ata_vendor_mode.h"

#include <algorithm>

#include "Dev/ZOR/ZORCommon/wipe.h"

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
