// The disk that an operation changes.
//
// Disk numbers are reused, and with them the names of partitions and containers: a drive that comes
// while another leaves takes over all of them, in the middle of an operation, too. So an operation
// makes one of these first and changes the disk through it alone. Once that drive has left, nothing
// is changed any more, whatever bears its names: the disk utility, too, only knows names, so it is
// ended in the middle of its work. As long as there is such an object, its disk can't be taken
// offline, and so isn't sent away or emptied.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mac/registry.h"

// The disk utility's arguments, each as one text.
using Command = std::vector<std::string>;

class ChangedDisk {
 public:
  explicit ChangedDisk(unsigned int number);
  ~ChangedDisk();
  ChangedDisk(const ChangedDisk&) = delete;
  ChangedDisk& operator=(const ChangedDisk&) = delete;

  // As from the start on. Off while a dialog is open, which may be for a day.
  void KeepOnline(bool isKept) const;
  static bool IsBeingChanged(unsigned int number);  // by anybody in this process

  int Number() const { return static_cast<int>(number_); }
  bool IsThere() const;

  std::vector<mac::io_service_t> Partitions() const;
  // The one that has this name, or holds the APFS container of this name. None for a single APFS
  // volume: the disk utility would take its whole container.
  mac::io_service_t PartitionOf(const std::string& bsdName) const;
  bool Holds(const std::string& bsdName) const { return bool(PartitionOf(bsdName)); }

  // Whether what lies on the whole disk, or on such a partition, may go: not for the one that the
  // Mac runs from or its user works from.
  bool MayBeEmptied() const;
  bool MayBeEmptied(const std::string& bsdName) const;

  // Runs the disk utility to its end. True when its exit status was 0.
  bool Run(const Command& command) const { return StatusOf(command) == 0; }
  // None when it could not be started, or the disk has left meanwhile. Serves the run loop of the
  // calling thread.
  std::optional<int> StatusOf(const Command& command) const;

 private:
  unsigned int number_;
  mac::io_service_t entry_;
};
