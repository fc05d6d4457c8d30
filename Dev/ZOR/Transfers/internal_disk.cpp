#include "Dev/ZOR/Transfers/internal_disk.h"

#include "Dev/Foun/registry_walk.h"

std::optional<InternalDisk> DiskBelow(const mac::io_service_t& service,
                                      bool (*offersSmart)(const mac::io_service_t&)) {
  const auto search = [&](const char* key) {
    return mac::IORegistryEntrySearchCFProperty(service, key, mac::kIORegistryIterateRecursively);
  };
  const mac::Value name = search("BSD Name"), unit = search("BSD Unit");
  if (!unit.exists()) return std::nullopt;
  const auto disk = DiskNamed(name.asString());
  if (!disk) return std::nullopt;  // pulled meanwhile

  const uint64_t smart = mac::IORegistryEntryGetRegistryEntryID(Nearest(disk, offersSmart));
  return InternalDisk{
      static_cast<int32_t>(unit.asInt()),
      "disk_num:" + std::to_string(unit.asInt()) + ",smart_if_id:" + std::to_string(smart) + ","};
}
