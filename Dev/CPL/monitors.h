// The monitor agents of the maker's sibling applications for portable drives. They rest while this
// system is the user's default program for such drives.

#pragma once

#include "Dev/CPL/manager.h"

class ICPLPSSDAppMgmt {
 public:
  static constexpr const char* kInterface = kCPLPSSDAppMgmt;

  virtual ~ICPLPSSDAppMgmt() = default;
  virtual void Release() = 0;

  virtual bool KillRIRAMonitor() = 0;   // unloads those that run; false: one could not be unloaded
  virtual bool StartRIRAMonitor() = 0;  // loads both; false: one is not installed, or didn't load

  // Nothing to do on this platform: true.
  virtual bool DeleteRIRATaskScheduler() = 0;
  virtual bool StartRIRATaskScheduler() = 0;
};
