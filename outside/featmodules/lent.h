// What Init lends: the platform manager and the scan lock. Their owner takes them back at Release,
// but a plug-in that hangs may ask for them later. So plug-ins and managers get these in their
// place.

#pragma once

#include <shared_mutex>

#include "Dev/CPL/manager.h"
#include "outside/include/feature_plugin.h"

// Makes no objects while it stands for nothing.
class LentPlatform : public ICPLManager {
 public:
  void StandFor(const ICPLManager* platform);
  void Release() override {}
  int CreateOSALObj(void** object, const char* id) const override;

 private:
  mutable std::shared_mutex mutex_;
  const ICPLManager* platform_ = nullptr;
};

// Nobody gets it while it stands for nothing. It never waits inside the owner's lock, which may go.
class LentLock : public IMutex {
 public:
  void StandFor(IMutex* lock);
  void lock() override;
  void unlock() override;
  bool try_lock() override;

 private:
  std::shared_mutex mutex_;
  IMutex* lock_ = nullptr;
};
