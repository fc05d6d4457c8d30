// How a drive is attached to this computer: the controller and the link behind it.
//
// The receiver makes a new record and has the system information manager fill it. What could not be
// found out stays as it was made.

#pragma once

#include <cstdint>
#include <string>

// USB versions, as the records and the other libraries pass them on.
enum eUSBSpeed : uint8_t {
  kUsbUnknown = 0,
  kUsb11 = 1,
  kUsb20 = 2,
  kUsb30 = 4,  // 5 Gbit/s
  kUsb31 = 5,  // 10 Gbit/s
  kUsb32 = 6,  // 20 Gbit/s
};

// The PCI Express link of an NVMe drive. Speeds are those of one lane, widths are lanes, a
// bandwidth is speed times width.
struct NVMeProperties {
  double PCICurLinkSpeed = 0;
  double PCICurLinkWidth = 0;
  double PCIMaxLinkSpeed = 0;
  double PCIMaxLinkWidth = 0;
  double PCICurBandWidth = 0;
  double PCIMaxBandWidth = 0;
  double PCIDeviceMaxWidth = 0;  // what the drive itself can do is not known here
  double PCIDeviceMaxSpeed = 0;
  uint32_t PCIGeneration = 0;
  uint32_t MaxPCIGeneration = 0;
  uint32_t PCISlotMaxLinkSpeed = 0;  // slot and system limits stay 0 on this platform
  uint32_t PCISlotMaxLinkWidth = 0;
  uint32_t PCISysMaxLinkSpeed = 0;
  uint32_t PCISysMaxLinkWidth = 0;
  std::string CtrlDescription;
  std::string DriverVersion;  // stays empty on this platform
  std::string DriverProvider;
};

struct USBProperties {
  uint16_t UsbProtocol = 0;  // 1 bulk-only, 2 USB Attached SCSI, 0 another
  uint8_t UsbSpeed = kUsbUnknown;
  uint8_t Optimal = 1;
  uint16_t SystemMaxUSBSlotSpeed = kUsbUnknown;  // the fastest port of this computer
  uint16_t CurrentUSBSlotSpeed = kUsbUnknown;    // the port or hub on which the drive hangs
  uint16_t CurrentDeviceSpeed = kUsbUnknown;     // what this model can do
};

struct SATAProperties {
  uint32_t AhciMode = 0;
  uint32_t SystemMaxSataMode = 0;
  uint32_t SlotMaxSataMode = 0;
};
