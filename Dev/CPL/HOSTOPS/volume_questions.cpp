// Questions about single volumes: space, mount point, access, what may be put on them.

#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"
#include "mac/questions.h"

using tp_strutils::WideToMB;

namespace {

// The disk of a volume. None: the reason is logged in the name of `function`.
mac::DADiskRef OpenVolume(const char* function, const std::wstring& volume) {
  const mac::DASessionRef session = mac::DASessionCreate();
  if (!session) {
    TP_LOG_AS(function, kDiskModule, Failure,
              L"Failed to create session for disk, volume: " << volume);
    return {};
  }
  const mac::DADiskRef disk = mac::DADiskCreateFromBSDName(session, WideToMB(volume));
  if (!disk) {
    TP_LOG_AS(function, kDiskModule, Failure,
              L"Failed to create disk from bsd name, volume: " << volume);
  }
  return disk;
}

// Total and free bytes of the file system on a mounted volume.
bool MountedSpace(const mac::DADiskRef& disk, const std::wstring& volume, unsigned long long* total,
                  unsigned long long* free) {
  const mac::Value description = mac::DADiskCopyDescription(disk);
  if (!description.exists()) {
    TP_LOG_AS("GetDiskSpace", kDiskModule, Failure,
              L"Failed to copy disk description, volume: " << volume);
    return false;
  }
  const std::string mountPoint = description[mac::kDADiskDescriptionVolumePathKey].asString();
  if (mountPoint.empty()) {
    TP_LOG_AS("GetDiskSpace", kDiskModule, Failure,
              L"Failed to get mount point, volume: " << volume);
    return false;
  }
  mac::StatFs fileSystem;
  if (!mac::statfs(mountPoint, fileSystem)) return false;
  *total = fileSystem.size;
  *free = fileSystem.free;
  return true;
}

bool OneOf(const std::wstring& fileSystem, std::initializer_list<const wchar_t*> accepted) {
  return std::find(accepted.begin(), accepted.end(), fileSystem) != accepted.end();
}

std::string Hexadecimal(const char* format, const mac::Value& number) {
  char text[17];
  std::snprintf(text, sizeof text, format, static_cast<unsigned>(number.asUInt()));
  return text;
}

}  // namespace

eCPLVOL_ENC_STATUS CPLDiskImplMac::GetVolumeEncryptionStatus(const wchar_t*) {
  return CPLVOL_NOT_ENCRYPTED;
}

std::vector<eCPLVOL_ENC_STATUS> CPLDiskImplMac::GetVolumeEncryptionStatus(
    const std::vector<std::wstring>& volumes) {
  return std::vector<eCPLVOL_ENC_STATUS>(volumes.size(), CPLVOL_NOT_ENCRYPTED);
}

bool CPLDiskImplMac::FindDiskParentPath(const wchar_t* device, std::wstring& parent) {
  if (!device) return false;
  parent = device;
  return true;
}

bool CPLDiskImplMac::GetDiskSpace(const std::wstring& volume, unsigned long long* total,
                                  unsigned long long* free) {
  const mac::DADiskRef disk = OpenVolume(__func__, volume);
  if (!disk) return false;
  const mac::io_service_t media = mac::DADiskCopyIOMedia(disk);
  if (!media) {
    TP_LOG(kDiskModule, Failure, L"Failed to get media entry from IORegistry, volume: " << volume);
    return false;
  }

  const bool apfs = mac::IOObjectConformsTo(media, "AppleAPFSMedia");
  const std::string name = mac::DADiskGetBSDName(disk);
  std::vector<std::string> arguments = {"info", "-plist", name};
  if (apfs) arguments = {"ap", "list", "-plist", name};
  const mac::Value answer = DiskUtilityList(__func__, L"disk volumes", arguments);
  if (!answer.exists()) return false;

  if (apfs) {
    if (_GetContainerSpace(answer["Containers"][0], total, free) == 1) return true;
  } else if (answer["TotalSize"].asUInt() != 0 && answer["FreeSpace"].asUInt() != 0) {
    *total = answer["TotalSize"].asUInt();
    *free = answer["FreeSpace"].asUInt();
    return true;
  }
  return MountedSpace(disk, volume, total, free);
}

// 1: both numbers are written. 3: the container doesn't tell them.
int CPLDiskImplMac::_GetContainerSpace(const mac::Value& container, unsigned long long* total,
                                       unsigned long long* free) {
  unsigned long long capacity = container["CapacityCeiling"].asUInt();
  bool known = container["CapacityCeiling"].exists();
  if (container["Fusion"].asBool()) {
    // The ceiling of a Fusion container isn't the sum of its disks.
    const std::vector<mac::Value>& stores = container["PhysicalStores"].items();
    capacity = SizeOfStores(container);
    known = !stores.empty() && std::all_of(stores.begin(), stores.end(), [](const auto& store) {
      return store["Size"].asUInt() != 0;
    });
  }
  if (!known || !container["CapacityFree"].exists()) return 3;
  *total = capacity;
  *free = container["CapacityFree"].asUInt();
  return 1;
}

