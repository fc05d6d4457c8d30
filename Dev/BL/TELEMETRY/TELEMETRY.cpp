// The exports of the library.

#include <exception>

#include "Dev/BL/TELEMETRY/report_poster.h"
#include "Dev/BL/TELEMETRY/telemetry_engine.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

// A `std::exception` is logged and becomes 2 here instead of leaving a C function; `out` is
// written only once the engine has been constructed.
extern "C" EXPORTED int GetNewFIT(FIT** out) {
  try {
    *out = new TelemetryEngine;
    return 1;
  } catch (const std::exception& error) {
    TP_LOG(L"TELEMETRY", Caught, L"std::exception[" << error.what() << L"]");
    return 2;
  }
}

extern "C" EXPORTED REPO* CreateNew_REPO() { return new ReportPoster; }
