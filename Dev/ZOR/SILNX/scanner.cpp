#include "Dev/ZOR/SILNX/scanner.h"

#include <cstdio>
#include <string>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/device_path.h"
#include "Dev/ZOR/Transfers/internal_disk.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"

namespace {

constexpr wchar_t kModule[] = L"SILNX";
constexpr char kMakersDriver[] = "com_orvenda_driverX_Talveron";

bool OffersSmart(const mac::io_service_t& service) {
  return mac::IORegistryEntryCreateCFProperty(service, "NVMe SMART Capable").exists();
}

// The maker's driver beside the system's own. 0: this is no portable drive of the maker.
uint64_t MakersDriverOn(const char* function, const mac::io_service_t& pciDevice) {
  if (!mac::IOObjectConformsTo(pciDevice, "IOPCIDevice")) return 0;
  auto children = mac::IORegistryEntryGetChildIterator(pciDevice);
  while (const auto child = mac::IOIteratorNext(children)) {
    if (!mac::IOObjectConformsTo(child, kMakersDriver)) continue;
    if (const uint64_t id = mac::IORegistryEntryGetRegistryEntryID(child)) {
      TP_LOG_AS(function, kModule, Info, L"Found the maker's Thunderbolt drive");
      return id;
    }
  }
  return 0;
}

std::string PortableDriveTag() {
  char tag[32];
  std::snprintf(tag, sizeof tag, "ven_%04x&dev_%04x", product::kPciVendor,
                product::kThunderboltControllerDevice);
  return tag;
}

void ReadBusAddress(const char* function, const mac::io_service_t& pciDevice, DEVICE_BDF& record) {
  const auto address = mac::IORegistryEntryCreateCFProperty(pciDevice, "pcidebug");
  if (!address.exists()) {
    TP_LOG_AS(function, kModule, Failure, L"Unable to get BDF information");
    return;
  }
  unsigned bus = 0, device = 0, part = 0;
  std::sscanf(address.asString().c_str(), "%u:%u:%u", &bus, &device, &part);
  record.bus = static_cast<uint8_t>(bus);
  record.device = static_cast<uint8_t>(device);
  record.function = static_cast<uint8_t>(part);
}

void DescribeDisk(uint64_t makersDriver, const InternalDisk& disk, DEVICE_BDF& record) {
  std::string path = "entry_id:0,";
  record.driver = NVME_DRIVER_SYSTEM;
  if (makersDriver != 0) {
    path = "entry_id:" + std::to_string(makersDriver) + ",product_name:" + PortableDriveTag() + ",";
    record.driver = NVME_DRIVER_MAKER;
  }
  tp_strutils::StrToChVec(record.controlPath, path + disk.path);
  record.passThrough = NVME_PT_TRANSLATED;
  record.driveNumber = disk.unit;
  record.namespaces = {disk.unit};
  tp_strutils::StrToChVec(record.physicalDrives.emplace_back(),
                          "PhysicalDrive" + std::to_string(disk.unit));
}

}  // namespace

void NVMeDevScannerMac::_ScanImp(ISILCScanResult* result) {
  Report(__func__, _ScanDevices(), result);
}

void NVMeDevScannerMac::_ScanImpWithPath(ISILCScanResult* result, const char* path) {
  Report(__func__, _ScanDevicesWithPath(path), result);
}

eSILC_Err NVMeDevScannerMac::_ScanDevices() { return List(__func__, 0); }

eSILC_Err NVMeDevScannerMac::_ScanDevicesWithPath(const char* path) {
  const char* const function = __func__;
  return AtBoundary(kModule, function, SILC_FAILED, [&] {
    controllers_.clear();
    const uint64_t driver = std::stoull(DevPathValue(path, "entry_id:").value_or("0"));
    const auto entry = mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(driver));
    const uint64_t pciDevice =
        mac::IORegistryEntryGetRegistryEntryID(mac::IORegistryEntryGetParentEntry(entry));
    return pciDevice != 0 ? List(function, pciDevice) : SILC_NOT_SENT;
  });
}

eSILC_Err NVMeDevScannerMac::List(const char* function, uint64_t pciDevice) {
  controllers_.clear();
  mac::io_iterator_t services;
  const auto matching = mac::IOServiceMatching("IONVMeController");
  if (mac::IOServiceGetMatchingServices(matching, services) != mac::kIOReturnSuccess) {
    TP_LOG_AS(function, kModule, Failure, L"No NVMe device found");
    return SILC_NOT_SENT;
  }
  while (const auto controller = mac::IOIteratorNext(services)) {
    const auto parent = mac::IORegistryEntryGetParentEntry(controller);
    if (!parent) continue;
    if (pciDevice != 0 && mac::IORegistryEntryGetRegistryEntryID(parent) != pciDevice) continue;

    DEVICE_BDF record;
    ReadBusAddress(function, parent, record);
    const uint64_t makersDriver = MakersDriverOn(function, parent);
    const auto disk = DiskBelow(controller, OffersSmart);
    if (!disk) continue;
    DescribeDisk(makersDriver, *disk, record);
    record.scanNumber = static_cast<int32_t>(controllers_.size()) + 1;
    controllers_.push_back(record);
  }
  return SILC_OK;
}

void NVMeDevScannerMac::Report(const char* function, eSILC_Err scanned,
                               ISILCScanResult* result) const {
  if (scanned != SILC_OK) {
    TP_LOG_AS(function, kModule, Failure, L"scan error eSILC_Err[" << scanned << L"]");
    return;
  }
  for (const DEVICE_BDF& controller : controllers_) {
    DevIndex index;
    index.interfaceType = DevIndex::NVME;
    index.devicePath = controller.controlPath.data();
    index.detail = NVMeDevIndexDetail(controller).ToStr();
    index.driveNumber = controller.driveNumber;
    result->AddDevIndex(&index);
  }
}
