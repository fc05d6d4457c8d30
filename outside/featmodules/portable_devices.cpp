/*
 * Walks the registry from each driver of two classes to its disk, and turns the pair into a scan
 * path and a disk number. Nothing is kept between calls.
 */
#include "outside/featmodules/portable_devices.h"

#include "Dev/Foun/registry_walk.h"

namespace {

std::string Id(const mac::io_service_t& entry) {
  return std::to_string(mac::IORegistryEntryGetRegistryEntryID(entry));
}

void AddDevicesOf(const char* driverClass, std::vector<PortableDevice>& devices) {
  mac::io_iterator_t drivers;
  mac::IOServiceGetMatchingServices(mac::IOServiceMatching(driverClass), drivers);
  while (const auto driver = mac::IOIteratorNext(drivers)) {
    const auto usbDevice = Nearest(driver, IsUsbDevice);
    // On Thunderbolt the driver stands beside the disk, not above it.
    const auto top = usbDevice ? usbDevice : mac::IORegistryEntryGetParentEntry(driver);
    const auto unit =
        mac::IORegistryEntrySearchCFProperty(top, "BSD Unit", mac::kIORegistryIterateRecursively);
    // No unit number means no disk yet: the driver is left out now and found by a later call.
    if (!unit.exists()) continue;
    // USB device 500, driver 510 and unit 4 give "parent_id:500,entry_id:510,disk_num:4". Without
    // a USB device the path starts at "entry_id:".
    const std::string parent = usbDevice ? "parent_id:" + Id(usbDevice) + "," : "";
    devices.push_back(
        {parent + "entry_id:" + Id(driver) + ",disk_num:" + std::to_string(unit.asUInt()),
         static_cast<unsigned>(unit.asUInt())});
  }
}

}  // namespace

std::vector<PortableDevice> PortableDevices() {
  std::vector<PortableDevice> devices;
  AddDevicesOf("com_orvenda_driver_Talveron", devices);
  AddDevicesOf("com_orvenda_driverX_Talveron", devices);
  return devices;
}
