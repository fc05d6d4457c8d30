// A restart of the machine resets its internal drives.

#include "mac/drives/drive.h"
#include "mac/machine/create.h"
#include "mac/registry.h"

namespace mac {
namespace {

// Firmware that waits for a reset is taken into use.
void ResetInternalDrives() {
  constexpr struct {
    const char *device, *kind;
  } kInternal[] = {{"IOAHCIBlockStorageDevice", "sata"}, {"IONVMeBlockStorageDevice", "nvme"}};
  for (const auto& type : kInternal) {
    io_iterator_t found;
    if (IOServiceGetMatchingServices(IOServiceMatching(type.device), found) != 0) continue;
    while (io_object_t device = IOIteratorNext(found)) {
      Value place = IORegistryEntryCreateCFProperty(device, "Physical Interconnect Location");
      std::string drive = machine::DriveOf(IORegistryEntryGetRegistryEntryID(device));
      if (place.asString() != "Internal" || drive.empty()) continue;
      drives::Left(drive, false);
      drives::Arrived(drive, type.kind, {});
    }
  }
}

const machine::AtReboot kReset(ResetInternalDrives);

}  // namespace
}  // namespace mac
