// Drives, partitions and volumes of the machine, as its tables hold them. All that registry, disk
// arbitration and mounts show follows from these rows (mac/disks/tree.h), so a change is an edit of
// them and nothing else (mac/disks/picture.h).
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "mac/machine/machine.h"

namespace mac::disks {

inline constexpr std::uint64_t kSector = 512, kMiB = 1 << 20;

// Areas of a drive that hold partitions. Only the drive `fusion` has a second disk.
inline constexpr char kUserArea[] = "user", kSecureArea[] = "secure", kSecondDisk[] = "second";

struct DriveRow {
  std::string name, kind, pattern;  // pattern: name of its row in the table of drives
  bool attached = false;
  std::map<std::string, unsigned> units;  // by area, or by a container's id; the last ones

  bool shown = false;      // the disk is there, and not only the device
  std::string area;        // which one is shown; "": a disk with nothing on it
  std::uint64_t size = 0;  // of the area that is shown
  std::string scheme;      // of the user's area: the table's content, "" without one
  std::string vendor, product, serial;
  std::set<std::string> plain;  // classes in whose place a plain IOService stands
  std::string owner = "root";   // of the raw nodes
  std::int64_t arrivals = 0;    // moves when it is attached or unplugged: what was due for a
                                // former stay finds another number

  bool operator==(const DriveRow&) const;
};

struct PartitionRow {
  std::int64_t id = 0;
  std::string drive, area;
  int number = 0;
  std::uint64_t start = 0, size = 0;
  std::string content;
  std::int64_t container = 0;  // id of the container's first store; 0: no store
  std::uint64_t total = 0;     // said to have; 0: its size

  std::uint64_t End() const { return start + size; }
  std::uint64_t Total() const { return total ? total : size; }
  std::int64_t Place() const { return container ? container : id; }  // VolumeRow::partition
  bool operator==(const PartitionRow&) const;
};

inline constexpr char kMountedReadOnly[] = "viewed";  // a volume's flag that its next mount clears

struct VolumeRow {
  std::string uuid;
  std::int64_t partition = 0;  // or container
  int number = 0;              // in the container; 0: the partition itself
  std::string name, kind, role;
  std::uint64_t used = 0;
  std::set<std::string> flags;
  std::string mount;         // "": not mounted. Below the machine's folder when it has no "/" first
  std::int64_t mounted = 0;  // grows with each mount

  bool Is(const char* flag) const { return flags.count(flag) != 0; }
  bool IsReadOnly() const;  // always, or as long as it is mounted
  std::string MountPoint() const;
  bool HasFolder() const;  // below /Volumes; the others are parts of the Mac itself
  bool Holds(const std::string& path) const;  // its mount point, or what lies below
  bool operator==(const VolumeRow&) const;
};

struct State {
  std::vector<DriveRow> drives;          // in the order in which the machine met them
  std::vector<PartitionRow> partitions;  // by id
  std::vector<VolumeRow> volumes;

  bool operator==(const State&) const;

  DriveRow* Drive(const std::string& name);
  PartitionRow* Partition(std::int64_t id);
  VolumeRow* Volume(const std::string& uuid);
  const DriveRow* Drive(const std::string& name) const;
  const PartitionRow* Partition(std::int64_t id) const;
  const VolumeRow* Volume(const std::string& uuid) const;

  std::vector<VolumeRow*> VolumesOn(std::int64_t partitionOrContainer);
  std::vector<const VolumeRow*> VolumesOn(std::int64_t partitionOrContainer) const;
  std::vector<PartitionRow*> StoresOf(std::int64_t container);
  std::vector<const PartitionRow*> StoresOf(std::int64_t container) const;
  std::uint64_t Ceiling(std::int64_t container) const;
  std::uint64_t Used(std::int64_t partitionOrContainer) const;
  std::uint64_t Total(const VolumeRow&) const;  // of its file system, or its container
  std::uint64_t Free(const VolumeRow&) const;

  // Of a partition in this area, shown or not.
  std::vector<PartitionRow*> On(const std::string& drive, const std::string& area);

  PartitionRow& AddPartition(PartitionRow);  // gives it an id that no other has had
  void RemovePartition(std::int64_t id);     // with its volumes; a container goes whole
  void RemoveVolumes(std::int64_t partitionOrContainer);

 private:
  friend State Load(machine::Database&);
  std::int64_t lastPartition_ = 0;
};

std::set<std::string> Words(const std::string& text);  // that blanks stand between

State Load(machine::Database&);
void Save(machine::Database&, const State& before, const State& after);  // the rows that differ

}  // namespace mac::disks
