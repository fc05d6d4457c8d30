// What user interfaces want of the disk-partition feature.
//
// Partitions and containers are named by their BSD names ("disk4s2", "disk5"), as the feature's
// answers give them. Sizes and offsets are bytes, and allocation unit sizes KiB, as a text.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"
#include "Dev/BL/PARTLOGIC/manager.h"

// A command for the partition feature, filled by `Parse`. After the common members only the record
// that belongs to `cmdType` is read, so look at `cmdType` before using one of the records.
struct DPPresMsg {
  // `Read` compares these values as a range: 2 to 5, `kInitialize` to `kShrinkAndCreate`, are the
  // changes that must name a disk. Renumbering, or a new command behind 5, needs a matching change
  // there.
  enum Command : uint32_t {
    kShowLayout = 1,
    kInitialize = 2,
    kFormat = 3,
    kDeleteAndGrow = 4,
    kShrinkAndCreate = 5,
  };
  // Looked at only with `kShowLayout`. Any value but `kWithShrinkLimits` leaves `shrinkNumber` and
  // `shrinkStore` as they were.
  enum Operation : uint32_t { kWithShrinkLimits = 1, kOther = 4 };

  struct DP_CREATE_PARTITION_DETAILS {
    ePARTLOGIC_FileSystemType fileSystem{};
    std::wstring label;
    uint64_t size = 0;
    std::string allocationSize;

