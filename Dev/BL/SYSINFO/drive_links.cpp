/*
 * Finds a drive's entry in the device registry and works out how it is attached, for NVMe from the
 * PCI Express link registers and for USB from the hub or port above it. Both entry points first
 * find one registry entry and then look for properties on it and upwards through its parents. If
 * that entry can't be found, they log it and leave the record as it was. Later steps stand mostly
 * alone, so a missing property costs only the members that come from it.
 */
#include "Dev/BL/SYSINFO/drive_links.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "Dev/BL/SYSINFO/usb_ports.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/usb_speeds.h"
#include "Dev/Foun/device_path.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "mac/registry.h"

using tp_strutils::StrCmpICase;

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

// Of the entry itself, or of the nearest parent that has it.
mac::Value FromHereUp(const mac::io_service_t& entry, const char* key) {
  // The parents flag turns the recursive search towards the root; without it the search would go
  // down into the children.
  return mac::IORegistryEntrySearchCFProperty(
      entry, key, mac::kIORegistryIterateRecursively | mac::kIORegistryIterateParents);
}

// ---- PCI Express ----

// A register of the link: the generation in bits 0 to 3, the lanes in bits 4 to 9.
struct LinkRegister {
  // The shift binds tighter than the mask. A value of 0x1043 gives generation 3, and 0x104 & 0x3F
  // leaves 4 lanes.
  explicit LinkRegister(const mac::Value& value)
      : generation(value.asUInt() & 0xF), lanes(value.asUInt() >> 4 & 0x3F) {}

  // Of one lane.
  double Speed() const {
    // Indexed by generation, so a new generation needs its speed added at the end. The register
    // can say up to 15; from 6 on the speed is 0.
    constexpr double kSpeeds[] = {0, 2, 4, 8, 16, 32};
    return generation < std::size(kSpeeds) ? kSpeeds[generation] : 0;
  }

  uint32_t generation, lanes;
};

// A missing key becomes 0, which the caller takes as "no entry". Text that doesn't start with a
// number makes std::stoull throw, and nothing here catches it.
uint64_t EntryId(const char* devicePath, const char* key) {
  return std::stoull(DevPathValue(devicePath, key).value_or("0"));
}

mac::io_service_t EntryOf(uint64_t id) {
  return mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(id));
}

// The two registers are read apart from each other, so one that is missing leaves its own members
// as they were and the other still counts.
void FillLink(NVMeProperties* link, const mac::io_service_t& drive) {
  const mac::Value status = FromHereUp(drive, "IOPCIExpressLinkStatus");
  if (status.exists()) {
    const LinkRegister current(status);
    link->PCIGeneration = current.generation;
    link->PCICurLinkSpeed = current.Speed();
    link->PCICurLinkWidth = current.lanes;
  } else {
    TP_LOG(kModule, Failure, L"Failed to get PCI Current Link Speed and Width");
  }

  const mac::Value capabilities = FromHereUp(drive, "IOPCIExpressLinkCapabilities");
  if (capabilities.exists()) {
    const LinkRegister highest(capabilities);
    // A higher generation that the record already holds is kept, while speed and width are simply
    // replaced.
    link->MaxPCIGeneration = std::max(link->MaxPCIGeneration, highest.generation);
    link->PCIMaxLinkSpeed = highest.Speed();
    link->PCIMaxLinkWidth = highest.lanes;
  } else {
    TP_LOG(kModule, Failure, L"Failed to get PCI Max Link Speed and Width");
  }

  // Must come after both registers are read. Generation 3 with 4 lanes gives 8 * 4 = 32; where a
  // register was missing, the values already in the record are multiplied.
  link->PCICurBandWidth = link->PCICurLinkSpeed * link->PCICurLinkWidth;
  link->PCIMaxBandWidth = link->PCIMaxLinkSpeed * link->PCIMaxLinkWidth;
}

// ---- USB ----

// Versions of USB are numbers like those in a device's descriptors: 0x310 is 3.1.
uint8_t SpeedCode(unsigned version) {
  // Only exact versions count, so the 0 that the lookups below return for "not found" ends as
  // kUsbUnknown.
  switch (version) {
    case 0x110:
      return kUsb11;
    case 0x200:
      return kUsb20;
    case 0x300:
      return kUsb30;
    case 0x310:
      return kUsb31;
    case 0x320:
      return kUsb32;
    default:
      return kUsbUnknown;
  }
}

// Goes by the class name alone, so the answer for a hub is 3.0, 2.0 or nothing finer.
unsigned VersionOfHub(const mac::io_service_t& hub) {
  const std::string name = mac::IORegistryEntryCreateCFProperty(hub, "IOClass").asString();
  if (name.find("USB30") != std::string::npos) return 0x300;
  if (name.find("USB20") != std::string::npos) return 0x200;
  return 0;
}

// The same version is spelt differently by the two properties: "0103" from the first and "3.1"
// from the second both give 0x310. The second is asked only when the first doesn't exist, not when
// its value is missing from the table.
unsigned VersionOfPort(const mac::io_service_t& disk) {
  constexpr struct {
    const char *revision, *protocol;
    unsigned version;
  } kVersions[] = {
      {"0002", "2.0", 0x200},
      {"0003", "3.0", 0x300},
      {"0103", "3.1", 0x310},
      {"0203", "3.2", 0x320},
  };
  const mac::Value revision = FromHereUp(disk, "Revision");
  const std::string text = revision.exists()
                               ? tp_encoder::Hex(revision.asString())
                               : FromHereUp(disk, "UsbHostControllerProtocolRevision").asString();
  for (const auto& known : kVersions) {
    if (text == (revision.exists() ? known.revision : known.protocol)) return known.version;
  }
  return 0;
}

