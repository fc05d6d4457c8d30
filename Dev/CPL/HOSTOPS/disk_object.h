// The disk object: each group of operations lives in a file of its own.

#pragma once

#include "Dev/CPL/HOSTOPS/disk_utility.h"
#include "Dev/CPL/disk.h"
#include "mac/registry.h"

// Free functions use it, too: DiskUtilityList and CoreStorageVolumeOf log under this module, with
// the name of the function that asked beside it. `inline` makes it one and the same array in each
// file that includes this header.
inline constexpr wchar_t kDiskModule[] = L"CPLDiskImplMac";  // in log records

// Declares no fields: each call names its disk anew, and what must last for a whole operation lies
// in a local object, such as the ChangedDisk in FormatPartition. As disk numbers are reused, what
// one call found out about a number may no longer hold in the next.
class CPLDiskImplMac : public ICPLDisk {
 public:
  // The object ends itself, so it must come from plain `new`, and its pointer must not be used
  // afterwards.
  void Release() override { delete this; }

  // disk_handles.cpp
  bool SetDiskOffline(unsigned long diskNumber) override;
  // Turns the number into a name with DiskName and hands it to the overload below. The flags have
  // no effect in either.
  int OpenDisk(unsigned long diskNumber, const CPLDiskFlags& flags) override;
  // Takes a device path with a "disk_num:" value as well as a plain name: for the value 2 it looks
  // up "disk2", without such a value the text as it stands. Gives 0 when no such disk is found.
  // The 64-bit id is cut down to an int, so a good handle may be negative: test it against 0 for
  // equality, not for being greater.
  int OpenDisk(const std::string& disk, const CPLDiskFlags& flags) override;
  // Only compares with 0, so a handle still passes after its disk has left. To learn whether a
  // disk is there now, open it again, as CheckDeviceIsAccessible does on each attempt.
  bool CheckDiskHandleValid(int handle) override;
  // Handles own nothing, so there is nothing to release: true for any number, 0 included, and a
  // call left out leaks nothing.
  bool CloseDisk(int handle) override;
  // Blocks the calling thread: up to 5 looks with `shortWait`, else 30, with a second's sleep
  // after each miss. A disk that never comes costs about 5 or 30 seconds, one that is there at the
  // first look costs no sleep.
  bool CheckDeviceIsAccessible(unsigned char diskNumber, bool shortWait) override;
  // Sets `online` to true and returns true for every number, whether there is such a disk or not.
  // SetDiskOffline goes by the private GetDiskOnlineStateOrSetToOffline instead, which compares
  // the device paths of mounted volumes with the disk's.
  bool GetDiskOnlineStatus(unsigned char diskNumber, bool& online) override;

  // volume_questions.cpp
  eCPLVOL_ENC_STATUS GetVolumeEncryptionStatus(const wchar_t* volume) override;
  std::vector<eCPLVOL_ENC_STATUS> GetVolumeEncryptionStatus(
      const std::vector<std::wstring>& volumes) override;
  bool FindDiskParentPath(const wchar_t* device, std::wstring& parent) override;
  bool GetDiskSpace(const std::wstring& volume, unsigned long long* total,
                    unsigned long long* free) override;
  bool IsReadOnlyMountPoint(const std::wstring& volume) override;
  bool IsMountPointAccessible(const std::wstring& volume) override;
  std::string GetMountPointFromVolString(const std::string& volume) override;
  std::string GetMountPointFromFolderPath(const std::string& path) override;
  bool IsOSVolumeForMac(const std::wstring& volume) override;
  bool IsVolEligibleForPB(const std::wstring& volume, eCPLVOL_ENC_STATUS encryption,
                          const std::wstring& fileSystem) override;
  bool IsVolEligibleForDIS(const std::wstring& volume, const std::wstring& fileSystem) override;
  bool IsVolEligibleForBKP(const std::wstring& volume, const std::wstring& fileSystem) override;
  std::string GetOSDiskPathMac() override;
  bool IsVolAPFSSnapshot(const std::wstring& volume) override;
  void GetCardReaderDetails(const char* device, std::string& vendorId, std::string& productId,
                            std::string& release) override;

  // backup_paths.cpp
  ghc::filesystem::path ReplaceMountPoint(const ghc::filesystem::path& path,
                                          const ghc::filesystem::path& mountPoint) override;
  bool GetVolumeGUIDFromDriveLetter(std::string volume, std::string& uuid) override;
  bool GetDriveLetterFromVolumeGUID(std::string& mountPoint, std::string uuid) override;
  ghc::filesystem::path GetRelativePathFromMountPoint(const ghc::filesystem::path& path,
                                                      std::optional<bool> unused) override;
  bool IsVolumeLocked(const std::wstring& volume) override;
  void HandleCopyErrors(bool& driveInaccessible, bool& noSpaceLeft, bool& volumeLocked) override;
  void GetBSDName(const std::string& volume, std::string& bsdName) override;
  bool IsPathEligible(const std::wstring& path) override;

  // volume_list.cpp
  bool GetDiskVolumeList(std::vector<CPLVolumeInfo>& volumes, int diskNumber, bool oneDisk,
                         bool unused) override;

