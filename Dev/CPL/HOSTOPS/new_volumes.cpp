#include "Dev/CPL/HOSTOPS/new_volumes.h"

#include <algorithm>
#include <charconv>
#include <chrono>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/folder.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/clock.h"
#include "mac/disks.h"
#include "mac/process.h"

using namespace std::chrono_literals;
using tp_strutils::WideToUTF8;

namespace {

bool Rename(const ChangedDisk& disk, const NewExFatOrApfsPartition& volume) {
  return disk.Run({"rename", volume.device, volume.finalName});
}

// In bytes; "" for a size that exFAT doesn't have: all are powers of two, up to 32 MiB.
std::string UnitSizeOf(const NewExFatOrApfsPartition& volume) {
  constexpr uint64_t kLargest = 32 * 1024;
  const std::string& text = volume.allocationSize;
  const char* end = text.data() + text.size();
  uint64_t size = 0;
  const auto [rest, error] = std::from_chars(text.data(), end, size);
  const bool powerOfTwo = size > 0 && (size & (size - 1)) == 0;
  const bool valid = error == std::errc() && rest == end && powerOfTwo && size <= kLargest;
  return valid ? std::to_string(size * 1024) : "";
}

// Tries for a while: the system may still be looking at a volume that was just made.
bool Soon(const ChangedDisk& disk, const std::function<bool()>& step) {
  for (int attempt = 0; attempt < 6 && disk.IsThere(); ++attempt) {
    mac::Sleep(attempt == 0 ? 1s : 3s);
    if (step()) return true;
  }
  return false;
}

// Whether a read-only volume holds nothing but what the system puts on each one by itself.
bool IsEmpty(const std::string& device) {
  const Folder top(CPLDiskImplMac().GetMountPointFromVolString(device));
  mac::StatFs volume;
  if (!top || !mac::fstatfs(top.descriptor(), volume)) return false;
  if (volume.f_mntfromname != "/dev/" + device || !volume.readOnly) return false;
  const std::vector<std::string> names = top.List();
  return errno == 0 && std::all_of(names.begin(), names.end(), [](const std::string& name) {
           const std::string owner = name.rfind("._", 0) == 0 ? name.substr(2) : name;
           return owner == ".fseventsd" || owner == ".Spotlight-V100" || owner == ".Trashes";
         });
}

// False for a volume that is in use, or on which somebody has stored something. It is mounted
// read-only for the look, so that nobody can do so after it. He may mount it anew while the system
// keeps it from being unmounted: so each attempt begins with a look.
bool UnmountEmpty(const ChangedDisk& disk, const std::string& device) {
  if (!disk.Run({"unmount", device})) {
    TP_LOG_AS("_CreateExfatVolWithAlocSize", kDiskModule, Failure,
              L"UnMounting failed for: " << device);
    return false;
  }
  disk.Run({"mount", "readOnly", device});
  bool isEmpty = false;
  const auto unmount = [&] {
    isEmpty = IsEmpty(device);
    return disk.Run({"unmount", device});
  };
  return Soon(disk, unmount) && isEmpty;
}

bool IsReadOnly(const std::string& device) {
  const std::vector<mac::StatFs> volumes = mac::getmntinfo();
  return std::any_of(volumes.begin(), volumes.end(), [&](const mac::StatFs& volume) {
    return volume.f_mntfromname == "/dev/" + device && volume.readOnly;
  });
}

// Mounting changes nothing about a volume that is still mounted from the look, since somebody has
// opened it.
bool MountForUse(const ChangedDisk& disk, const std::string& device) {
  return Soon(disk, [&] {
    if (IsReadOnly(device)) disk.Run({"unmount", device});
    return disk.Run({"mount", device}) && !IsReadOnly(device);
  });
}

bool FormatExFat(const ChangedDisk& disk, const mac::AuthorizationRef& rights,
                 const std::string& device, const std::string& name, const std::string& unitSize) {
  mac::NSTask formatter;
  if (!disk.IsThere() || !mac::AuthorizationExecuteWithPrivileges(
                             rights, kSetAllocationSize.tool,
                             {"-R", "-v", name, "-b", unitSize, "/dev/r" + device}, &formatter)) {
    TP_LOG_AS("SetAllocationSize", kDiskModule, Failure,
              L"AuthorizationExecuteWithPrivileges failed");
    return false;
  }
  formatter.waitUntilExit();
  return formatter.terminationStatus() == 0;
}

}  // namespace

