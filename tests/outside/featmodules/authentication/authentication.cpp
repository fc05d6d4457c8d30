// For it, portable drives with NVMe inside and memory cards are genuine, and no others.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "outside/include/dauth.h"

extern "C" EXPORTED int AuthenticateDrive(const ISILManager*, const ISILDevIndex* drive) {
  const auto type = drive->IntfType();
  return type == ISILDevIndex::USB_NVME || type == ISILDevIndex::SD_CARD_USB_READER ? 1 : 2;
}
