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
#include "mac/registry.h"

struct PartitionPlace {
  uint64_t offset = 0, size = 0;  // 0: any
};

// Any thread may call.
class ToldLayouts {
 public:
  // Whether an order that names the disk by its number alone may mean this one: not when another
  // disk was told last under that number.
  bool MayMean(unsigned char number, const mac::io_service_t& disk) const;

  // Of the partition, or container, with this name. What the order itself says, `ordered`, counts
  // before any layout of the disk was told, or when it is just what the last answer has shown.
  // When no answer has shown the partition, this is a place where nothing can lie, and the order is
  // refused.
  PartitionPlace PlaceOf(unsigned char disk, const std::string& name, PartitionPlace ordered) const;

  // Who is told with a failure may order the same again without another look: then what he has seen
  // before keeps its place. `disk` had the number before the layout was read; none: nothing was
  // shown.
  void Remember(const DISK_INFO& layout, const mac::io_service_t& disk, bool withFailure);

 private:
  using Places = std::map<std::string, PartitionPlace>;
  struct Told {
    mac::io_service_t disk;
    Places places, last;  // `last`: of the last answer, also with a failure
  };
  static Places PlacesOn(const DISK_INFO& disk);

  mutable std::mutex mutex_;
  std::map<unsigned char, Told> disks_;  // by number
};
