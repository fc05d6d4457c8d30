// How far a run is. Its steps are its start, the sandbox, each run of fio and each pause. A step
// tells the share of those before it; until the next one the percentage creeps on.

#include <algorithm>
#include <cmath>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "mac/clock.h"

void PerfBenchManager::_TimerStart() {
  start_ = mac::Uptime();
  steps_ = 0;
  percent_ = 0;
  timerRuns_ = true;
  Tell(onProgress_, uint8_t{0});
  timer_ = std::thread([this] { _UpdateThreadForRemainedTimeAndProgress(); });
}

void PerfBenchManager::_TimerStop() {
  {
    const std::lock_guard lock(mutex_);
    timerRuns_ = false;
    changed_.notify_all();
  }
  if (timer_.joinable()) timer_.join();
}

void PerfBenchManager::_UpdateThreadForRemainedTimeAndProgress() {
  std::unique_lock lock(mutex_);
  for (unsigned ticks = 0; timerRuns_ && !_IsStopped();) {
    const double next = percent_ + _Percent(1) / 50;
    const bool creeps = next < _Percent(steps_);
    if (creeps) percent_ = next;
    const double percent = percent_;
    const bool tellsTime = steps_ > 0 && ticks++ % 10 == 0;

    lock.unlock();
    if (creeps && percent < 100) Tell(onProgress_, static_cast<uint8_t>(percent));
    if (tellsTime) Tell(onTime_, _SecondsLeft(percent));
    lock.lock();
    mac::WaitFor(changed_, lock, std::chrono::milliseconds(125),
                 [this] { return !timerRuns_ || _IsStopped(); });
  }
  lock.unlock();
  _TerminateProcessTree();
}

void PerfBenchManager::_CalculateExpectedTimeAndUpdateProgress() {
  double percent;
  {
    const std::lock_guard lock(mutex_);
    percent = std::trunc(_Percent(steps_++));
    if (percent > 99) return;  // the end tells 100
    percent_ = percent;
  }
  Tell(onProgress_, static_cast<uint8_t>(percent));
}

double PerfBenchManager::_Percent(double steps) const {
  return steps / (4 * static_cast<double>(input_.seqRead.runCount) + 4) * 100;
}

int64_t PerfBenchManager::_SecondsLeft(double percent) const {
  if (percent <= 0) return 0;
  const std::chrono::duration<double> passed = mac::Uptime() - start_;
  return std::max<int64_t>(0, static_cast<int64_t>((100 - percent) * (passed.count() / percent)));
}
