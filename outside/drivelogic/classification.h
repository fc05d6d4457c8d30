// How much of a volume or a folder is pictures, video, audio, documents and the rest.

#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Dev/Foun/mime_types.h"
#include "outside/include/drivelogic.h"

class Classification {
 public:
  // Scans end soon after `isStopped` has been set.
  explicit Classification(const std::atomic<bool>& isStopped) : isStopped_(isStopped) {}

  // Fills in what lies at `result.path`, a device name or a folder. One scan at a time.
  eDRIVELOGIC_Err Scan(CLASSIFY_SCAN_RESULT& result);

  // What scans of whole volumes have found. A container's totals are the sum of its volumes'. None
  // unless all volumes are known. Any thread may ask.
  std::optional<std::vector<CLASSIFY_DETAILS_INFO>> Known(const std::string& device) const;
  void Forget();

 private:
  const std::atomic<bool>& isStopped_;
  const MimeTypes types_;
  mutable std::mutex mutex_;
  std::map<uint64_t, std::vector<CLASSIFY_DETAILS_INFO>> known_;  // by the volume's registry entry
};
