// The monitor agents of the sibling applications, as jobs of the user's launchd.

#pragma once

#include <string>

#include "Dev/CPL/monitors.h"

class CPLPSSDAppMgmtImplMac : public ICPLPSSDAppMgmt {
 public:
  void Release() override { delete this; }

  bool KillRIRAMonitor() override;
  bool StartRIRAMonitor() override;
  bool DeleteRIRATaskScheduler() override { return true; }
  bool StartRIRATaskScheduler() override { return true; }

 private:
  static bool _IsMonitorRunning(const std::string& label);
  static bool _StartAndLoadDaemon(const std::string& plistPath);
  static bool _StopAndUnloadDaemon(const std::string& plistPath, const std::string& label);
};
