// New partition tables for whole disks.

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/CPL/HOSTOPS/new_volumes.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"

namespace {

constexpr char kNewVolume[] = "NewVolume";

// From this size on a disk gets a GPT table, whose first partition is the system's.
constexpr unsigned long long kLargeDisk = 2'001'000'000'000;

bool SetAllocationSize(const std::string& device) {
  const mac::io_service_t medium = MediumOf(device);
  mac::AuthorizationRef rights;
  if (AskAdministrator(kSetAllocationSize, rights) != Answer::Granted) return false;
  if (MediumOf(device) != medium) return false;
  if (FormatExFat(rights, device, kNewVolume, "131072")) return true;
  TP_LOG(kDiskModule, Failure, L"AuthorizationExecuteWithPrivileges failed");
  return false;
}

}  // namespace

bool CPLDiskImplMac::InitializeAndFormatDisk(unsigned char diskNumber, unsigned long long size) {
  const char* scheme = size >= kLargeDisk ? "GPT" : "MBR";
  return runDiskUtil({"partitionDisk", DiskName(diskNumber), scheme, "ExFAT", kNewVolume, "0b"})
      .has_value();
}

bool CPLDiskImplMac::SetAllocationSizeForDisk(unsigned char diskNumber, unsigned long long size) {
  const mac::Value list =
      DiskUtilityList(__func__, L"physical disks", {"list", "-plist", DiskName(diskNumber)});
  const std::string device = list["AllDisks"][size >= kLargeDisk ? 2 : 1].asString();
  if (device.empty() || !runDiskUtil({"unmount", device})) return false;

  const bool set = SetAllocationSize(device);
  if (MountAgain(device) && set) return true;
  TP_LOG(kDiskModule, Failure, L"Setting allocation block size to 128KB failed");
  return false;
}

bool CPLDiskImplMac::CreatePartitions(unsigned char diskNumber, const std::wstring& scheme,
                                      const std::vector<CPLNewVolume>& volumes,
                                      bool& allocationSizeSet) try {
  Command command = {"partitionDisk", DiskName(diskNumber), tp_strutils::WideToUTF8(scheme)};
  VolumesToCreate created(volumes, _GetMacOSVersion(), command);
  if (!_RunDiskPartitionCommands(command)) {
    TP_LOG(kDiskModule, Failure, L"Executing Create Partitions Command Failed");
    return false;
  }
  return created.Finish(__func__, diskNumber, allocationSizeSet);
} catch (const std::exception& error) {
  TP_LOG(kDiskModule, Caught, L"Creating partitions failed: " << error.what());
  return false;
}
