// The disks of the whole machine, as one text for each drive.

#pragma once

#include <algorithm>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "mac/disks/state.h"

namespace disk_layouts {

using namespace mac::disks;

inline State Present() {
  State state;
  mac::machine::Read([&](mac::machine::Database& database) { state = Load(database); });
  return state;
}

inline std::vector<PartitionRow*> InOrder(State& state, const std::string& drive) {
  std::vector<PartitionRow*> partitions = state.On(drive, kUserArea);
  std::sort(partitions.begin(), partitions.end(),
            [](auto* left, auto* right) { return left->start < right->start; });
  return partitions;
}

inline std::string NameOf(const VolumeRow& volume) {
  std::string text = volume.name;
  for (const std::string& flag : volume.flags) {
    if (flag.rfind("block=", 0) != 0) continue;
    text += "/" + std::to_string(std::stoull(flag.substr(6)) / 1024) + "K";
  }
  if (volume.mount.empty() && volume.name != "EFI") text += " (not mounted)";
  return text;
}

}  // namespace disk_layouts

// What a user asked for: "exfat Films/32K 1024, apfs{Work, Notes} 2048" - partitions in order, with
// allocation unit sizes that were chosen, and sizes in MiB.
inline std::string LayoutOf(const std::string& drive) {
  using namespace disk_layouts;
  State state = Present();
  std::string text;
  for (const PartitionRow* partition : InOrder(state, drive)) {
    if (!text.empty()) text += ", ";
    std::string names;
    for (const VolumeRow* volume :
         state.VolumesOn(partition->container ? partition->container : partition->id)) {
      names += (names.empty() ? "" : ", ") + NameOf(*volume);
      if (!partition->container) text += volume->kind + " ";
    }
    text += partition->container ? "apfs{" + names + "}" : names;
    text += " " + std::to_string(partition->size / kMiB);
  }
  return text;
}

// Everything that a command could change on each drive but the one named: places, identities,
// contents, mount points.
inline std::map<std::string, std::string> AllBut(const std::string& drive) {
  using namespace disk_layouts;
  State state = Present();
  std::map<std::string, std::string> drives;
  for (const DriveRow& row : state.drives) {
    if (row.name == drive) continue;
    std::ostringstream text;
    text << row.scheme << " " << row.owner << " " << row.arrivals;
    for (const PartitionRow* partition : InOrder(state, row.name)) {
      text << "\n"
           << partition->id << " " << partition->number << " " << partition->content << " "
           << partition->size << " at " << partition->start;
      for (const VolumeRow* volume :
           state.VolumesOn(partition->container ? partition->container : partition->id)) {
        text << "\n  " << volume->uuid << " " << volume->kind << " " << NameOf(*volume) << " "
             << volume->used << " on " << volume->mount << " since " << volume->mounted;
      }
    }
    drives[row.name] = text.str();
  }
  return drives;
}
