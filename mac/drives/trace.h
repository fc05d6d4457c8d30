// A drive's small file of its own, `disks/DRIVE.log`: its last 1000 commands and its counters of
// use. So a command that changes nothing writes nothing to the machine's database.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// The dispatcher notes each command that reaches a drive; a bridge also the one that it unpacked.
// `road`: "scsi", "ata", "nvme", "read", "pci". Never data.
void Note(const std::string& drive, const std::string& road, const Bytes& command,
          std::uint64_t length, const std::string& outcome);

// All of them, the oldest first: "time", "road", "command", "length", "outcome".
Value Trace(const std::string& drive);

struct Use {
  std::uint64_t sectorsRead = 0, sectorsWritten = 0;  // of 512 bytes
  std::uint64_t reads = 0, writes = 0;                // commands
};
Use UseOf(const std::string& drive);
void Count(const std::string& drive, const Use& more);
void RestartUse(const std::string& drive);  // all zero

std::uint64_t HoursOn(const Drive&);  // power-on hours: option `hours` and the time since
std::uint64_t Written(const Drive&);  // 512-byte units: option `written` and what came since

}  // namespace mac::drives