  // partition_list.cpp
  bool GetDiskPartitionList(std::vector<CPLPartitionInfo>& partitions, int diskNumber,
                            bool readMBR) override;
  bool GetDiskSize(unsigned long diskNumber, long long* size) override;
  bool GetDiskPartitionType(unsigned long diskNumber, unsigned int* scheme) override;

  // whole_disk.cpp
  bool InitializeAndFormatDisk(unsigned char diskNumber, unsigned long long size) override;
  bool SetAllocationSizeForDisk(unsigned char diskNumber, unsigned long long size) override;
  bool CreatePartitions(unsigned char diskNumber, const std::wstring& scheme,
                        const std::vector<CPLNewVolume>& volumes, bool& allocationSizeSet) override;

  // format_partition.cpp
  bool FormatPartition(unsigned char diskNumber, const std::wstring& currentFileSystem,
                       unsigned int partitionNumber, const std::string& partition,
                       const std::wstring& name, const std::wstring& fileSystem,
                       const std::wstring& allocationSize, bool& allocationSizeSet) override;

  // resize_partition.cpp
  bool DeletePartition(unsigned char diskNumber, unsigned int partitionNumber,
                       const std::string& partition, const std::wstring& fileSystem) override;
  bool ResizePartition(unsigned char diskNumber, unsigned int partitionNumber,
                       const std::string& container, unsigned long long size, bool unused) override;
  bool GetPartitionSupportShrinkSize(unsigned char diskNumber, unsigned int partitionNumber,
                                     const std::string& container, unsigned long long& smallest,
                                     unsigned long long& largest) override;
  bool ResizeAndCreatePartitions(unsigned int diskNumber, unsigned int partitionNumber,
                                 std::string& container, unsigned long long offset,
                                 unsigned long long newSize, std::vector<CPLNewVolume> volumes,
                                 bool& allocationSizeSet) override;
  bool DeleteAndReSizePartition(unsigned int diskNumber, unsigned char grownNumber,
                                std::string& grownContainer, unsigned long long extraSize,
                                unsigned char deletedNumber, std::string& deletedPartition,
                                std::wstring& deletedFileSystem, bool alreadyFree) override;

  // Nothing to do on this platform.
  bool IsSystemReservedVolume(const wchar_t*) override { return false; }
  // The list is left as it came in, so entries that were already there stay.
  bool GetUSBDiskList(std::vector<CPLUSBDiskInfo>&) override { return true; }
  int RefreshDisk(unsigned int) override { return 0; }
  // True, but none of the four numbers is written. A caller that reads them must have set them
  // beforehand.
  bool GetDiskClusterSize(const std::wstring&, unsigned int*, unsigned int*, unsigned int*,
                          unsigned int*) override {
    return true;
  }
  // The number behind the pointer is not written, and null may be passed.
  bool IsVolumeCompressed(const std::wstring&, unsigned int*) override { return false; }
  // The same for all numbers, whether such a disk exists or not, so callers that branch on it take
  // the `true` side here.
  bool IsDynamicDisk(unsigned long long) override { return true; }
  bool CreateFilesAndFlushInVolume(const wchar_t*, const std::wstring&) override { return true; }
  // Success here doesn't mean that the disk was written to, or that it exists.
  bool InitializeDisk(unsigned char, const std::wstring&, bool) override { return true; }
  // Reports success without creating a partition, and the bool taken by reference keeps the
  // caller's value.
  bool NewPartition(unsigned char, unsigned long long, unsigned long long, const std::wstring&,
                    const std::wstring&, const std::wstring&, bool&, bool) override {
    return true;
  }
  // Goes with an untouched CPLVolumeInfo: its fields are still those that the caller put in.
  bool DetectNonPlatfromFSInfo(unsigned char, unsigned long long, CPLVolumeInfo&) override {
    return false;
  }
  // Says no without looking at the volumes, so the answer doesn't show that nothing uses them.
  bool CheckVolumesInUse(const std::vector<std::wstring>&) override { return false; }
  bool IsDeviceArrivedAfterRelink(const char*, unsigned long long) override { return true; }
  // The string isn't written, not even emptied, so it tells nothing after the call.
  bool GetSCSIDevInstancePath(unsigned int, std::string*) override { return false; }
  // This and the stop below keep no count, so the calls need not be paired on this platform.
  bool StartAccessingResource(const char*) override { return true; }
  void StopAccessingResource(const char*) override {}
  // A constant, not an answer of the system: nothing is asked and no prompt is shown.
  bool HasFullPhotosAccess() override { return true; }

  // disk_utility.cpp

  // The first direct child of that class, or a subclass of it; none when there is no such child.
  static mac::io_service_t _GetServiceFromRegistry(const mac::io_service_t& entry,
                                                   const char* className);
  // Throws a standard error when the host names no version.
  static eCPLOSVersion _GetMacOSVersion();

 private:
  // disk_handles.cpp
  bool GetDiskOnlineStateOrSetToOffline(unsigned long diskNumber, bool& online, bool setOffline);
  // volume_questions.cpp
  static int _GetContainerSpace(const mac::Value& container, unsigned long long* total,
                                unsigned long long* free);
};
