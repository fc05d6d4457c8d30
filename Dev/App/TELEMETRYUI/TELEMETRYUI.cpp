#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/export.h"

// Without a controller nothing is counted or sent.
extern "C" EXPORTED void CreateNew_FIT(IFITC**) {}
