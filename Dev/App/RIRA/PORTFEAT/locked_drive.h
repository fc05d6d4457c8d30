// The drives that have just been locked. Each leaves the bus and comes back, and nobody is to hear
// of that, whatever else is plugged in or locked meanwhile. Any thread may call.

#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <string>

#include "mac/clock.h"

class LockedDrives {
 public:
  void Await(const std::string& serialNumber) {
    const std::lock_guard lock(mutex_);
    if (!serialNumber.empty()) awaited_[serialNumber] = mac::Uptime() + kLongest;
  }
  bool IsAwaited() const {
    const std::lock_guard lock(mutex_);
    return !awaited_.empty();
  }
  // Whether it is one of them. It is awaited no more then.
  bool IsBack(const std::string& serialNumber) {
    const std::lock_guard lock(mutex_);
    const auto drive = awaited_.find(serialNumber);
    if (drive == awaited_.end()) return false;
    const bool isInTime = mac::Uptime() < drive->second;
    awaited_.erase(drive);
    return isInTime;
  }

 private:
  // One that comes later was pulled while it was away, and its owner is to be asked. It may wait
  // for a scan.
  static constexpr std::chrono::minutes kLongest{2};

  mutable std::mutex mutex_;
  std::map<std::string, std::chrono::microseconds> awaited_;  // by serial number, until when
};
