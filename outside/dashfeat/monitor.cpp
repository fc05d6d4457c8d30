/*
 * Runs one thread that measures all drives, then pauses for a minute or until Stop wakes it. Start
 * opens the history before the thread exists and Stop closes it after the join, so the thread
 * never finds it missing.
 */
#include "outside/dashfeat/monitor.h"

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::minutes kPause{1};

// The drive is asked: its record is as old as the last scan.
void KeepTemperature(const IDIM& drives, unsigned drive, History& history) {
  const DriveClaim claim(drives, drive);
  // A drive that doesn't answer gets no row this time.
  if (!claim || claim->UpdateSMARTInfo() != 1) return;
  const Owned<IDIComm> record(drives.GetNewDiskInfo_Common(drive));
  const Owned<ISICommon> health(drives.GetNewSmartInfo_Common(drive));
  if (record && health) history.Add(record->GetSerialNo(), health->GetTemperatureCelsius());
}

}  // namespace

void Monitor::Start(const IDIM& drives) {
  if (thread_.joinable()) return;
  stopping_ = false;
  history_.emplace(History::kWrite);
  // `drives` is kept by reference and must outlive the thread.
  thread_ =
      std::thread([this, &drives] { AtBoundary(L"DASHFEAT", "Watch", [&] { Watch(drives); }); });
}

void Monitor::Stop() {
  if (!thread_.joinable()) return;
  {
    const std::lock_guard lock(mutex_);
    // Set under the lock, so Watch can't miss it between its check and its sleep.
    stopping_ = true;
  }
  wake_.notify_all();
  thread_.join();
  history_.reset();
}

void Monitor::Watch(const IDIM& drives) {
  while (!IsStopping()) {
    for (unsigned drive = 0; drive < drives.GetDiskCount() && !IsStopping(); ++drive)
      KeepTemperature(drives, drive, *history_);
    std::unique_lock lock(mutex_);
    mac::WaitFor(wake_, lock, kPause, [this] { return stopping_; });
  }
}

bool Monitor::IsStopping() {
  const std::lock_guard lock(mutex_);
  return stopping_;
}
