// Finds the internal SATA drives.

#pragma once

#include "Dev/ZOR/ZORCommon/scanner.h"

class AtaDevScannerMac : public ScannerBase {
 public:
  void Release() override { delete this; }
  void Init() override {}

  void _ScanImp(ISILCScanResult*) override {}
  void _ScanImpWithPath(ISILCScanResult*, const char*) override {}
  void _ScanCardReaders(ISILCScanResult*) override {}
};
