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

// Negative or 0: it is due. A last backup in the future isn't long ago.
seconds TimeLeft(const DeviceBackupInfo& backup) {
  const hours period(24 * (backup.frequency == BACKUP_FREQUENCY_WEEKLY ? 7 : 30));
  const auto now = std::chrono::duration_cast<seconds>(mac::Now().time_since_epoch());
  return seconds(static_cast<int64_t>(backup.recentBkpTime)) + period - now;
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
  for (const auto& [serialNumber, backup] : BackupInfoFile(kModule).ReadAutoBackupDetails()) {
    if (backup.isFrequencyReached) continue;
    RegisterDevice(serialNumber,
                   {backup.recentBackupTime, static_cast<eBACKUP_FREQUENCY>(backup.frequency)});
  }
  thread_ = std::thread([this] { AtBoundary(kModule, "StartThread", [this] { Watch(); }); });
}

void BKPScheduler::RegisterDevice(const std::string& serialNumber, const DeviceBackupInfo& backup) {
  if (!IsScheduled(backup.frequency)) return DeregisterDevice(serialNumber);
  std::lock_guard lock(mutex_);
  drives_[serialNumber] = backup;
  hasChanged_ = true;
  changed_.notify_all();
}

void BKPScheduler::DeregisterDevice(const std::string& serialNumber) {
  std::lock_guard lock(mutex_);
  drives_.erase(serialNumber);
}

void BKPScheduler::Watch() {
  std::unique_lock lock(mutex_);
  while (!ending_) {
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
    const auto drive = next++;
    if (TimeLeft(drive->second) <= seconds(0)) due.insert(drives_.extract(drive));
  }
  return due;
}

std::chrono::milliseconds BKPScheduler::UntilNext() const {
  if (drives_.empty()) return std::chrono::milliseconds::max();
  seconds left = kLook;
  for (const auto& [serialNumber, backup] : drives_) left = std::min(left, TimeLeft(backup));
  return std::max(left, seconds(1));
}
