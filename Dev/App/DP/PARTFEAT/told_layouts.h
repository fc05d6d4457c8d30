// Where partitions lay when user interfaces were told of them last: all hear the same answers.
//
// Another program may divide a disk anew at any time, and other partitions get the old names. An
// order means the one that its user has seen, so it is carried out only where that one lay.

#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "Dev/BL/PARTLOGIC/manager.h"

struct PartitionPlace {
  uint64_t offset = 0, size = 0;  // 0: any
};

// Any thread may call.
class ToldLayouts {
 public:
  // Of the partition, or container, with this name; `unknown` before any layout of the disk was
  // told. Where nothing lies, if the last one hasn't shown it.
  PartitionPlace PlaceOf(unsigned char disk, const std::string& name, PartitionPlace unknown) const;

  // Who is told with a failure may order the same again without another look: then what he has seen
  // before keeps its place.
  void Remember(const DISK_INFO& disk, bool withFailure);

 private:
  using Places = std::map<std::string, PartitionPlace>;
  static Places PlacesOn(const DISK_INFO& disk);

  mutable std::mutex mutex_;
  std::map<unsigned char, Places> disks_;  // by number
};
