// Ways between devices and disks in the device registry.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "mac/registry.h"

// The entry itself or its nearest ancestor for which `fits` holds. None: there is no such one.
template <class Fits>
mac::io_service_t Nearest(mac::io_service_t entry, Fits fits) {
  while (entry && !fits(entry)) entry = mac::IORegistryEntryGetParentEntry(entry);
  return entry;
}

inline bool IsUsbDevice(const mac::io_service_t& entry) {
  return mac::IOObjectConformsTo(entry, "IOUSBHostDevice") ||
         mac::IOObjectConformsTo(entry, "IOUSBDevice");
}

inline bool IsUsbInterface(const mac::io_service_t& entry) {
  return mac::IOObjectConformsTo(entry, "IOUSBHostInterface");
}

// "disk4"
inline std::string DiskName(uint64_t number) { return "disk" + std::to_string(number); }

// Any disk, partition, container or volume: "disk4s1". None: there is no such one.
inline mac::io_service_t DiskNamed(const std::string& bsdName) {
  return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(bsdName));
}

// "disk4", of the node "/dev/rdisk4" or "/dev/disk4"; empty for any other text.
std::string BsdName(const std::string& node);
// The disk of such a node. None: it has left.
inline mac::io_service_t DiskAt(const std::string& node) { return DiskNamed(BsdName(node)); }

// The whole disk of the drive on which a disk, partition or volume lies, also one in a container.
mac::io_service_t WholeDriveOf(mac::io_service_t medium);
// Of all drives on which "disk5s1" lies: a container that spans two stands below each of them.
std::vector<mac::io_service_t> WholeDrivesOf(const std::string& bsdName);

// The number of the disk at or below the device: 4 for "disk4". It may come some time after the
// device, and is waited for up to 15 s. None: there is none, or the device has left meanwhile.
std::optional<int64_t> AwaitBsdUnit(const mac::io_service_t& device);
