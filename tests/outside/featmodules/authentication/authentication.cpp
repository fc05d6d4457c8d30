// For it, portable drives with NVMe inside are genuine, and no others.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "outside/include/dauth.h"

extern "C" EXPORTED int AuthenticateDrive(const ISILManager*, const ISILDevIndex* drive) {
  return drive->IntfType() == ISILDevIndex::USB_NVME ? 1 : 2;
}
