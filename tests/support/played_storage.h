// The storage layer's manager, played: it serves drives that the test has thought up.

#pragma once

#include "Dev/ZOR/ZORCommon/manager.h"

// Finds no drives, and stays the test's. What it makes for a drive, `CreateObj` says.
class PlayedStorageManager : public ISILManager {
 public:
  void Release() override {}
  eZOR_Err Init() override { return ZOR_OK; }
  eZOR_Err UnloadAll() override { return ZOR_OK; }
  eZOR_Err Scan(ISILDevIndexList**) override { return ZOR_FAILED; }
  eZOR_Err ScanWithPath(ISILDevIndexList**, const char*) override { return ZOR_FAILED; }
  eZOR_Err ScanCardReaders(ISILDevIndexList**) override { return ZOR_FAILED; }
};
