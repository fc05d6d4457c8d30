// Deleting partitions, and growing or shrinking APFS containers.

#include <algorithm>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/CPL/HOSTOPS/new_volumes.h"
#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/logger.h"
#include "mac/property_list.h"

namespace {

bool Failed(const char* operation, const std::string& text) {
  TP_LOG_AS(operation, kDiskModule, Failure, text);
  return false;
}

// Up to macOS 10.15 a deleted container leaves a JHFS+ volume in its place.
bool DeletePlaceholder(const ChangedDisk& disk, const std::string& temporaryName) {
  NewVolumes placeholder = {{temporaryName, "NONAME", "", ""}};
  if (!_GetExfatOrJHFSVolList(disk, placeholder, L"hfs")) {
    return Failed("DeletePartition", "Error is getting the updated mount point");
  }
  const auto& [_, name, allocationSize, device] = placeholder.front();
  return _RunDiskPartitionCommands(disk, {"eraseVolume", "free", name, device}) ||
         Failed("DeletePartition", "Failed to delete JHFS+ partition : " + device);
}

bool Delete(const ChangedDisk& disk, const std::string& partition,
            const std::wstring& fileSystem) try {
  const std::string temporaryName = _CreateTempNameWithTime();
  const bool isContainer = fileSystem == L"APFS";
  const bool leavesVolume = isContainer && CPLDiskImplMac::_GetMacOSVersion() <= macOS10_15;
  Command command = {"eraseVolume", "free", temporaryName, partition};
  if (isContainer) command = {"apfs", "deleteContainer", partition};
  if (leavesVolume) command.push_back(temporaryName);

  if (!disk.MayBeEmptied(partition) || !_RunDiskPartitionCommands(disk, command)) {
    return Failed("DeletePartition", "Executing Delete Partition Command Failed");
  }
  return !leavesVolume || DeletePlaceholder(disk, temporaryName);
} catch (const std::exception& error) {
  return Failed("DeletePartition", std::string("Deleting a partition failed: ") + error.what());
}

bool IsContainer(const mac::io_service_t& partition) {
  return mac::IORegistryEntryCreateCFProperty(partition, "Content").asString() == kAPFSContainer;
}

// Whether just one of them lies in an extended partition, which the registry doesn't list.
bool AreApart(const ChangedDisk& disk, const mac::io_service_t& one,
              const mac::io_service_t& other) {
  constexpr unsigned kMBR = 0, kFirstLogical = 5;
  const auto isLogical = [](const mac::io_service_t& partition) {
    return mac::IORegistryEntryCreateCFProperty(partition, "Partition ID").asUInt() >=
           kFirstLogical;
  };
  unsigned scheme = kMBR;
  CPLDiskImplMac().GetDiskPartitionType(static_cast<unsigned long>(disk.Number()), &scheme);
  return scheme == kMBR && isLogical(one) != isLogical(other);
}

// Only the space right behind a container is of use to it, up to the border of an extended
// partition.
bool LiesRightBehind(const ChangedDisk& disk, const mac::io_service_t& container,
                     const mac::io_service_t& partition) {
  const auto base = [](const mac::io_service_t& entry) {
    return mac::IORegistryEntryCreateCFProperty(entry, "Base").asUInt();
  };
  const std::vector<mac::io_service_t> all = disk.Partitions();
  return base(container) < base(partition) && !AreApart(disk, container, partition) &&
         std::none_of(all.begin(), all.end(), [&](const mac::io_service_t& other) {
           return base(container) < base(other) && base(other) < base(partition);
         });
}

bool Grow(const ChangedDisk& disk, const std::string& container) {
  return (disk.Holds(container) &&
          _RunDiskPartitionCommands(disk, {"APFS", "resizeContainer", container, "0"})) ||
         Failed("ResizePartition", "Executing Resize Partition Command Failed");
}

}  // namespace

bool CPLDiskImplMac::GetPartitionSupportShrinkSize(unsigned char, unsigned int,
                                                   const std::string& container,
                                                   unsigned long long& smallest,
                                                   unsigned long long& largest) {
  std::optional<std::string> output;
  if (IsDiskIdentifier(container)) {
    output = runDiskUtil({"APFS", "resizeContainer", container, "limits", "-plist"});
  }
  int error = 0;
  const mac::Value limits = mac::CFPropertyListCreateWithData(output.value_or(""), &error);
  if (limits.kind() != mac::Value::Dictionary) {
    return Failed(__func__,
                  "Failed to parse property list of resize limits, err: " + std::to_string(error));
  }
  smallest = limits["MinimumSizeNoGuard"].asUInt();
  largest = limits["MaximumSize"].asUInt();
  return true;
}

bool CPLDiskImplMac::ResizePartition(unsigned char diskNumber, unsigned int,
                                     const std::string& container, unsigned long long, bool) {
  return Grow(ChangedDisk(diskNumber), container);
}

bool CPLDiskImplMac::DeletePartition(unsigned char diskNumber, unsigned int,
                                     const std::string& partition, const std::wstring& fileSystem) {
  return Delete(ChangedDisk(diskNumber), partition, fileSystem);
}

bool CPLDiskImplMac::DeleteAndReSizePartition(unsigned int diskNumber, unsigned char,
                                              std::string& grownContainer, unsigned long long,
                                              unsigned char, std::string& deletedPartition,
                                              std::wstring& deletedFileSystem, bool alreadyFree) {
  const ChangedDisk disk(diskNumber);
  // Nothing is deleted for what cannot grow over it.
  const mac::io_service_t grown = disk.PartitionOf(grownContainer);
  const bool helps =
      IsContainer(grown) &&
      (alreadyFree || LiesRightBehind(disk, grown, disk.PartitionOf(deletedPartition)));
  return (helps && (alreadyFree || Delete(disk, deletedPartition, deletedFileSystem)) &&
          Grow(disk, grownContainer)) ||
         Failed(__func__, "Delete and Resize Partition failed");
}

bool CPLDiskImplMac::ResizeAndCreatePartitions(unsigned int diskNumber, unsigned int,
                                               std::string& container, unsigned long long,
                                               unsigned long long newSize,
                                               std::vector<CPLNewVolume> volumes,
                                               bool& allocationSizeSet) try {
  const ChangedDisk disk(diskNumber);
  Command command = {"APFS", "resizeContainer", container, std::to_string(newSize) + "b"};
  VolumesToCreate created(disk, volumes, _GetMacOSVersion(), command);
  if (!CanBeMade(volumes) || !disk.Holds(container) || !_RunDiskPartitionCommands(disk, command)) {
    return Failed(__func__, "Executing Resize and Creating Partition Command Failed");
  }
  return created.Finish(__func__, disk, allocationSizeSet);
} catch (const std::exception& error) {
  return Failed(__func__, std::string("Resizing a container failed: ") + error.what());
}
