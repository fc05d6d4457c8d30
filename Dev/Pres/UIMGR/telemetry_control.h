// Steers the telemetry feature through its controller. Nothing happens before there is one.

#pragma once

#include <condition_variable>
#include <mutex>

#include "Dev/Pres/UIMGR/state.h"

class TelemetryControl {
 public:
  explicit TelemetryControl(UIMgrState& state) : state_(state) {}

  void StartFITThread();
  void UpdateSmartData();
  void SetSystemTimeChangedEvent();
  void SendDataToServer(unsigned disk);
  void UpdateRIRAAllDiskInfoFile();
  void IncrementBannerClickCount();

  // True when the application is being uninstalled: its uninstaller leaves a file.
  bool CheckFITFlag();
  // Asks for the last report, and waits for it up to 30 s.
  void AwaitUninstallReport();
  void UninstallreportComplete();

 private:
  UIMgrState& state_;
  std::mutex uninstallMutex_;
  std::condition_variable uninstallCv_;
  bool uninstallReportDone_ = false;
};
