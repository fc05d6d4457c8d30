// Walks through the device registry that scanners and device objects share.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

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

// "disk4", of the node "/dev/rdisk4" or "/dev/disk4"; empty for any other text.
inline std::string BsdName(const std::string& node) {
  for (const std::string folder : {"/dev/r", "/dev/"}) {
    if (node.rfind(folder + "disk", 0) == 0) return node.substr(folder.size());
  }
  return "";
}

// The disk of such a node. None: it has left.
inline mac::io_service_t DiskAt(const std::string& node) {
  return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(BsdName(node)));
}

struct InternalDisk {
  int32_t unit;
  std::string path;  // its items of the device path: "disk_num:2,smart_if_id:4294967591,"
};

// The disk below a controller or block storage device. `offersSmart` knows the entry that offers
// the system's SMART service; without one above the disk the path says 0. None: there is no disk.
std::optional<InternalDisk> DiskBelow(const mac::io_service_t& service,
                                      bool (*offersSmart)(const mac::io_service_t&));
