// A device index names one drive: how it is attached, the path by which transfers reach it, and a
// small JSON text that says which transfer fits (index_detail.h).
//
// A device path is a text of items key:value with commas between them ("entry_id:", "disk_num:",
// "parent_id:", "smart_if_id:", "product_name:"), or the raw disk of a card or flash drive.

#pragma once

#include <cstdint>
#include <string>

struct DeviceInterface {
  enum eIntfType : int32_t {
    UNKNOWN = 0,
    SATA = 1,      // internal
    NVME = 2,      // internal, and the Thunderbolt portable drive
    SCSI = 3,      // no scanner reports one
    USB_SATA = 4,  // portable drive behind a USB-SATA bridge
    USB_NVME = 5,  // portable drive behind a USB-NVMe bridge
    SD_CARD_USB_READER = 6,
    USB_FLASH_DRIVE = 7,
    SD_CARD_SD_HOST = 8,
    USB_NVME_SD_CARD = 9,  // reached through the reader's vendor tunnel
  };
};

// A drive as the manager's callers see it. Belongs to its list.
class ISILDevIndex : public DeviceInterface {
 public:
  virtual ~ISILDevIndex() = default;
  virtual eIntfType IntfType() const = 0;
  virtual const char* DevPath() const = 0;  // null when there is none
  virtual const char* Detail() const = 0;   // null when there is none
  virtual uint32_t PhyDrvNo() const = 0;    // 255: unknown
};

// A drive as scanners, plug-ins and transfer factories see it. Lives as long as the call that
// receives it; whoever needs more copies it.
class ISILCDevIndex : public DeviceInterface {
 public:
  virtual ~ISILCDevIndex() = default;
  virtual eIntfType IntfType() const = 0;
  virtual const char* DevPath() const = 0;
  virtual const char* Detail() const = 0;
  virtual uint32_t PhyDrvNo() const = 0;
};

// Its texts; empty when there is none.
inline std::string PathOf(const ISILCDevIndex& index) {
  return index.DevPath() ? index.DevPath() : "";
}
inline std::string DetailOf(const ISILCDevIndex& index) {
  return index.Detail() ? index.Detail() : "";
}

// The index that scanners fill.
class DevIndex : public ISILCDevIndex {
 public:
  DevIndex() = default;
  explicit DevIndex(const ISILCDevIndex& other)
      : interfaceType(other.IntfType()),
        devicePath(PathOf(other)),
        detail(DetailOf(other)),
        driveNumber(other.PhyDrvNo()) {}
  DevIndex(const DevIndex&) = default;
  DevIndex& operator=(const DevIndex&) = default;

  eIntfType IntfType() const override { return interfaceType; }
  const char* DevPath() const override { return devicePath.c_str(); }
  const char* Detail() const override { return detail.c_str(); }
  uint32_t PhyDrvNo() const override { return driveNumber; }

  eIntfType interfaceType = UNKNOWN;
  std::string devicePath;
  std::string detail;
  uint32_t driveNumber = 255;
};
