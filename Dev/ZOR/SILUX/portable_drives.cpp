// Drives behind the USB driver: the maker's portable drives, and NVMe memory cards in readers.
//
// The driver stands between a drive's USB device and its disk. The device tells what the drive is,
// the driver's registry id is where commands go:
// "parent_id:<device>,entry_id:<driver>,disk_num:3,product_name:ven_orvenda&prod_rira".

#include <algorithm>
#include <chrono>
#include <iterator>
#include <optional>
#include <stdexcept>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "Dev/Foun/device_path.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/SILUX/scanner.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "mac/clock.h"

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kModule[] = L"SILUX";
constexpr char kDriver[] = "com_orvenda_driver_Talveron";

constexpr unsigned kMakerVendors[] = {product::kUsbVendor, product::kPciVendor};

// One of them stands in the product name of every drive that is served.
constexpr const char* kNameWords[] = {"PORTABLE SSD", "RIRA", "RTL", "RW540", "PRO-READER"};

// The groups of the product-id table, each from its first place on.
constexpr struct Group {
  int first;
  UsbDevIndexDetail::eDevType device;
  UsbDevIndexDetail::ePT passThrough;
  DevIndex::eIntfType interface;
} kGroups[] = {
    {0, UsbDevIndexDetail::DEV_BRIDGED_DRIVE, UsbDevIndexDetail::PT_SAT, DevIndex::USB_SATA},
    {product::kFirstNvme, UsbDevIndexDetail::DEV_BRIDGED_DRIVE, UsbDevIndexDetail::PT_SNT,
     DevIndex::USB_NVME},
    {product::kFirstReader, UsbDevIndexDetail::DEV_NVME_SD_CARD, UsbDevIndexDetail::PT_NVME_TUNNEL,
     DevIndex::USB_NVME_SD_CARD},
};

const Group& GroupOf(int place) {
  const Group* group = std::end(kGroups);
  while ((--group)->first > place) {
  }
  return *group;
}

template <class Table>
bool Has(const Table& table, uint64_t id) {
  return std::find(std::begin(table), std::end(table), id) != std::end(table);
}

// What a drive's USB device says of itself.
struct UsbIdentity {
  uint64_t vendor;
  int place;  // in the product-id table
};

// None: not a drive that is served.
std::optional<UsbIdentity> Identify(const mac::io_service_t& device) {
  const auto product = mac::IORegistryEntryCreateCFProperty(device, "idProduct");
  const auto vendor = mac::IORegistryEntryCreateCFProperty(device, "idVendor");
  const std::string name = tp_strutils::UpperCase(
      mac::IORegistryEntryCreateCFProperty(device, "USB Product Name").asString());
  if (!product.exists() || !vendor.exists()) return std::nullopt;
  if (!Has(kMakerVendors, vendor.asUInt()) && !Has(product::kReaderVendors, vendor.asUInt())) {
    return std::nullopt;
  }
  const auto& pValidPidList = product::kPortableProducts;
  const auto entry =
      std::find(std::begin(pValidPidList), std::end(pValidPidList), product.asUInt());
  if (entry == std::end(pValidPidList)) return std::nullopt;

  const bool known = std::any_of(std::begin(kNameWords), std::end(kNameWords),
                                 [&](auto word) { return name.find(word) != std::string::npos; });
  if (!known) return std::nullopt;
  return UsbIdentity{vendor.asUInt(), static_cast<int>(entry - std::begin(pValidPidList))};
}

std::string ProductTag(const UsbIdentity& drive) {
  using namespace product;
  std::string tag =
      Has(kReaderVendors, drive.vendor) ? "ven_realtek&prod_sdcard" : "ven_orvenda&prod_rira";
  if (drive.place >= kFirstMorvel && drive.place < kFirstNvme) tag += "&morvel";
  if (drive.place >= kFirstZaphe && drive.place < kFirstReader) tag += "&zaphe";
  return tag;
}

// The device that a text names: its "parent_id:", or what an "entry_id:" at its beginning says.
mac::io_service_t DeviceIn(const std::string& text) {
  auto id = DevPathValue(text, "parent_id:");
  if (!id && text.rfind("entry_id:", 0) == 0) id = DevPathValue(text, "entry_id:");
  if (!id) throw std::invalid_argument("no registry entry in the device text");
  return mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(std::stoull(*id)));
}

