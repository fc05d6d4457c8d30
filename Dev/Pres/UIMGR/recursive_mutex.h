// The lock that scans share with the feature plug-ins.

#pragma once

#include <mutex>

#include "outside/include/featmodules.h"

class RecursiveMutex : public IMutex {
 public:
  void lock() override { mutex_.lock(); }
  void unlock() override { mutex_.unlock(); }
  bool try_lock() override { return mutex_.try_lock(); }

 private:
  std::recursive_mutex mutex_;
};
