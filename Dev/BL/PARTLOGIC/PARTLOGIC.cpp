#include <algorithm>
#include <optional>
#include <utility>

#include "Dev/BL/PARTLOGIC/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/together.h"
#include "mac/disks.h"

using tp_strutils::UTF8ToWide;

namespace {

constexpr wchar_t kModule[] = L"PARTLOGIC";
constexpr unsigned kNoIndex = 255, kLastDisk = 254;

// "/" is mounted from a volume, or from a volume or snapshot of a container.
void MarkRunningSystem(std::vector<CPLVolumeInfo>& volumes) {
  mac::StatFs root;
  if (!mac::statfs("/", root)) return;
  const std::wstring source = UTF8ToWide(root.f_mntfromname);
  for (CPLVolumeInfo& volume : volumes) {
    const std::wstring device = L"/dev/" + volume.bsdName;
    volume.isOSVolume = source == device || source.rfind(device + L"s", 0) == 0;
  }
}

class DiskPartitionMgr : public IPARTLOGIC {
 public:
  void Release() override { delete this; }
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }
  void SetDIM(const IDIM* drives) override { drives_ = drives; }

  bool GetDiskPartitionInformation(unsigned diskIndex, unsigned char driveNumber, bool readMBR,
                                   DISK_INFO& info) override {
    return AtDisk(__func__, diskIndex, driveNumber, nullptr, [&](ICPLDisk& disk, unsigned char n) {
      info.diskIndex = static_cast<uint8_t>(diskIndex);
      info.driveNumber = n;
      long long size = 0;
      unsigned style = ePARTLOGIC_OtherStyle;
      std::vector<CPLVolumeInfo> volumes;
      // This may wait for an administrator, and the disk be divided anew meanwhile.
      disk.GetDiskPartitionList(info.partitions, n, readMBR);
      // Most of the time goes into the host's programs.
      RunTogether(kModule, {[&] { disk.GetDiskSize(n, &size); },
                            [&] { disk.GetDiskPartitionType(n, &style); },
                            [&] { disk.GetDiskVolumeList(volumes, n, true, true); }});
      info.totalSize = size;
      info.style = static_cast<ePARTLOGIC_DiskPartitionStyle>(style);
      MarkRunningSystem(volumes);
      info.volumeCount = static_cast<uint8_t>(volumes.size());
      info.volumes.insert(info.volumes.end(), volumes.begin(), volumes.end());
      return true;
    });
  }

  ePARTLOGIC_Err InitializeAndCreatePartitions(unsigned diskIndex, unsigned char driveNumber,
                                               std::wstring style, bool clean,
                                               std::vector<CPLNewVolume> volumes,
                                               bool& allocationSizeSet) override {
    auto initialize = [&](ICPLDisk& disk, unsigned char n) {
      const std::string name = DiskName(n);
      const mac::io_service_t meant = DiskNamed(name);
      if (!disk.InitializeDisk(n, style, clean)) {
        TP_LOG_AS("InitializeAndCreatePartitions", kModule, Failure, L"Failed to Initialize Disk");
        return false;
      }
      // Another disk may have got the number meanwhile.
      if (meant && DiskNamed(name) == meant &&
          disk.CreatePartitions(n, style, volumes, allocationSizeSet)) {
        return true;
      }
      TP_LOG_AS("InitializeAndCreatePartitions", kModule, Failure,
                L"Failed to Format Disk with New Partitions");
      return false;
    };
    return Result(AtDisk(__func__, diskIndex, driveNumber, nullptr, initialize),
                  ePARTLOGIC_InitializeFailed);
  }

