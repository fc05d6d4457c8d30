// What the disk-partition feature answers: how it ended, and the disk's layout as it is now. Sizes
// and offsets are bytes.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"
#include "Dev/BL/PARTLOGIC/manager.h"

struct DPFeatMsg {
  static constexpr uint32_t kRefused = 6;  // all other answers have their command's number

  enum PartitionKind : uint32_t {
    kPrimary = 0,
    kLogical = 1,  // inside an extended one
    kSystem = 2,
    kMSReserved = 3,
    kMSRecovery = 4,
    kDynamicMetadata = 5,
    kDynamic = 6,
    kBasicData = 16,
    kExtended = 28,
    kUnallocated = 29,
    kBeyondReach = 30,  // of a partition table that ends at 2 TiB
    kUnknown = 50,
  };

  // A logical partition of an extended one, or a volume of an APFS container.
  struct DP_EXTENDED_PART_OR_APFS_CONT_VOL_INFO {
    using Self = DP_EXTENDED_PART_OR_APFS_CONT_VOL_INFO;
    int16_t index = 0;    // in its list, from 1
    int16_t number = -1;  // of the partition; a volume has none
    ePARTLOGIC_FileSystemType fileSystem = ePARTLOGIC_NotRead;
    uint64_t startingOffset = 0, totalSize = 0, usedSize = 0;
    bool isApfsVolume = false, isLogicalPartition = false, isOSVolume = false;
    std::vector<uint8_t> mountPoint;  // its BSD name
    std::string label;

    static constexpr auto kKeys =
        JsonKeys(JsonKey{"EXT_PART_OR_APFS_CONT_VOL_PART_OR_VOL_INDEX", &Self::index},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_PART_NUMBER", &Self::number},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_FILE_SYSTEM", &Self::fileSystem},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_STARTING_OFFSET", &Self::startingOffset},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_TOTAL_SIZE", &Self::totalSize},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_USED_SIZE", &Self::usedSize},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_IS_APFS_VOL", &Self::isApfsVolume},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_IS_EXT_LOGI_PART", &Self::isLogicalPartition},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_IS_OS_VOLUME", &Self::isOSVolume},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_MOUNT_POINT", &Self::mountPoint},
                 JsonKey{"EXT_PART_OR_APFS_CONT_VOL_LABEL", &Self::label});
  };

  // A partition, or a space without one.
  struct DP_PARTITION_INFO {
    using Self = DP_PARTITION_INFO;
    int16_t index = 0;   // in the list, from 1
    int16_t number = 0;  // 0: a space, or the extended partition
    PartitionKind kind = kUnallocated;
    ePARTLOGIC_FileSystemType fileSystem = ePARTLOGIC_NotRead;
    uint64_t startingOffset = 0, totalSize = 0, usedSize = 0;
    std::string physicalStore;  // its BSD name
    uint64_t minShrinkSize = 0, maxShrinkSize = 0;
    std::vector<uint8_t> mountPoint;  // its BSD name, too, or that of its container's disk
    std::string label;
    bool isOSVolume = false;
    int16_t insideCount = 0;
    std::vector<DP_EXTENDED_PART_OR_APFS_CONT_VOL_INFO> inside;
    bool isLocked = false;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"PARTITION_INDEX", &Self::index}, JsonKey{"PARTITION_NUMBER", &Self::number},
        JsonKey{"PARTITION_TYPE", &Self::kind}, JsonKey{"PARTITION_FILE_SYSTEM", &Self::fileSystem},
        JsonKey{"PARTITION_STARTING_OFFSET", &Self::startingOffset},
        JsonKey{"PARTITION_TOTAL_SIZE", &Self::totalSize},
        JsonKey{"PARTITION_USED_SIZE", &Self::usedSize},
        JsonKey{"PARTITION_PHYSICAL_STORE", &Self::physicalStore},
        JsonKey{"PARTITION_MIN_SHRINK_SIZE", &Self::minShrinkSize},
        JsonKey{"PARTITION_MAX_SHRINK_SIZE", &Self::maxShrinkSize},
        JsonKey{"PARTITION_MOUNT_POINT", &Self::mountPoint},
        JsonKey{"PARTITION_LABEL", &Self::label}, JsonKey{"IS_OS_PARTITION", &Self::isOSVolume},
        JsonKey{"EXT_PART_OR_APFS_CONT_VOL_COUNT", &Self::insideCount},
        JsonKey{"EXT_PART_OR_APFS_CONT_VOL_LIST", &Self::inside},
        JsonKey{"IS_VOL_LOCKED", &Self::isLocked});
  };

  struct Disk {
    uint8_t index = 255;
    uint8_t driveNumber = 255;
    uint64_t totalCapacity = 0;
    uint32_t style = 5;  // ePARTLOGIC_DiskPartitionStyle; 5: not determined
    uint8_t partitionCount = 0;
    bool isOnline = true;
    std::vector<DP_PARTITION_INFO> partitions;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"DISK_INDEX", &Disk::index}, JsonKey{"PHYSICAL_DRIVE_NUMBER", &Disk::driveNumber},
        JsonKey{"TOTAL_CAPACITY", &Disk::totalCapacity}, JsonKey{"PARTITION_STYLE", &Disk::style},
        JsonKey{"PARTITION_COUNT", &Disk::partitionCount},
        JsonKey{"IS_DISK_ONLINE", &Disk::isOnline}, JsonKey{"PARTITION_LIST", &Disk::partitions});
  };

  uint32_t type = kRefused;
  ePARTLOGIC_Err error = ePARTLOGIC_OK;
  uint32_t oprType = 4;
  Disk disk;
  bool isAllocationSizeProper = false;  // told where exFAT volumes may be made

  static constexpr auto kKeys =
      JsonKeys(JsonKey{"RESP_TYPE", &DPFeatMsg::type}, JsonKey{"ERR_TYPE", &DPFeatMsg::error},
               JsonKey{"OPR_TYPE", &DPFeatMsg::oprType}, JsonKey{"DISK_INFO", &DPFeatMsg::disk});

  std::string ToStr() const;  // empty when it can't be written
};