// What this model can do.
unsigned _GetDeviceSpeed(const std::string& vendor, const std::string& name) {
  // Vendor and product must both match in full, apart from case. The first match counts, and a
  // model that isn't listed gives 0.
  for (const product::UsbSpeed& model : product::kUsbSpeeds) {
    if (StrCmpICase(vendor.c_str(), model.vendor) == 0 &&
        StrCmpICase(name.c_str(), model.product) == 0)
      return model.version;
  }
  return 0;
}

// Some drives have it in another entry, which bears their serial number.
mac::Value SpeedBySerialNumber(const mac::Value& serialNumber) {
  mac::io_iterator_t devices;
  mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOUSBDevice"), devices);
  // The second class is asked only when the first gives no iterator.
  if (!devices)
    mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOUSBHostDevice"), devices);
  // Without a serial number there is nothing to tell the devices apart by.
  if (!devices || !serialNumber.exists()) return {};
  while (const mac::io_service_t device = mac::IOIteratorNext(devices)) {
    if (mac::IORegistryEntryCreateCFProperty(device, "USB Serial Number") != serialNumber) continue;
    const mac::Value speed = mac::IORegistryEntryCreateCFProperty(device, "Device Speed");
    // A match without a speed doesn't end the search, as a later entry may bear the same number.
    if (speed.exists()) return speed;
  }
  return {};
}

// Asks the drive's own branch of the registry first and searches all USB devices only when that
// fails. If both fail, UsbSpeed stays as it was.
void FillDeviceSpeed(USBProperties* link, const mac::io_service_t& entry, unsigned int disk) {
  mac::Value speed = FromHereUp(entry, "Device Speed");
  if (!speed.exists()) {
    TP_LOG(kModule, Failure, L"Failed to get USB device speed, phyDrvNo: " << disk);
    speed = SpeedBySerialNumber(FromHereUp(entry, "USB Serial Number"));
  }
  if (!speed.exists()) {
    TP_LOG(kModule, Failure,
           L"Failed to get USB device speed from IOResources, phyDrvNo: " << disk);
    return;
  }
  // The position is the number that the registry gives: 3 becomes kUsb30, and 6 or more
  // kUsbUnknown.
  constexpr eUSBSpeed kCodes[] = {kUsbUnknown, kUsb11, kUsb20, kUsb30, kUsb31, kUsb32};
  link->UsbSpeed = speed.asUInt() < std::size(kCodes) ? kCodes[speed.asUInt()] : kUsbUnknown;
}

}  // namespace

void FillNVMeToCtrlInfo(NVMeProperties* link, const char* devicePath) {
  const uint64_t driveId = EntryId(devicePath, "smart_if_id:");
  if (driveId == 0) {
    TP_LOG(kModule, Failure, L"Failed to get entry ID of SMART interface");
    return;
  }
  const mac::io_service_t drive = EntryOf(driveId);
  if (!drive) {
    TP_LOG(kModule, Failure, L"Failed to get service of SMART interface");
    return;
  }
  // Done before the controller is looked up, so the link's values stay even if that fails.
  FillLink(link, drive);

  const uint64_t controllerId = EntryId(devicePath, "entry_id:");
  // Without a controller entry the vendor's name, if there is one, serves as both description and
  // provider.
  if (controllerId == 0) {
    const mac::Value vendor = FromHereUp(drive, "Vendor Name");
    if (vendor.exists()) link->CtrlDescription = link->DriverProvider = vendor.asString();
    return;
  }
  const mac::io_service_t controller = EntryOf(controllerId);
  if (!controller) {
    TP_LOG(kModule, Failure, L"Failed to get service to find NVMe Driver");
    return;
  }
  // The maker's own driver.
  const std::string driver = tp_strutils::LowerCase(mac::IOObjectGetClass(controller));
  // The class name was put in lower case to match this constant. With another driver both members
  // keep what they had.
  if (driver.find(product::kMakerLower) != std::string::npos)
    link->CtrlDescription = link->DriverProvider = product::kMaker;
}

void FillUsbToCtrlInfo(USBProperties* link, unsigned int disk) {
  const auto entry = DiskNamed(DiskName(disk));
  if (!entry) {
    TP_LOG(kModule, Failure, L"Failed to find USB device information, phyDrvNo: " << disk);
    return;
  }

  const mac::Value protocol = FromHereUp(entry, "bInterfaceProtocol");
  if (protocol.exists()) {
    link->UsbProtocol = protocol.asUInt() == 0x50 ? 1 : protocol.asUInt() == 0x62 ? 2 : 0;
  } else {
    TP_LOG(kModule, Failure, L"Failed to get USB interface protocol, phyDrvNo: " << disk);
  }

  // None when the drive hangs on the computer itself.
  const auto hub = Nearest(
      entry, [](const auto& above) { return mac::IOObjectConformsTo(above, "AppleUSBHub"); });
  // The slot's speed is that of the nearest hub above the drive; the port's own revision counts
  // only when there is no hub.
  link->CurrentUSBSlotSpeed = SpeedCode(hub ? VersionOfHub(hub) : VersionOfPort(entry));
  link->SystemMaxUSBSlotSpeed = SystemMaxUSBSpeed();
  // This speed comes from the table of known models, whereas FillDeviceSpeed below takes UsbSpeed
  // from what the registry reports.
  link->CurrentDeviceSpeed =
      SpeedCode(_GetDeviceSpeed(FromHereUp(entry, "USB Vendor Name").asString(),
                                FromHereUp(entry, "USB Product Name").asString()));
  link->Optimal = 1;
  FillDeviceSpeed(link, entry, disk);
}
