/*
 * Answers the diskutil questions as property lists. Each function checks its words, looks up the
 * disk or container, builds nested dictionaries and arrays from it and prints them as its last
 * step. A question that is refused on the way therefore leaves nothing on standard output. The
 * helpers that take a Disk and return a Value double as the `show` argument of Listed.
 */
#include "mac/disks/drive_table.h"
#include "mac/programs/diskutil.h"
#include "mac/programs/program.h"

namespace mac::programs::diskutil {
namespace {

using disks::Container;
using disks::Disk;

// Turns a missing disk into a refusal, so that callers can go on without a check.
Disk Known(const std::string& id) {
  std::optional<Disk> disk = disks::Find(id);
  if (!disk) throw disks::Refused("Could not find disk: " + id);
  return *disk;
}

Container KnownContainer(const std::string& id) {
  std::optional<Container> container = disks::ContainerOf(id);
  if (!container) throw disks::Refused(id + " is not part of an APFS container");
  return *container;
}

// One disk, asked for as a property list.
const std::string& OnlyDisk(const Arguments& arguments) {
  Expect(arguments.size() == 2 && arguments[0] == "-plist");
  return arguments[1];
}

// Makes an array with what `show` returns for each disk, in the order given. No disks make an
// empty array, not a missing one.
template <class Show>
Value Listed(const std::vector<Disk>& disks, Show show) {
  Value list = Value::array();
  for (const Disk& disk : disks) list.add(show(disk));
  return list;
}

Value Name(const Disk& disk) { return disk.name; }
Value Identifier(const Disk& disk) { return Value::dictionary({{"DeviceIdentifier", disk.name}}); }

// The listing has names for the usual types of partitions, where all others tell the type itself.
std::string ContentName(const std::string& type) {
  constexpr const char* kNames[][2] = {{disks::content::kData, "Microsoft Basic Data"},
                                       {disks::content::kReserved, "Microsoft Reserved"},
                                       {disks::content::kEfi, "EFI"},
                                       {disks::content::kHfs, "Apple_HFS"},
                                       {disks::content::kApfsStore, "Apple_APFS"},
                                       {disks::content::kCoreStorage, "Apple_CoreStorage"}};
  for (const auto& [known, name] : kNames) {
    // `type` is a std::string, so this compares text. A type that is not in the table is returned
    // unchanged.
    if (type == known) return name;
  }
  return type;
}

Value ContentAndSize(const Disk& disk) {
  return Value::dictionary({{"DeviceIdentifier", disk.name},
                            {"Content", ContentName(disk.content)},
                            {"Size", disk.size}});
}

Value PhysicalDisks() {
  Value names = Value::array();
  for (const Disk& disk : disks::All()) {
    // Disks not marked physical are left out, and names are all that this answer holds.
    if (disk.physical) names.add(disk.name);
  }
  return Value::dictionary({{"WholeDisks", names}});
}

// For disk0 with disk0s1 and disk0s2, "AllDisks" has three names, the whole disk first.
// "AllDisksAndPartitions" has one entry, for disk0, whose "Partitions" describe the other two.
Value WithParts(const Disk& whole) {
  const std::vector<Disk> parts = disks::PartsOf(whole.name);
  std::vector<Disk> all = parts;
  all.insert(all.begin(), whole);
  Value details = ContentAndSize(whole);
  details.set("Partitions", Listed(parts, ContentAndSize));
  return Value::dictionary({{"AllDisks", Listed(all, Name)},
                            {"AllDisksAndPartitions", Value::array({details})},
                            {"WholeDisks", Value::array({whole.name})}});
}

Value Details(const Disk& disk) {
  Value details = Identifier(disk);
  details.set("Size", disk.size);
  // Holds for disks without a volume and for APFS; for other volumes it is replaced below.
  details.set("TotalSize", disk.size);
  if (!disk.volume) return details;
  const disks::Volume& volume = *disk.volume;
  details.set("VolumeUUID", volume.uuid);
  details.set("MountPoint", volume.mountPoint);
  if (volume.kind == "apfs") {
    details.set("CapacityInUse", volume.used);
    // APFS volumes share the space of their container, so what is free is told under this key and
    // "FreeSpace" stays 0.
    details.set("APFSContainerFree", volume.free);
    details.set("FreeSpace", 0);
    details.set("Encryption", volume.encrypted);
    // Present only with encryption, so readers must allow for a missing key.
    if (volume.encrypted) details.set("Locked", volume.locked);
  } else {
    // What the file system counts, not the size of the partition: 300 used and 700 free give 1000,
    // though the disk may have 1024.
    details.set("TotalSize", volume.used + volume.free);
    // Without a mount point the free space is told as 0, while the total above still includes it.
    details.set("FreeSpace", volume.mountPoint.empty() ? 0 : volume.free);
    details.set("Encryption", false);
  }
  return details;
}

}  // namespace

void List(const Arguments& arguments) {
  const std::string& which = OnlyDisk(arguments);
  // The word "physical" takes the place of a disk and is tested before any lookup.
  if (which == "physical") return PrintPropertyList(PhysicalDisks());
  const Disk disk = Known(which);
  // Partitions are refused, since the answer is built from the parts of a whole disk.
  if (!disk.Whole()) throw disks::Refused(which + " is no whole disk");
  PrintPropertyList(WithParts(disk));
}

void Info(const Arguments& arguments) { PrintPropertyList(Details(Known(OnlyDisk(arguments)))); }

void ListContainer(const Arguments& arguments) {
  const Container container = KnownContainer(OnlyDisk(arguments));
  Value details = Value::dictionary({{"ContainerReference", container.disk},
                                     {"CapacityCeiling", container.ceiling},
                                     {"CapacityFree", container.free},
                                     {"Fusion", container.fusion}});
  // Stores are told with their sizes, volumes below by identifier alone.
  details.set("PhysicalStores", Listed(container.stores, [](const Disk& store) {
                return Value::dictionary({{"DeviceIdentifier", store.name}, {"Size", store.size}});
              }));
  details.set("Volumes", Listed(container.volumes, Identifier));
  PrintPropertyList(Value::dictionary({{"Containers", Value::array({details})}}));
}

void ListVolumeGroups(const Arguments& arguments) {
  const std::string& id = OnlyDisk(arguments);
  // Called for its refusal only. Without it, a disk outside any container could not be told from a
  // container without groups.
  KnownContainer(id);
  Value groups = Value::array();
  for (const std::vector<Disk>& group : disks::VolumeGroupsOf(id)) {
    groups.add(Value::dictionary({{"Volumes", Listed(group, [](const Disk& disk) {
                                     // Relies on every disk in a group having a volume.
                                     return Value::dictionary({{"Role", disk.volume->role},
                                                               {"DeviceIdentifier", disk.name}});
                                   })}}));
  }
  // The groups sit in a single container entry, the same outer shape that ListContainer prints.
  PrintPropertyList(Value::dictionary(
      {{"Containers", Value::array({Value::dictionary({{"VolumeGroups", groups}})})}}));
}

void ShowLimits(const Arguments& arguments) {
  // Reached through ResizeContainer with all its words, as in "disk1 limits -plist". The flag
  // comes last here, so OnlyDisk does not fit.
  Expect(arguments.size() == 3 && arguments[1] == "limits" && arguments[2] == "-plist");
  const Container container = KnownContainer(arguments[0]);
  PrintPropertyList(Value::dictionary(
      {{"MinimumSizeNoGuard", container.smallest}, {"MaximumSize", container.largest}}));
}

}  // namespace mac::programs::diskutil