  ePARTLOGIC_Err FormatPartition(unsigned diskIndex, unsigned char driveNumber,
                                 ePARTLOGIC_FileSystemType present, unsigned number,
                                 const std::string& partition, const std::wstring& label,
                                 ePARTLOGIC_FileSystemType wanted,
                                 const std::string& allocationSize, bool, uint64_t offset,
                                 uint64_t size, bool& allocationSizeSet) override {
    auto format = [&](ICPLDisk& disk, unsigned char n) {
      return IsAsSeen(n, partition, offset, size) &&
             disk.FormatPartition(n, GetFileSystemType(present), number, partition, label,
                                  GetFileSystemType(wanted), UTF8ToWide(allocationSize),
                                  allocationSizeSet);
    };
    return Result(
        AtDisk(__func__, diskIndex, driveNumber, L"Failed to Format the Partition", format),
        ePARTLOGIC_FormatFailed);
  }

  ePARTLOGIC_Err DeleteAndReSizePartition(unsigned diskIndex, unsigned char driveNumber,
                                          unsigned char grownNumber, std::string grown,
                                          uint64_t extraSize, unsigned char deletedNumber,
                                          std::string deleted,
                                          ePARTLOGIC_FileSystemType deletedFileSystem,
                                          bool alreadyFree, uint64_t offset,
                                          uint64_t size) override {
    auto change = [&](ICPLDisk& disk, unsigned char n) {
      std::wstring fileSystem = GetFileSystemType(deletedFileSystem);
      return (alreadyFree || IsAsSeen(n, deleted, offset, size)) &&
             disk.DeleteAndReSizePartition(n, grownNumber, grown, extraSize, deletedNumber, deleted,
                                           fileSystem, alreadyFree);
    };
    return Result(
        AtDisk(__func__, diskIndex, driveNumber, L"Failed to Resize the Partition", change),
        ePARTLOGIC_DeleteFailed);
  }

  ePARTLOGIC_Err ReSizeAndCreatePartitions(unsigned diskIndex, unsigned char driveNumber,
                                           unsigned char number, std::string container,
                                           uint64_t offset, uint64_t newSize,
                                           std::vector<CPLNewVolume> volumes,
                                           bool& allocationSizeSet) override {
    auto change = [&](ICPLDisk& disk, unsigned char n) {
      return IsAsSeen(n, container, offset, 0) &&
             disk.ResizeAndCreatePartitions(n, number, container, offset, newSize,
                                            std::move(volumes), allocationSizeSet);
    };
    return Result(
        AtDisk(__func__, diskIndex, driveNumber, L"Failed to Format the Partition", change),
        ePARTLOGIC_ResizeFailed);
  }

  ePARTLOGIC_Err GetPartSupportShrinkSize(unsigned diskIndex, unsigned char driveNumber,
                                          unsigned char number, const std::string& store,
                                          uint64_t& smallest, uint64_t& largest) override {
    auto ask = [&](ICPLDisk& disk, unsigned char n) {
      unsigned long long least = smallest, most = largest;
      if (!disk.GetPartitionSupportShrinkSize(n, number, store, least, most)) return false;
      smallest = least;
      largest = most;
      return true;
    };
    return Result(AtDisk(__func__, diskIndex, driveNumber,
                         L"Failed to get the Partition Supported Shrink Size", ask),
                  ePARTLOGIC_QueryFailed);
  }

  ePARTLOGIC_Err GetDiskOnlineStatus(unsigned diskIndex, unsigned char driveNumber,
                                     bool& online) override {
    auto ask = [&](ICPLDisk& disk, unsigned char n) { return disk.GetDiskOnlineStatus(n, online); };
    return Result(
        AtDisk(__func__, diskIndex, driveNumber, L"Failed to get the Disk Online Status", ask),
        ePARTLOGIC_QueryFailed);
  }

  std::wstring GetFileSystemType(ePARTLOGIC_FileSystemType type) override {
    switch (type) {
      case ePARTLOGIC_NTFS:
        return L"NTFS";
      case ePARTLOGIC_ExFAT:
        return L"ExFAT";
      case ePARTLOGIC_APFS:
        return L"APFS";
      case ePARTLOGIC_HFS:
        return L"HFS";
      default:
        return L"";
    }
  }

