/*
 * Keeps, under one mutex, a queue of paths for each family, the one path being scanned and the
 * devices announced. A path goes from `Arrived` through `Next` to `Announce`, which accepts it
 * only while it is still in hand. `Left` takes it out at whichever stage it is.
 */
#include "Dev/App/RIRA/PORTFEAT/scan_list.h"

#include <algorithm>
#include <utility>

bool ScanList::Arrived(DeviceFamily family, const std::string& path) {
  const std::lock_guard lock(mutex_);
  Family& own = Of(family);
  const bool isCard = family == DeviceFamily::kSdc || family == DeviceFamily::kSdxcNvme;
  const bool waits = std::count(own.waiting.begin(), own.waiting.end(), path) != 0;
  // A card's path waits once at most; a path of another family that arrives twice is queued twice.
  if (!isCard || !waits) own.waiting.push_back(path);
  // Only the arrival that turns `running` from false to true has to start a thread.
  return !std::exchange(own.running, true);
}

std::optional<std::string> ScanList::Next(DeviceFamily family) {
  const std::lock_guard lock(mutex_);
  Family& own = Of(family);
  inHand_.clear();
  if (own.waiting.empty()) {
    // Done under the same lock as the check, so no path can be queued in between and left without
    // a thread.
    own.running = false;
    return std::nullopt;
  }
  inHand_ = std::move(own.waiting.front());
  own.waiting.pop_front();
  return inHand_;
}

void ScanList::Stopped(DeviceFamily family) {
  const std::lock_guard lock(mutex_);
  Of(family).running = false;
}

bool ScanList::Announce(ScannedDevInfo scanned) {
  const std::lock_guard lock(mutex_);
  if (scanned.device.path != inHand_) return false;
  scanned_.push_back(std::move(scanned));
  return true;
}

std::optional<ScannedDevInfo> ScanList::Left(const std::string& path) {
  const std::lock_guard lock(mutex_);
  for (Family& family : families_) {
    std::deque<std::string>& waiting = family.waiting;
    waiting.erase(std::remove(waiting.begin(), waiting.end(), path), waiting.end());
  }
  if (inHand_ == path) inHand_.clear();

  const auto found = Entry(path);
  if (found == scanned_.end()) return std::nullopt;
  std::optional<ScannedDevInfo> left = std::move(*found);
  scanned_.erase(found);
  return left;
}

const ScannedDevInfo* ScanList::Find(const std::string& path) {
  const std::lock_guard lock(mutex_);
  const auto found = Entry(path);
  // List nodes stay in place, so the pointer outlives later announcements.
  return found == scanned_.end() ? nullptr : &*found;
}

std::list<ScannedDevInfo>::iterator ScanList::Entry(const std::string& path) {
  return std::find_if(scanned_.begin(), scanned_.end(),
                      [&](const ScannedDevInfo& scanned) { return scanned.device.path == path; });
}
