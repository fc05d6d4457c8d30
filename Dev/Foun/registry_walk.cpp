/*
 * Walks the device registry upwards from a medium to its drive, and downwards from a device to its
 * disk number.
 */
#include "Dev/Foun/registry_walk.h"

#include <cstdio>

#include "mac/clock.h"

std::string BsdName(const std::string& node) {
  for (const std::string folder : {"/dev/r", "/dev/"}) {
    // With "disk" in the test, "/dev/random" isn't taken for a disk.
    if (node.rfind(folder + "disk", 0) == 0) return node.substr(folder.size());
  }
  return "";
}

mac::io_service_t WholeDriveOf(mac::io_service_t medium) {
  mac::io_service_t drive;
  for (; medium; medium = mac::IORegistryEntryGetParentEntry(medium)) {
    // Goes on to the root instead of stopping at the first match, so the topmost medium wins: the
    // whole disk, not the partition or container passed on the way.
    if (mac::IOObjectConformsTo(medium, "IOMedia")) drive = medium;
  }
  return drive;
}

std::vector<mac::io_service_t> WholeDrivesOf(const std::string& bsdName) {
  std::vector<mac::io_service_t> drives;
  unsigned whole = 0;  // of "disk5s1" it is disk5
  if (std::sscanf(bsdName.c_str(), "disk%u", &whole) != 1) return drives;
  mac::io_iterator_t disks;
  mac::IOServiceGetMatchingServices(mac::IOBSDNameMatching(DiskName(whole)), disks);
  while (const mac::io_service_t disk = mac::IOIteratorNext(disks)) {
    drives.push_back(WholeDriveOf(disk));
  }
  return drives;
}

std::optional<int64_t> AwaitBsdUnit(const mac::io_service_t& device) {
  // Asks up to 15 times, a second apart, and gives up early once the device has left the registry.
  for (int attempt = 0; attempt < 15 && mac::IORegistryEntryInPlane(device); ++attempt) {
    const auto unit = mac::IORegistryEntrySearchCFProperty(device, "BSD Unit",
                                                           mac::kIORegistryIterateRecursively);
    if (unit.exists()) return unit.asInt();
    mac::Sleep(std::chrono::seconds(1));
  }
  return std::nullopt;
}
