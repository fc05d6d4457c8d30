#include "Dev/ZOR/ZORCommands/ata_smart.h"

#include "Dev/ZOR/ZORCommon/errors.h"

void ATASmartDevice::GetSmartData(ATA_SMART_READ_DATA_SEC&, ATA_SMART_THRESHOLD_SEC&) {
  throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
}
