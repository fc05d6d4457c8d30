// The export of the library.

#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/BL/SYSINFO/system_information.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

extern "C" EXPORTED int GetNewSysInfoManager(ISIM** out) {
  try {
    *out = new SysInfoManager;
    return 1;
  } catch (const std::exception& error) {
    TP_LOG(L"SYSINFO", Caught, L"std::exception[" << error.what() << L"]");
    return 2;
  }
}
