// Counts what the user does, by the numbers that the user interface gives.

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/state.h"

class FeatureUsage {
 public:
  FeatureUsage(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  void SetFeatureUsage(int usage);
  void GetFeatureUsageComplete(const std::string& stored);

 private:
  ICommon& common_;
  UIMgrState& state_;
};
