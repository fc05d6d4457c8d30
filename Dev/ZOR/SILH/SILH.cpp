// The storage-interface manager's one export.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/SILH/manager.h"

extern "C" EXPORTED ISILManager* CreateNew_ZOR_Manager() { return new ZORMgr; }
