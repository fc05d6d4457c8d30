#include "outside/featmodules/lent.h"

#include <mutex>

#include "mac/clock.h"

void LentPlatform::StandFor(const ICPLManager* platform) {
  const std::unique_lock changing(mutex_);
  platform_ = platform;
}

int LentPlatform::CreateOSALObj(void** object, const char* id) const {
  const std::shared_lock using_it(mutex_);
  return platform_ == nullptr ? 2 : platform_->CreateOSALObj(object, id);
}

void LentLock::StandFor(IMutex* lock) {
  const std::unique_lock changing(mutex_);
  lock_ = lock;
}

void LentLock::lock() {
  while (!try_lock()) mac::Sleep(std::chrono::milliseconds(10));
}

void LentLock::unlock() {
  const std::shared_lock using_it(mutex_);
  if (lock_ != nullptr) lock_->unlock();
}

bool LentLock::try_lock() {
  const std::shared_lock using_it(mutex_);
  return lock_ != nullptr && lock_->try_lock();
}