  std::wstring GetPartitionType(ePARTLOGIC_DiskPartitionStyle style) override {
    return style == ePARTLOGIC_MBR ? L"MBR" : style == ePARTLOGIC_GPT ? L"GPT" : L"";
  }

  bool ReadNonPlatfromFSInfo(unsigned diskIndex, unsigned char driveNumber, uint64_t offset,
                             CPLVolumeInfo& volume) override {
    return AtBoundary(kModule, __func__, false, [&] {
      return AtDisk("ReadNonPlatfromFSInfo", diskIndex, driveNumber, nullptr,
                    [&](ICPLDisk& disk, unsigned char n) {
                      return disk.DetectNonPlatfromFSInfo(n, offset, volume);
                    });
    });
  }

 private:
  static ePARTLOGIC_Err Result(bool done, ePARTLOGIC_Err failure) {
    return done ? ePARTLOGIC_OK : failure;
  }

  // Whether this is still the partition, or container, that its user has seen at this place:
  // somebody else may have divided the disk anew. 0: he doesn't say.
  bool IsAsSeen(unsigned char disk, const std::string& name, uint64_t offset, uint64_t size) {
    if (offset == 0 && size == 0) return true;
    const mac::io_service_t meant = DiskNamed(name);
    DISK_INFO now;
    GetDiskPartitionInformation(kNoIndex, disk, false, now);
    const auto holds = [&](const CPLPartitionInfo& partition) {
      return std::any_of(now.volumes.begin(), now.volumes.end(), [&](const CPLVolumeInfo& volume) {
        return volume.partitionNumber == partition.partitionNumber &&
               volume.bsdName == UTF8ToWide(name);
      });
    };
    const auto isThere = [&](const CPLPartitionInfo& partition) {
      return (offset == 0 || partition.partitionOffset == offset) &&
             (size == 0 || partition.partitionSize == size) &&
             (partition.bsdName == UTF8ToWide(name) || holds(partition));
    };
    return std::any_of(now.partitions.begin(), now.partitions.end(), isThere) &&
           DiskNamed(name) == meant;
  }

  // `work` gets a disk object and the number of the disk that is meant. A failure of it is logged
  // with `failure`, if there is one; what comes before it is logged here.
  template <class Work>
  bool AtDisk(const char* function, unsigned diskIndex, unsigned char driveNumber,
              const wchar_t* failure, Work&& work) const {
    auto failed = [&](const std::wstring& text) {
      TP_LOG_AS(function, kModule, Failure, text);
      return false;
    };
    if (platform_ == nullptr) return failed(L"Failed to get the CPL object");
    const std::optional<unsigned char> number = NumberOf(diskIndex, driveNumber);
    if (!number) {
      return failed(L"Failed to get disk object [" + std::to_wstring(diskIndex) + L"]");
    }
    const auto disk = Make<ICPLDisk>(*platform_);
    if (!disk) return failed(L"CPL Manager failed to create ICPLDisk instance");
    return work(*disk, *number) || (failure != nullptr && failed(failure));
  }

  std::optional<unsigned char> NumberOf(unsigned diskIndex, unsigned char driveNumber) const {
    unsigned number = driveNumber;
    if (diskIndex < kNoIndex) {
      const Owned<IDIComm> drive(drives_ ? drives_->GetNewDiskInfo_Common(diskIndex) : nullptr);
      if (!drive) return {};
      number = drive->GetPhysicalDriveNumber();
    }
    if (number > kLastDisk) return {};
    return static_cast<unsigned char>(number);
  }

  const ICPLManager* platform_ = nullptr;
  const IDIM* drives_ = nullptr;
};

}  // namespace

extern "C" EXPORTED IPARTLOGIC* CreateNew_PARTLOGIC() { return new DiskPartitionMgr; }
