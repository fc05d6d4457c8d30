// Which drive has which index. A drive keeps its index for the life of the process, also while it
// is away, and nobody else gets it: requests, records and queued updates name drives by it.
//
// A drive is known by the registry entry of its disk, for as long as it stays. Then it is known by
// its serial number and model.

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
  void PutBack(unsigned index, uint64_t disk) { places_[index] = {disk, std::nullopt, scan_}; }

  // Who a drive is that has left. Memory cards and flash drives are nobody: they often share their
  // serial numbers.
  void Remember(unsigned index, const std::optional<Identity>& drive);
  std::optional<Identity> Remembered(unsigned index) const;
  bool AnyRemembered() const;

  // Each scan begins, and tells which drives are there.
  void BeginScan() { ++scan_; }
  void See(unsigned index) { PutBack(index, places_[index].disk); }

 private:
  struct Place {
    uint64_t disk = 0;
    std::optional<Identity> drive;  // once it isn't listed any more
    unsigned long lastSeen = 0;     // in which scan
  };

  std::vector<Place> places_;  // by index
  unsigned long scan_ = 0;
};
