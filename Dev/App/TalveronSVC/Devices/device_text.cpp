/*
 * Builds the texts that identify portable drives and card readers from their entries in the I/O
 * Registry. An arrival is handled as a USB device or by its Thunderbolt driver, and its text needs
 * both a disk unit and a driver id; if one is missing, the text is empty. A removal gets a shorter
 * text, because the disk and the driver can no longer be looked up. For USB devices, the place of
 * the product id in one shared table decides the product name.
 */
#include "Dev/App/TalveronSVC/Devices/device_text.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <iterator>
#include <optional>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVCNotificationController";
constexpr char kUsbDriver[] = "com_orvenda_driver_Talveron";

constexpr char kPortableDrive[] = "ven_orvenda&prod_rira";
constexpr char kCardReader[] = "ven_realtek&prod_sdcard";
constexpr char kThunderboltDrive[] = "ven_nvme&prod_orvenda_portable";

using Id = std::uint64_t;
constexpr auto IdOf = mac::IORegistryEntryGetRegistryEntryID;

// Its place in the table of product ids, which decides what it is. None: it isn't watched.
std::optional<int> PlaceOf(const mac::io_service_t& device) {
  const auto product = mac::IORegistryEntryCreateCFProperty(device, "idProduct");
  if (!product.exists()) {
    TP_LOG(kModule, Failure, "Failed to get idProduct key from service");
    return std::nullopt;
  }
  const auto& products = product::kPortableProducts;
  const auto found = std::find(std::begin(products), std::end(products), product.asUInt());
  if (found == std::end(products)) return std::nullopt;
  return static_cast<int>(found - std::begin(products));
}

// The table is ordered by kind, so a comparison is enough. A new product id must go into the right
// section, or the drive gets the wrong name.
bool isSDXCNVMeDevice(int place) { return place >= product::kFirstReader; }

std::string ProductTag(int place) {
  // Readers return first, so neither suffix below can be added to them.
  if (isSDXCNVMeDevice(place)) return kCardReader;
  std::string tag = kPortableDrive;
  // The upper bound is exclusive: the product at `kFirstNvme` no longer gets the suffix.
  if (place >= product::kFirstMorvel && place < product::kFirstNvme) tag += "&morvel";
  if (place >= product::kFirstZaphe) tag += "&zaphe";
  return tag;
}

std::string ThunderboltTag() {
  char controller[32];
  // `%04x` pads to four lowercase digits, so 0x1b2 becomes "01b2". The text then takes 18
  // characters, well within the buffer.
  std::snprintf(controller, sizeof controller, "ven_%04x&dev_%04x&", product::kPciVendor,
                product::kThunderboltControllerDevice);
  return std::string(controller) + kThunderboltDrive;
}

std::optional<int64_t> getBsdUnit(const mac::io_service_t& device) {
  const auto unit = AwaitBsdUnit(device);
  if (!unit) {
    // Tells two failures apart: the device is still there but got no disk, or it left during the
    // wait.
    TP_LOG(kModule, Failure,
           (mac::IORegistryEntryInPlane(device) ? "Failed to get bsd unit of service"
                                                : "Failed to find service in kIOServicePlane"));
  }
  return unit;
}

mac::io_service_t GetUSBInterfaceService(const mac::io_service_t& device) {
  auto children = mac::IORegistryEntryGetChildIterator(device);
  while (const auto child = mac::IOIteratorNext(children)) {
    // Either class name will do, and the first child that matches is taken.
    if (mac::IOObjectConformsTo(child, "IOUSBHostInterface") ||
        mac::IOObjectConformsTo(child, "IOUSBInterface")) {
      return child;
    }
  }
  TP_LOG(kModule, Failure, "Failed to get IOUSBHostInterface service");
  return {};
}

// Down the first children.
mac::io_service_t GetDriverService(mac::io_service_t entry) {
  // Siblings are not searched. The loop also ends when an entry has no child, and the result is
  // then empty.
  while (entry && !mac::IOObjectConformsTo(entry, kUsbDriver)) {
    entry = mac::IORegistryEntryGetChildEntry(entry);
  }
  if (!entry) TP_LOG(kModule, Failure, "Failed to get com_orvenda_driver_Talveron service");
  return entry;
}

std::string UsbText(const mac::io_service_t& device) {
  const auto place = PlaceOf(device);
  // The table is checked first, so that a device that isn't watched costs no wait for a disk.
  const auto unit = place ? getBsdUnit(device) : std::nullopt;
  if (!unit) return "";
  const mac::io_service_t interface = GetUSBInterfaceService(device);
  const Id parent = IdOf(device), entry = interface ? IdOf(GetDriverService(interface)) : 0;
  // An id of 0 counts as not found; a text with half of its ids is never returned.
  if (parent == 0 || entry == 0) return "";
  return "parent_id:" + std::to_string(parent) + ",entry_id:" + std::to_string(entry) +
         ",disk_num:" + std::to_string(*unit) + ",product_name:" + ProductTag(*place);
}

// The driver stands beside the disk, not above it.
std::string ThunderboltText(const mac::io_service_t& driver) {
  // Hence the search for the disk starts from the parent they share.
  const mac::io_service_t parent = mac::IORegistryEntryGetParentEntry(driver);
  const auto unit = parent ? getBsdUnit(parent) : std::nullopt;
  const Id entry = IdOf(driver);
  if (!unit || entry == 0) return "";
  return "entry_id:" + std::to_string(entry) + ",disk_num:" + std::to_string(*unit) +
         ",product_name:" + ThunderboltTag();
}

}  // namespace

std::string TextOfArrived(const mac::io_service_t& device) {
  if (IsUsbDevice(device)) return UsbText(device);
  if (mac::IOObjectConformsTo(device, kThunderboltDriver)) return ThunderboltText(device);
  return "";
}

std::string TextOfRemoved(const mac::io_service_t& device) {
  const auto place = PlaceOf(device);
  // A device without a listed product id is taken for the Thunderbolt drive. Its name lacks the
  // controller part that `ThunderboltTag` puts in front on arrival.
  if (!place) return std::string("product_name:") + kThunderboltDrive;
  // The suffixes of `ProductTag` are left out, so this name can be shorter than the one given on
  // arrival; `parent_id` is the same registry id in both.
  return "parent_id:" + std::to_string(IdOf(device)) +
         ",product_name:" + (isSDXCNVMeDevice(*place) ? kCardReader : kPortableDrive);
}
