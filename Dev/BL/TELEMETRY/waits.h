// What the engine's threads wait with. The engine has one, and lends it to its parts.

#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>

#include "mac/clock.h"

class Waits {
 public:
  // For good.
  void Stop() {
    Change([this] { isStopped_ = true; });
  }
  void Pause() {
    Change([this] { isPaused_ = true; });
  }
  void Resume() {
    Change([this] { isPaused_ = false; });
  }

  const std::atomic<bool>& IsStopped() const { return isStopped_; }

  // False: stopped.
  bool Sleep(std::chrono::milliseconds length) const {
    std::unique_lock lock(mutex_);
    return !mac::WaitFor(changed_, lock, length, [this] { return isStopped_.load(); });
  }

  // Waits for the end of a pause. False: it lasted longer, or all is stopped.
  bool AwaitResume(std::chrono::milliseconds limit) const {
    std::unique_lock lock(mutex_);
    mac::WaitFor(changed_, lock, limit, [this] { return !isPaused_ || isStopped_; });
    return !isPaused_ && !isStopped_;
  }

 private:
  template <class Set>
  void Change(Set set) {
    const std::lock_guard lock(mutex_);
    set();
    changed_.notify_all();
  }

  mutable std::mutex mutex_;
  mutable std::condition_variable changed_;
  std::atomic<bool> isStopped_{false};
  bool isPaused_ = false;
};
