/*
 * Builds the rows that show one disk, in two passes. `Places` walks the partitions, puts a row for
 * free space before, between and behind them, and gives each row its index, kind, offset and size.
 * `Contents` then finds the volume on each row by partition number and adds file system, label and
 * used size, and the shrink limits where the question asks for them. The order matters, as the
 * second pass looks up numbers and offsets that the first has set. Partitions have to come sorted
 * by offset, since a gap is measured from the end of the one before.
 */
#include "Dev/App/DP/PARTFEAT/layout.h"

#include <algorithm>

#include "Dev/Foun/json_utility.h"
#include "Dev/Foun/texts.h"

using tp_strutils::WideToUTF8;

namespace {

constexpr uint64_t kFirstByte = 512;                 // behind the first sector
constexpr uint64_t kSmallestSpace = 8 << 20;         // only more than this is shown as free
// MBR keeps sector numbers in 32 bits, and 2^32 sectors of 512 bytes are 2 TiB.
constexpr uint64_t kReachOfMBR = uint64_t{2} << 40;  // 2 TiB
constexpr unsigned kNoIndex = 255;                   // the disk is named by its number

constexpr struct {
  const wchar_t* name;
  DPFeatMsg::PartitionKind kind;
} kKinds[] = {
    {L"primary partition", DPFeatMsg::kPrimary},
    {L"logical partition", DPFeatMsg::kLogical},
    {L"system partition", DPFeatMsg::kSystem},
    {L"ms reserved partition", DPFeatMsg::kMSReserved},
    {L"ms recovery partition", DPFeatMsg::kMSRecovery},
    {L"dynamic metadata partition", DPFeatMsg::kDynamicMetadata},
    {L"dynamic partition", DPFeatMsg::kDynamic},
    {L"basic data partition", DPFeatMsg::kBasicData},
    {L"extended partition", DPFeatMsg::kExtended},
};

constexpr struct {
  const wchar_t* name;
  ePARTLOGIC_FileSystemType type;
} kFileSystems[] = {
    {L"ntfs", ePARTLOGIC_NTFS}, {L"apfs", ePARTLOGIC_APFS},   {L"exfat", ePARTLOGIC_ExFAT},
    {L"hfs", ePARTLOGIC_HFS},   {L"fat32", ePARTLOGIC_FAT32}, {L"fat", ePARTLOGIC_FAT},
    {L"refs", ePARTLOGIC_ReFS}, {L"msdos", ePARTLOGIC_MSDOS},
};

// ---- What lies where ----

class Places {
 public:
  explicit Places(const DISK_INFO& disk) {
    for (const CPLPartitionInfo& partition : disk.partitions) {
      const auto kind = GetPartitionType(partition.partitionType);
      if (kind == DPFeatMsg::kLogical) continue;  // it stands in the extended one
      // Done before the partition gets its own row, while `end_` is still the end of the one
      // before. So the rows stay in the order of the disk.
      AddSpace(end_, partition.partitionOffset);
      // The reference points into `entries` and holds only until the next `Add`, which may move
      // the rows. Logical partitions go into `entry.inside`, so they don't disturb it.
      LayoutEntry& entry = Add(kind, partition.partitionOffset, partition.partitionSize);
      if (kind == DPFeatMsg::kExtended) {
        AddLogicalPartitions(disk, entry);
      } else {
        entry.number = static_cast<int16_t>(partition.partitionNumber);
        entry.physicalStore = WideToUTF8(partition.bsdName);
      }
      // A container that spans two disks is larger than its place here.
      end_ = partition.partitionOffset + partition.partitionSize;
    }
    const uint64_t size = static_cast<uint64_t>(disk.totalSize);
    // An MBR disk of 3 TiB has a reach of 2 TiB: free space is shown up to there, and a
    // `kBeyondReach` row of 1 TiB follows. For other styles the reach is the whole size, so that
    // row never appears.
    const uint64_t reach = disk.style == ePARTLOGIC_MBR ? std::min(size, kReachOfMBR) : size;
    AddSpace(end_, reach);
    if (size > reach) Add(DPFeatMsg::kBeyondReach, std::max(reach, end_), size - reach);
  }