std::string CPLDiskImplMac::GetMountPointFromVolString(const std::string& volume) {
  const auto disk = mac::DADiskCreateFromBSDName(mac::DASessionCreate(), volume);
  return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionVolumePathKey].asString();
}

std::string CPLDiskImplMac::GetMountPointFromFolderPath(const std::string& path) {
  mac::StatFs fileSystem;
  return mac::statfs(path, fileSystem) ? fileSystem.f_mntonname : "";
}

bool CPLDiskImplMac::IsReadOnlyMountPoint(const std::wstring& volume) {
  const std::string mountPoint = GetMountPointFromVolString(WideToMB(volume));
  mac::StatFs fileSystem;
  if (mountPoint.empty() || !mac::statfs(mountPoint, fileSystem)) {
    TP_LOG(kDiskModule, Failure, L"Failed to get statvfs for bsdName: " << volume);
    return false;
  }
  return fileSystem.readOnly;
}

bool CPLDiskImplMac::IsMountPointAccessible(const std::wstring& volume) {
  const std::string mountPoint = GetMountPointFromVolString(WideToMB(volume));
  return !mountPoint.empty() && mac::access(mountPoint, R_OK | W_OK) == 0;
}

bool CPLDiskImplMac::IsVolEligibleForPB(const std::wstring& volume, eCPLVOL_ENC_STATUS encryption,
                                        const std::wstring& fileSystem) {
  return encryption <= CPLVOL_UNLOCKED && !IsReadOnlyMountPoint(volume) && fileSystem != L"ntfs" &&
         IsMountPointAccessible(volume);
}

bool CPLDiskImplMac::IsVolEligibleForDIS(const std::wstring& volume,
                                         const std::wstring& fileSystem) {
  return OneOf(fileSystem, {L"exFAT", L"hfs", L"apfs", L"exfat"}) &&
         !IsReadOnlyMountPoint(volume) && IsMountPointAccessible(volume);
}

// An unmounted volume passes: the backup looks for its mount point itself.
bool CPLDiskImplMac::IsVolEligibleForBKP(const std::wstring& volume,
                                         const std::wstring& fileSystem) {
  return OneOf(fileSystem, {L"exFAT", L"hfs", L"apfs", L"exfat", L"msdos"}) &&
         !IsReadOnlyMountPoint(volume);
}

bool CPLDiskImplMac::IsOSVolumeForMac(const std::wstring& volume) {
  const mac::io_service_t media = mac::DADiskCopyIOMedia(
      mac::DADiskCreateFromBSDName(mac::DASessionCreate(), WideToMB(volume)));
  if (!media) {
    TP_LOG(kDiskModule, Failure,
           L"Failed to get IOMedia entry from IORegistry, bsdName: " << volume);
    return false;
  }
  return mac::IORegistryEntrySearchCFProperty(
             media, "VolBootable",
             mac::kIORegistryIterateRecursively | mac::kIORegistryIterateParents)
      .asBool();
}

std::string CPLDiskImplMac::GetOSDiskPathMac() {
  mac::NSTask bless;
  bless.launchPath = "/usr/sbin/bless";
  bless.arguments = {"--info", "--plist", "--getBoot"};
  if (!mac::runToItsEnd(bless, mac::kPatience, "bless")) return "";
  if (bless.terminationStatus() != 0) {
    TP_LOG(kDiskModule, Failure,
           L"Failed to run bless to get OS disk path, reason: " << bless.terminationReason());
    return "";
  }
  std::string output = bless.output();
  int error = 0;
  const mac::Value answer = mac::CFPropertyListCreateWithData(tp_strutils::TrimStr(output), &error);
  if (!answer.exists()) {
    TP_LOG(kDiskModule, Failure,
           L"Failed to get output dictionary of bless command, err: " << error);
  }
  return answer["Boot Volume"].asString();
}

bool CPLDiskImplMac::IsVolAPFSSnapshot(const std::wstring& volume) {
  const mac::DADiskRef disk = OpenVolume(__func__, volume);
  return disk && mac::IOObjectConformsTo(mac::DADiskCopyIOMedia(disk), "AppleAPFSSnapshot");
}

void CPLDiskImplMac::GetCardReaderDetails(const char* device, std::string& vendorId,
                                          std::string& productId, std::string& release) {
  if (!device) return;
  std::string name = device;
  const size_t raw = name.find("rdisk");
  if (raw != std::string::npos && raw + 5 < name.size()) name.erase(0, raw + 1);

  const auto disk = DiskNamed(name);
  if (!disk) return;
  const auto property = [reader = Nearest(disk, IsUsbInterface)](const char* key) {
    return mac::IORegistryEntryCreateCFProperty(reader, key);
  };
  vendorId = Hexadecimal("%04X", property("idVendor"));
  productId = Hexadecimal("%04X", property("idProduct"));
  release = Hexadecimal("%X", property("bcdDevice"));
}
