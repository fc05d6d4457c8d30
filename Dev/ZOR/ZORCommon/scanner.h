// Scanners find the drives of a family. They form a chain, one link per family.

#pragma once

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/device_index.h"

// Where scanners report drives. Any thread may call.
class ISILCScanResult {
 public:
  virtual ~ISILCScanResult() = default;
  virtual void AddDevIndex(ISILCDevIndex* index) = 0;     // copies the index
  virtual bool CheckIsDevExist(const char* devPath) = 0;  // whole paths are compared
};

class ISILCScanner {
 public:
  virtual ~ISILCScanner() = default;
  virtual void Release() = 0;  // frees the chain behind it, too
  virtual void Init() = 0;

  // Whole chain. `Scan` runs all families at once and returns when all are done.
  virtual void Scan(ISILCScanResult* result) = 0;
  virtual void ScanWithPath(ISILCScanResult* result, const char* path) = 0;
  virtual void ScanCardReaders(ISILCScanResult* result) = 0;
  virtual void AddSilbing(ISILCScanner* next) = 0;  // takes `next` over, releases the one before it

  // This family alone. An exception ends only this family's scan and is logged.
  virtual void _ScanImp(ISILCScanResult* result) = 0;
  virtual void _ScanImpWithPath(ISILCScanResult* result, const char* path) = 0;
  virtual void _ScanCardReaders(ISILCScanResult* result) = 0;
};

// The chain. A family adds its own scan, and the two others if it has them.
class ScannerBase : public ISILCScanner {
 public:
  void Release() override { delete this; }
  void Init() override {}
  void Scan(ISILCScanResult* result) override;
  void ScanWithPath(ISILCScanResult* result, const char* path) override;
  void ScanCardReaders(ISILCScanResult* result) override;
  void AddSilbing(ISILCScanner* next) override;
  void _ScanImpWithPath(ISILCScanResult*, const char*) override {}
  void _ScanCardReaders(ISILCScanResult*) override {}

 private:
  Owned<ISILCScanner> sibling_;
};
