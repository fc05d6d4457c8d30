/*
 * One set of device texts for the process: the first `SoleChange` at a drive holds it until
 * destroyed, and later ones are refused without waiting.
 */
#include "Dev/BL/PORTLOGIC/sole_change.h"

#include <mutex>
#include <set>

#include "Dev/BL/PORTLOGIC/relinks.h"

namespace {

std::mutex s_mutex;
std::set<std::string> s_changing;

bool Begin(const std::string& device) {
  const std::lock_guard lock(s_mutex);
  return s_changing.insert(device).second;
}

}  // namespace

// A drive without a device text can't be told from others, so it is never refused.
SoleChange::SoleChange(const ISILDevIndex* drive)
    : device_(drive ? DeviceOf(*drive) : ""), isSole_(device_.empty() || Begin(device_)) {}

SoleChange::~SoleChange() {
  // The entry belongs to the one that came first.
  if (!isSole_) return;
  const std::lock_guard lock(s_mutex);
  s_changing.erase(device_);
}
