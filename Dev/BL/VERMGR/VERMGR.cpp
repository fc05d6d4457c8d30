// The library's export.

#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED IVM* CreateNew_VM() {
  return AtBoundary(L"VERMGR", __func__, nullptr, []() -> IVM* {
    return new VersionManager(LoadObject<CreateExchangeFunction>("netcomm", "CreateNew_COM"));
  });
}
