// What the telemetry engine asks the host. Any thread may call.

#pragma once

#include <json/json.h>

#include <string>

#include "Dev/BL/TELEMETRY/waits.h"

namespace OSAL {

struct FitUtilsImplMac {
  // When the host was restarted or shut down, and when the service was started, since the last
  // call: an array of {"event", "event_timestamp"}. The first call of all only notes its own time.
  static Json::Value CollectPowerOffRetentionValues();

  // Of the installed application; empty when it can't be read.
  static std::string GetTalveronVersionNum();

  // Whether the processors are more than half busy. Looks for 2.5 seconds, or until a stop.
  static bool CheckIsCPULoadHigh(const Waits& waits);
};

}  // namespace OSAL
