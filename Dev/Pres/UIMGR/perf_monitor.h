// The dashboard's performance monitor, which has the history open while it runs.

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/state.h"

class PerfMonitor {
 public:
  PerfMonitor(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  bool Pause();
  void Resume();
  void OnPerfMonStopped();
  void OnPerfMonStarted();
  bool RemovePerfHistory();

 private:
  ICommon& common_;
  UIMgrState& state_;
};
