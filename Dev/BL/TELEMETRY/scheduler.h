// The telemetry engine's clock: asks, at its start and then at 9, 14 and 19 o'clock, whether
// reports are due.

#pragma once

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
  // first. Both wait for an answer that the thread has asked for, so neither is called from there.
  void Init(ISchedulerNotify* notify);
  void DeInit();

  // The host's clock was changed: the next time of day is worked out anew. Nothing is asked. Any
  // thread may call.
  void SetTimeChangeEvent();

 private:
  void ScheduleHandler(ISchedulerNotify& notify);

  std::thread thread_;
  std::mutex mutex_;  // of the flags
  std::condition_variable changed_;
  bool timeHasChanged_ = false, isStopped_ = false;
};
