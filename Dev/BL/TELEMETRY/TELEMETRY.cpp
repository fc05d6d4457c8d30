// The export of the library.

#include "Dev/BL/TELEMETRY/engine.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED int GetNewFIT(FIT**) { return 2; }
