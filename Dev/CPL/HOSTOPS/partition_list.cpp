// The partitions of one disk, its size and its partition table's scheme.

#include <algorithm>
#include <set>

#include "Dev/CPL/HOSTOPS/boot_record.h"
#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/listing.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"

using tp_strutils::UTF8ToWide;

namespace {

enum Scheme { kMBR = 0, kGPT = 1, kOther = 2, kApple = 3, kNone = 4 };

constexpr struct {
  const char* content;
  Scheme scheme;
} kSchemes[] = {{"FDisk_partition_scheme", kMBR},
                {"GUID_partition_scheme", kGPT},
                {"Apple_partition_scheme", kApple}};

// On GPT disks; other types have no name. The feature's own categories go by these.
constexpr struct {
  const char* content;
  const wchar_t* name;
} kTypes[] = {
    {kBasicData, L"Primary Partition"},
    {"C12A7328-F81F-11D2-BA4B-00A0C93EC93B", L"System Partition"},
    {"E3C9E316-0B5C-4DB8-817D-F92DF00215AE", L"MS Reserved Partition"},
    {"5808C8AA-7E8F-42E0-85D2-E1E90434CFB3", L"Dynamic Metadata Partition"},
    {"AF9B60A0-1431-4F62-BC68-3311714A69AD", L"Dynamic Partition"},
    {"DE94BBA4-06D1-4D40-A16A-BFD50179D6AC", L"MS Recovery Partition"},
    {"48465300-0000-11AA-AA11-00306543ECAC", L"HFS+ Partition"},
    {"6A898CC3-1DD2-11B2-99A6-080020736631", L"ZFS Partition"},
    {"52414944-0000-11AA-AA11-00306543ECAC", L"Apple RAID Partition"},
    {kAPFSContainer, L"Apple APFS Container"},
    {"55465300-0000-11AA-AA11-00306543ECAC", L"Apple UFS Container"},
    {"426F6F74-0000-11AA-AA11-00306543ECAC", L"Apple Boot Partition"},
    {"69646961-6700-11AA-AA11-00306543ECAC", L"Apple APFS Preboot Partition"},
    {"52637672-7900-11AA-AA11-00306543ECAC", L"Apple APFS Recovery Partition"},
    {kCoreStorage, L"Apple APFS Core Storage Partition"},
};

constexpr char kUnused[] = "00000000-0000-0000-0000-000000000000";

constexpr wchar_t kPrimary[] = L"Primary Partition", kLogical[] = L"Logical Partition",
                  kExtended[] = L"Extended Partition";

// A whole disk and its scheme; none for a partition, or when it cannot be asked.
struct WholeDisk {
  mac::DADiskRef disk;
  Scheme scheme;
};
std::optional<WholeDisk> OpenWholeDisk(const std::string& name, const char* function) {
  const mac::DASessionRef session = mac::DASessionCreate();
  if (!session) {
    TP_LOG_AS(function, kDiskModule, Failure, L"Failed to create session, bsdName: " << name);
    return {};
  }
  const mac::DADiskRef disk = mac::DADiskCreateFromBSDName(session, name);
  if (!disk) {
    TP_LOG_AS(function, kDiskModule, Failure, L"Failed to create disk, bsdName: " << name);
    return {};
  }
  const mac::Value description = mac::DADiskCopyDescription(disk);
  if (!description[mac::kDADiskDescriptionMediaWholeKey].asBool()) return {};
  const mac::Value& content = description[mac::kDADiskDescriptionMediaContentKey];
  if (!content.exists()) return WholeDisk{disk, kNone};
  for (const auto& known : kSchemes) {
    if (content.asString() == known.content) return WholeDisk{disk, known.scheme};
  }
  return WholeDisk{disk, kOther};
}

// How partitions of an MBR disk are told apart. Without the disk's first sector only the number
// helps: logical partitions begin at 5.
struct PartitionNames {
  bool asked, read;
  MBRData data;

