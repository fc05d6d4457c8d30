// Steers the telemetry feature through its controller. Nothing happens before there is one.

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/state.h"

class TelemetryControl {
 public:
  TelemetryControl(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  void StartFITThread();
  void UpdateSmartData();
  void SetSystemTimeChangedEvent();
  void SendDataToServer(unsigned disk);
  void UpdateRIRAAllDiskInfoFile();
  void IncrementBannerClickCount();

  // True when the application is being uninstalled.
  bool CheckFITFlag();
  // Asks for the uninstall report, and waits for it.
  void AwaitUninstallReport();
  void UninstallreportComplete();

 private:
  ICommon& common_;
  UIMgrState& state_;
};
