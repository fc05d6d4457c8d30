// What a device is, as the text by which the service knows it tells. Texts must be in small
// letters.

#pragma once

#include <optional>
#include <string>

enum class DeviceFamily {
  kPortable,  // the maker's portable drives
  kUfd,       // flash drives. The service names all removable disks like this.
  kSdc,       // SD cards
  kSdxcNvme,  // cards with NVMe inside, in a reader
};
inline constexpr int kDeviceFamilies = 4;

// None: the device is nobody's concern here.
std::optional<DeviceFamily> FamilyOf(const std::string& path);

// The portable drive on Thunderbolt. The text with which it leaves is not the one with which it
// came.
bool IsOrvendaKestan(const std::string& path);
