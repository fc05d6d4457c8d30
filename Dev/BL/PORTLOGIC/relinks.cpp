/*
 * Keeps one table, shared by the whole process, of portable drives that were made to leave the
 * bus: how many are away now, and a record of each one that came back, with its device before and
 * after. An `Away` counts its drive for as long as it lives, and `IsBack` files the record while
 * the drive still counts. `IsNews` waits for the count to reach zero before it judges an arrival
 * or departure by the records, so that it doesn't take a drive on its way back for a new one.
 * `FindDisk` reads the same records, without waiting.
 */
#include "Dev/BL/PORTLOGIC/relinks.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

#include "Dev/Foun/device_path.h"
#include "mac/clock.h"
#include "mac/registry.h"

namespace {

struct Relink {
  std::string before, after;  // the device
  unsigned char disk;
  IPSSD::eRelinkEvent reason;  // none: it was unlocked
  bool isDepartureTold = false;
};

struct Table {
  std::mutex mutex;
  std::condition_variable changed;
  int away = 0;
  // Oldest first. None is taken out, so a departure that is repeated later still finds its own.
  std::vector<Relink> relinks;  // of drives that are back
};
Table s_table;

bool IsThunderboltDriveThere() {
  return static_cast<bool>(
      mac::IOServiceGetMatchingService(mac::IOServiceMatching("com_orvenda_driverX_Talveron")));
}

}  // namespace

// `entry_id:` counts only where `parent_id:` is missing: a parent of "0" with an entry of "57"
// gives an empty text, not "57".
std::string DeviceIn(const std::string& path) {
  auto device = DevPathValue(path, "parent_id:");
  if (!device) device = DevPathValue(path, "entry_id:");
  return device && *device != "0" ? *device : "";
}

std::string DeviceOf(const ISILDevIndex& drive) {
  return drive.DevPath() ? DeviceIn(drive.DevPath()) : "";
}

Relinks::Away::Away(const std::string& path, unsigned char disk, IPSSD::eRelinkEvent reason)
    : before_(DeviceIn(path)), disk_(disk), reason_(reason) {
  const std::lock_guard lock(s_table.mutex);
  ++s_table.away;
}

Relinks::Away::~Away() {
  const std::lock_guard lock(s_table.mutex);
  --s_table.away;
  s_table.changed.notify_all();
}

void Relinks::Away::IsBack(const std::string& path) {
  const std::lock_guard lock(s_table.mutex);
  s_table.relinks.push_back({before_, DeviceIn(path), disk_, reason_});
}

bool Relinks::IsNews(IPSSD::eDeviceEvent event, const std::string& path) {
  const bool hasLeft = event == IPSSD::eDeviceEvent_Left;
  std::unique_lock lock(s_table.mutex);
  // A drive may be away for 20 s, and then its record is read.
  const mac::Deadline limit(std::chrono::minutes(1), std::chrono::seconds(10));
  // Waiting gives up the mutex, without which neither `IsBack` nor `~Away` could get on. After the
  // limit the records decide as they are.
  while (s_table.away > 0 && limit.Left().count() > 0)
    s_table.changed.wait_for(lock, std::chrono::milliseconds(10));

  const std::string device = DeviceIn(path);
  // A drive on Thunderbolt may leave without a word of which one it was.
  if (device.empty()) return !hasLeft || !IsThunderboltDriveThere();
  // A drive relinked twice, from A to B and from B to C, has two records: the departure of B finds
  // the second, its arrival the first.
  const auto found = std::find_if(
      s_table.relinks.begin(), s_table.relinks.end(),
      [&](const Relink& relink) { return (hasLeft ? relink.before : relink.after) == device; });
  if (found == s_table.relinks.end()) return true;
  if (hasLeft) {
    // The flag changes under the mutex, so of several threads that ask about one locked drive a
    // single one hears true.
    return found->reason == IPSSD::eRelinkEvent_Lock &&
           !std::exchange(found->isDepartureTold, true);
  }
  return found->reason == IPSSD::eRelinkEvent_Revert || found->reason == IPSSD::eRelinkEvent_None;
}

std::optional<unsigned char> Relinks::FindDisk(const std::string& path) {
  const std::string device = DeviceIn(path);
  const std::lock_guard lock(s_table.mutex);
  for (const Relink& relink : s_table.relinks) {
    // Old devices only: after A to B to C, both A and B lead to the drive, but C doesn't.
    if (relink.before == device) return relink.disk;
  }
  return std::nullopt;
}
