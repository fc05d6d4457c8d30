// The drive that has just been locked. It leaves the bus and comes back, and nobody is to hear of
// that, whatever else is plugged in meanwhile. Any thread may call.

#pragma once

#include <mutex>
#include <string>

class LockedDrive {
 public:
  void Await(const std::string& serialNumber) {
    const std::lock_guard lock(mutex_);
    serialNumber_ = serialNumber;
  }
  bool IsAwaited() const {
    const std::lock_guard lock(mutex_);
    return !serialNumber_.empty();
  }
  // Whether it is this one. It is awaited no more then.
  bool IsBack(const std::string& serialNumber) {
    const std::lock_guard lock(mutex_);
    if (serialNumber_.empty() || serialNumber != serialNumber_) return false;
    serialNumber_.clear();
    return true;
  }

 private:
  mutable std::mutex mutex_;
  std::string serialNumber_;
};
