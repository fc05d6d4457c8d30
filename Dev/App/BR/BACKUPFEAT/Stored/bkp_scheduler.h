// Watches for which drives an automatic backup is due.
//
// A drive that is due is told of once and then forgotten, until it is registered again: after its
// next backup, or with new settings. A clock that was wrong puts no backup off for years: one that
// was made in the future counts as made now. Any thread may call.

#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "Dev/App/BR/BRC/br_common.h"

class BKPScheduler {
 public:
  // All that are due at the same time, by their serial numbers.
  using Drives = std::map<std::string, DeviceBackupInfo>;
  using Callback = std::function<void(const Drives& due)>;

  // `callback` runs on the scheduler's own thread.
  explicit BKPScheduler(Callback callback) : callback_(std::move(callback)) {}
  ~BKPScheduler();  // waits for a callback that runs

  // Begins with the drives of "BKPInfo" that aren't due yet. Nothing is told before. Once.
  void StartThread();

  // Takes the place of what was known of the drive. One without a frequency is never due.
  void RegisterDevice(const std::string& serialNumber, const DeviceBackupInfo& backup);
  void DeregisterDevice(const std::string& serialNumber);

 private:
  void Watch();
  Drives TakeDue();
  std::chrono::milliseconds UntilNext() const;

  const Callback callback_;
  std::mutex mutex_;
  std::condition_variable changed_;
  Drives drives_;
  bool hasChanged_ = false;
  bool ending_ = false;
  std::thread thread_;
};
