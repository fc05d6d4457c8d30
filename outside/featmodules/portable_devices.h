// Devices behind the maker's drivers: what leaves the bus at a command and comes back is one of
// them.

#pragma once

#include <string>
#include <vector>

struct PortableDevice {
  std::string path;  // for ISILManager::ScanWithPath
  unsigned number;   // of its disk
};

// Those that are there. One that has just come is listed once it has a disk.
std::vector<PortableDevice> PortableDevices();
