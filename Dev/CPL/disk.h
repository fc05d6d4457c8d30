// Disks, volumes and partitions of the host.
//
// A disk is named by its number (4 is "disk4"), a volume by its BSD name ("disk4s1"). Numbers are
// reused: after a relink "disk4" may be another drive. Every call asks the host afresh and blocks
// until the answer is there; lists are appended to and never cleared; outputs are only written on
// success. Operations marked (none) have nothing to do on this platform: they touch no output and
// always give the value that stands beside them.

#pragma once

#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "Dev/CPL/manager.h"
#include "Dev/CPL/volumes.h"
#include "Dev/Foun/filesystem.h"

// How to open a disk; not read on this platform.
struct CPLDiskFlags {
  enum eDiskFlagOption : unsigned {};

  unsigned access = 2;
  unsigned sharing = 2;
  unsigned attributes = 0;
  std::set<eDiskFlagOption> options;
};

struct CPLUSBDiskInfo {
  std::wstring drive;
  std::wstring volumeLabel;
  uint16_t diskNumber = 255;
};

// A volume to be created: name, "ExFAT" or "APFS", size in bytes, allocation unit size of an exFAT
// volume as a decimal text in KiB.
using CPLNewVolume = std::tuple<std::wstring, std::wstring, unsigned long long, std::wstring>;

class ICPLDisk {
 public:
  static constexpr const char* kInterface = kCPLDisk;

  virtual ~ICPLDisk() = default;
  virtual void Release() = 0;

  // With `oneDisk` only the volumes of `diskNumber`, and its unmountable partitions, too. False:
  // that disk doesn't answer; the others don't matter.
  virtual bool GetDiskVolumeList(std::vector<CPLVolumeInfo>& volumes, int diskNumber, bool oneDisk,
                                 bool unused) = 0;
  // Always "not encrypted", once per name: the true state stands in the volume list.
  virtual eCPLVOL_ENC_STATUS GetVolumeEncryptionStatus(const wchar_t* volume) = 0;
  virtual std::vector<eCPLVOL_ENC_STATUS> GetVolumeEncryptionStatus(
      const std::vector<std::wstring>& volumes) = 0;
  // `readMBR` tells logical from primary partitions and lists the extended one; it may ask the user
  // for administrator rights.
  virtual bool GetDiskPartitionList(std::vector<CPLPartitionInfo>& partitions, int diskNumber,
                                    bool readMBR) = 0;
  virtual bool IsSystemReservedVolume(const wchar_t* volume) = 0;  // (none) false

  // Unmounts all volumes, within ten seconds. False: one stays, or the disk is being changed.
  virtual bool SetDiskOffline(unsigned long diskNumber) = 0;
  // A handle, which CloseDisk ends; 0 without such a disk. The text is a BSD name or a device path.
  virtual int OpenDisk(unsigned long diskNumber, const CPLDiskFlags& flags) = 0;
  virtual int OpenDisk(const std::string& disk, const CPLDiskFlags& flags) = 0;
  virtual bool CheckDiskHandleValid(int handle) = 0;
  virtual bool CloseDisk(int handle) = 0;

  virtual bool GetUSBDiskList(std::vector<CPLUSBDiskInfo>& disks) = 0;  // (none) true
  // Copies the text; false when it is null.
  virtual bool FindDiskParentPath(const wchar_t* device, std::wstring& parent) = 0;
  virtual int RefreshDisk(unsigned int diskNumber) = 0;  // (none) 0
  virtual bool GetDiskSpace(const std::wstring& volume, unsigned long long* total,
                            unsigned long long* free) = 0;
  virtual bool GetDiskClusterSize(const std::wstring& volume, unsigned int*, unsigned int*,
                                  unsigned int*, unsigned int*) = 0;  // (none) true
  virtual bool IsVolumeCompressed(const std::wstring& volume,
                                  unsigned int* ratio) = 0;  // (none) false
  virtual bool GetDiskSize(unsigned long diskNumber, long long* size) = 0;
  // 0 MBR, 1 GPT, 3 Apple partition map, 2 any other, 4 none.
  virtual bool GetDiskPartitionType(unsigned long diskNumber, unsigned int* scheme) = 0;
  virtual bool IsDynamicDisk(unsigned long long diskNumber) = 0;  // (none) true
  virtual bool CreateFilesAndFlushInVolume(const wchar_t* volume,
                                           const std::wstring& folder) = 0;  // (none) true

  // An unmounted volume is neither read-only nor accessible, and has no mount point ("").
  virtual bool IsReadOnlyMountPoint(const std::wstring& volume) = 0;
  virtual bool IsMountPointAccessible(const std::wstring& volume) = 0;
  virtual std::string GetMountPointFromVolString(const std::string& volume) = 0;
  virtual std::string GetMountPointFromFolderPath(const std::string& path) = 0;
  // Moves a path from the volume that it names ("/Volumes/Data") to another mount point.
  virtual ghc::filesystem::path ReplaceMountPoint(const ghc::filesystem::path& path,
                                                  const ghc::filesystem::path& mountPoint) = 0;
  virtual bool IsOSVolumeForMac(const std::wstring& volume) = 0;

  // ERASES THE DISK and leaves one exFAT volume, "NewVolume". `size` is the disk's, in bytes.
  virtual bool InitializeAndFormatDisk(unsigned char diskNumber, unsigned long long size) = 0;
  // Makes that volume anew with allocation units of 128 KiB; asks for administrator rights.
  virtual bool SetAllocationSizeForDisk(unsigned char diskNumber, unsigned long long size) = 0;
  // Waits for the disk to be there: 5 seconds, or 30.
  virtual bool CheckDeviceIsAccessible(unsigned char diskNumber, bool shortWait) = 0;

