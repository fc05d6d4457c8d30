#include "mac/disks/units.h"

#include <algorithm>

#include "mac/disks/drive_table.h"

namespace mac::disks {
namespace {

// The keys of DriveRow::units that a drive needs now: its whole disks, then its containers.
std::vector<std::string> DisksOf(const State& state, const DriveRow& drive) {
  if (!drive.attached || !drive.shown) return {};
  std::vector<std::string> disks = {kUserArea}, containers;
  for (const PartitionRow& partition : state.partitions) {
    if (partition.drive != drive.name) continue;
    const bool second = partition.area == kSecondDisk;
    if (second && disks.size() == 1) disks.push_back(kSecondDisk);
    if (!second && partition.area != drive.area) continue;
    const bool logical = partition.content == content::kCoreStorage;
    if (partition.container == partition.id || logical) {
      containers.push_back(std::to_string(partition.id));
    }
  }
  disks.insert(disks.end(), containers.begin(), containers.end());
  return disks;
}

}  // namespace

void NumberDisks(const State& before, State& next) {
  std::set<unsigned> taken;
  std::vector<std::pair<DriveRow*, std::string>> waiting;
  for (DriveRow& drive : next.drives) {
    const DriveRow* old = before.Drive(drive.name);
    std::vector<std::string> had = old ? DisksOf(before, *old) : std::vector<std::string>();
    for (const std::string& disk : DisksOf(next, drive)) {
      if (std::find(had.begin(), had.end(), disk) != had.end()) {
        taken.insert(drive.units[disk]);
      } else {
        waiting.emplace_back(&drive, disk);
      }
    }
  }
  for (auto& [drive, disk] : waiting) {
    auto former = drive->units.find(disk);
    unsigned unit = former == drive->units.end() ? 0 : former->second;
    if (former == drive->units.end() || taken.count(unit)) {
      for (unit = 0; taken.count(unit);) ++unit;
    }
    drive->units[disk] = unit;
    taken.insert(unit);
  }
  // A later container may get the number of a row that has gone: it must not find a former unit.
  for (DriveRow& drive : next.drives) {
    for (auto unit = drive.units.begin(); unit != drive.units.end();) {
      const bool container = std::isdigit(static_cast<unsigned char>(unit->first[0]));
      const bool stays = !container || next.Partition(std::stoll(unit->first));
      unit = stays ? std::next(unit) : drive.units.erase(unit);
    }
  }
}

}  // namespace mac::disks
