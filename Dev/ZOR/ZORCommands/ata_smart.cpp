#include "Dev/ZOR/ZORCommands/ata_smart.h"

#include <algorithm>

#include "Dev/Foun/byte_view.h"

namespace {

enum SmartFeature : uint8_t {
  READ_DATA = 0xD0,
  READ_THRESHOLDS = 0xD1,
  EXECUTE_OFF_LINE = 0xD4,
  AUTOMATIC_OFF_LINE = 0xDB,
};

enum SelfTest : uint8_t { SHORT_TEST = 0x01, EXTENDED_TEST = 0x02, ABORT_TEST = 0x7F };

}  // namespace

void ATASmartDevice::GetSmartData(ATA_SMART_READ_DATA_SEC& data,
                                  ATA_SMART_THRESHOLD_SEC& thresholds) {
  std::vector<uint8_t> attributes(sizeof data.bytes), limits(sizeof thresholds.bytes);
  _DoSmartAttrDevice(attributes);
  _DoSmartThresDevice(limits);
  std::copy(attributes.begin(), attributes.end(), data.bytes);
  std::copy(limits.begin(), limits.end(), thresholds.bytes);
}

void ATASmartDevice::_DoSmartAttrDevice(std::vector<uint8_t>& sector) {
  ReadSector(__func__, READ_DATA, sector);
}

void ATASmartDevice::_DoSmartThresDevice(std::vector<uint8_t>& sector) {
  ReadSector(__func__, READ_THRESHOLDS, sector);
}

void ATASmartDevice::ReadSector(const char* command, uint8_t features,
                                std::vector<uint8_t>& sector) {
  const AtaOutput_D2H out = SendDataIn(command, SmartTaskFile(features, Sectors(sector)), sector);
  try {
    CheckDelivered(out, sector);
  } catch (const ZORCommandsLExcept& e) {
    if (!ByteView(sector).HoldsData()) _CheckAbortBitAndZeroBufferAndRethrow(e, sector);
  }
}

void ATASmartExeOffLineDevice::SmartExeOffLine(bool shortTest) { _DoSmartExeOffLine(shortTest); }

void ATASmartExeOffLineDevice::AbortOffLineSelfTest() { _DoAbortExeOffLine(); }

void ATASmartExeOffLineDevice::_DoSmartExeOffLine(bool shortTest) {
  const SelfTest test = shortTest ? SHORT_TEST : EXTENDED_TEST;
  CheckConfirmed(SendNonData(__func__, SmartTaskFile(EXECUTE_OFF_LINE, 0, test)));
}

void ATASmartExeOffLineDevice::_DoAbortExeOffLine() {
  CheckConfirmed(SendNonData(__func__, SmartTaskFile(EXECUTE_OFF_LINE, 0, ABORT_TEST)));
}

void ATASmartDisableOffLine::_DoSmartDisableOffLine() {
  _CheckFisAndThrow(SendNonData(__func__, SmartTaskFile(AUTOMATIC_OFF_LINE)));  // count 0: off
}
