// Which drive has which index. A drive keeps its index for the life of the process, also while it
// is away, and nobody else gets it: requests, records and queued updates name drives by it.
//
// A drive is known by the registry entry of its disk, for as long as it stays. When it comes back
// it is known by its serial number and model.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct Identity {
  std::string serialNumber, model;

  bool operator==(const Identity& other) const {
    return serialNumber == other.serialNumber && model == other.model;
  }
};

// Whether there is still such an entry. They are never used again.
bool IsInRegistry(uint64_t entry);

// Used by one thread at a time.
class Places {
 public:
  // The drive with this disk. None: it is a new one.
  std::optional<unsigned> Find(uint64_t disk) const;
  // The index for a new drive: its old one, if it was away, or else one that nobody has had. When
  // all are taken, that of the drive that has been away for the longest time. None: none is away.
  std::optional<unsigned> Give(uint64_t disk, const std::optional<Identity>& drive);
  // A drive that was away is back with this disk.
  void PutBack(unsigned index, uint64_t disk, const Identity& drive) {
    places_[index] = {disk, drive, scan_};
  }

  // Who has the index, also while it is away. Memory cards and flash drives are nobody: they often
  // share their serial numbers.
  std::optional<Identity> Who(unsigned index) const;

  // Each scan begins, and tells which drives are there.
  void BeginScan() { ++scan_; }
  void See(unsigned index) { places_[index].lastSeen = scan_; }

 private:
  struct Place {
    uint64_t disk = 0;
    std::optional<Identity> drive;
    unsigned long lastSeen = 0;  // in which scan
  };

  std::vector<Place> places_;  // by index
  unsigned long scan_ = 0;
};
