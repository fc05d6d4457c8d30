// The disk-partition manager: how a disk is divided, and changes of it.
//
//   const auto logic = LoadObject<CreatePartLogicFunction>("PARTLOGIC", "CreateNew_PARTLOGIC");
//   logic->SetHOSTOPS(platform);
//   logic->SetDIM(drives);
//   DISK_INFO disk;
//   if (logic->GetDiskPartitionInformation(index, 255, true, disk)) ...
//
// A disk is named by its drive's index, 0 to 254: the drive's record then tells the disk number. A
// record may outlive its drive, and the next disk gets its number. So whoever changes a disk finds
// the present number himself, and gives it with the index 255; only then is `driveNumber` read.
// "disk254" is the last one; others are refused.
//
// The changes run the disk utility, which may take minutes and may ask the user for administrator
// rights. Nothing is undone when a step fails. Any thread may call, and no lock is needed. An
// exception of the lent objects passes through.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/disk.h"

enum ePARTLOGIC_Err : uint32_t {
  ePARTLOGIC_OK = 0,
  ePARTLOGIC_QueryFailed = 1,
  ePARTLOGIC_InitializeFailed = 2,
  ePARTLOGIC_FormatFailed = 3,
  ePARTLOGIC_DeleteFailed = 4,
  ePARTLOGIC_ResizeFailed = 5,
};

enum ePARTLOGIC_DiskPartitionStyle : uint32_t {
  ePARTLOGIC_MBR = 0,
  ePARTLOGIC_GPT = 1,
  ePARTLOGIC_OtherStyle = 2,  // also: nobody could tell
  ePARTLOGIC_AppleMap = 3,
  ePARTLOGIC_NoStyle = 4,
};

enum ePARTLOGIC_FileSystemType : uint32_t {
  ePARTLOGIC_NTFS = 0,
  ePARTLOGIC_ExFAT = 1,
  ePARTLOGIC_FAT32 = 2,
  ePARTLOGIC_APFS = 3,
  ePARTLOGIC_HFS = 4,
  ePARTLOGIC_ReFS = 5,
  ePARTLOGIC_FAT = 6,
  ePARTLOGIC_OtherFileSystem = 7,
  ePARTLOGIC_MSDOS = 8,
  ePARTLOGIC_NotRead = 20,
};

// Sizes are bytes.
struct DISK_INFO {
  uint8_t diskIndex = 255;
  int64_t totalSize = 0;  // 0: nobody could tell
  ePARTLOGIC_DiskPartitionStyle style = ePARTLOGIC_MBR;
  uint8_t driveNumber = 255;
  uint8_t volumeCount = 0;  // of the last call, modulo 256
  // Lists are appended to. Of the volumes, the one that holds the running system is marked; of a
  // container, the container alone.
  std::vector<CPLVolumeInfo> volumes;
  std::vector<CPLPartitionInfo> partitions;
};

class IPARTLOGIC {
 public:
  virtual ~IPARTLOGIC() = default;
  virtual void Release() = 0;

  // Both stay their owners'.
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;
  virtual void SetDIM(const IDIM* drives) = 0;

  // False when there is no such disk; `info` is then as it was. `readMBR`, which may ask the user
  // for administrator rights, tells logical from primary partitions.
  virtual bool GetDiskPartitionInformation(unsigned diskIndex, unsigned char driveNumber,
                                           bool readMBR, DISK_INFO& info) = 0;

  // ERASES THE DISK. `style` is "MBR" or "GPT". Here and below `allocationSizeSet` tells whether
  // all new exFAT volumes got the units that were asked for.
  virtual ePARTLOGIC_Err InitializeAndCreatePartitions(unsigned diskIndex,
                                                       unsigned char driveNumber,
                                                       std::wstring style, bool clean,
                                                       std::vector<CPLNewVolume> volumes,
                                                       bool& allocationSizeSet) = 0;
  // ERASES THE PARTITION. Partitions and containers are named by their BSD names ("disk4s2",
  // "disk5"), as the lists above give them; on another disk they are refused. So are those that no
  // longer lie at `offset`, or have another `size`: another one has got the name. 0: any will do.
  virtual ePARTLOGIC_Err FormatPartition(unsigned diskIndex, unsigned char driveNumber,
                                         ePARTLOGIC_FileSystemType present, unsigned number,
                                         const std::string& partition, const std::wstring& label,
                                         ePARTLOGIC_FileSystemType wanted,
                                         const std::string& allocationSize, bool nonPlatform,
                                         uint64_t offset, uint64_t size,
                                         bool& allocationSizeSet) = 0;
  // Deletes one partition, unless its space is `alreadyFree`, and grows an APFS container over it.
  // `offset` and `size` are those of the deleted one, as above.
  virtual ePARTLOGIC_Err DeleteAndReSizePartition(unsigned diskIndex, unsigned char driveNumber,
                                                  unsigned char grownNumber, std::string grown,
                                                  uint64_t extraSize, unsigned char deletedNumber,
                                                  std::string deleted,
                                                  ePARTLOGIC_FileSystemType deletedFileSystem,
                                                  bool alreadyFree, uint64_t offset,
                                                  uint64_t size) = 0;
  // Shrinks an APFS container to `newSize`, and makes volumes in the space behind it. `offset` as
  // above.
  virtual ePARTLOGIC_Err ReSizeAndCreatePartitions(unsigned diskIndex, unsigned char driveNumber,
                                                   unsigned char number, std::string container,
                                                   uint64_t offset, uint64_t newSize,
                                                   std::vector<CPLNewVolume> volumes,
                                                   bool& allocationSizeSet) = 0;
  // `store` is the partition that holds the container.
  virtual ePARTLOGIC_Err GetPartSupportShrinkSize(unsigned diskIndex, unsigned char driveNumber,
                                                  unsigned char number, const std::string& store,
                                                  uint64_t& smallest, uint64_t& largest) = 0;

  virtual ePARTLOGIC_Err GetDiskOnlineStatus(unsigned diskIndex, unsigned char driveNumber,
                                             bool& online) = 0;

  // What the operations above take for it: "NTFS", "ExFAT", "APFS", "HFS"; "MBR", "GPT". Empty for
  // all others.
  virtual std::wstring GetFileSystemType(ePARTLOGIC_FileSystemType type) = 0;
  virtual std::wstring GetPartitionType(ePARTLOGIC_DiskPartitionStyle style) = 0;

  // What the host itself can't read of a volume at this place. Always false on this platform.
  virtual bool ReadNonPlatfromFSInfo(unsigned diskIndex, unsigned char driveNumber, uint64_t offset,
                                     CPLVolumeInfo& volume) = 0;
};

// The export of the library with the load name PARTLOGIC. Never null.
extern "C" IPARTLOGIC* CreateNew_PARTLOGIC();
using CreatePartLogicFunction = IPARTLOGIC* (*)();
