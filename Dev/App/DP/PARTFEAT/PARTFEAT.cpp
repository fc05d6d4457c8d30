#include <algorithm>

#include "Dev/App/DP/PARTFEAT/part_feat.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/vital_disks.h"

using tp_strutils::UTF8ToWide;

namespace {

constexpr wchar_t kModule[] = L"PARTFEAT";
constexpr unsigned char kNone = 255;  // no index, or no disk

// A change that fails has its command's number as error code.
ePARTLOGIC_Err FailureOf(const DPPresMsg& request) {
  return static_cast<ePARTLOGIC_Err>(request.cmdType);
}

std::vector<CPLNewVolume> VolumesOf(IPARTLOGIC& logic, const DPPresMsg::NewPartitions& partitions) {
  std::vector<CPLNewVolume> volumes;
  for (const auto& partition : partitions) {
    volumes.emplace_back(partition.label, logic.GetFileSystemType(partition.fileSystem),
                         partition.size, UTF8ToWide(partition.allocationSize));
  }
  return volumes;
}

ePARTLOGIC_Err CarryOut(IPARTLOGIC& logic, const DPPresMsg& request, unsigned char disk,
                        const ToldLayouts& told, bool& allocationSizeSet) {
  bool online = false;
  logic.GetDiskOnlineStatus(kNone, disk, online);
  if (!online) return FailureOf(request);

  if (request.cmdType == DPPresMsg::kInitialize) {
    const auto& details = request.initialize;
    return logic.InitializeAndCreatePartitions(
        kNone, disk, logic.GetPartitionType(details.style), details.isCleanRequired,
        VolumesOf(logic, details.partitions), allocationSizeSet);
  }
  if (request.cmdType == DPPresMsg::kFormat) {
    const auto& details = request.format;
    const auto place = told.PlaceOf(disk, details.mountPoint, {details.offset, details.size});
    return logic.FormatPartition(kNone, disk, details.present, details.number, details.mountPoint,
                                 details.label, details.wanted, details.allocationSize,
                                 details.isNonPlatform, place.offset, place.size,
                                 allocationSizeSet);
  }
  if (request.cmdType == DPPresMsg::kDeleteAndGrow) {
    const auto& details = request.deleteAndGrow;
    const auto place = told.PlaceOf(disk, details.deleted, {});
    return logic.DeleteAndReSizePartition(kNone, disk, details.grownNumber, details.grown,
                                          details.extraSize, details.deletedNumber, details.deleted,
                                          details.deletedFileSystem, details.isAlreadyFree,
                                          place.offset, place.size);
  }
  const auto& details = request.shrinkAndCreate;
  const auto place = told.PlaceOf(disk, details.container, {details.offset, 0});
  return logic.ReSizeAndCreatePartitions(kNone, disk, details.number, details.container,
                                         place.offset, details.newSize,
                                         VolumesOf(logic, details.partitions), allocationSizeSet);
}

mac::io_service_t DiskOf(std::optional<unsigned char> number) {
  return number ? DiskNamed(DiskName(*number)) : mac::io_service_t();
}

DISK_INFO Read(IPARTLOGIC& logic, unsigned char disk, bool readMBR) {
  DISK_INFO info;
  logic.GetDiskPartitionInformation(kNone, disk, readMBR, info);
  return info;
}

bool HasLogicalPartitions(const DISK_INFO& disk) {
  return std::any_of(disk.partitions.begin(), disk.partitions.end(), [](auto& one) {
    return GetPartitionType(one.partitionType) == DPFeatMsg::kLogical;
  });
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<PARTFEAT>(out, kModule);
}

PARTFEAT::PARTFEAT()
    : Feature(kModule, {{DPPresMsg::kShowLayout, {&PARTFEAT::ShowLayout, Pace::kLong}},
                        {DPPresMsg::kInitialize, {&PARTFEAT::ChangeDisk, Pace::kChange}},
                        {DPPresMsg::kFormat, {&PARTFEAT::ChangeDisk, Pace::kChange}},
                        {DPPresMsg::kDeleteAndGrow, {&PARTFEAT::ChangeDisk, Pace::kChange}},
                        {DPPresMsg::kShrinkAndCreate, {&PARTFEAT::ChangeDisk, Pace::kChange}}}) {}

Loaded<IPARTLOGIC> PARTFEAT::NewLogic() const {
  auto logic = LoadObject<CreatePartLogicFunction>("PARTLOGIC", "CreateNew_PARTLOGIC");
  if (!logic) {
    TP_LOG(kModule, Failure, "Failed to load DP BL entry point");
    return logic;
  }
  logic->SetHOSTOPS(host_->GetCPLManager());
  logic->SetDIM(host_->GetDIM());
  return logic;
}

FeatureAnswer PARTFEAT::ShowLayout(const DPPresMsg& request) {
  const auto logic = NewLogic();
  if (!logic) return FeatureAnswer::kRefused;
  DPFeatMsg answer;
  answer.type = request.cmdType;
  answer.oprType = request.oprType;
  const mac::io_service_t disk = DiskOf(NumberOf(request));
  told_.Remember(GetDiskPartitionInformation(*logic, request, answer.disk), disk, false);
  return answer.ToStr();
}

// Meanwhile the drive may leave, and the next one get its number: so that is looked up before each
// step.
FeatureAnswer PARTFEAT::ChangeDisk(const DPPresMsg& request) {
  const auto logic = NewLogic();
  if (!logic) return FeatureAnswer::kRefused;
  DPFeatMsg answer;
  answer.type = request.cmdType;
  answer.error = FailureOf(request);
  const auto number = NumberOf(request);
  const mac::io_service_t disk = DiskOf(number);
  const bool isMeant = number && (request.diskIndex != kNone || told_.MayMean(*number, disk));
  if (isMeant)
    answer.error = CarryOut(*logic, request, *number, told_, answer.isAllocationSizeProper);
  const DISK_INFO layout = GetDiskPartitionInformation(*logic, request, answer.disk);
  answer.disk.index = request.diskIndex;
  if (isMeant) {
    // Who wanted the whole disk emptied means nothing that was there.
    const bool isNew = answer.error == ePARTLOGIC_OK || request.cmdType == DPPresMsg::kInitialize;
    told_.Remember(layout, disk, !isNew);
    if (!UpdateRecord(*host_, request.diskIndex)) {
      TP_LOG_AS("GetDiskPartitionInformation", kModule, Failure,
                "Failed to claim disk[" << unsigned{request.diskIndex} << "]");
    }
  }
  return answer.ToStr();
}

// Of the disk that is meant; none when it isn't there, or may not be changed.
std::optional<unsigned char> PARTFEAT::NumberOf(const DPPresMsg& request) const {
  const bool changesAll = request.cmdType == DPPresMsg::kInitialize;
  if (request.diskIndex == kNone) {
    if (changesAll && IsVitalDisk(request.driveNumber)) return {};
    return request.driveNumber;
  }
  const auto drive =
      WholeDrive::At(*host_, request.diskIndex,
                     changesAll ? WholeDrive::kNeverTheSystems : WholeDrive::kAlsoTheSystems);
  return drive ? drive->DiskNumber() : std::nullopt;
}

// Reading may wait for an administrator, and the disk be another one by then.
DISK_INFO PARTFEAT::GetDiskPartitionInformation(IPARTLOGIC& logic, const DPPresMsg& request,
                                                DPFeatMsg::Disk& disk) const {
  const unsigned char number = NumberOf(request).value_or(kNone);
  // Nobody can change a disk until the last change is answered. So that answer only waits for him
  // where there are logical partitions.
  const bool isChange = request.cmdType != DPPresMsg::kShowLayout;
  DISK_INFO info = Read(logic, number, !isChange);
  if (isChange && HasLogicalPartitions(info)) info = Read(logic, number, true);
  if (NumberOf(request).value_or(kNone) != number) info = {};
  if (info.driveNumber != kNone) disk.index = request.diskIndex;
  disk.isOnline = true;
  logic.GetDiskOnlineStatus(kNone, info.driveNumber, disk.isOnline);
  disk.driveNumber = info.driveNumber;
  disk.totalCapacity = static_cast<uint64_t>(info.totalSize);
  disk.style = info.style;

  const bool isEmptyMBR = info.style == ePARTLOGIC_MBR && info.partitions.empty();
  const bool isSingleGPT = info.style == ePARTLOGIC_GPT && info.partitions.size() == 1;
  const bool isReserved = isSingleGPT && GetPartitionType(info.partitions.front().partitionType) ==
                                             DPFeatMsg::kMSReserved;
  if (isEmptyMBR || isReserved) disk.style = ePARTLOGIC_OtherStyle;  // nothing to list
  if (disk.style == ePARTLOGIC_OtherStyle || (!disk.isOnline && !isSingleGPT)) {
    info.partitions.clear();
    return info;
  }
  disk.partitions = LayoutOf(info, logic, {request.shrinkNumber, request.shrinkStore});
  disk.partitionCount = static_cast<uint8_t>(disk.partitions.size());
  return info;
}
