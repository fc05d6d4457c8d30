// The volume list. It follows the disks as they are built: each physical disk, its partitions, and
// on each partition one volume or an APFS container with its volumes.

#include <algorithm>
#include <set>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"

using tp_strutils::UTF8ToWide;

namespace {

enum DriveType : uint32_t { kOther = 0, kRemovable = 2, kInternal = 3, kExternal = 7 };
enum SizeStatus : uint32_t { kSizesRead = 1, kSizesUnknown = 3 };

// The walk over the disks is cut into functions, but speaks with one voice.
bool ListFailed(const wchar_t* text, const std::string& name) {
  TP_LOG_AS("GetDiskVolumeList", kDiskModule, Failure, text << name);
  return false;
}

// ---- One volume ----

// Hidden volumes are left out, but for the one that holds the user's data.
bool IsShown(const std::string& mountPoint, const mac::io_service_t& media) {
  if (mac::IORegistryEntryCreateCFProperty(media, "Role")[0].asString() == "Data") return true;
  const std::vector<mac::StatFs> mounts = mac::getmntinfo();
  return std::any_of(mounts.begin(), mounts.end(), [&](const mac::StatFs& mount) {
    return !mount.hidden && mount.f_mntonname == mountPoint;
  });
}

bool IsOptical(const mac::DADiskRef& disk) {
  const mac::io_service_t media = mac::DADiskCopyIOMedia(mac::DADiskCopyWholeDisk(disk));
  return mac::IOObjectConformsTo(media, "IOCDMedia") ||
         mac::IOObjectConformsTo(media, "IODVDMedia");
}

// None for network volumes and optical discs, which are not listed.
std::optional<DriveType> DriveTypeOf(const mac::DADiskRef& disk, const mac::Value& description,
                                     const mac::io_service_t& media) {
  DriveType type = kOther;
  if (description[mac::kDADiskDescriptionDeviceInternalKey].asBool()) {
    type = kInternal;
  } else if (description[mac::kDADiskDescriptionVolumeNetworkKey].asBool()) {
    return {};
  } else if (description[mac::kDADiskDescriptionMediaRemovableKey].asBool()) {
    type = kRemovable;
  } else if (IsOptical(disk)) {
    return {};
  }
  const mac::Value location = mac::IORegistryEntrySearchCFProperty(
      media, "Physical Interconnect Location",
      mac::kIORegistryIterateRecursively | mac::kIORegistryIterateParents);
  return location.asString() == "External" ? kExternal : type;
}

void ReadSizes(const mac::Value& info, const std::string& mountPoint, CPLVolumeInfo& volume) {
  uint64_t total = info["TotalSize"].asUInt(), free = info["FreeSpace"].asUInt();
  bool known = total && free;
  if (volume.fileSystem == L"apfs") {
    const uint64_t used = info["CapacityInUse"].asUInt();
    const mac::Value& containerFree = info["APFSContainerFree"];
    known = total && (used || containerFree.exists());
    free = used ? total - used : containerFree.asUInt();
  }
  mac::StatFs fileSystem;
  if (!known && mac::statfs(mountPoint, fileSystem)) {
    known = true;
    total = fileSystem.size;
    free = fileSystem.free;
  }
  volume.sizeStatus = known ? kSizesRead : kSizesUnknown;
  if (!known) return;
  volume.totalSpace = total;
  volume.freeSpace = free;
}

// False for a volume that is not listed; `volume` is then as it was.
bool _FillOneDiskVolumeInfo(const std::string& name, CPLVolumeInfo& volume,
                            bool includeUnmountable) {
  auto failed = [&](const wchar_t* text) {
    TP_LOG_AS("_FillOneDiskVolumeInfo", kDiskModule, Failure, text << name);
    return false;
  };
  const mac::DASessionRef session = mac::DASessionCreate();
  if (!session) return failed(L"Failed to create session for disk, volume: ");
  const mac::DADiskRef disk = mac::DADiskCreateFromBSDName(session, name);
  if (!disk) return failed(L"Failed to create disk from bsd name, volume: ");
  const mac::Value description = mac::DADiskCopyDescription(disk);
  if (!description.exists()) return failed(L"Failed to copy disk description, volume: ");

  const mac::Value& mountable = description[mac::kDADiskDescriptionVolumeMountableKey];
  if (!mountable.exists()) return false;
  const std::wstring bsdName =
      UTF8ToWide(description[mac::kDADiskDescriptionMediaBSDNameKey].asString());
  if (!mountable.asBool()) {
    const std::string type = description[mac::kDADiskDescriptionMediaContentKey].asString();
    if (!includeUnmountable || type != kBasicData) return false;
    volume.bsdName = bsdName;
    volume.fileSystem = UTF8ToWide(type);
    volume.volumeName = L"Unmountable";
    return true;
  }

  const std::string mountPoint = description[mac::kDADiskDescriptionVolumePathKey].asString();
  const mac::io_service_t media = mac::DADiskCopyIOMedia(disk);
  if (!media) return failed(L"Failed to get IOMedia entry from IORegistry, volume: ");
  if (!mountPoint.empty() && !IsShown(mountPoint, media)) return false;

  const mac::Value info = DiskUtilityList(__func__, L"disk volumes", {"info", "-plist", name});
  if (!info.exists()) return false;
  // A locked volume can't be mounted before its user has unlocked it.
  const bool isLocked = info["Encryption"].asBool() && info["Locked"].asBool();
  if (mountPoint.empty() && !isLocked) return false;
  const std::optional<DriveType> driveType = DriveTypeOf(disk, description, media);
  if (!driveType) return false;
  volume.driveType = *driveType;
  if (info["Encryption"].asBool()) {
    volume.encryptionStatus = isLocked ? CPLVOL_LOCKED : CPLVOL_UNLOCKED;
  }
  volume.bsdName = bsdName;
  volume.volumeName = UTF8ToWide(description[mac::kDADiskDescriptionVolumeNameKey].asString());
  volume.fileSystem = UTF8ToWide(description[mac::kDADiskDescriptionVolumeKindKey].asString());
  ReadSizes(info, mountPoint, volume);
  return true;
}

bool _FillOtherPartitionSchemeInfo(const mac::io_service_t& partition, CPLVolumeInfo& volume,
                                   bool includeUnmountable) {
  const std::string name = mac::IORegistryEntryCreateCFProperty(partition, "BSD Name").asString();
  if (name.empty()) {
    TP_LOG(kDiskModule, Failure, L"Failed to get bsdName from IORegistry");
    return false;
  }
  if (_FillOneDiskVolumeInfo(name, volume, includeUnmountable)) return true;
  TP_LOG(kDiskModule, Failure, L"Failed to fill one disk volume info, bsdName: " << name);
  return false;
}

// ---- An APFS container ----

// Where the volume's files are read from: of a System volume this is a snapshot.
std::string MountSource(const std::string& volume) {
  const mac::DASessionRef session = mac::DASessionCreate();
  const mac::DADiskRef disk = mac::DADiskCreateFromBSDName(session, volume);
  if (!disk) return "";
  const mac::io_service_t media = mac::DADiskCopyIOMedia(disk);
  if (!media) {
    TP_LOG_AS("_FillLVGVolInfo", kDiskModule, Failure,
              L"Failed to get IOMedia entry from IORegistry, bsdName: " << volume);
    return "";
  }
  const mac::Value source = mac::IORegistryEntryCreateCFProperty(media, "VolGroupMntFromName");
  return source.exists() ? source.asString() : volume;
}

// The group has the BSD name of its Data volume, and is locked when that is.
void AddDataVolume(const std::string& source, CPLVolumeInfo& group) {
  CPLVolumeInfo data;
  _FillOneDiskVolumeInfo(source, data, false);
  group.bsdName = data.bsdName;
  if (data.encryptionStatus != CPLVOL_LOCKED) return;
  if (group.volumeName.empty()) group = data;  // the System volume isn't mounted either
  group.encryptionStatus = CPLVOL_LOCKED;
}

// A volume group is listed as one volume: all that the System volume tells, under the BSD name of
// the Data volume. Of several groups the last open one counts, or else the first that has a name.
// `members` gets the names of all that are covered by it. False without a group.
bool _FillLVGVolInfo(const std::string& container, CPLVolumeInfo& group,
                     std::set<std::string>& members) {
  const mac::Value groups = DiskUtilityList(
      __func__, L"apfs volumes",
      {"apfs", "listVolumeGroups", "-plist", container})["Containers"][0]["VolumeGroups"];
  for (const mac::Value& one : groups.items()) {
    std::vector<mac::Value> volumes = one["Volumes"].items();
    // The System volume comes first, since it fills the whole entry.
    std::stable_sort(volumes.begin(), volumes.end(), [](const auto& left, const auto& right) {
      return left["Role"].asString() > right["Role"].asString();
    });
    CPLVolumeInfo read;
    for (const mac::Value& volume : volumes) {
      const std::string role = volume["Role"].asString();
      const std::string name = volume["DeviceIdentifier"].asString();
      const std::string source = MountSource(name);
      if (source.empty()) continue;
      members.insert(name);
      if (role == "System") _FillOneDiskVolumeInfo(source, read, false);
      if (role == "Data") AddDataVolume(source, read);
    }
    // Without a name it is a Data volume that an erased system has left behind.
    const bool isOpen = !read.volumeName.empty() && read.encryptionStatus != CPLVOL_LOCKED;
    if (isOpen || group.volumeName.empty()) group = read;
  }
  return groups.size() > 0;
}

bool AreAllLocked(const std::vector<CPLVolumeInfo>& volumes) {
  const auto isLocked = [](const CPLVolumeInfo& volume) {
    return volume.encryptionStatus == CPLVOL_LOCKED;
  };
  return !volumes.empty() && std::all_of(volumes.begin(), volumes.end(), isLocked);
}

bool _FillAPFSPartitionSchemeInfo(const mac::io_service_t& partition, CPLVolumeInfo& entry) {
  const mac::Value container = _GetAPFSContainerDict(partition)["Containers"][0];
  const std::string reference = container["ContainerReference"].asString();
  if (reference.empty()) {
    TP_LOG(kDiskModule, Failure, L"Failed to get APFS container disk list from diskutil");
    return false;
  }
  const bool fusion = container["Fusion"].asBool();
  entry.bsdName = UTF8ToWide(reference);
  entry.volumeName = L"Container " + entry.bsdName;
  entry.fileSystem = L"apfs";
  entry.totalSpace = fusion ? SizeOfStores(container) : container["CapacityCeiling"].asUInt();
  entry.freeSpace = container["CapacityFree"].asUInt();
  entry.sizeStatus = kSizesRead;
  entry.isFusion = fusion;

  // All volumes lie where their container does.
  auto add = [&](CPLVolumeInfo& volume) {
    volume.partitionNumber = entry.partitionNumber;
    volume.partitionOffset = entry.partitionOffset;
    volume.diskNumber = entry.diskNumber;
    if (fusion) {
      volume.totalSpace = entry.totalSpace;
      volume.freeSpace = entry.freeSpace;
    }
    if (volume.driveType) entry.driveType = volume.driveType;
    entry.apfsVolumes.push_back(volume);
  };
  CPLVolumeInfo group;
  std::set<std::string> covered;
  if (_FillLVGVolInfo(reference, group, covered)) add(group);

  const mac::Value& volumes = container["Volumes"];
  if (!volumes.exists()) {
    TP_LOG(kDiskModule, Failure, L"Failed to get volumes dict from diskutil");
    return false;
  }
  for (const mac::Value& listed : volumes.items()) {
    const std::string name = listed["DeviceIdentifier"].asString();
    CPLVolumeInfo volume;
    if (name.empty() || covered.count(name)) continue;
    if (_FillOneDiskVolumeInfo(name, volume, false)) add(volume);
  }
  if (AreAllLocked(entry.apfsVolumes)) entry.encryptionStatus = CPLVOL_LOCKED;
  return true;
}

// ---- The disks ----

std::vector<mac::io_service_t> PartitionsOf(const std::string& disk) {
  std::vector<mac::io_service_t> partitions;
  auto failed = [&](const wchar_t* text) {
    ListFailed(text, disk);
    return partitions;
  };
  const mac::DASessionRef session = mac::DASessionCreate();
  if (!session) return partitions;
  const mac::DADiskRef opened = mac::DADiskCreateFromBSDName(session, disk);
  if (!opened) return failed(L"Failed to create disk object, bsdName: ");
  const mac::io_service_t media = mac::DADiskCopyIOMedia(opened);
  if (!media) return failed(L"Failed to get disk service, bsdName: ");
  const auto scheme = CPLDiskImplMac::_GetServiceFromRegistry(media, "IOPartitionScheme");
  if (!scheme) return failed(L"Failed to get IOPartitionScheme service, bsdName: ");
  mac::io_iterator_t children = mac::IORegistryEntryGetChildIterator(scheme);
  if (!children) return failed(L"Failed to get disk volume iterator, bsdName: ");

  while (const mac::io_service_t child = mac::IOIteratorNext(children)) {
    if (mac::IOObjectConformsTo(child, "IOMedia")) partitions.push_back(child);
  }
  return partitions;
}

bool FillCoreStorage(const mac::io_service_t& partition, const std::string& disk,
                     CPLVolumeInfo& entry) {
  const CoreStorageVolume volume = CoreStorageVolumeOf(partition, disk, "GetDiskVolumeList");
  if (volume.description[mac::kDADiskDescriptionVolumeKindKey].asString() != "hfs") return false;
  entry.isFusion = true;
  return _FillOtherPartitionSchemeInfo(volume.entry, entry, false) ||
         ListFailed(L"Failed to fill other partition scheme volume info, bsdName: ", disk);
}

bool FillEntry(const mac::io_service_t& partition, const std::string& disk, bool includeUnmountable,
               CPLVolumeInfo& entry) {
  const std::string type = mac::IORegistryEntryCreateCFProperty(partition, "Content").asString();
  if (type == kCoreStorage) return FillCoreStorage(partition, disk, entry);
  if (type == kAPFSContainer) {
    return _FillAPFSPartitionSchemeInfo(partition, entry) ||
           ListFailed(L"Failed to fill apfs partition scheme volume info, bsdName: ", disk);
  }
  return _FillOtherPartitionSchemeInfo(partition, entry, includeUnmountable) ||
         ListFailed(L"Failed to fill other partition scheme volume info, bsdName: ", disk);
}

void SetPlace(const mac::io_service_t& partition, CPLVolumeInfo& entry) {
  auto property = [&](const char* key) {
    return mac::IORegistryEntryCreateCFProperty(partition, key);
  };
  entry.partitionNumber = static_cast<int32_t>(property("Partition ID").asInt());
  entry.partitionOffset = property("Base").asUInt();
  entry.diskNumber = static_cast<uint32_t>(property("BSD Unit").asUInt());
}

}  // namespace

bool CPLDiskImplMac::GetDiskVolumeList(std::vector<CPLVolumeInfo>& volumes, int diskNumber,
                                       bool oneDisk, bool) {
  if (oneDisk && diskNumber < 0) return true;  // no disk has no volumes
  // The list of all disks hangs as long as any of them is dying, or being changed.
  const std::string which = oneDisk ? DiskName(diskNumber) : "physical";
  const mac::Value disks = DiskUtilityList(__func__, L"physical disks", {"list", "-plist", which});
  if (!disks.exists()) return false;

  for (const mac::Value& disk : disks["WholeDisks"].items()) {
    for (const mac::io_service_t& partition : PartitionsOf(disk.asString())) {
      CPLVolumeInfo entry;
      SetPlace(partition, entry);
      if (FillEntry(partition, disk.asString(), oneDisk, entry)) volumes.push_back(entry);
    }
  }
  return true;
}
