// Finds the internal SATA drives. Their device paths look like
// "entry_id:0,disk_num:2,smart_if_id:4294967591,".

#pragma once

#include "Dev/ZOR/ZORCommon/scanner.h"

class AtaDevScannerMac : public ScannerBase {
 public:
  void Release() override { delete this; }
  void Init() override {}

  void _ScanImp(ISILCScanResult* result) override;
  // No path names an internal drive, and none is a card reader.
  void _ScanImpWithPath(ISILCScanResult*, const char*) override {}
  void _ScanCardReaders(ISILCScanResult*) override {}

 private:
  static void _ScanInternalSSD(ISILCScanResult* result);
};