bool _RunDiskPartitionCommands(const ChangedDisk& disk, const Command& command) {
  const std::optional<int> status = disk.StatusOf(command);
  if (!status) {
    TP_LOG(kDiskModule, Failure, L"Executing Disk Partitions Command Failed");
  } else if (*status != 0) {
    TP_LOG(kDiskModule, Failure, L"Executing Disk Partition task failed to terminate");
  }
  return status == 0;
}

std::string _CreateTempNameWithTime(const Command& taken) {
  std::string name;
  do {
    // The digits that change fastest come first.
    const int64_t microseconds = mac::Now().time_since_epoch().count();
    const std::string digits = std::to_string(microseconds % 10'000'000'000);
    name = "ORV" + std::string(digits.rbegin(), digits.rend()).substr(0, 6);
  } while (std::find(taken.begin(), taken.end(), name) != taken.end());
  return name;
}

bool CanBeMade(const std::vector<CPLNewVolume>& volumes) {
  return std::all_of(volumes.begin(), volumes.end(), [](const CPLNewVolume& volume) {
    return std::get<1>(volume) == L"ExFAT" || std::get<1>(volume) == L"APFS";
  });
}

bool _GetExfatOrJHFSVolList(const ChangedDisk& disk, NewVolumes& volumes,
                            const wchar_t* fileSystem) {
  auto isMissing = [](const NewExFatOrApfsPartition& volume) { return volume.device.empty(); };
  auto find = [&](NewExFatOrApfsPartition& volume, const std::vector<CPLVolumeInfo>& present) {
    for (const CPLVolumeInfo& entry : present) {
      if (fileSystem && entry.fileSystem != fileSystem) continue;
      if (WideToUTF8(entry.volumeName) != volume.temporaryName) continue;
      volume.device = WideToUTF8(entry.bsdName);
      return;
    }
  };
  for (int attempt = 0; attempt < 3; ++attempt) {
    mac::Sleep(2s);
    std::vector<CPLVolumeInfo> present;
    CPLDiskImplMac().GetDiskVolumeList(present, disk.Number(), true, false);
    for (NewExFatOrApfsPartition& volume : volumes) find(volume, present);
    if (std::none_of(volumes.begin(), volumes.end(), isMissing)) return true;
  }
  volumes.erase(std::remove_if(volumes.begin(), volumes.end(), isMissing), volumes.end());
  TP_LOG(kDiskModule, Failure,
         (fileSystem ? L"Failed to get new partitions list after Initialization of disk"
                     : L"Failed to get new partitions mount point for Format Command"));
  return false;
}

bool _ConvertJhfsToApfs(const ChangedDisk& disk, const NewVolumes& volumes) {
  bool done = true;
  for (const NewExFatOrApfsPartition& volume : volumes) {
    if (!Rename(disk, volume)) {
      TP_LOG(kDiskModule, Failure,
             L"Disk Rename and Set Allocation Unit Size failed for: " << volume.device);
      done = false;
    }
    if (!_RunDiskPartitionCommands(disk, {"apfs", "convert", volume.device})) {
      TP_LOG(kDiskModule, Failure, L"Executing Create Partitions Command Failed");
      done = false;
    }
  }
  return done;
}

bool _CreateExfatVolWithAlocSize(const ChangedDisk& disk, const NewVolumes& volumes,
                                 bool& allocationSizeSet) {
  allocationSizeSet = false;
  bool renamed = true;
  for (const NewExFatOrApfsPartition& volume : volumes) {
    if (Rename(disk, volume)) continue;
    TP_LOG(kDiskModule, Failure, L"Disk Rename failed for: " << volume.device);
    renamed = false;
  }
  if (!renamed) {
    TP_LOG(kDiskModule, Failure, L"Disk Rename failed for one of the partition");
    return false;
  }

  NewVolumes chosen;
  std::copy_if(volumes.begin(), volumes.end(), std::back_inserter(chosen),
               [](const NewExFatOrApfsPartition& volume) { return !UnitSizeOf(volume).empty(); });
  if (chosen.empty()) return disk.IsThere();

  mac::AuthorizationRef rights;
  const Answer answer = AskAdministrator(disk, kSetChosenAllocationSize, rights);
  if (answer != Answer::Granted) return answer == Answer::Refused;
  bool allSet = chosen.size() == volumes.size();
  for (const NewExFatOrApfsPartition& volume : chosen) {
    const Units units = SetUnits(disk, rights, volume.device, volume.finalName, UnitSizeOf(volume));
    if (units == Units::Failed) return false;
    allSet = allSet && units == Units::Set;
  }
  allocationSizeSet = allSet;
  return true;
}

bool _CheckIfApfsFound(const ChangedDisk& disk, int count, const MeantContainer& isMeant) {
  auto fits = [&](const CPLVolumeInfo& entry) {
    return !entry.apfsVolumes.empty() && isMeant(entry);
  };
  for (int attempt = 0; attempt < 20 && disk.IsThere(); ++attempt) {
    std::vector<CPLVolumeInfo> present;
    CPLDiskImplMac().GetDiskVolumeList(present, disk.Number(), true, false);
    if (std::count_if(present.begin(), present.end(), fits) >= count) return true;
    mac::Sleep(3s);
  }
  TP_LOG(kDiskModule, Failure, L"Failed to mount the APFS partition after format");
  return false;
}

Answer AskAdministrator(const ChangedDisk& disk, const PrivilegedStep& step,
                        mac::AuthorizationRef& rights) {
  const std::vector<mac::io_service_t> before = disk.Partitions();
  disk.KeepOnline(false);
  const Answer answer = AskAdministrator(step, rights);
  disk.KeepOnline(true);
  return disk.Partitions() == before ? answer : Answer::NotAsked;
}

Units SetUnits(const ChangedDisk& disk, const mac::AuthorizationRef& rights,
               const std::string& device, const std::string& name, const std::string& unitSize) {
  const bool isEmpty = UnmountEmpty(disk, device);
  const bool isFormatted = isEmpty && FormatExFat(disk, rights, device, name, unitSize);
  const bool isMounted = MountForUse(disk, device);
  if (isMounted && !isEmpty) return Units::Kept;
  return isMounted && isFormatted ? Units::Set : Units::Failed;
}

VolumesToCreate::VolumesToCreate(const ChangedDisk& disk, const std::vector<CPLNewVolume>& volumes,
                                 eCPLOSVersion version, Command& command)
    : before_(disk.Partitions()) {
  for (const auto& [wideName, fileSystem, size, allocationSize] : volumes) {
    const std::string name = WideToUTF8(wideName), temporary = _CreateTempNameWithTime(command);
    const std::string bytes = std::to_string(size) + "b";
    if (fileSystem == L"ExFAT") {
      command.insert(command.end(), {"exfat", temporary, bytes});
      exFat_.push_back({temporary, name, WideToUTF8(allocationSize), ""});
      continue;
    }
    ++apfs_;
    if (fileSystem == L"APFS" && version <= macOS10_14) {
      command.insert(command.end(), {"jhfs+", temporary, bytes});
      jhfs_.push_back({temporary, name, "", ""});
    } else {
      command.insert(command.end(), {"apfs", name, bytes});
    }
  }
}

bool VolumesToCreate::Finish(const char* operation, const ChangedDisk& disk,
                             bool& allocationSizeSet) {
  auto failed = [&](const wchar_t* text) {
    TP_LOG_AS(operation, kDiskModule, Failure, text);
    return false;
  };
  if (!jhfs_.empty()) {
    const bool allFound = _GetExfatOrJHFSVolList(disk, jhfs_, L"hfs");
    const bool converted = _ConvertJhfsToApfs(disk, jhfs_);
    if (!allFound) return failed(L"Failed to Convert JHFS+ partitions to APFS partitions");
    if (!converted) return failed(L"Failed to Format JHFS+ partition to APFS partition");
  }
  allocationSizeSet = true;
  if (!exFat_.empty()) {
    const bool allFound = _GetExfatOrJHFSVolList(disk, exFat_, L"exfat");
    const bool finished = _CreateExfatVolWithAlocSize(disk, exFat_, allocationSizeSet);
    allocationSizeSet = allocationSizeSet && allFound;
    if (!finished) return failed(L"Setting Allocation Unit Size Failed to Execute");
  }
  const auto isNew = [&](const CPLVolumeInfo& container) {
    const mac::io_service_t partition = disk.PartitionOf(WideToUTF8(container.bsdName));
    return std::find(before_.begin(), before_.end(), partition) == before_.end();
  };
  return apfs_ == 0 || _CheckIfApfsFound(disk, apfs_, isNew) ||
         failed(L"Failed to mount back the APFS partition");
}
