// Over-provisioning: space at the end of a drive that is left to the drive itself.
//
//   auto logic = LoadObject<CreateProvLogicFunction>("PROVLOGIC", "GetNewPROVLOGIC");
//   logic->SetHOSTOPS(platform);
//   if (logic->AnalyzeVolume(disk, true) == 1) Show(logic->GetPartitionInfoList());
//
// A drive is named by its disk number, the 2 of "disk2". One manager serves one drive, and one
// thread at a time; managers of different drives may work side by side. Nothing is thrown.
//
// Partitions can't be analysed on this platform yet: every analysis answers 0 with an empty list,
// and nothing can be set or cleared.

#pragma once

#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "Dev/CPL/manager.h"

// What a part of a drive is.
enum ePARTITION_TYPE : int32_t {
  PARTITION_IFS = 0,
  PARTITION_NTFS = 1,
  PARTITION_EXFAT = 2,
  PARTITION_FAT32 = 3,
  PARTITION_FAT = 4,
  PARTITION_RAW = 5,
  PARTITION_UNKNOWN = 6,
  PARTITION_UNALLOCATED = 7,  // this and the next are space without a partition
  PARTITION_FREE = 8,
  PARTITION_HFS = 9,
  PARTITION_RECOVERY = 10,
  PARTITION_EFI = 11,
  PARTITION_UNSUPPORTED = 12,
};

// A partition or an area without one. The reserved members are the analysis's own: they only tell
// whether the layout has changed.
struct PARTITION_INFO_ {
  uint8_t reserved1 = 0;
  ePARTITION_TYPE type = PARTITION_IFS;
  uint32_t reserved2 = 0;
  uint64_t startOffset = 0;  // bytes
  uint64_t length = 0;       // bytes
  std::wstring drivePath;    // of the volume on it
  std::wstring driveLabel;
  std::wstring reserved3;
  uint8_t isExtended = 0;  // 1: the extended area or inside it (MBR)
  uint8_t isTarget = 0;    // 1: over-provisioning takes it
  uint8_t reserved4 = 0;

  bool operator==(const PARTITION_INFO_& other) const {
    const auto all = [](const PARTITION_INFO_& one) {
      return std::tie(one.reserved1, one.type, one.reserved2, one.startOffset, one.length,
                      one.drivePath, one.driveLabel, one.reserved3, one.isExtended, one.isTarget,
                      one.reserved4);
    };
    return all(*this) == all(other);
  }
};

// What `AnalyzeVolume`, `SetOP` and `ClearOP` answer.
enum ePROVLOGIC_Err : int32_t {
  PROVLOGIC_OK = 1,
  PROVLOGIC_FAILED = 0,
  PROVLOGIC_UNKNOWN_SCHEME = -5,   // neither MBR nor GPT, or not readable
  PROVLOGIC_SERVICE_STATE_1 = -6,  // a service of the system stands in the way
  PROVLOGIC_SERVICE_STATE_2 = -7,
  PROVLOGIC_NO_DISK_SIZE = -10,
  PROVLOGIC_LAYOUT_CHANGED = -17,  // since the last analysis; the list is the new one
};

class IPROVLOGIC {
 public:
  virtual ~IPROVLOGIC() = default;
  virtual void Release() = 0;

  // Reads the drive anew. The flag is true for everybody's ordinary analysis.
  virtual int32_t AnalyzeVolume(uint32_t disk, bool flag) = 0;

  // What the last analysis found, in the order on the drive. The list is the manager's, and changes
  // with the next analysis, `SetOP` and `ClearOP`.
  virtual const std::vector<PARTITION_INFO_>& GetPartitionInfoList() const = 0;
  virtual int64_t GetBytesOfDiskSize() = 0;
  virtual int64_t GetAvailableOPSize() = 0;  // bytes that can still be given to the drive

  // Both analyse the drive before and after the change, and need an analysis from before.
  virtual int32_t SetOP(uint32_t disk, int64_t bytes) = 0;
  virtual int32_t ClearOP(uint32_t disk) = 0;

  // Comes first. The platform layer stays the caller's.
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;
};

// Answers 1; 0 leaves `out` as it was.
extern "C" int GetNewPROVLOGIC(IPROVLOGIC** out);
using CreateProvLogicFunction = int (*)(IPROVLOGIC**);