  std::vector<LayoutEntry> entries;

 private:
  LayoutEntry& Add(DPFeatMsg::PartitionKind kind, uint64_t from, uint64_t size) {
    LayoutEntry& entry = entries.emplace_back();
    // Taken after the row was added, so indexes start at 1.
    entry.index = static_cast<int16_t>(entries.size());
    entry.kind = kind;
    entry.startingOffset = from;
    entry.totalSize = size;
    return entry;
  }
  void AddSpace(uint64_t from, uint64_t to) {
    // The first test guards the unsigned subtraction: for partitions that touch or overlap, `to -
    // from` would be 0 or wrap to a huge size. A gap of exactly 8 MiB gets no row.
    if (to > from && to - from > kSmallestSpace) Add(DPFeatMsg::kUnallocated, from, to - from);
  }
  // Free space between logical partitions gets no entry.
  static void AddLogicalPartitions(const DISK_INFO& disk, LayoutEntry& extended) {
    for (const CPLPartitionInfo& partition : disk.partitions) {
      if (GetPartitionType(partition.partitionType) != DPFeatMsg::kLogical) continue;
      auto& logical = extended.inside.emplace_back();
      logical.index = ++extended.insideCount;
      logical.number = static_cast<int16_t>(partition.partitionNumber);
      logical.startingOffset = partition.partitionOffset;
      logical.totalSize = partition.partitionSize;
      logical.isLogicalPartition = true;
    }
  }

  uint64_t end_ = kFirstByte;  // of the last partition
};

// ---- What is on it ----

class Contents {
 public:
  // Keeps references only, so all three arguments must outlive the object.
  Contents(const DISK_INFO& disk, IPARTLOGIC& logic, const ShrinkQuestion& question)
      : disk_(disk), logic_(logic), question_(question) {}

  void Describe(LayoutEntry& entry) const {
    if (entry.kind == DPFeatMsg::kUnallocated) return;
    for (auto& logical : entry.inside) {
      const CPLVolumeInfo* volume = VolumeOf(logical.number);
      if (volume == nullptr) continue;
      logical.fileSystem = FileSystemOf(*volume, logical.startingOffset);
      CopyVolume(*volume, logical);
    }
    // At this point only logical partitions can be inside, because APFS volumes are added further
    // down. An extended partition that has some is finished here.
    if (!entry.inside.empty()) return;

    const CPLVolumeInfo* volume = VolumeOf(entry.number);
    if (volume != nullptr) {
      entry.fileSystem = FileSystemOf(*volume, entry.startingOffset);
      entry.isLocked = IsLocked(*volume);
      CopyVolume(*volume, entry);
      for (const CPLVolumeInfo& inside : volume->apfsVolumes) AddVolume(inside, entry);
    } else if (entry.kind == DPFeatMsg::kMSReserved) {
      // A reserved partition holds no file system, so the disk isn't asked about it.
      entry.fileSystem = ePARTLOGIC_OtherFileSystem;
    } else {
      entry.fileSystem = ForeignFileSystemAt(entry.startingOffset);
    }
    if (entry.fileSystem == ePARTLOGIC_NTFS || entry.fileSystem == ePARTLOGIC_APFS)
      AskLimits(entry);
  }

 private:
  static bool IsLocked(const CPLVolumeInfo& volume) {
    // Relies on the order of the enum: every value from CPLVOL_LOCKED up counts as locked.
    return volume.encryptionStatus >= CPLVOL_LOCKED;
  }

