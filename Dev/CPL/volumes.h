// What the platform layer tells of volumes and partitions. Sizes and offsets are bytes.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

enum eCPLVOL_ENC_STATUS : uint32_t {
  CPLVOL_NOT_ENCRYPTED = 0,
  CPLVOL_UNLOCKED = 1,  // encrypted, and readable
  CPLVOL_LOCKED = 2,
};

// A volume, or an APFS container with its volumes.
struct CPLVolumeInfo {
  std::wstring bsdName;     // "disk2s1"; of a container its own disk, "disk3"
  std::wstring volumeName;  // "Container disk3" of a container, "Unmountable" of such a partition
  std::wstring fileSystem;  // "apfs", "hfs", "msdos", "exfat", "ntfs"; unmountable: partition type
  uint64_t totalSpace = 0;
  uint64_t freeSpace = 0;
  uint64_t reservedValue = 0;  // always 0, carried along
  uint64_t partitionOffset = 0;
  int32_t partitionNumber = 0;
  uint32_t driveType = 0;   // 0 other, 2 removable, 3 internal, 7 external
  uint32_t diskNumber = 0;  // of the physical disk
  bool isOSVolume = false;  // not set by the platform layer
  bool spareFlag = false;   // always false, carried along
  bool isFusion = false;
  uint32_t sizeStatus = 0;  // 1 sizes read, 3 they could not be read, 0 not determined
  eCPLVOL_ENC_STATUS encryptionStatus = CPLVOL_NOT_ENCRYPTED;
  std::vector<CPLVolumeInfo> apfsVolumes;  // of a container only
};

struct CPLPartitionInfo {
  int32_t partitionNumber = 0;
  int32_t partitionScheme = -1;  // of the disk: 0 MBR, 1 GPT, 3 Apple partition map, -1 other
  bool isBootable = false;
  std::wstring partitionType;  // "Primary Partition", "Apple APFS Container", ...
  uint64_t partitionSize = 0;
  uint64_t partitionOffset = 0;
  bool isDynamic = false;
  uint32_t reservedValue = 0;       // never set
  uint8_t reservedFlag = 0;         // never set
  bool isComplexContainer = false;  // more than one physical store, or CoreStorage
  std::wstring bsdName;             // "disk2s1"
};
