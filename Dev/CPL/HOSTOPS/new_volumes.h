// What formatting, creating and resizing partitions have in common.
//
// The disk utility cannot make every volume as the user wants it in one command. Such a volume is
// made under a temporary name, found again by that name in the disk's volume list, and finished:
// renamed, then converted to APFS or made anew with the chosen allocation unit size. Nothing is
// undone when a step fails. Every function waits for the programs that it starts, and changes
// nothing more once the disk has left; the operation then fails.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Dev/CPL/HOSTOPS/administrator.h"
#include "Dev/CPL/HOSTOPS/changed_disk.h"
#include "Dev/CPL/HOSTOPS/disk_utility.h"
#include "Dev/CPL/disk.h"

// True when the disk utility ended with status 0; else it is logged.
bool _RunDiskPartitionCommands(const ChangedDisk& disk, const Command& command);

// "ORV" and six digits of the clock, differing from every text in `taken`.
std::string _CreateTempNameWithTime(const Command& taken = {});

struct NewExFatOrApfsPartition {
  std::string temporaryName;
  std::string finalName;
  std::string allocationSize;  // of an exFAT volume: decimal, in KiB
  std::string device;          // "disk4s2", once the volume has been found
};
using NewVolumes = std::vector<NewExFatOrApfsPartition>;

// Whether each is of a file system that can be made. Asked before the disk is touched.
bool CanBeMade(const std::vector<CPLNewVolume>& volumes);

// Finds new volumes on a disk and sets their `device`. Those that don't appear are removed from
// `volumes`, and the result is false. Of several volumes only those of the given file system count;
// null: a single volume that was formatted, known by its name alone.
bool _GetExfatOrJHFSVolList(const ChangedDisk& disk, NewVolumes& volumes,
                            const wchar_t* fileSystem);

// Gives found JHFS+ volumes their final names and converts them. False when any step failed; the
// other volumes are finished all the same.
bool _ConvertJhfsToApfs(const ChangedDisk& disk, const NewVolumes& volumes);

// Gives found exFAT volumes their final names and allocation unit sizes; asks for administrator
// rights. A refusal is a success without those sizes, as `allocationSizeSet` tells, and so is a
// volume that somebody uses by then.
bool _CreateExfatVolWithAlocSize(const ChangedDisk& disk, const NewVolumes& volumes,
                                 bool& allocationSizeSet);

// Waits up to a minute for so many APFS containers that are meant and have a mounted volume.
using MeantContainer = std::function<bool(const CPLVolumeInfo& container)>;
bool _CheckIfApfsFound(const ChangedDisk& disk, int count, const MeantContainer& isMeant);

// As AskAdministrator, for something that is done to partitions of this disk. NotAsked also when
// the disk was divided anew before he answered: their names are those of others by now.
Answer AskAdministrator(const ChangedDisk& disk, const PrivilegedStep& step,
                        mac::AuthorizationRef& rights);

// Formats a new exFAT volume with allocation units of that many bytes. It keeps the units that it
// has when somebody uses it by now, or has stored something there. Failed also when he can't store
// anything there in the end.
enum class Units { Set, Kept, Failed };
Units SetUnits(const ChangedDisk& disk, const mac::AuthorizationRef& rights,
               const std::string& device, const std::string& name, const std::string& unitSize);

// Several new volumes as part of one command, and what is left to do for them afterwards.
class VolumesToCreate {
 public:
  // Adds file system, name and size of each volume to `command`.
  VolumesToCreate(const ChangedDisk& disk, const std::vector<CPLNewVolume>& volumes,
                  eCPLOSVersion version, Command& command);

  // Once the command has run. `operation` is named in log records. False when a volume could not be
  // finished, or an APFS volume was never mounted.
  bool Finish(const char* operation, const ChangedDisk& disk, bool& allocationSizeSet);

 private:
  const std::vector<mac::io_service_t> before_;  // partitions that aren't new
  NewVolumes exFat_, jhfs_;
  int apfs_ = 0;  // also those that begin as JHFS+
};
