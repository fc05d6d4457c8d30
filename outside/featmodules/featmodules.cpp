#include "outside/include/featmodules.h"

#include "Dev/Foun/export.h"

extern "C" EXPORTED int GetNewFEATMODULES(FEATMODULES**) { return 2; }
