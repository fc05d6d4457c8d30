// Finds the NVMe drives on the machine's own buses, the Thunderbolt portable drive among them.
//
// Their device paths look like "entry_id:0,disk_num:0,smart_if_id:4294967589,". That of the
// portable drive names the maker's driver, through which commands reach it:
// "entry_id:4294967601,product_name:ven_XXXX&dev_XXXX,disk_num:6,smart_if_id:4294967604,".

#pragma once

#include <vector>

#include "Dev/ZOR/ZORCommon/nvme_controller.h"
#include "Dev/ZOR/ZORCommon/results.h"
#include "Dev/ZOR/ZORCommon/scanner.h"

class NVMeDevScannerMac : public ScannerBase {
 public:
  void _ScanImp(ISILCScanResult* result) override;
  void _ScanImpWithPath(ISILCScanResult* result, const char* path) override;

 private:
  // Both fill the list anew: 1, or 2 or 3 when there was nothing to search. A path finds a drive by
  // the maker's driver that it names, and no other.
  eSILC_Err _ScanDevices();
  eSILC_Err _ScanDevicesWithPath(const char* path);

  // Lists the controllers on the PCI device with this registry id; 0: all. `function` is the one to
  // log.
  eSILC_Err List(const char* function, uint64_t pciDevice);
  void Report(const char* function, eSILC_Err scanned, ISILCScanResult* result) const;

  std::vector<DEVICE_BDF> controllers_;
};
