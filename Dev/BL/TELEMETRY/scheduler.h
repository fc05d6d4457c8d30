// The telemetry engine's clock: asks, at its start and then at 9, 14 and 19 o'clock, whether
// reports are due.

#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

class ISchedulerNotify {
 public:
  virtual int IsTimeToCheckFIT() = 0;  // the result is nobody's business
  virtual ~ISchedulerNotify() = default;
};

class SCHE {
 public:
  SCHE() = default;
  ~SCHE() { DeInit(); }
  SCHE(const SCHE&) = delete;
  SCHE& operator=(const SCHE&) = delete;

  // Starts the thread that asks `notify`, which must live until `DeInit`. One that runs is ended
  // first, after the question that it has just asked.
  void Init(ISchedulerNotify* notify);
  void DeInit();  // returns when the thread has ended

  // The host's clock was changed: the next time of day is worked out anew. Nothing is asked.
  void SetTimeChangeEvent();
};
