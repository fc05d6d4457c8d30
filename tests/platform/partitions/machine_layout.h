// The disks of the whole machine, as one text for each drive.

#pragma once

#include <map>
#include <string>

// What a user asked for: "exfat Films/32K 1024, apfs{Work, Notes} 2048" - partitions in order, with
// allocation unit sizes that were chosen, and sizes in MiB.
std::string LayoutOf(const std::string& drive);

// Everything that a command could change on each drive but the one named: places, identities,
// contents, mount points.
std::map<std::string, std::string> AllBut(const std::string& drive);
