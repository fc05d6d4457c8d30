/*
 * Keeps the count of writes and the bars against new ones under one mutex, so that Begin and
 * AcceptPowerOff each see what the other has settled. A refused power-off lifts its bar at once,
 * while consent turns it into a deadline.
 */
#include "Dev/Pres/UIMGR/drive_writes.h"

#include "Dev/Foun/logger.h"

namespace {

// Applications may take their time to end, or refuse to.
constexpr std::chrono::minutes kTimeToGoDown{2};

}  // namespace

bool DriveWrites::Begin() {
  {
    std::lock_guard lock(mutex_);
    const bool isGoingDown = isGoingDown_ && isGoingDown_->Left().count() > 0;
    if (!isAsked_ && !isGoingDown && !exitPrepared_ && !hasCeased_) return ++running_;
  }
  TP_LOG(L"UIMGR", Failure, L"Nothing is written now: the Mac or the service is about to end");
  return false;
}

void DriveWrites::End() {
  std::lock_guard lock(mutex_);
  --running_;
}

bool DriveWrites::IsWriting() const {
  return running_ > 0 || psidRevertState_ == PsidRevert::kReverting;
}

bool DriveWrites::AcceptPowerOff() {
  std::lock_guard lock(mutex_);
  if (IsWriting() || isAsked_) return false;
  return isAsked_ = true;
}

void DriveWrites::OnPowerOffAnswered(bool accepted) {
  std::lock_guard lock(mutex_);
  isAsked_ = false;
  if (accepted) isGoingDown_.emplace(kTimeToGoDown);
}

void DriveWrites::Cease() {
  std::unique_lock lock(mutex_);
  hasCeased_ = true;
  while (IsWriting()) {
    // End needs the mutex to lower running_, so holding it while asleep would keep this loop from
    // ever finishing.
    lock.unlock();
    mac::Sleep(std::chrono::milliseconds(10));
    lock.lock();
  }
}
