/*
 * Keeps the drives with a weekly or monthly backup and hands those that are due to the callback,
 * from one thread. StartThread fills the map from the stored details before that thread begins;
 * Watch then takes out what is due and sleeps until the next. One mutex guards the map and both
 * flags, but is released during the callback, which may therefore register drives again.
 */
#include "Dev/App/BR/BACKUPFEAT/Stored/bkp_scheduler.h"

#include <algorithm>

#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

using std::chrono::hours;
using std::chrono::seconds;

constexpr wchar_t kModule[] = L"BACKUPFEAT";
// The user may set the clock at any time.
constexpr hours kLook{1};

uint64_t Now() {
  return std::chrono::duration_cast<seconds>(mac::Now().time_since_epoch()).count();
}

// Negative or 0: it is due.
seconds TimeLeft(const DeviceBackupInfo& backup) {
  const hours period(24 * (backup.frequency == BACKUP_FREQUENCY_WEEKLY ? 7 : 30));
  // The unsigned difference wraps and the cast makes it negative. Weekly and eight days ago:
  // -691200 + 604800 = -86400, so it is due.
  return seconds(static_cast<int64_t>(backup.recentBkpTime - Now())) + period;
}

bool IsScheduled(eBACKUP_FREQUENCY frequency) {
  return frequency == BACKUP_FREQUENCY_WEEKLY || frequency == BACKUP_FREQUENCY_MONTHLY;
}

}  // namespace

BKPScheduler::~BKPScheduler() {
  {
    std::lock_guard lock(mutex_);
    ending_ = true;
  }
  changed_.notify_all();
  if (thread_.joinable()) thread_.join();
}

void BKPScheduler::StartThread() {
  const BackupInfoFile file(kModule);
  const uint64_t now = Now();
  for (const auto& [serialNumber, backup] : file.ReadAutoBackupDetails()) {
    if (backup.isFrequencyReached) continue;
    // Stored, too, or each start would begin a new period.
    if (backup.recentBackupTime > now) {
      file.WriteAutoBackupDetails(serialNumber, backup.frequency, false, now);
    }
    RegisterDevice(serialNumber,
                   {backup.recentBackupTime, static_cast<eBACKUP_FREQUENCY>(backup.frequency)});
  }
  thread_ = std::thread([this] { AtBoundary(kModule, "StartThread", [this] { Watch(); }); });
}

void BKPScheduler::RegisterDevice(const std::string& serialNumber, const DeviceBackupInfo& backup) {
  if (!IsScheduled(backup.frequency)) return DeregisterDevice(serialNumber);
  std::lock_guard lock(mutex_);
  drives_[serialNumber] = {std::min(backup.recentBkpTime, Now()), backup.frequency};
  hasChanged_ = true;
  changed_.notify_all();
}

void BKPScheduler::DeregisterDevice(const std::string& serialNumber) {
  std::lock_guard lock(mutex_);
  // Needs no wake-up: the thread at worst wakes early and finds nothing due.
  drives_.erase(serialNumber);
}

void BKPScheduler::Watch() {
  std::unique_lock lock(mutex_);
  while (!ending_) {
    // Cleared before the callback, not after: a drive registered meanwhile sets it again, and the
    // wait below returns at once.
    hasChanged_ = false;
    if (const Drives due = TakeDue(); !due.empty()) {
      lock.unlock();
      AtBoundary(kModule, "OnAutoBackupDueCallback", [&] { callback_(due); });
      lock.lock();
    }
    mac::WaitFor(changed_, lock, UntilNext(), [this] { return hasChanged_ || ending_; });
  }
}

BKPScheduler::Drives BKPScheduler::TakeDue() {
  Drives due;
  for (auto next = drives_.begin(); next != drives_.end();) {
    // Stepped on first, as extracting a drive invalidates its iterator.
    const auto drive = next++;
    // The clock may have been set back since.
    drive->second.recentBkpTime = std::min(drive->second.recentBkpTime, Now());
    if (TimeLeft(drive->second) <= seconds(0)) due.insert(drives_.extract(drive));
  }
  return due;
}

std::chrono::milliseconds BKPScheduler::UntilNext() const {
  if (drives_.empty()) return std::chrono::milliseconds::max();
  seconds left = kLook;
  for (const auto& [serialNumber, backup] : drives_) left = std::min(left, TimeLeft(backup));
  // A drive may have come due since TakeDue looked; without the minimum the wait could be zero or
  // negative.
  return std::max(left, seconds(1));
}