  // Whether a volume may take the files of a benchmark, a diagnostic scan or a backup. The file
  // system is given as in the volume list, letter case included.
  virtual bool IsVolEligibleForPB(const std::wstring& volume, eCPLVOL_ENC_STATUS encryption,
                                  const std::wstring& fileSystem) = 0;
  virtual bool IsVolEligibleForDIS(const std::wstring& volume, const std::wstring& fileSystem) = 0;
  virtual bool IsVolEligibleForBKP(const std::wstring& volume, const std::wstring& fileSystem) = 0;

  virtual std::string GetOSDiskPathMac() = 0;  // of the start-up volume, "/dev/disk1s1"; or ""
  virtual bool IsVolAPFSSnapshot(const std::wstring& volume) = 0;
  // Hexadecimal texts. All are zero when no USB device is behind the disk; unchanged without a
  // disk.
  virtual void GetCardReaderDetails(const char* device, std::string& vendorId,
                                    std::string& productId, std::string& release) = 0;

  // Changes of partitions. A volume that didn't get the chosen allocation unit size is a success
  // all the same; `allocationSizeSet` tells.
  virtual bool InitializeDisk(unsigned char diskNumber, const std::wstring& scheme,
                              bool clean) = 0;  // (none) true
  // ERASES THE DISK; not for a file system that can't be made. `scheme` is "GPT" or "MBR".
  virtual bool CreatePartitions(unsigned char diskNumber, const std::wstring& scheme,
                                const std::vector<CPLNewVolume>& volumes,
                                bool& allocationSizeSet) = 0;
  virtual bool NewPartition(unsigned char diskNumber, unsigned long long offset,
                            unsigned long long size, const std::wstring& name,
                            const std::wstring& fileSystem, const std::wstring& allocationSize,
                            bool& allocationSizeSet, bool last) = 0;  // (none) true
  // ERASES THE PARTITION `partition`, a BSD name. The new file system is "ExFAT" or "APFS".
  virtual bool FormatPartition(unsigned char diskNumber, const std::wstring& currentFileSystem,
                               unsigned int partitionNumber, const std::string& partition,
                               const std::wstring& name, const std::wstring& fileSystem,
                               const std::wstring& allocationSize, bool& allocationSizeSet) = 0;
  virtual bool DeletePartition(unsigned char diskNumber, unsigned int partitionNumber,
                               const std::string& partition, const std::wstring& fileSystem) = 0;
  // Grows an APFS container over the free space behind it; the size is not read.
  virtual bool ResizePartition(unsigned char diskNumber, unsigned int partitionNumber,
                               const std::string& container, unsigned long long size,
                               bool unused) = 0;
  virtual bool GetPartitionSupportShrinkSize(unsigned char diskNumber, unsigned int partitionNumber,
                                             const std::string& container,
                                             unsigned long long& smallest,
                                             unsigned long long& largest) = 0;
  virtual bool GetDiskOnlineStatus(unsigned char diskNumber, bool& online) = 0;  // always online
  virtual bool DetectNonPlatfromFSInfo(unsigned char diskNumber, unsigned long long offset,
                                       CPLVolumeInfo& volume) = 0;  // (none) false
  // Shrinks an APFS container to `newSize` bytes and makes volumes in the space behind it.
  virtual bool ResizeAndCreatePartitions(unsigned int diskNumber, unsigned int partitionNumber,
                                         std::string& container, unsigned long long offset,
                                         unsigned long long newSize,
                                         std::vector<CPLNewVolume> volumes,
                                         bool& allocationSizeSet) = 0;
  // Deletes one partition, unless its space is already free, and grows a container over it.
  virtual bool DeleteAndReSizePartition(unsigned int diskNumber, unsigned char grownNumber,
                                        std::string& grownContainer, unsigned long long extraSize,
                                        unsigned char deletedNumber, std::string& deletedPartition,
                                        std::wstring& deletedFileSystem, bool alreadyFree) = 0;

  virtual bool CheckVolumesInUse(const std::vector<std::wstring>& volumes) = 0;  // (none) false
  virtual bool IsDeviceArrivedAfterRelink(const char* device,
                                          unsigned long long timeout) = 0;  // (none) true
  virtual bool GetSCSIDevInstancePath(unsigned int diskNumber,
                                      std::string* path) = 0;  // (none) false

  // For backups. A volume is named by whatever the disk utility takes: BSD name, mount point, UUID.
  virtual bool GetVolumeGUIDFromDriveLetter(std::string volume, std::string& uuid) = 0;
  virtual bool GetDriveLetterFromVolumeGUID(std::string& mountPoint, std::string uuid) = 0;
  // "/Volumes/Data/a/b" gives "a/b"; a path elsewhere, or of the volume itself, comes back as it
  // is.
  virtual ghc::filesystem::path GetRelativePathFromMountPoint(const ghc::filesystem::path& path,
                                                              std::optional<bool> unused) = 0;
  virtual bool IsVolumeLocked(const std::wstring& volume) = 0;
  // Sets the flag that fits the calling thread's `errno`: call it right after the failed copy.
  virtual void HandleCopyErrors(bool& driveInaccessible, bool& noSpaceLeft, bool& volumeLocked) = 0;
  virtual void GetBSDName(const std::string& volume, std::string& bsdName) = 0;
  // False for what a backup leaves out: hidden files and names that begin with a dot.
  virtual bool IsPathEligible(const std::wstring& path) = 0;
  virtual bool StartAccessingResource(const char* bookmark) = 0;  // (none) true
  virtual void StopAccessingResource(const char* bookmark) = 0;   // (none)
  virtual bool HasFullPhotosAccess() = 0;                         // (none) true
};
