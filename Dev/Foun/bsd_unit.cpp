/*
 * Polls the registry once a second, up to 15 times, for a disk number.
 */
#include "Dev/Foun/bsd_unit.h"

#include "mac/clock.h"

std::optional<int64_t> AwaitBsdUnit(const mac::io_service_t& device) {
  // A device that has left the plane ends the wait early.
  for (int attempt = 0; attempt < 15 && mac::IORegistryEntryInPlane(device); ++attempt) {
    const auto unit = mac::IORegistryEntrySearchCFProperty(device, "BSD Unit",
                                                           mac::kIORegistryIterateRecursively);
    if (unit.exists()) return unit.asInt();
    mac::Sleep(std::chrono::seconds(1));
  }
  return std::nullopt;
}
