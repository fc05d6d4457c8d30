#include "Dev/ZOR/ZORCommands/ata_identify.h"

#include "Dev/ZOR/ZORCommon/errors.h"

void ATAIdentifyDevice::GetIdentifyData(IdentifyData&) {
  throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
}
