// Formatting one partition. Which command does it, and what is left to do then, depends on the file
// systems before and after and on the version of macOS: a table holds all ways.

#include <map>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/new_volumes.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"

namespace {

enum class Finish {
  SetAllocationSize,  // of the exFAT volume under the temporary name
  ConvertToAPFS,      // the JHFS+ volume under the temporary name
  EraseToExFAT,       // the same volume, then as SetAllocationSize
  AwaitAPFS,          // the container on the partition
};

// In a command of the table these stand for the words of the call.
constexpr char kPartition[] = "<partition>", kName[] = "<name>", kTemporary[] = "<temporary>";

struct Way {
  bool fromAPFS;
  const wchar_t* fileSystem;
  eCPLOSVersion newest;  // the last version that goes this way
  Command command;
  Finish finish;
  const wchar_t* notFound;
};

// clang-format off
const Way kWays[] = {
    {false, L"ExFAT", macOSOther, {"eraseVolume", "exfat", kTemporary, kPartition},
     Finish::SetAllocationSize, L"Failed to get updated volume list in Format"},
    {false, L"APFS", macOS10_14, {"eraseVolume", "jhfs+", kTemporary, kPartition},
     Finish::ConvertToAPFS, L"Failed to get JHFS+ partitions from updated volume list"},
    {false, L"APFS", macOSOther, {"eraseVolume", "apfs", kName, kPartition},
     Finish::AwaitAPFS, L"Failed to mount back the APFS partition"},
    {true, L"ExFAT", macOS10_15, {"apfs", "deleteContainer", kPartition, kTemporary},
     Finish::EraseToExFAT, L"Failed to Find the mount point of JHFS+ partition"},
    {true, L"ExFAT", macOSOther, {"apfs", "deleteContainer", kPartition, "exfat", kTemporary, "0"},
     Finish::SetAllocationSize, L"Failed to Find the mount point of ExFAT partition"},
    {true, L"APFS", macOS10_15, {"apfs", "deleteContainer", kPartition, kTemporary},
     Finish::ConvertToAPFS, L"Failed to get JHFS+ partition from updated volume list"},
    {true, L"APFS", macOSOther, {"apfs", "deleteContainer", kPartition, "apfs", kName, "0"},
     Finish::AwaitAPFS, L"Failed to mount back the APFS partition"},
};
// clang-format on

const Way* FindWay(bool fromAPFS, const std::wstring& fileSystem, eCPLOSVersion version) {
  for (const Way& way : kWays) {
    if (way.fromAPFS == fromAPFS && way.fileSystem == fileSystem && version <= way.newest) {
      return &way;
    }
  }
  return nullptr;
}

Command FillIn(Command command, const std::map<std::string, std::string>& words) {
  for (std::string& word : command) {
    const auto given = words.find(word);
    if (given != words.end()) word = given->second;
  }
  return command;
}

}  // namespace

bool CPLDiskImplMac::FormatPartition(unsigned char diskNumber,
                                     const std::wstring& currentFileSystem, unsigned int,
                                     const std::string& partition, const std::wstring& name,
                                     const std::wstring& fileSystem,
                                     const std::wstring& allocationSize,
                                     bool& allocationSizeSet) try {
  auto failed = [](const std::wstring& text) {
    TP_LOG_AS("FormatPartition", kDiskModule, Failure, text);
    return false;
  };
  allocationSizeSet = true;
  const ChangedDisk disk(diskNumber);
  const Way* way = FindWay(currentFileSystem == L"APFS", fileSystem, _GetMacOSVersion());
  if (!way || !disk.MayBeEmptied(partition)) {
    return failed(L"Executing Format Partition Command Failed");
  }

  const int64_t number =
      mac::IORegistryEntryCreateCFProperty(disk.PartitionOf(partition), "Partition ID").asInt();
  NewExFatOrApfsPartition volume = {_CreateTempNameWithTime(), tp_strutils::WideToUTF8(name),
                                    tp_strutils::WideToUTF8(allocationSize), ""};
  const Command command = FillIn(
      way->command,
      {{kPartition, partition}, {kName, volume.finalName}, {kTemporary, volume.temporaryName}});
  if (!_RunDiskPartitionCommands(disk, command)) {
    if (!way->fromAPFS) failed(L"Executing Format Partition Command Failed");
    return false;
  }

  // The partition stays in its place, whatever it holds. A container that was there before may
  // still be listed: the new one is known by its volume.
  auto isMeant = [&](const CPLVolumeInfo& container) {
    return container.partitionNumber == number &&
           (!way->fromAPFS || container.apfsVolumes.front().volumeName == name);
  };
  if (way->finish == Finish::AwaitAPFS) {
    return _CheckIfApfsFound(disk, 1, isMeant) || failed(way->notFound);
  }
  NewVolumes volumes = {volume};
  if (!_GetExfatOrJHFSVolList(disk, volumes, nullptr)) {
    allocationSizeSet = way->fromAPFS || way->finish == Finish::ConvertToAPFS;
    return failed(way->notFound);
  }
  if (way->finish == Finish::ConvertToAPFS) {
    return (_ConvertJhfsToApfs(disk, volumes) && _CheckIfApfsFound(disk, 1, isMeant)) ||
           failed(L"Failed to Format JHFS+ partition to APFS partition");
  }
  if (way->finish == Finish::EraseToExFAT &&
      !_RunDiskPartitionCommands(
          disk, {"eraseVolume", "exfat", volume.finalName, volumes.front().device})) {
    return failed(L"Failed to convert JHFS+ partition to ExFAT partition : " +
                  tp_strutils::UTF8ToWide(volumes.front().device));
  }
  const bool finished = _CreateExfatVolWithAlocSize(disk, volumes, allocationSizeSet);
  if (!allocationSizeSet && way->fromAPFS)
    failed(L"Failed to Set Allocation Unit Size to ExFAT partition");
  return finished;
} catch (const std::exception& error) {
  TP_LOG(kDiskModule, Failure, L"Formatting a partition failed: " << error.what());
  return false;
}
