// What lies on the disks, for programs that show or change it: tables, partitions, containers,
// volumes, mounts, and who owns a raw node.
//
// Disks are named as people name them: a BSD name ("disk3s1"), the same behind "/dev/" (or
// "/dev/r"), a mount point, or a volume's UUID. A container is named by its container disk or by
// any of its store partitions.
//
// A change that cannot be made throws Refused and changes nothing. Each is one change of the
// machine; several belong together when they are made inside one machine::Change, which a Refused
// that leaves it undoes as a whole. New volumes are mounted, and their mount points stand, once the
// outermost change has ended.

#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace mac::disks {

struct Refused : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// ---- What there is ----

struct Volume {
  std::string uuid, name, kind;  // kind: "apfs", "hfs", "msdos", "exfat", "ntfs"
  std::string role;              // "System", "Data", ...; "": none
  std::string mountPoint;        // "": not mounted
  std::uint64_t used, free;      // of an APFS volume: `free` is what its container has left
  bool encrypted, locked, readOnly;
};

struct Disk {
  std::string name;              // "disk3s1"
  std::string whole;             // "disk3"; of an APFS volume the container disk
  std::string content;           // the table's scheme, or the partition's type; "": none
  std::uint64_t size;            // of a container disk and its volumes: the container's ceiling
  bool physical;                 // a drive's own whole disk: neither container disk nor image
  std::string container;         // container disk that this is, lies in, or is a store of; or ""
  std::optional<Volume> volume;  // none: no readable file system
  bool Whole() const { return name == whole; }
};

struct Container {
  std::string disk;
  std::uint64_t ceiling, free;  // sum of the stores; what the volumes have not in use
  bool fusion;
  std::vector<Disk> stores, volumes;
  std::uint64_t smallest,
      largest;  // what it can be resized to: bytes in use; size and free space behind
};

std::vector<Disk> All();                            // by unit number, then by number on the disk
std::optional<Disk> Find(const std::string& disk);  // none: no such disk
std::vector<Disk> PartsOf(
    const std::string& disk);  // partitions or APFS volumes, without snapshots
std::optional<Container> ContainerOf(const std::string& disk);  // of anything that belongs to it
std::vector<std::vector<Disk>> VolumeGroupsOf(const std::string& disk);  // the container's

// ---- Changing it ----

enum class Scheme { Mbr, Gpt };
enum class FileSystem { ExFat, Hfs, Apfs };  // Apfs: a container with one volume
struct NewVolume {
  FileSystem system;
  std::string name;
  std::uint64_t size;  // 0: all that is left
};

// A new table on a whole disk; GPT begins with an EFI partition. What was there has gone.
void Divide(const std::string& disk, Scheme, const std::vector<NewVolume>&);

// The partition keeps its number, place and size and gets a new, empty volume; a container in it
// goes.
void Erase(const std::string& partition, FileSystem, const std::string& name);
void Remove(const std::string& partition);

void DeleteContainer(const std::string& container);  // its store partitions go, too
// The store partition stays and holds a new volume; with Apfs the disk number stays as well.
void ReplaceContainer(const std::string& container, FileSystem, const std::string& name);
void ConvertToContainer(const std::string& partition);  // HFS+ becomes APFS, same name and files
// Size 0 grows it over the free space behind. Otherwise it shrinks, and `behind` follow it.
void ResizeContainer(const std::string& container, std::uint64_t size,
                     const std::vector<NewVolume>& behind = {});

void Rename(const std::string& volume, const std::string& name);  // the mount point follows
// Both do nothing when it is so already. Refused: locked, or no volume; a file is in use.
enum class Access { Full, ReadOnly };  // as long as it is mounted
void Mount(const std::string& volume, Access = Access::Full);
void Unmount(const std::string& volume);

// Empties an unmounted volume: new name, new UUID, `blockSize` bytes to a block. Stays unmounted.
void Format(const std::string& volume, const std::string& name, std::uint64_t blockSize);

// ---- Raw nodes of whole disks, as administrator ----

void SetNodeOwner(const std::string& node, const std::string& user);
// One read, handed to the drive as it is. Bytes read, or -errno.
std::int64_t ReadNode(const std::string& node, std::uint64_t offset, void* data,
                      std::size_t length);

}  // namespace mac::disks
