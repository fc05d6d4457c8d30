// The description of an NVMe controller that scanners write and transfers keep.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/Foun/release.h"

enum eZOR_NVMeDriver : int32_t {
  NVME_DRIVER_UNKNOWN = 0,
  NVME_DRIVER_MAKER = 2,   // the maker's kernel extension
  NVME_DRIVER_SYSTEM = 6,  // written by scanners, read back as unknown
};

enum eNVMELINK_PTType : int32_t {
  NVME_PT_NONE = 0,
  NVME_PT_NATIVE = 1,      // NVMe commands, `INVMeXfer`
  NVME_PT_TRANSLATED = 2,  // SCSI commands, `ISNTXfer`
  NVME_PT_NATIVE_3 = 3,
};

// Texts are lists of characters that end in a zero; an empty list is no text. Entry i of
// `namespaces` belongs to entry i of `physicalDrives`.
struct DEVICE_BDF {
  uint8_t bus = 0;  // on the PCI bus
  uint8_t device = 0;
  uint8_t function = 0;
  int32_t driveNumber = 0;
  std::vector<char> controlPath;  // a device path (device_index.h)
  std::vector<int32_t> namespaces;
  std::vector<std::vector<char>> physicalDrives;
  eZOR_NVMeDriver driver = NVME_DRIVER_UNKNOWN;
  eNVMELINK_PTType passThrough = NVME_PT_NONE;
  int32_t scanNumber = 0;  // from 1, in the order of the scan; not part of the detail text
};

// Reads the detail text of an NVMe drive's index.
class INVMeDevIndexDetail {
 public:
  virtual ~INVMeDevIndexDetail() = default;
  virtual void Release() const = 0;
  virtual int Parse(const char* text) = 0;  // 1: accepted; 0: not, and nothing changed
  virtual eZOR_NVMeDriver GetDriverType() const = 0;
  virtual eNVMELINK_PTType GetPTType() const = 0;
  virtual const char* GetDeviceName() const = 0;  // the control path; null when there is none
  virtual int GetPDCount() const = 0;
  virtual const char* GetNSPath(unsigned position) const = 0;  // null when there is no such entry
};
