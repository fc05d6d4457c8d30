/*
 * Fills the host record by handing RunTogether one task for each group of values, most of which
 * come from functions declared elsewhere. Only the search for optical drives is done here, in the
 * registry. The tasks write straight into the caller's record, so it must outlive the call.
 */
#include "Dev/BL/SYSINFO/host_collector.h"

#include "Dev/BL/SYSINFO/host_values.h"
#include "Dev/BL/SYSINFO/system_reports.h"
#include "Dev/BL/SYSINFO/usb_ports.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/together.h"
#include "mac/registry.h"

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

std::string TextOrNone(const mac::Value& value) {
  return value.exists() ? value.asString() : "N/A";
}

void _GetOpticalDriveInfo(std::vector<CD>* drives) {
  mac::io_iterator_t found;
  if (mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IODVDServices"), found) !=
      mac::kIOReturnSuccess) {
    TP_LOG(kModule, Failure, L"Failed to get matching optical drive services");
    return;
  }
  while (const mac::io_service_t drive = mac::IOIteratorNext(found)) {
    const mac::Value tells = mac::IORegistryEntryCreateCFProperty(drive, "Device Characteristics");
    // Product and vendor sit inside a nested dictionary, the device type on the entry itself.
    drives->push_back({TextOrNone(tells["Product Name"]), TextOrNone(tells["Vendor Name"]),
                       TextOrNone(mac::IORegistryEntryCreateCFProperty(drive, "device-type"))});
  }
}

}  // namespace

void FillSysInfo(SysInfo& host) {
  // Emptied up front because the optical drives are appended, so a second call would otherwise
  // list them twice. Networks, displays and caches are missing here since their functions replace
  // or clear the lists themselves.
  host.usbControllers.clear();
  host.opticalDrives.clear();
  host.systemSlots.clear();
  host.memorySlots.clear();

  // Built once and shared by the three report tasks below, so it has to live until RunTogether
  // returns.
  const SysInfoParser reports;
  RunTogether(kModule, {
                           [&] { _GetUsbInfo(&host.usbControllers); },
                           [&] { _GetOpticalDriveInfo(&host.opticalDrives); },
                           [&] { GetProcessorInfo(&host.processor); },
                           [&] { GetSoundInfo(&host.sound); },
                           [&] { GetNetInfo(&host.networks); },
                           [&] { GetDispAndDesktopInfo(&host.displays, &host.desktop); },
                           [&] { GetCacheInfo(&host.caches); },
                           [&] { GetVenInfo(&host.dmi, &host.computer); },
                           [&] { _GetMachineType(&host.systemType); },
                           [&] { reports.GetBIOSInfo(&host.dmi); },
                           [&] { reports.GetSystemslotInfo(&host.systemSlots); },
                           [&] { reports.GetMemoryslotInfo(&host.memorySlots); },
                       });
}
