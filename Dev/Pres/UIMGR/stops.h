// What must not be interrupted, what is told to stop, and whether the service may end.

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/state.h"

class Stops {
 public:
  Stops(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  bool PrepareExit();
  void SetBlockingOperation(bool running);
  void SetUIBlockingOperation();
  void ClearUIBlockingOperation();
  void OnUILeft();
  void OnShutdown();

  // Each tells one feature to stop what it does.
  void StopPB();
  void StopDIS();
  void StopDM();
  void StopBR();

  void StopFilefetcherIfRunning();

 private:
  ICommon& common_;
  UIMgrState& state_;
};
