#include "Dev/App/RIRA/PORTFEAT/device_family.h"

#include <cstdio>

#include "Dev/Foun/ProductData/maker.h"

namespace {

template <class... Texts>
bool HasAny(const std::string& path, const Texts&... texts) {
  return ((path.find(texts) != std::string::npos) || ...);
}

std::string PciVendorTag() {
  char tag[16];
  std::snprintf(tag, sizeof tag, "ven_%04x", product::kPciVendor);
  return tag;
}

bool IsOrvendaProd(const std::string& path) {
  return (HasAny(path, "ven_orvenda") && HasAny(path, "prod_rira", "prod_portable")) ||
         HasAny(path, PciVendorTag()) || IsOrvendaKestan(path);
}

}  // namespace

bool IsOrvendaKestan(const std::string& path) {
  return HasAny(path, "ven_nvme") && HasAny(path, "prod_orvenda_portable");
}

std::optional<DeviceFamily> FamilyOf(const std::string& path) {
  if (IsOrvendaProd(path)) return DeviceFamily::kPortable;
  if (HasAny(path, "usbstor#disk&ruz_idi", "usbstor#disk&ven_orvenda")) return DeviceFamily::kUfd;
  if (HasAny(path, "usbstor#disk", "scsi#disk", "sd#disk", "pcistor#disk")) {
    return DeviceFamily::kSdc;
  }
  if (HasAny(path, "ven_realtek")) return DeviceFamily::kSdxcNvme;
  return std::nullopt;
}
