// What the maker's drives on USB can do.
#pragma once

namespace product {

// By the texts that the drive gives as its USB vendor and product. `version` is the USB version as
// numbers of the bus write it.
struct UsbSpeed {
  const char* vendor;
  const char* product;
  unsigned short version;
};

inline constexpr UsbSpeed kUsbSpeeds[13] = {
    {"Orvenda", "Portable SSD V1", 0x300},
    {"Orvenda", "Portable SSD V2", 0x300},
    {"Orvenda", "Portable SSD V3", 0x300},
    {"Orvenda", "Portable SSD Morvel", 0x300},
    {"Orvenda", "Flash Drive Tovan", 0x300},
    {"Orvenda", "Flash Drive Tovan 2", 0x300},
    {"Orvenda", "Flash Drive Belaro", 0x300},
    {"Orvenda", "Portable SSD Ruvask", 0x310},
    {"Orvenda", "Portable SSD Ruvask 2", 0x310},
    {"Orvenda", "Portable SSD Velmo", 0x310},
    {"Orvenda", "Portable SSD V4", 0x310},
    {"Orvenda", "Portable SSD Zaphe", 0x320},
    // One that names its controller's maker.
    {"Example", "Flash Drive Belaro 2", 0x300},
};

}  // namespace product
