// Keeps updates and scans apart.
//
// A scan that is asked for while no update runs has its turn before later updates, so it counts as
// running at once. One that comes while an update runs may have to wait for minutes: it only counts
// from its turn on, and until then nobody is held up by it.

#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>

class UpdateGate {
 public:
  // The turn of an update, by std::lock_guard.
  void lock();
  bool try_lock();
  void unlock();

  // Until the last copy has gone, no update begins.
  using Announced = std::shared_ptr<void>;
  // A scan is asked for. Null: an update runs.
  Announced Announce();
  // Waits for its end. Null: `End` has come first.
  Announced AnnounceLater();

  // The turn of an announced scan. Waits for the scan that runs.
  class Scan {
   public:
    explicit Scan(UpdateGate& gate) : turn_(gate.scan_) {}

   private:
    const std::lock_guard<std::mutex> turn_;
  };

  void End();  // of all who wait in AnnounceLater

 private:
  Announced Add();

  std::mutex scan_;
  std::mutex mutex_;
  std::condition_variable changed_;
  bool updating_ = false;
  int announced_ = 0;
  unsigned ends_ = 0;
};
