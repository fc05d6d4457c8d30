/*
 * Answers questions about disks and carries out the changes that a disk utility offers. Queries
 * take one picture from Now() and translate its media into Disk values, so a result is consistent
 * in itself. Changes to partitions mostly go through Rebuild(): open files are gathered first,
 * then, within one change, the request is checked against the current picture, the State is edited
 * and new volumes are mounted. What is not allowed is thrown as Refused with a text for the
 * caller. Media are found by name, while partitions are carried from the check to the edit by id.
 */
#include "mac/disks/layout.h"

#include <algorithm>
#include <cerrno>

#include "mac/disks/contents.h"
#include "mac/disks/folders.h"
#include "mac/disks/mounting.h"
#include "mac/disks/picture.h"
#include "mac/drives/drive.h"

namespace mac::disks {
namespace {

// kBlock is what partition sizes are rounded down to.
constexpr std::uint64_t kBlock = 4096, kEfiSize = 209715200;
constexpr std::size_t kMostOnMbr = 4;

// ---- Showing ----

std::optional<Volume> VolumeOf(const Picture& now, const Medium& medium) {
  if (!medium.volume) return {};
  const VolumeRow& row = *medium.volume;
  return Volume{row.uuid,
                row.name,
                row.kind,
                row.role,
                medium.MountPoint(),
                row.used,
                now.state.Free(row),
                row.Is("encrypted"),
                row.Is("locked"),
                row.IsReadOnly()};
}

Disk Shown(const Picture& now, const Entry& entry) {
  const Medium& medium = *entry.medium;
  // A container's disk is whole too, but not physical, as its level is not Disk; neither is an
  // attached image.
  const bool physical = medium.level == Medium::Disk && PlanOf(*medium.drive).road != Road::Image;
  const Entry* container = nullptr;
  if (medium.container) {
    // The units of a drive map a container's id, written as text, to its disk number: 5 gives
    // "disk5". at() throws for a container that has no number.
    container = now.ByName(
        "disk" + std::to_string(medium.drive->units.at(std::to_string(medium.container))));
  }
  return {medium.name,          medium.whole, medium.content,
          medium.size,          physical,     container ? container->medium->name : "",
          VolumeOf(now, medium)};
}

template <class Fits>
std::vector<Disk> Select(const Picture& now, Fits fits) {
  std::vector<Disk> disks;
  for (const Entry* entry : now.Media()) {
    if (fits(*entry->medium)) disks.push_back(Shown(now, *entry));
  }
  return disks;
}

// The reference points into the picture, so the caller must hold its PicturePtr for as long as it
// is used.
const Entry& Known(const Picture& now, const std::string& disk) {
  const Entry* entry = now.Find(disk);
  if (!entry) throw Refused("Could not find disk: " + disk);
  return *entry;
}

// ---- What may be changed ----
//
// Files in use are looked up before a change begins: that takes long, and others wait meanwhile.

void CheckUse(const Picture& now, const OpenFiles& files,
              const std::vector<const VolumeRow*>& volumes) {
  for (const VolumeRow* volume : volumes) {
    // A volume that has no medium in this picture skips the fault, but is still checked for open
    // files.
    const Entry* disk = now.MediumOf(volume->uuid);
    if (disk && machine::Fault("volume.unmount", {disk->medium->name})) {
      throw Refused(volume->name + " could not be unmounted");
    }
    if (files.On(*volume)) throw Refused(volume->name + " is in use");
  }
}

// Neither the start-up disk nor a medium that cannot be written.
void CheckDrive(const Picture& now, const DriveRow& drive) {
  if (PlanOf(drive).readOnly || drive.area != kUserArea) throw Refused("The disk is read-only");
  // All partitions of the drive are searched, and not only those to be changed: with a volume
  // mounted at "/", even the EFI partition beside it is refused.
  for (const PartitionRow& partition : now.state.partitions) {
    if (partition.drive != drive.name) continue;
    for (const VolumeRow* volume : now.state.VolumesOn(partition.id)) {
      if (volume->mount == "/") throw Refused("The start-up disk cannot be changed");
    }
  }
}

// Whether what lies on these partitions of one drive may go.
void CheckPartitions(const Picture& now, const OpenFiles& files, const DriveRow& drive,
                     const std::vector<const PartitionRow*>& partitions) {
  CheckDrive(now, drive);
  std::vector<const VolumeRow*> volumes;
  for (const PartitionRow* partition : partitions) {
    // Looked up by Place(), since AddVolume() files volumes under it. The volumes are gathered
    // first, so CheckUse() comes after every read-only refusal.
    for (const VolumeRow* volume : now.state.VolumesOn(partition->Place())) {
      if (volume->IsReadOnly()) throw Refused(volume->name + " is read-only");
      volumes.push_back(volume);
    }
  }
  CheckUse(now, files, volumes);
}

void CheckPartition(const Picture& now, const OpenFiles& files, const PartitionRow& partition) {
  CheckPartitions(now, files, *now.state.Drive(partition.drive), {&partition});
}

const PartitionRow& PartitionOf(const Picture& now, const std::string& disk) {
  const Medium& medium = *Known(now, disk).medium;
  if (!medium.partition) throw Refused(disk + " is a whole disk");
  return *medium.partition;
}

const PartitionRow& HfsPartitionOf(const Picture& now, const std::string& disk) {
  const PartitionRow& partition = PartitionOf(now, disk);
  if (partition.content != content::kHfs) throw Refused(disk + " holds no HFS+ volume");
  return partition;
}

const PartitionRow& StoreOf(const Picture& now, const std::string& container) {
  const Medium& medium = *Known(now, container).medium;
  // The container's id is the id of the partition that founded it, so this leads to the first
  // store. The name of a store or of a volume inside works as well, as these media carry the same
  // id.
  if (!medium.container) throw Refused(container + " is no APFS container");
  return *now.state.Partition(medium.container);
}

// ---- Making ----

struct FileSystemRow {
  FileSystem system;
  const char *content, *kind;
};
// MakePartition() takes the value of the enum as index, so the rows must stand in the order of
// FileSystem.
constexpr FileSystemRow kFileSystems[] = {{FileSystem::ExFat, content::kData, "exfat"},
                                          {FileSystem::Hfs, content::kHfs, "hfs"},
                                          {FileSystem::Apfs, content::kApfsStore, "apfs"}};

// Adds the partition with a new, empty volume on it, or in a new container.
PartitionRow& MakePartition(State& state, PartitionRow partition, FileSystem system,
                            const std::string& name) {
  const FileSystemRow& row = kFileSystems[static_cast<int>(system)];
  partition.content = row.content;
  // RemakePartition() passes the old row, whose container must not live on in the new partition.
  partition.container = 0;
  partition.total = 0;
  PartitionRow& made = state.AddPartition(partition);
  // Must come before AddVolume(), which reads `container` to decide where the volume belongs and
  // whether it gets a number.
  if (system == FileSystem::Apfs) made.container = made.id;
  AddVolume(state, made, row.kind, name);
  return made;
}

// The same place and number, but another thing: its registry entry is new.
PartitionRow& RemakePartition(State& state, std::int64_t id, FileSystem system,
                              const std::string& name) {
  // A copy, because the row itself goes with RemovePartition().
  const PartitionRow old = *state.Partition(id);
  state.RemovePartition(id);
  return MakePartition(state, old, system, name);
}

int FreeNumber(State& state, const std::string& drive) {
  // The lowest number not in use: with 1 and 3 taken it is 2. The secure area does not count.
  std::set<int> taken;
  for (const PartitionRow* row : state.On(drive, kUserArea)) taken.insert(row->number);
  int number = 1;
  while (taken.count(number)) ++number;
  return number;
}

// Lays volumes one behind the other from `start`, none beyond `end`.
void MakePartitions(State& state, const std::string& drive, std::uint64_t start, std::uint64_t end,
                    const std::vector<NewVolume>& volumes) {
  for (const NewVolume& volume : volumes) {
    // Compared first, as the unsigned difference would wrap when nothing is left.
    const std::uint64_t room = end > start ? end - start : 0;
    // Size 0 takes all that is left, and a size beyond the room is cut to it. With start at 201
    // MiB and end at 8191 MiB, a volume of size 0 gets 7990 MiB. Anything that follows such a
    // volume finds less than 1 MiB and is refused.
    const std::uint64_t size = (volume.size ? std::min(volume.size, room) : room) / kBlock * kBlock;
    if (size < kMiB) throw Refused("There is no room for " + volume.name);
    MakePartition(state, {0, drive, kUserArea, FreeNumber(state, drive), start, size, ""},
                  volume.system, volume.name);
    start += size;
  }
  const bool mbr = state.Drive(drive)->scheme == content::kMbrScheme;
  // Counts the partitions that were there before as well, so it can only be judged when all are
  // made.
  if (mbr && state.On(drive, kUserArea).size() > kMostOnMbr) {
    throw Refused("A master boot record holds four partitions");
  }
}

// Takes number 1 and the room from 1 MiB to 201 MiB without looking, so the drive must be empty.
// Divide() starts the other volumes right behind it.
void MakeEfiPartition(State& state, const std::string& drive) {
  const PartitionRow& efi =
      state.AddPartition({0, drive, kUserArea, 1, kMiB, kEfiSize, content::kEfi});
  AddVolume(state, efi, "msdos", "EFI");
}

// Where the free space right behind a partition ends.
std::uint64_t EndOfGap(const State& state, const PartitionRow& partition) {
  // On `sata`, partition 5 ends at 1829765120 and the room at 2146435072, which leaves a gap of
  // 302 MiB. Partition 4 has partition 5 directly behind it and a gap of 0.
  std::uint64_t end = EndOfRoom(state.Drive(partition.drive)->size);
  for (const PartitionRow& other : state.partitions) {
    const bool behind = other.drive == partition.drive && other.area == partition.area &&
                        other.start >= partition.End();
    if (behind) end = std::min(end, other.start);
  }
  // Never less than the partition's own end, so callers can subtract End() without wrapping.
  return std::max(end, partition.End());
}

// One change: what `check` allows is edited, and the volumes that are new get mounted.
void Rebuild(const std::function<std::string(const Picture&, const OpenFiles&)>& check,
             const std::function<void(State&)>& edit) {
  const OpenFiles files;
  machine::Change([&](machine::Database&) {
    // Held until the end, because MountByItself() compares with the state before the edit to tell
    // which volumes are new.
    PicturePtr before = Now();
    // Checked inside the change, against the state that is about to be edited; `check` also
    // returns the name of the drive whose volumes are to be mounted.
    const std::string drive = check(*before, files);
    Edit(edit);
    MountByItself(drive, &before->state);
  });
}

// The same for one partition, which `find` knows by the name that the caller has for it.
void RebuildPartition(const PartitionRow& (*find)(const Picture&, const std::string&),
                      const std::string& disk,
                      const std::function<void(State&, std::int64_t id)>& edit) {
  // Set by the check and read by the edit, which sees a State and not the Picture in which names
  // are looked up. The order in Rebuild() guarantees that it is set.
  std::int64_t id = 0;
  Rebuild(
      [&](const Picture& now, const OpenFiles& files) {
        const PartitionRow& partition = find(now, disk);
        CheckPartition(now, files, partition);
        id = partition.id;
        return partition.drive;
      },
      [&](State& state) { edit(state, id); });
}

}  // namespace

std::vector<Disk> All() {
  return Select(*Now(), [](const Medium&) { return true; });
}

std::optional<Disk> Find(const std::string& disk) {
  PicturePtr now = Now();
  const Entry* entry = now->Find(disk);
  return entry ? std::optional(Shown(*now, *entry)) : std::nullopt;
}

std::vector<Disk> PartsOf(const std::string& disk) {
  PicturePtr now = Now();
  const Entry* whole = now->Find(disk);
  if (!whole) return {};
  return Select(*now, [&](const Medium& medium) {
    // The unit ties parts to their disk, so the name of a part gives the same list as the name of
    // the whole. Volumes of a container have the container's unit and are not listed under the
    // drive that stores them.
    return medium.unit == whole->medium->unit && !medium.Whole() &&
           medium.level != Medium::Snapshot;
  });
}

std::optional<Container> ContainerOf(const std::string& disk) {
  PicturePtr now = Now();
  const Entry* entry = now->Find(disk);
  if (!entry || !entry->medium->container) return {};
  const std::int64_t id = entry->medium->container;
  const State& state = now->state;
  Container container;
  container.disk = Shown(*now, *entry).container;
  container.ceiling = state.Ceiling(id);
  // The min() keeps the result at 0 if more is in use than the ceiling allows.
  container.free = container.ceiling - std::min(container.ceiling, state.Used(id));
  container.stores = Select(*now, [&](const Medium& medium) {
    return medium.container == id && medium.level == Medium::Partition;
  });
  container.volumes = Select(*now, [&](const Medium& medium) {
    return medium.container == id && medium.level == Medium::Volume;
  });
  container.fusion = container.stores.size() > 1;
  const PartitionRow& store = *state.Partition(id);
  container.smallest = state.Used(id);
  // With a ceiling of 4 GiB, 1 GiB in use and a gap of 2 GiB behind the store, the container can
  // have from 1 to 6 GiB.
  container.largest = container.ceiling + EndOfGap(state, store) - store.End();
  return container;
}

std::vector<std::vector<Disk>> VolumeGroupsOf(const std::string& disk) {
  std::optional<Container> container = ContainerOf(disk);
  if (!container) return {};
  // At most one group comes back, which joins all system and data volumes of the container;
  // without either the list is empty.
  std::vector<Disk> group;
  for (const Disk& volume : container->volumes) {
    const std::string& role = volume.volume->role;
    if (role == "System" || role == "Data") group.push_back(volume);
  }
  if (group.empty()) return {};
  return {group};
}

void Divide(const std::string& disk, Scheme scheme, const std::vector<NewVolume>& volumes) {
  std::string drive;
  Rebuild(
      [&](const Picture& now, const OpenFiles& files) {
        const Medium& medium = *Known(now, disk).medium;
        // A container's disk is refused here, although it is whole, because it has no partition
        // table to replace.
        if (medium.level != Medium::Disk) throw Refused(disk + " is no whole disk");
        // Kept outside the lambda, since the edit needs it too.
        drive = medium.drive->name;
        std::vector<const PartitionRow*> all;
        for (const PartitionRow& partition : now.state.partitions) {
          if (partition.drive == drive && partition.area == kUserArea) all.push_back(&partition);
        }
        CheckPartitions(now, files, *medium.drive, all);
        return drive;
      },
      [&](State& state) {
        // Must come first: the new partitions take their numbers and places as if nothing else
        // were there.
        EmptyDrive(state, drive);
        DriveRow& row = *state.Drive(drive);
        const bool gpt = scheme == Scheme::Gpt;
        row.scheme = gpt ? content::kGuidScheme : content::kMbrScheme;
        // Without volumes a GPT disk gets its table only, and no EFI partition.
        const bool efi = gpt && !volumes.empty();
        if (efi) MakeEfiPartition(state, drive);
        MakePartitions(state, drive, kMiB + (efi ? kEfiSize : 0), EndOfRoom(row.size), volumes);
      });
}

void Erase(const std::string& disk, FileSystem system, const std::string& name) {
  // Place, size and number stay, but the new volume has a new UUID and so starts with a folder of
  // its own.
  RebuildPartition(PartitionOf, disk, [&](State& state, std::int64_t id) {
    RemakePartition(state, id, system, name);
  });
}

void Remove(const std::string& disk) {
  RebuildPartition(PartitionOf, disk,
                   [](State& state, std::int64_t id) { state.RemovePartition(id); });
}

void DeleteContainer(const std::string& container) {
  // A container has no row of its own, so it goes with the partition that founded it.
  RebuildPartition(StoreOf, container,
                   [](State& state, std::int64_t id) { state.RemovePartition(id); });
}

void ReplaceContainer(const std::string& container, FileSystem system, const std::string& name) {
  RebuildPartition(StoreOf, container, [&](State& state, std::int64_t id) {
    PartitionRow& made = RemakePartition(state, id, system, name);
    // Another file system than APFS leaves no container, and so no disk number to pass on.
    if (!made.container) return;
    std::map<std::string, unsigned>& units = state.Drive(made.drive)->units;
    // The new container inherits the disk number, so callers find it under the name they know.
    // This needs the entry of the old id to be still there after RemakePartition(), as at() throws
    // otherwise.
    units[std::to_string(made.id)] = units.at(std::to_string(id));
  });
}

void ConvertToContainer(const std::string& disk) {
  RebuildPartition(HfsPartitionOf, disk, [](State& state, std::int64_t id) {
    // Copied before the partition is remade, which removes the row. at(0) throws if the partition
    // has no volume.
    VolumeRow volume = *state.VolumesOn(id).at(0);
    PartitionRow& made = RemakePartition(state, id, FileSystem::Apfs, volume.name);
    // The empty volume that RemakePartition() adds makes way for the old one. That keeps its UUID,
    // by which its folder is found, so the files in it survive the conversion.
    state.RemoveVolumes(made.id);
    volume.partition = made.id;
    volume.number = 1;
    volume.kind = "apfs";
    state.volumes.push_back(volume);
  });
}

void ResizeContainer(const std::string& disk, std::uint64_t size,
                     const std::vector<NewVolume>& behind) {
  std::int64_t id = 0;
  Rebuild(
      [&](const Picture& now, const OpenFiles&) {
        // Open files are not asked about, as the volumes stay where they are; only the drive must
        // allow changes.
        const PartitionRow& store = StoreOf(now, disk);
        CheckDrive(now, *now.state.Drive(store.drive));
        id = store.id;
        return store.drive;
      },
      [&](State& state) {
        PartitionRow& store = *state.Partition(id);
        // With the store at 1 GiB, the next partition at 7 GiB and a size of 4 GiB, the store ends
        // at 5 GiB and `behind` shares the 2 GiB up to 7. Size 0 takes everything, so that nothing
        // is left for `behind`.
        const std::uint64_t end = EndOfGap(state, store), most = end - store.start;
        if (size && size < state.Used(id)) throw Refused("The container holds more than that");
        store.size = (size ? std::min(size, most) : most) / kBlock * kBlock;
        store.total = 0;
        // A copy, because the new partitions may move the rows and leave `store` dangling.
        // store.End() is worked out before the call for the same reason.
        const std::string drive = store.drive;
        MakePartitions(state, drive, store.End(), end, behind);
      });
}

void Rename(const std::string& disk, const std::string& name) {
  machine::Change([&](machine::Database&) {
    PicturePtr now = Now();
    const Medium& medium = *Known(*now, disk).medium;
    if (!medium.volume) throw Refused(disk + " is no volume");
    if (medium.volume->IsReadOnly()) throw Refused(medium.volume->name + " is read-only");
    if (machine::Fault("volume.rename", {medium.name})) throw Refused("Could not rename " + disk);
    Edit([&](State& state) {
      VolumeRow& volume = *state.Volume(medium.volume->uuid);
      volume.name = name;
      // A volume without a folder only changes its name, and no mount point is looked for.
      if (!volume.HasFolder()) return;
      // Cleared first, or the volume's own mount point would count as taken and the same name
      // again would end in " 1".
      volume.mount.clear();
      volume.mount = FreeMountPoint(state, name);
    });
  });
}

void Mount(const std::string& disk, Access access) {
  machine::Change([&](machine::Database&) {
    PicturePtr now = Now();
    if (!MountVolume(Known(*now, disk), access)) throw Refused(disk + " could not be mounted");
  });
}

void Unmount(const std::string& disk) {
  // Gathered before the change, so others do not have to wait for it.
  const OpenFiles files;
  machine::Change([&](machine::Database&) {
    PicturePtr now = Now();
    const Medium& medium = *Known(*now, disk).medium;
    if (!medium.volume) throw Refused(disk + " is no volume");
    // Unmounting what is not mounted succeeds quietly, before open files or faults are looked at.
    if (medium.MountPoint().empty()) return;
    CheckUse(*now, files, {medium.volume});
    UnmountVolumes({medium.volume->uuid});
  });
}

void Format(const std::string& disk, const std::string& name, std::uint64_t blockSize) {
  const OpenFiles files;
  machine::Change([&](machine::Database&) {
    PicturePtr now = Now();
    const PartitionRow& partition = PartitionOf(*now, disk);
    CheckPartition(*now, files, partition);
    // The volumes of a container belong to all of its stores, so a single partition of it cannot
    // be formatted.
    if (partition.container) throw Refused(disk + " belongs to a container");
    for (const VolumeRow* volume : now->state.VolumesOn(partition.id)) {
      if (!volume->mount.empty()) throw Refused(disk + " is mounted");
    }
    Edit([&](State& state) {
      // Unlike Erase() this keeps the partition's row and id and changes only what is on it.
      // Nothing is mounted afterwards. The block size is kept as a flag of the volume, such as
      // "block=4096".
      state.RemoveVolumes(partition.id);
      PartitionRow& row = *state.Partition(partition.id);
      row.content = content::kData;
      AddVolume(state, row, "exfat", name).flags = {"block=" + std::to_string(blockSize)};
    });
  });
}

void SetNodeOwner(const std::string& node, const std::string& user) {
  machine::Change([&](machine::Database&) {
    PicturePtr now = Now();
    const Entry* disk = now->DiskOfNode(node);
    if (!disk) throw Refused("No such file or directory: " + node);
    // The owner is stored with the drive, so it holds for all nodes that lead to the same one.
    const std::string drive = disk->drive;
    Edit([&](State& state) { state.Drive(drive)->owner = user; });
  });
}

std::int64_t ReadNode(const std::string& node, std::uint64_t offset, void* data,
                      std::size_t length) {
  PicturePtr now = Now();
  const Entry* disk = now->DiskOfNode(node);
  // An unknown node is told by -ENOENT, and not by Refused as in SetNodeOwner(). No change is
  // opened, so reading does not hold up others.
  return disk ? drives::Read(disk->drive, offset, data, length) : -ENOENT;
}

}  // namespace mac::disks
