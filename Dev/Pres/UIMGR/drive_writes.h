// Writes to the firmware of drives, and what would cut them short: a restart or shutdown of the
// Mac, and the service's own end. A drive that loses its power meanwhile may be lost. So neither
// begins while the other is under way.

#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "mac/clock.h"

// How far the reset of a drive with its PSID is. Logged by these numbers.
enum class PsidRevert {
  kNone = 0,
  kDownloading = 1,
  kPreparing = 2,
  kReverting = 3,  // it changes the drive, and can't be given up any more
};

class DriveWrites {
 public:
  // `exitPrepared`: the service is about to end.
  DriveWrites(const std::atomic<PsidRevert>& psidRevertState, const std::atomic<bool>& exitPrepared)
      : psidRevertState_(psidRevertState), exitPrepared_(exitPrepared) {}

  // Called by DriveWrite. False: nothing may be written now.
  bool Begin();
  void End();

  // Before the system is asked to restart or shut down. False: it must not be, since a drive is
  // being written, or the system hasn't answered the last time. After true, nothing is written
  // until the system has refused, or has had two minutes from its consent on.
  bool AcceptPowerOff();
  void OnPowerOffAnswered(bool accepted);

  // Nothing begins any more. Returns when what is being written has come to its end.
  void Cease();

 private:
  bool IsWriting() const;

  const std::atomic<PsidRevert>& psidRevertState_;
  const std::atomic<bool>& exitPrepared_;

  std::mutex mutex_;
  int running_ = 0;
  bool hasCeased_ = false;
  bool isAsked_ = false;                      // the system owes its answer
  std::optional<mac::Deadline> isGoingDown_;  // until then
};

// One write, for as long as it lives. Empty: it must not begin.
class DriveWrite {
 public:
  explicit DriveWrite(DriveWrites& writes) : writes_(writes.Begin() ? &writes : nullptr) {}
  ~DriveWrite() {
    if (writes_ != nullptr) writes_->End();
  }
  DriveWrite(const DriveWrite&) = delete;
  DriveWrite& operator=(const DriveWrite&) = delete;

  explicit operator bool() const { return writes_ != nullptr; }

 private:
  DriveWrites* const writes_;
};
