// New partition tables for whole disks.

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/CPL/HOSTOPS/new_volumes.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"

namespace {

constexpr char kNewVolume[] = "NewVolume";

// From this size on a disk gets a GPT table, whose first partition is the system's.
constexpr unsigned long long kLargeDisk = 2'001'000'000'000;

bool SetAllocationSize(const ChangedDisk& disk, const std::string& device) {
  mac::AuthorizationRef rights;
  return AskAdministrator(disk, kSetAllocationSize, rights) == Answer::Granted &&
         SetUnits(disk, rights, device, kNewVolume, "131072") == Units::Set;
}

}  // namespace

bool CPLDiskImplMac::InitializeAndFormatDisk(unsigned char diskNumber, unsigned long long size) {
  const char* scheme = size >= kLargeDisk ? "GPT" : "MBR";
  const ChangedDisk disk(diskNumber);
  return disk.MayBeEmptied() &&
         disk.Run({"partitionDisk", DiskName(diskNumber), scheme, "ExFAT", kNewVolume, "0b"});
}

bool CPLDiskImplMac::SetAllocationSizeForDisk(unsigned char diskNumber, unsigned long long size) {
  const ChangedDisk disk(diskNumber);
  const mac::Value list =
      DiskUtilityList(__func__, L"physical disks", {"list", "-plist", DiskName(diskNumber)});
  const std::string device = list["AllDisks"][size >= kLargeDisk ? 2 : 1].asString();
  if (!disk.MayBeEmptied() || !disk.Holds(device)) return false;
  if (SetAllocationSize(disk, device)) return true;
  TP_LOG(kDiskModule, Failure, L"Setting allocation block size to 128KB failed");
  return false;
}

bool CPLDiskImplMac::CreatePartitions(unsigned char diskNumber, const std::wstring& scheme,
                                      const std::vector<CPLNewVolume>& volumes,
                                      bool& allocationSizeSet) try {
  const ChangedDisk disk(diskNumber);
  Command command = {"partitionDisk", DiskName(diskNumber), tp_strutils::WideToUTF8(scheme)};
  VolumesToCreate created(disk, volumes, _GetMacOSVersion(), command);
  if (!CanBeMade(volumes) || !disk.MayBeEmptied() || !_RunDiskPartitionCommands(disk, command)) {
    TP_LOG(kDiskModule, Failure, L"Executing Create Partitions Command Failed");
    return false;
  }
  return created.Finish(__func__, disk, allocationSizeSet);
} catch (const std::exception& error) {
  TP_LOG(kDiskModule, Failure, L"Creating partitions failed: " << error.what());
  return false;
}
