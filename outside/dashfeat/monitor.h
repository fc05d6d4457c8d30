// Keeps the drives' temperatures, once a minute, while it runs.

#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

#include "outside/dashfeat/history.h"

class IDIM;

// One thread at a time starts and stops it.
class Monitor {
 public:
  ~Monitor() { Stop(); }

  void Start(const IDIM& drives);  // nothing while it runs
  void Stop();                     // returns when the history is closed

 private:
  void Watch(const IDIM& drives);
  bool IsStopping();

  std::optional<History> history_;  // while the thread runs
  std::thread thread_;
  std::mutex mutex_;
  std::condition_variable wake_;
  bool stopping_ = false;
};
