// What the machine shows of its drives: the entries of the device registry, and among them the
// media with their BSD names. All of it follows from the state.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "mac/disks/drive_table.h"
#include "mac/disks/state.h"

namespace mac::disks {

// A medium: whatever has a BSD name. It points into the state that it was made from.
struct Medium {
  enum Level { Disk, Partition, Container, Volume, Snapshot };  // in the order in which they appear

  Level level = Disk;
  std::string name, whole;  // "disk3s1", "disk3"
  unsigned unit = 0;
  int number = 0;  // on the whole disk; 0: that disk itself
  std::uint64_t size = 0;
  std::string content;
  const DriveRow* drive = nullptr;
  const PartitionRow* partition = nullptr;  // of a container and its volumes: the first store
  const VolumeRow* volume = nullptr;        // the file system that can be read here
  std::int64_t container = 0;               // that this is, lies in, or is a store of
  bool again = false;                       // a container disk's entry below its second store

  bool Whole() const { return number == 0; }
  bool Mounts() const;             // and not only its snapshot
  std::string MountPoint() const;  // "": not mounted
};

struct Node {
  std::string key, parent;  // keys are the same as long as the thing itself is
  std::string className, drive;
  Value properties = Value::dictionary();
  std::optional<Medium> medium;
};

// Parents before their children.
std::vector<Node> TreeOf(const State&);

const DrivePlan& PlanOf(const DriveRow&);
// Disk arbitration's description, without what was changed by hand.
Value Describe(const Medium&);

}  // namespace mac::disks
