// Operations whose own files are still being written. Each leaves this file when its own arrives;
// until then it answers a failure.

#include "Dev/CPL/HOSTOPS/disk_object.h"

// The list stays as the caller passed it, so entries from an earlier call are still there after
// the false. Once the operation has its own file, this definition must go, or the linker finds
// two.
bool CPLDiskImplMac::GetDiskVolumeList(std::vector<CPLVolumeInfo>&, int, bool, bool) {
  return false;
}
bool CPLDiskImplMac::GetDiskPartitionList(std::vector<CPLPartitionInfo>&, int, bool) {
  return false;
}
// Nothing is written through the pointer, so the caller's variable keeps its value, even an
// uninitialized one. The partition type below behaves the same.
bool CPLDiskImplMac::GetDiskSize(unsigned long, long long*) { return false; }
bool CPLDiskImplMac::GetDiskPartitionType(unsigned long, unsigned int*) { return false; }
// Returns before any disk is touched, as do the other changing operations here.
bool CPLDiskImplMac::InitializeAndFormatDisk(unsigned char, unsigned long long) { return false; }
bool CPLDiskImplMac::SetAllocationSizeForDisk(unsigned char, unsigned long long) { return false; }
// The flag at the end isn't set either way; it means only what the caller put into it.
bool CPLDiskImplMac::CreatePartitions(unsigned char, const std::wstring&,
                                      const std::vector<CPLNewVolume>&, bool&) {
  return false;
}
bool CPLDiskImplMac::FormatPartition(unsigned char, const std::wstring&, unsigned int,
                                     const std::string&, const std::wstring&, const std::wstring&,
                                     const std::wstring&, bool&) {
  return false;
}
bool CPLDiskImplMac::DeletePartition(unsigned char, unsigned int, const std::string&,
                                     const std::wstring&) {
  return false;
}
bool CPLDiskImplMac::ResizePartition(unsigned char, unsigned int, const std::string&,
                                     unsigned long long, bool) {
  return false;
}
// Neither of the two sizes is filled in, so they may be used only after a true.
bool CPLDiskImplMac::GetPartitionSupportShrinkSize(unsigned char, unsigned int, const std::string&,
                                                   unsigned long long&, unsigned long long&) {
  return false;
}
bool CPLDiskImplMac::ResizeAndCreatePartitions(unsigned int, unsigned int, std::string&,
                                               unsigned long long, unsigned long long,
                                               std::vector<CPLNewVolume>, bool&) {
  return false;
}
// Both strings and the wide one come back unchanged.
bool CPLDiskImplMac::DeleteAndReSizePartition(unsigned int, unsigned char, std::string&,
                                              unsigned long long, unsigned char, std::string&,
                                              std::wstring&, bool) {
  return false;
}
