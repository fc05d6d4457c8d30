// Stands between the claims of single drives and the claim of all: one side is taken for all single
// claims together, the other for all drives. A thread may give back what another one took.

#pragma once

#include <condition_variable>
#include <mutex>

class ClaimGate {
 public:
  enum Side { kSingleDrives = 1, kAllDrives = 2 };

  // Waits until neither side is taken, for as long as it lasts. Nobody queues: who waits for all
  // drives holds back no new claim of a single one.
  void Take(Side side) {
    std::unique_lock lock(mutex_);
    free_.wait(lock, [this] { return taken_ == 0; });
    taken_ = side;
  }

  // Nothing when this side isn't taken.
  void Give(Side side) {
    const std::lock_guard lock(mutex_);
    if (taken_ != side) return;
    taken_ = 0;
    free_.notify_all();
  }

 private:
  std::mutex mutex_;
  std::condition_variable free_;
  int taken_ = 0;
};
