#include "Dev/App/DP/PARTFEAT/part_feat.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/Foun/export.h"

using tp_strutils::UTF8ToWide;

namespace {

constexpr wchar_t kModule[] = L"PARTFEAT";
constexpr unsigned char kNone = 255;  // no index, or no disk

// Of each change: it has the command's number.
ePARTLOGIC_Err FailureOf(const DPPresMsg& request) {
  return static_cast<ePARTLOGIC_Err>(request.cmdType);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<PARTFEAT>(out, kModule);
}

PARTFEAT::PARTFEAT()
    : Feature(kModule, {{DPPresMsg::kShowLayout, &PARTFEAT::ShowLayout},
                        {DPPresMsg::kInitialize, &PARTFEAT::ChangeDisk},
                        {DPPresMsg::kFormat, &PARTFEAT::ChangeDisk},
                        {DPPresMsg::kDeleteAndGrow, &PARTFEAT::ChangeDisk},
                        {DPPresMsg::kShrinkAndCreate, &PARTFEAT::ChangeDisk}}),
      logic_(LoadObject<CreatePartLogicFunction>("PARTLOGIC", "CreateNew_PARTLOGIC")) {
  if (!logic_) TP_LOG(kModule, Failure, "Failed to load DP BL entry point");
}

void PARTFEAT::InjectHOSTOPSObjToBL() {
  if (!logic_) {
    TP_LOG(kModule, Failure, "BL Object is null");
    return;
  }
  logic_->SetHOSTOPS(host_->GetCPLManager());
  logic_->SetDIM(host_->GetDIM());
}

int PARTFEAT::Process(DPPresMsg& request) {
  return logic_ ? Feature::Process(request) : Refuse(&request);
}

std::string PARTFEAT::ShowLayout(const DPPresMsg& request) {
  DPFeatMsg answer;
  answer.type = request.cmdType;
  answer.oprType = request.oprType;
  GetDiskPartitionInformation(request.diskIndex, request.driveNumber,
                              {request.shrinkNumber, request.shrinkStore}, answer.disk);
  return answer.ToStr();
}

// Meanwhile the drive may leave, and the next one get its number: so that is looked up before each
// step.
std::string PARTFEAT::ChangeDisk(const DPPresMsg& request) {
  DPFeatMsg answer;
  answer.type = request.cmdType;
  answer.error = FailureOf(request);
  if (const auto disk = NumberOf(request))
    answer.error = CarryOut(request, *disk, answer.isAllocationSizeProper);
  const bool listed =
      GetDiskPartitionInformation(kNone, NumberOf(request).value_or(kNone), {}, answer.disk);
  answer.disk.index = request.diskIndex;
  if (listed) RefreshRecords(request.diskIndex);
  return answer.ToStr();
}

// Of the disk that the command may change; none when it isn't there.
std::optional<unsigned char> PARTFEAT::NumberOf(const DPPresMsg& request) const {
  const bool changesAll = request.cmdType == DPPresMsg::kInitialize;
  if (request.diskIndex == kNone) {
    if (changesAll && IsSystemsDisk(request.driveNumber)) return {};
    return request.driveNumber;
  }
  const auto drive =
      WholeDrive::At(*host_, request.diskIndex,
                     changesAll ? WholeDrive::kNeverTheSystems : WholeDrive::kAlsoTheSystems);
  return drive ? drive->DiskNumber() : std::nullopt;
}

bool PARTFEAT::IsSystemsDisk(unsigned char number) const {
  const IDIM& drives = *host_->GetDIM();
  for (unsigned i = 0; i < drives.GetDiskCount(); ++i) {
    const Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(i));
    if (drive && drive->IsOsDisk() && drive->GetPhysicalDriveNumber() == number) return true;
  }
  return false;
}

ePARTLOGIC_Err PARTFEAT::CarryOut(const DPPresMsg& request, unsigned char disk,
                                  bool& allocationSizeSet) {
  bool online = false;
  logic_->GetDiskOnlineStatus(kNone, disk, online);
  if (!online) return FailureOf(request);

  if (request.cmdType == DPPresMsg::kInitialize) {
    const auto& details = request.initialize;
    return logic_->InitializeAndCreatePartitions(
        kNone, disk, logic_->GetPartitionType(details.style), details.isCleanRequired,
        VolumesOf(details.partitions), allocationSizeSet);
  }
  if (request.cmdType == DPPresMsg::kFormat) {
    const auto& details = request.format;
    return logic_->FormatPartition(kNone, disk, details.present, details.number, details.mountPoint,
                                   details.label, details.wanted, details.allocationSize,
                                   details.isNonPlatform, details.offset, details.size,
                                   allocationSizeSet);
  }
  if (request.cmdType == DPPresMsg::kDeleteAndGrow) {
    const auto& details = request.deleteAndGrow;
    return logic_->DeleteAndReSizePartition(
        kNone, disk, details.grownNumber, details.grown, details.extraSize, details.deletedNumber,
        details.deleted, details.deletedFileSystem, details.isAlreadyFree);
  }
  const auto& details = request.shrinkAndCreate;
  return logic_->ReSizeAndCreatePartitions(kNone, disk, details.number, details.container,
                                           details.offset, details.newSize,
                                           VolumesOf(details.partitions), allocationSizeSet);
}

std::vector<CPLNewVolume> PARTFEAT::VolumesOf(const DPPresMsg::NewPartitions& partitions) const {
  std::vector<CPLNewVolume> volumes;
  for (const auto& partition : partitions) {
    volumes.emplace_back(partition.label, logic_->GetFileSystemType(partition.fileSystem),
                         partition.size, UTF8ToWide(partition.allocationSize));
  }
  return volumes;
}

bool PARTFEAT::GetDiskPartitionInformation(unsigned diskIndex, unsigned char driveNumber,
                                           const ShrinkQuestion& question, DPFeatMsg::Disk& disk) {
  DISK_INFO info;
  logic_->GetDiskPartitionInformation(diskIndex, driveNumber, info);
  disk.isOnline = true;
  logic_->GetDiskOnlineStatus(kNone, info.driveNumber, disk.isOnline);
  disk.index = info.diskIndex;
  disk.driveNumber = info.driveNumber;
  disk.totalCapacity = static_cast<uint64_t>(info.totalSize);
  disk.style = info.style;

  const bool isEmptyMBR = info.style == ePARTLOGIC_MBR && info.partitions.empty();
  const bool isSingleGPT = info.style == ePARTLOGIC_GPT && info.partitions.size() == 1;
  const bool isReserved = isSingleGPT && GetPartitionType(info.partitions.front().partitionType) ==
                                             DPFeatMsg::kMSReserved;
  if (isEmptyMBR || isReserved) disk.style = ePARTLOGIC_OtherStyle;  // nothing to list
  if (disk.style == ePARTLOGIC_OtherStyle || (!disk.isOnline && !isSingleGPT)) return false;

  disk.partitions = LayoutOf(info, *logic_, question);
  disk.partitionCount = static_cast<uint8_t>(disk.partitions.size());
  return true;
}

// The two claims are never held together.
void PARTFEAT::RefreshRecords(uint8_t diskIndex) const {
  const IDIM& drives = *host_->GetDIM();
  AllDrivesClaim(drives)->UpdateVolumeAndPartitionInfo();
  if (const DriveClaim drive(drives, diskIndex); drive) {
    drive->UpdateOneDiskInfo();
  } else {
    TP_LOG_AS("GetDiskPartitionInformation", kModule, Failure,
              "Failed to claim disk[" << unsigned{diskIndex} << "]");
  }
}
