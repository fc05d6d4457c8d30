#include "Dev/ZOR/SILAX/scanner.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/Transfers/internal_disk.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"

namespace {

constexpr int64_t kSmartFeature = 0x20;  // bit of "ATA Features"

bool IsSataDrive(const mac::io_service_t& service) {
  return mac::IOObjectConformsTo(service, "IOATABlockStorageDevice") ||
         mac::IOObjectConformsTo(service, "IOAHCIBlockStorageDevice");
}

bool OffersSmart(const mac::io_service_t& service) {
  if (mac::IORegistryEntryCreateCFProperty(service, "SMART Capable").exists()) return true;
  if (!IsSataDrive(service)) return false;
  const auto traits = mac::IORegistryEntryCreateCFProperty(service, "Device Characteristics");
  return traits["ATA Features"].asInt() & kSmartFeature;
}

void Report(const InternalDisk& disk, ISILCScanResult* result) {
  DevIndex index;
  index.interfaceType = DevIndex::SATA;
  index.devicePath = "entry_id:0," + disk.path;
  index.driveNumber = disk.unit;

  AtaDevIndexDetail detail;
  detail.SetPT(AtaDevIndexDetail::PT_SAT);
  detail.SetPhysicalDriveNum(disk.unit);
  detail.SetDevPath(index.devicePath);
  index.detail = detail.ToStr();
  result->AddDevIndex(&index);
}

}  // namespace

void AtaDevScannerMac::_ScanImp(ISILCScanResult* result) try {
  _ScanInternalSSD(result);
} catch (const std::exception& e) {
  TP_LOG(L"SILAX", Failure, L"std::exception [" << e.what() << L"]");
}

void AtaDevScannerMac::_ScanInternalSSD(ISILCScanResult* result) {
  mac::io_iterator_t services;
  const auto matching = mac::IOServiceMatching("IOBlockStorageDevice");
  if (mac::IOServiceGetMatchingServices(matching, services) != mac::kIOReturnSuccess || !services) {
    TP_LOG(L"SILAX", Failure, L"No block storage devices found");
    return;
  }
  while (const auto service = mac::IOIteratorNext(services)) {
    if (!IsSataDrive(service)) continue;
    if (const auto disk = DiskBelow(service, OffersSmart)) Report(*disk, result);
  }
}
