// Counts what the user does, by the numbers that the user interface gives (usage_names.h).
//
// The telemetry feature keeps the counts of earlier days. Nothing is stored before they have come,
// so that none is lost.

#pragma once

#include <json/value.h>

#include <mutex>
#include <string>

#include "Dev/Pres/UIMGR/state.h"

class FeatureUsage {
 public:
  explicit FeatureUsage(UIMgrState& state) : state_(state) {}

  void SetFeatureUsage(int usage);
  void GetFeatureUsageComplete(const std::string& stored);

 private:
  bool UpdateFeatUsage(int usage);
  void Store();

  UIMgrState& state_;
  std::mutex featUsageMutex_;
  // {"ver": 1, "DIS": {"StartFullScan": 3}, "APP_LAUNCH": 0}
  Json::Value featUsage_;
  bool loaded_ = false;  // it holds the stored counts, too
};
