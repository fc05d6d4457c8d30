// Claims. They are rare and may last for minutes, so who waits for a drive simply looks again.

#include "Dev/BL/DRIVEINFO/disk_info_manager.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr unsigned long kPause = 50;  // milliseconds

}  // namespace

int DiskInfoManager::ClaimDeviceLock(unsigned char drive, IDIMOwningDev** token) const {
  if (_Listed(drive) == nullptr) {
    TP_LOG(kModule, Info, L"Claim Device Lock failed for: " << unsigned{drive});
    return 2;
  }
  OSAL::SystemUtilsImplMac::Sleep(kPause);
  std::unique_lock lock(claims_.mutex);
  while (claims_.table.count(drive) != 0) {
    lock.unlock();
    OSAL::SystemUtilsImplMac::Sleep(kPause);
    lock.lock();
  }
  const bool isFirst = claims_.table.empty();
  *token = &claims_.table.try_emplace(drive, claims_.manager, drive).first->second;
  if (isFirst) claims_.gate.Take(ClaimGate::kSingleDrives);
  return 1;
}

int DiskInfoManager::ReleaseDeviceLock(unsigned char drive) const {
  std::unique_lock lock(claims_.mutex);
  // Also when the drive has left since the claim.
  if (claims_.table.erase(drive) != 0) {
    if (claims_.table.empty()) claims_.gate.Give(ClaimGate::kSingleDrives);
    return 1;
  }
  lock.unlock();
  if (_Listed(drive) == nullptr) {
    TP_LOG(kModule, Info, L"Release Device Lock failed for: " << unsigned{drive});
  }
  return 2;
}

int DiskInfoManager::ClaimAllDeviceLock(IDIMOwningAllDev** token) const {
  claims_.gate.Take(ClaimGate::kAllDrives);
  *token = &claims_.allDrives;
  return 1;
}

int DiskInfoManager::ReleaseAllDeviceLock() const {
  claims_.gate.Give(ClaimGate::kAllDrives);
  return 1;
}