    // Each pair ties a key to its member by pointer, so the order of the pairs needn't follow that
    // of the members.
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"PARTITION_LABEL", &DP_CREATE_PARTITION_DETAILS::label},
        JsonKey{"PARTITION_SIZE", &DP_CREATE_PARTITION_DETAILS::size},
        JsonKey{"PARTITION_ALLOCATION_UNIT_SIZE", &DP_CREATE_PARTITION_DETAILS::allocationSize},
        JsonKey{"PARTITION_FILE_SYSTEM", &DP_CREATE_PARTITION_DETAILS::fileSystem});
  };
  using NewPartitions = std::vector<DP_CREATE_PARTITION_DETAILS>;

  // `CheckList` has run before this is read, so no `partitions` after a successful `Parse` means
  // that an empty list was sent, not that the list was forgotten.
  struct DP_DISK_INIT_DETAILS {
    bool isCleanRequired = false;
    ePARTLOGIC_DiskPartitionStyle style{};
    NewPartitions partitions;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"DISK_INIT_DETAILS_IS_DISK_CLEAN_REQUIRED", &DP_DISK_INIT_DETAILS::isCleanRequired},
        JsonKey{"PARTITION_STYLE", &DP_DISK_INIT_DETAILS::style},
        JsonKey{"CREATE_PARTITIONS_LIST", &DP_DISK_INIT_DETAILS::partitions});
  };

  struct DP_FORMAT_PARTITION_DETAILS {
    uint8_t number = 0;
    // Both have the same type, so the compiler wouldn't notice a mix-up: `wanted` comes from
    // PARTITION_FILE_SYSTEM, `present` from the key that ends in EXISTING_FILE_SYSTEM.
    ePARTLOGIC_FileSystemType wanted{}, present{};
    std::wstring label;
    std::string mountPoint, allocationSize;
    uint64_t offset = 0, size = 0;
    bool isNonPlatform = false;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"PARTITION_NUMBER", &DP_FORMAT_PARTITION_DETAILS::number},
        JsonKey{"PARTITION_FILE_SYSTEM", &DP_FORMAT_PARTITION_DETAILS::wanted},
        JsonKey{"FORMAT_PARTITION_DETAILS_PART_STARTING_OFFSET",
                &DP_FORMAT_PARTITION_DETAILS::offset},
        JsonKey{"FORMAT_PARTITION_DETAILS_PART_TOTAL_SIZE", &DP_FORMAT_PARTITION_DETAILS::size},
        JsonKey{"FORMAT_PARTITION_DETAILS_IS_NON_PLATFORM_FS",
                &DP_FORMAT_PARTITION_DETAILS::isNonPlatform},
        JsonKey{"PARTITION_LABEL", &DP_FORMAT_PARTITION_DETAILS::label},
        JsonKey{"PARTITION_MOUNT_POINT", &DP_FORMAT_PARTITION_DETAILS::mountPoint},
        JsonKey{"PARTITION_ALLOCATION_UNIT_SIZE", &DP_FORMAT_PARTITION_DETAILS::allocationSize},
        JsonKey{"FORMAT_PARTITION_DETAILS_EXISTING_FILE_SYSTEM",
                &DP_FORMAT_PARTITION_DETAILS::present});
  };

  struct DP_DELETE_AND_RESIZE_PARTITION_DETAILS {
    using Self = DP_DELETE_AND_RESIZE_PARTITION_DETAILS;
    uint8_t grownNumber = 0, deletedNumber = 0;
    // The keys speak of mount points, but the texts are BSD names, such as "disk4s2".
    std::string grown, deleted;
    // From the EXTRA_SIZE key, unlike `newSize` in the next record, which comes from a plain SIZE
    // key.
    uint64_t extraSize = 0;
    ePARTLOGIC_FileSystemType deletedFileSystem{};
    bool isAlreadyFree = false;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_NUM", &Self::grownNumber},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT", &Self::grown},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_EXTRA_SIZE", &Self::extraSize},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_NUM", &Self::deletedNumber},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT", &Self::deleted},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_FILE_SYSTEM",
                &Self::deletedFileSystem},
        JsonKey{"DELETE_AND_RESIZE_PARTITION_DETAILS_IS_UNALLOCATED_SPACE_DEL",
                &Self::isAlreadyFree});
  };

  // `number`, `container`, `offset` and `newSize` belong to the partition that is resized. Each of
  // the `partitions` brings a size of its own. The list has the same key as in
  // DP_DISK_INIT_DETAILS, which can't clash, as one message fills only one of the two records.
  struct DP_RESIZE_AND_CREATE_PARTITION_DETAILS {
    using Self = DP_RESIZE_AND_CREATE_PARTITION_DETAILS;
    uint8_t number = 0;
    std::string container;
    uint64_t offset = 0, newSize = 0;
    NewPartitions partitions;

    static constexpr auto kKeys = JsonKeys(
        JsonKey{"RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_NUM", &Self::number},
        JsonKey{"RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT", &Self::container},
        JsonKey{"RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_START_OFFSET", &Self::offset},
        JsonKey{"RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_SIZE", &Self::newSize},
        JsonKey{"CREATE_PARTITIONS_LIST", &Self::partitions});
  };

  // A plain number rather than a `Command`, so it can also hold a value that the enum lacks. Such
  // a value matches no case in `Read`, and only the common members are filled.
  uint32_t cmdType = 0;
  uint32_t oprType = kOther;
  uint8_t diskIndex = 255;    // 255: the disk with this number
  uint8_t driveNumber = 255;  // 4 is "disk4"

  // Whose limits are wanted, with `kWithShrinkLimits`.
  uint8_t shrinkNumber = 0;
  std::string shrinkStore;

  // What the command says, the others are empty.
  DP_DISK_INIT_DETAILS initialize;
  DP_FORMAT_PARTITION_DETAILS format;
  DP_DELETE_AND_RESIZE_PARTITION_DETAILS deleteAndGrow;
  DP_RESIZE_AND_CREATE_PARTITION_DETAILS shrinkAndCreate;

  // Only what is read whatever the command is. Keys of single commands are read in `Read`, once
  // `cmdType` is known.
  static constexpr auto kKeys = JsonKeys(JsonKey{"DP_CMD_TYPE", &DPPresMsg::cmdType},
                                         JsonKey{"DP_DISK_INDEX", &DPPresMsg::diskIndex},
                                         JsonKey{"PHYSICAL_DRIVE_NUMBER", &DPPresMsg::driveNumber});

  // False also for a change that doesn't name its disk, or lacks its list of new partitions. An
  // empty list is one.
  bool Parse(const std::string& text);

 private:
  // Throws when a check fails. The common members have changed by then, so a message whose `Parse`
  // gave false is not to be used.
  void Read(const Json::Value& json);
};
