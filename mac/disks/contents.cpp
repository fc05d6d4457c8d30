/*
 * Fills a State with the partitions and volumes that a drive carries, either from its DrivePlan or
 * as the one volume of the secure area. FillDrive() walks the plan, adds rows through AddPlanned()
 * and AddVolume(), and then has NumberDisks() assign units, from which NameVolumes() derives
 * repeatable UUIDs. The drive must already have its row in the State, since the lookups are
 * dereferenced unchecked.
 */
#include "mac/disks/contents.h"

#include <algorithm>
#include <cstdio>
#include <random>

#include "mac/disks/drive_table.h"
#include "mac/disks/picture.h"
#include "mac/disks/units.h"

namespace mac::disks {
namespace {

constexpr char kSecureName[] = "ORVENDA";

std::string NewUuid() {
  std::random_device random;
  char text[40];
  std::snprintf(text, sizeof text, "%08X-%04X-4%03X-A%03X-%04X%08X", random(), random() & 0xFFFF,
                random() & 0xFFF, random() & 0xFFF, random() & 0xFFFF, random());
  return text;
}

// The volumes that a machine has from the start can be told by their ids.
std::string PlannedUuid(const State& state, unsigned unit, int number) {
  char text[40];
  // Unit 3 and number 1 give D15C0000-0000-4000-8000-000000030001. If a volume has this UUID
  // already, a random one keeps the two apart.
  std::snprintf(text, sizeof text, "D15C0000-0000-4000-8000-%08X%04X", unit, number & 0xFFFF);
  for (const VolumeRow& volume : state.volumes) {
    if (volume.uuid == text) return NewUuid();
  }
  return text;
}

void NameVolumes(State& state, const DriveRow& drive) {
  for (const PartitionRow& partition : state.partitions) {
    if (partition.drive != drive.name) continue;
    // A container has a disk number of its own, filed under its partition's id; other partitions
    // go by the number of the user area. That number must be there, or at() throws.
    const auto container = drive.units.find(std::to_string(partition.id));
    const bool contained = container != drive.units.end();
    const unsigned unit = contained ? container->second : drive.units.at(kUserArea);
    for (VolumeRow* volume : state.VolumesOn(partition.id)) {
      volume->uuid = PlannedUuid(state, unit, contained ? volume->number : partition.number);
    }
  }
}

void AddPlanned(State& state, const DriveRow& drive, const PartitionPlan& plan,
                std::int64_t& container) {
  const std::uint64_t size = plan.size ? plan.size : EndOfRoom(drive.size) - plan.start;
  PartitionRow& partition =
      state.AddPartition({0, drive.name, plan.area, plan.number, plan.start, size, plan.content});
  if (partition.content == content::kApfsStore) {
    // The first APFS store founds the container and later stores of the same plan join it, as the
    // second one of `fusion` does.
    if (!container) container = partition.id;
    partition.container = container;
  }
  for (const VolumePlan& planned : plan.volumes) {
    VolumeRow& volume = AddVolume(state, partition, planned.kind, planned.name);
    volume.role = planned.role;
    volume.flags = Words(planned.flags);
    // A quarter of the partition is in use, shared evenly: 4 GiB with two volumes gives 512 MiB
    // each.
    volume.used = partition.size / 4 / plan.volumes.size();
  }
}

}  // namespace

VolumeRow& AddVolume(State& state, const PartitionRow& partition, const std::string& kind,
                     const std::string& name) {
  VolumeRow volume;
  volume.uuid = NewUuid();
  volume.partition = partition.Place();
  if (partition.container) {
    // One above the highest, so gaps are not filled: after 1 and 3 comes 4.
    volume.number = 1;
    for (const VolumeRow* other : state.VolumesOn(volume.partition)) {
      volume.number = std::max(volume.number, other->number + 1);
    }
  }
  volume.kind = kind;
  volume.name = name;
  volume.used = kMiB;
  state.volumes.push_back(volume);
  return state.volumes.back();
}

void FillDrive(State& state, const std::string& name) {
  DriveRow& drive = *state.Drive(name);
  const DrivePlan& plan = *PlanOf(drive.pattern);
  drive.scheme = plan.scheme;
  std::int64_t container = 0;
  for (const PartitionPlan& partition : plan.partitions) {
    AddPlanned(state, drive, partition, container);
  }
  // A drive that is not shown gets no disk numbers here, and its volumes keep their random UUIDs.
  if (!drive.shown) return;
  NumberDisks(Now()->state, state);
  NameVolumes(state, drive);
}

void EmptyDrive(State& state, const std::string& drive) {
  // The rows are asked for anew in each round, as a removal may invalidate the pointers of the
  // last one. The secure area stays.
  while (!state.On(drive, kUserArea).empty()) {
    state.RemovePartition(state.On(drive, kUserArea)[0]->id);
  }
  state.Drive(drive)->scheme.clear();
}

void FillSecureArea(State& state, const std::string& drive) {
  const std::uint64_t size = EndOfRoom(state.Drive(drive)->size) - kMiB;
  auto rows = state.On(drive, kSecureArea);
  // Calling this again only adjusts the size, so the volume and its UUID survive.
  if (!rows.empty()) {
    rows[0]->size = size;
    return;
  }
  const PartitionRow& partition =
      state.AddPartition({0, drive, kSecureArea, 1, kMiB, size, content::kData});
  AddVolume(state, partition, "msdos", kSecureName).flags = {"readonly"};
}

std::uint64_t EndOfRoom(std::uint64_t diskSize) {
  // Below 3 MiB the end is fixed at 2 MiB: a partition that starts at 1 MiB then has 1 MiB, and
  // the subtraction cannot wrap, not even for a size of 0.
  return diskSize < 3 * kMiB ? 2 * kMiB : diskSize - kMiB;
}

}  // namespace mac::disks
