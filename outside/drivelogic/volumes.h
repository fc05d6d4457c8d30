// The volumes of this Mac, as far as its user may have files on them.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/folder.h"
#include "mac/disks.h"

struct Volume {
  std::string device;      // "disk3s1"
  uint64_t id = 0;         // its registry entry
  std::string mountPoint;  // "/Volumes/Data"
  std::string home;        // this user's home folder, if it lies here; else empty
};

// What a device name stands for: a volume, or all those on a whole disk. Callers know an APFS
// container by its disk alone.
//
// Device names are dealt out again when a drive has left. Registry entries never are, so a place
// that is kept can be asked whether it is still the same.
struct Place {
  std::string device;
  uint64_t id = 0;
  std::vector<Volume> volumes;  // the mounted ones

  explicit operator bool() const { return !volumes.empty(); }
  bool IsThere() const;  // with all its volumes, each mounted where it was
};

Place FindPlace(const std::string& device);

// The volume on which a file or folder lies.
Place PlaceOfPath(const std::string& path);

// That of an open folder, whatever lies in its place by now. Nothing: it has gone.
mac::StatFs VolumeOf(const Folder& folder);
