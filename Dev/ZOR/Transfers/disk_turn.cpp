#include "Dev/ZOR/Transfers/disk_turn.h"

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

bool DiskTurn::Begin(const std::string& disk) {
  End();
  std::unique_lock lock(guard);
  if (!ended.wait_for(lock, kLongestWait, [&] { return taken.count(disk) == 0; })) return false;
  taken.insert(disk);
  disk_ = disk;
  return true;
}

void DiskTurn::End() {
  if (disk_.empty()) return;
  {
    const std::lock_guard lock(guard);
    taken.erase(disk_);
  }
  disk_.clear();
  ended.notify_all();
}