  const CPLVolumeInfo* VolumeOf(int number) const {
    const auto volume =
        std::find_if(disk_.volumes.begin(), disk_.volumes.end(),
                     [&](const CPLVolumeInfo& one) { return one.partitionNumber == number; });
    // Points into `disk_`. When several volumes have the number, the first one counts.
    return volume != disk_.volumes.end() ? &*volume : nullptr;
  }

  ePARTLOGIC_FileSystemType FileSystemOf(const CPLVolumeInfo& volume, uint64_t offset) const {
    const auto type = GetFileSystemType(volume.fileSystem);
    // A known name is taken as it is. For an unknown one the disk itself is asked at this offset,
    // but not when the volume is locked, since encrypted contents tell nothing.
    const bool isForeign = type == ePARTLOGIC_OtherFileSystem && !IsLocked(volume);
    return isForeign ? ForeignFileSystemAt(offset) : type;
  }
  // One that the host itself can't read.
  ePARTLOGIC_FileSystemType ForeignFileSystemAt(uint64_t offset) const {
    CPLVolumeInfo found;
    return logic_.ReadNonPlatfromFSInfo(kNoIndex, disk_.driveNumber, offset, found)
               ? GetFileSystemType(found.fileSystem)
               : ePARTLOGIC_OtherFileSystem;
  }

  // A template because rows and the entries inside them are different types with the same member
  // names.
  template <class Entry>
  static void CopyVolume(const CPLVolumeInfo& volume, Entry& entry) {
    entry.isOSVolume = volume.isOSVolume;
    // `min` keeps the unsigned difference from wrapping: of 100 bytes with 30 free, 70 are used,
    // and with 120 reported free the result is 0, not a huge number.
    entry.usedSize = volume.totalSpace - std::min(volume.freeSpace, volume.totalSpace);
    entry.mountPoint = JsonUtility::BytesOf(volume.bsdName);
    entry.label = WideToUTF8(volume.volumeName);
  }
  static void AddVolume(const CPLVolumeInfo& volume, LayoutEntry& container) {
    auto& entry = container.inside.emplace_back();
    entry.index = ++container.insideCount;
    entry.fileSystem = ePARTLOGIC_APFS;
    entry.isApfsVolume = true;
    CopyVolume(volume, entry);
  }

  void AskLimits(LayoutEntry& entry) const {
    const std::string& store = entry.physicalStore;
    // Number or BSD name is enough. A row without a BSD name can match by number only, or it would
    // match each question that leaves the name out.
    const bool isMeant = entry.number == static_cast<int>(question_.number) ||
                         (!store.empty() && store == question_.store);
    if (!isMeant) return;
    logic_.GetPartSupportShrinkSize(kNoIndex, disk_.driveNumber,
                                    static_cast<unsigned char>(entry.number), store,
                                    entry.minShrinkSize, entry.maxShrinkSize);
  }

  const DISK_INFO& disk_;
  IPARTLOGIC& logic_;
  const ShrinkQuestion& question_;
};

}  // namespace

DPFeatMsg::PartitionKind GetPartitionType(const std::wstring& name) {
  for (const auto& row : kKinds) {
    if (tp_strutils::StrCmpICase(name.c_str(), row.name) == 0) return row.kind;
  }
  return DPFeatMsg::kUnknown;
}

ePARTLOGIC_FileSystemType GetFileSystemType(const std::wstring& name) {
  for (const auto& row : kFileSystems) {
    if (tp_strutils::StrCmpICase(name.c_str(), row.name) == 0) return row.type;
  }
  return ePARTLOGIC_OtherFileSystem;
}

std::vector<LayoutEntry> LayoutOf(const DISK_INFO& disk, IPARTLOGIC& logic,
                                  const ShrinkQuestion& question) {
  // `Places` is a temporary here, so its rows are moved out, not copied.
  std::vector<LayoutEntry> entries = Places(disk).entries;
  const Contents contents(disk, logic, question);
  for (LayoutEntry& entry : entries) contents.Describe(entry);
  return entries;
}
