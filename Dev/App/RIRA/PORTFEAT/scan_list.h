// Which devices wait to be scanned, and which have been announced. Commands and the threads that
// scan share it; any thread may call.

#pragma once

#include <array>
#include <deque>
#include <list>
#include <mutex>
#include <optional>
#include <string>

#include "Dev/App/RIRA/PORTFEAT/device_family.h"
#include "Dev/App/RIRA/PSSDC/rira_common.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/ZOR/ZORCommon/manager.h"

// A device that has been announced.
struct ScannedDevInfo {
  RIRACommon::DevInfo device;
  Loaded<ISILDevIndexList> found;  // by the scan of its path: its first entry is the device
};

class ScanList {
 public:
  // Queues a path. True: the caller has to start the family's thread.
  bool Arrived(DeviceFamily family, const std::string& path);

  // For the family's thread, the next path to scan. None: it must end, and the next arrival starts
  // another one.
  std::optional<std::string> Next(DeviceFamily family);

  // The family's thread has ended early, or could not be started. What waits stays.
  void Stopped(DeviceFamily family);

  // False: the device has left since `Next` named it, and nobody is to hear of it.
  bool Announce(ScannedDevInfo scanned);

  // What was announced under this path, if it was. A scan that is still to come, or under way, now
  // leads to nothing.
  std::optional<ScannedDevInfo> Left(const std::string& path);

  // The announced device with this path; null when there is none. Valid until `Left` names it.
  const ScannedDevInfo* Find(const std::string& path);

 private:
  struct Family {
    std::deque<std::string> waiting;
    bool running = false;
  };
  Family& Of(DeviceFamily family) { return families_[static_cast<size_t>(family)]; }
  std::list<ScannedDevInfo>::iterator Entry(const std::string& path);

  std::mutex mutex_;
  std::array<Family, kDeviceFamilies> families_;
  std::string inHand_;  // what is being scanned: one device at a time, of all families
  std::list<ScannedDevInfo> scanned_;
};
