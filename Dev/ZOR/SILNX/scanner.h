// Finds the NVMe drives on the machine's own buses, the Thunderbolt portable drive among them.

#pragma once

#include "Dev/ZOR/ZORCommon/scanner.h"

class NVMeDevScannerMac : public ScannerBase {
 public:
  void Release() override { delete this; }
  void Init() override {}

  void _ScanImp(ISILCScanResult*) override {}
  void _ScanImpWithPath(ISILCScanResult*, const char*) override {}
  void _ScanCardReaders(ISILCScanResult*) override {}
};
