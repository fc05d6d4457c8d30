#include "Dev/BL/TELEMETRY/scheduler.h"

#include <algorithm>
#include <utility>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "mac/clock.h"

using namespace std::chrono;

namespace {

// Since midnight; the last one is tomorrow's first.
constexpr hours kTimesOfDay[] = {hours(9), hours(14), hours(19), hours(33)};

// In milliseconds: with whole seconds the thread would come too early, and ask again until the
// second is over.
milliseconds UntilNextTime() {
  const auto now = mac::Now().time_since_epoch();
  time_t second = duration_cast<seconds>(now).count();
  tm local{};
  OSAL::SystemUtilsImplMac::GetLocalTime(second, local);
  const milliseconds time = hours(local.tm_hour) + minutes(local.tm_min) + seconds(local.tm_sec) +
                            duration_cast<milliseconds>(now % seconds(1));
  return *std::upper_bound(std::begin(kTimesOfDay), std::end(kTimesOfDay), time) - time;
}

}  // namespace

void SCHE::Init(ISchedulerNotify* notify) {
  DeInit();
  timeHasChanged_ = isStopped_ = false;
  thread_ = std::thread([this, notify] { ScheduleHandler(*notify); });
}

void SCHE::DeInit() {
  {
    const std::lock_guard lock(mutex_);
    isStopped_ = true;
    changed_.notify_all();
  }
  if (thread_.joinable()) thread_.join();
}

void SCHE::SetTimeChangeEvent() {
  const std::lock_guard lock(mutex_);
  timeHasChanged_ = true;
  changed_.notify_all();
}

void SCHE::ScheduleHandler(ISchedulerNotify& notify) {
  for (bool asks = true;;) {
    if (asks) AtBoundary(L"TELEMETRY", __func__, [&] { notify.IsTimeToCheckFIT(); });

    std::unique_lock lock(mutex_);
    mac::WaitFor(changed_, lock, UntilNextTime(), [this] { return timeHasChanged_ || isStopped_; });
    if (isStopped_) return;
    asks = !std::exchange(timeHasChanged_, false);
  }
}
