/*
 * Keeps one shared set of the device paths in use. A caller waits until its path has left the set,
 * then enters it; `End` takes it out and wakes the waiters.
 */
#include "Dev/ZOR/ZORCommon/drive_turn.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>

namespace {

constexpr std::chrono::seconds kLongestWait{30};

std::mutex guard;
std::condition_variable ended;
std::set<std::string> taken;

}  // namespace

bool DriveTurn::Begin(const std::string& devicePath) {
  End();
  std::unique_lock lock(guard);
  if (!ended.wait_for(lock, kLongestWait, [&] { return taken.count(devicePath) == 0; }))
    return false;
  taken.insert(devicePath);
  drive_ = devicePath;
  return true;
}

void DriveTurn::End() {
  if (!drive_) return;
  {
    const std::lock_guard lock(guard);
    taken.erase(*drive_);
  }
  drive_.reset();
  // Wakes all, since the waiters may want different paths.
  ended.notify_all();
}