int32_t DiskNumber(const std::string& text) {
  const double number = std::stod(text);
  if (!(number >= 0 && number <= INT32_MAX)) throw std::out_of_range("disk number");
  return static_cast<int32_t>(number);
}

// Whether a text that names this device has its disk and its driver, too. Anybody may have written
// it, and commands and passwords go where it says.
bool IsTrueOf(const mac::io_service_t& device, const std::string& text, int64_t diskNumber) {
  const auto unit =
      mac::IORegistryEntrySearchCFProperty(device, "BSD Unit", mac::kIORegistryIterateRecursively);
  const uint64_t id = RegistryId(text.c_str(), "entry_id:").value_or(0);
  const auto driver = mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(id));
  return unit.exists() && unit.asInt() == diskNumber &&
         (!driver || Nearest(driver, IsUsbDevice) == device);
}

// A driver that was not there at first may appear within half a second.
mac::io_iterator_t GetIteratorsForRIRADrivers() {
  mac::io_iterator_t drivers;
  for (int attempt = 0; attempt < 10 && !drivers; ++attempt) {
    const auto matching = mac::IOServiceMatching(kDriver);
    if (!matching.exists()) {
      TP_LOG(kModule, Failure, L"Couldn't find driver " << kDriver);
      break;
    }
    if (mac::IOServiceGetMatchingServices(matching, drivers) != mac::kIOReturnSuccess) {
      TP_LOG(kModule, Failure, L"Cound't find IOService for driver " << kDriver);
      break;
    }
    if (!drivers) mac::Sleep(50ms);
  }
  return drivers;
}

std::optional<int64_t> getBsdUnit(const mac::io_service_t& device) {
  const auto unit = AwaitBsdUnit(device);
  if (!unit && !mac::IORegistryEntryInPlane(device)) {
    TP_LOG(kModule, Failure, L"Failed to find service in kIOServicePlane in USBDevScannerMac");
  }
  return unit;
}

}  // namespace

void UsbDevScannerMac::_ScanRIRA(ISILCScanResult* result) {
  mac::Sleep(1s);
  auto drivers = GetIteratorsForRIRADrivers();
  while (const auto driver = mac::IOIteratorNext(drivers)) {
    const uint64_t driverId = mac::IORegistryEntryGetRegistryEntryID(driver);
    const auto device = Nearest(driver, IsUsbDevice);
    const uint64_t deviceId = mac::IORegistryEntryGetRegistryEntryID(device);
    if (driverId == 0 || deviceId == 0) continue;
    if (const auto unit = getBsdUnit(device)) {
      _ScanImpImpOne(result, "parent_id:" + std::to_string(deviceId) + ",entry_id:" +
                                 std::to_string(driverId) + ",disk_num:" + std::to_string(*unit));
    }
  }
}

void UsbDevScannerMac::_ScanImpImpOne(ISILCScanResult* result, const std::string& text) {
  mac::io_service_t device;
  DevIndex index;
  try {
    device = DeviceIn(text);
    const auto disk = DevPathValue(text, "disk_num:");
    if (!device || !disk) return;
    index.driveNumber = DiskNumber(*disk);
  } catch (const std::exception& e) {
    TP_LOG(kModule, Failure, L"Unexpected exception, what: " << e.what());
    return;
  }
  const auto drive = Identify(device);
  if (!drive || !IsTrueOf(device, text, index.driveNumber)) return;

  const Group& group = GroupOf(drive->place);
  UsbDevIndexDetail detail;
  detail.SetDevType(group.device);
  detail.SetPT(group.passThrough);
  detail.SetPhysicalDriveNum(static_cast<int32_t>(index.driveNumber));
  detail.SetDevPath(text);

  index.interfaceType = group.interface;
  index.devicePath = text;
  if (text.find("product_name") == std::string::npos) {
    index.devicePath += ",product_name:" + ProductTag(*drive);
  }
  index.detail = detail.ToStr();
  result->AddDevIndex(&index);
}