  const wchar_t* NameOf(const CPLPartitionInfo& partition) const {
    if (!read) {
      return partition.partitionNumber < 5 ? kPrimary : asked ? kExtended : kLogical;
    }
    for (const MBRData::Partition& entry : data.Partitions()) {
      const bool here = entry.offset == partition.partitionOffset;
      if (here && !_CheckIfExtendedPartition(entry.type)) return kPrimary;
    }
    return kLogical;
  }
};

// False: the partition is not listed.
bool SetTypeName(CPLPartitionInfo& partition, const std::string& content,
                 const PartitionNames& names) {
  if (partition.partitionScheme == kMBR) partition.partitionType = names.NameOf(partition);
  if (partition.partitionScheme == kApple) partition.partitionType = UTF8ToWide(content);
  if (partition.partitionScheme != kGPT) return true;
  for (const auto& type : kTypes) {
    if (content != type.content) continue;
    partition.partitionType = type.name;
    partition.isDynamic = partition.partitionType == L"Dynamic Partition";
  }
  return content != kUnused;
}

// The container may lie on several disks: its size is that of all of them.
void MeasureContainer(const mac::io_service_t& entry, const std::string& disk,
                      CPLPartitionInfo& partition) {
  const mac::Value container = _GetAPFSContainerDict(entry)["Containers"][0];
  if (!container.exists()) {
    TP_LOG_AS("GetDiskPartitionList", kDiskModule, Failure,
              L"Failed to get APFS container disk list from diskutil, diskNum: " << disk.substr(4));
    return;
  }
  partition.isComplexContainer = container["PhysicalStores"].size() >= 2;
  partition.partitionSize = std::max(partition.partitionSize, SizeOfStores(container));
}

void MeasureCoreStorage(const mac::io_service_t& entry, const std::string& disk,
                        CPLPartitionInfo& partition) {
  partition.isComplexContainer = true;
  const mac::Value volume = CoreStorageVolumeOf(entry, disk, "GetDiskPartitionList").description;
  if (volume[mac::kDADiskDescriptionVolumeKindKey].asString() != "hfs") return;
  mac::StatFs fileSystem;
  const std::string mountPoint = volume[mac::kDADiskDescriptionVolumePathKey].asString();
  if (mac::statfs(mountPoint, fileSystem)) partition.partitionSize = fileSystem.size;
}

bool FillPartition(const mac::io_service_t& entry, const std::string& disk,
                   const PartitionNames& names, CPLPartitionInfo& partition) {
  auto property = [&](const char* key) { return mac::IORegistryEntryCreateCFProperty(entry, key); };
  partition.partitionNumber = static_cast<int32_t>(property("Partition ID").asInt());
  partition.bsdName = UTF8ToWide(property("BSD Name").asString());
  const std::string content = property("Content").asString();
  // Also of what can't be measured: its place isn't free.
  partition.partitionSize = property("Size").asUInt();
  if (content == kAPFSContainer) MeasureContainer(entry, disk, partition);
  if (content == kCoreStorage) MeasureCoreStorage(entry, disk, partition);
  if (property("Preferred Block Size").asUInt()) {
    partition.partitionOffset = property("Base").asUInt();
  }
  partition.isBootable =
      mac::IORegistryEntrySearchCFProperty(entry, "VolBootable", mac::kIORegistryIterateRecursively)
          .asBool();
  return SetTypeName(partition, content, names);
}

// False, and the order stays, unless each partition has a place of its own.
bool OrderByPlace(std::vector<CPLPartitionInfo>& partitions) {
  std::set<uint64_t> places = {0};
  for (const CPLPartitionInfo& partition : partitions) {
    if (!places.insert(partition.partitionOffset).second) return false;
  }
  std::sort(partitions.begin(), partitions.end(), [](const auto& left, const auto& right) {
    return left.partitionOffset < right.partitionOffset;
  });
  return true;
}

// The registry doesn't list the extended partition: it goes before the first one that it holds.
void AddExtendedPartition(std::vector<CPLPartitionInfo>& partitions, const MBRData& record) {
  const auto firstInside = std::find_if(partitions.begin(), partitions.end(), [](const auto& one) {
    return one.partitionType == kLogical;
  });
  if (firstInside == partitions.end()) return;
  for (const MBRData::Partition& entry : record.Partitions()) {
    if (!_CheckIfExtendedPartition(entry.type)) continue;
    CPLPartitionInfo extended;
    extended.partitionScheme = kMBR;
    extended.partitionType = kExtended;
    extended.partitionOffset = entry.offset;
    extended.partitionSize = entry.size;
    partitions.insert(firstInside, extended);
    return;
  }
}

}  // namespace

bool CPLDiskImplMac::GetDiskPartitionList(std::vector<CPLPartitionInfo>& partitions, int diskNumber,
                                          bool readMBR) {
  const std::string name = DiskName(diskNumber);
  auto failed = [&](const wchar_t* text) {
    TP_LOG_AS("GetDiskPartitionList", kDiskModule, Failure, text << name);
    return false;
  };
  std::optional<WholeDisk> whole = OpenWholeDisk(name, __func__);
  PartitionNames names{readMBR, false, {}};
  if (readMBR && whole && whole->scheme == kMBR) {
    names.read = _CheckAuthorization(diskNumber, names.data);
    whole = OpenWholeDisk(name, __func__);  // the administrator may have taken a day
  }
  if (!whole) return false;
  const bool known = whole->scheme != kOther && whole->scheme != kNone;

  const mac::io_service_t media = mac::DADiskCopyIOMedia(whole->disk);
  if (!media) return failed(L"Failed to copy IOMedia object, bsdName: ");
  if (!mac::IORegistryEntryInPlane(media)) return false;
  const mac::io_service_t scheme = _GetServiceFromRegistry(media, "IOPartitionScheme");
  if (!scheme) return failed(L"Failed to get IOPartitionScheme service, bsdName: ");
  mac::io_iterator_t children = mac::IORegistryEntryGetChildIterator(scheme);
  if (!children) {
    return failed(L"Failed to get child iterator for IOPartitionScheme service, bsdName: ");
  }

  std::vector<CPLPartitionInfo> found;
  while (const mac::io_service_t child = mac::IOIteratorNext(children)) {
    CPLPartitionInfo partition;
    partition.partitionScheme = known ? whole->scheme : -1;
    if (FillPartition(child, name, names, partition)) found.push_back(partition);
  }
  if (OrderByPlace(found) && names.read) AddExtendedPartition(found, names.data);
  partitions.insert(partitions.end(), found.begin(), found.end());
  return true;
}

bool CPLDiskImplMac::GetDiskSize(unsigned long diskNumber, long long* size) {
  const mac::Value info =
      DiskUtilityList(__func__, L"apfs volumes", {"info", "-plist", DiskName(diskNumber)});
  if (info.exists()) *size = info["TotalSize"].asInt();
  return info.exists();
}

bool CPLDiskImplMac::GetDiskPartitionType(unsigned long diskNumber, unsigned int* scheme) {
  const std::optional<WholeDisk> whole = OpenWholeDisk(DiskName(diskNumber), __func__);
  if (!whole) return false;
  *scheme = whole->scheme;
  return true;
}
