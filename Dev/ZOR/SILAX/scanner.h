// Finds the internal SATA drives. Their device paths look like
// "entry_id:0,disk_num:2,smart_if_id:4294967591,". Scans with a path never find one.

#pragma once

#include "Dev/ZOR/ZORCommon/scanner.h"

class AtaDevScannerMac : public ScannerBase {
 public:
  void _ScanImp(ISILCScanResult* result) override;

 private:
  static void _ScanInternalSSD(ISILCScanResult* result);
};
