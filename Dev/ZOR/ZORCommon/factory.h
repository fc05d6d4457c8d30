// The contract between the manager and the device-family plug-ins.
//
// A plug-in is a library in the product's library folder, named by its family ("libSILA10.dylib"),
// that exports `CreateNewObject`. Nothing else registers it. The manager chains the factories in
// the order of their file names, and the first that can handle a request decides it.

#pragma once

#include <mutex>

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "Dev/ZOR/ZORCommon/scanner.h"

class ISILCObjFact {
 public:
  virtual ~ISILCObjFact() = default;
  virtual void Release() = 0;  // frees the chain behind it, too
  virtual bool Init() = 0;     // false: the factory is not used

  // Whole chain. Objects and scanners that come back belong to the caller.
  virtual void AddSibling(ISILCObjFact* next) = 0;  // takes `next` over, releases the one before it
  virtual bool Create(void** object, const ISILCDevIndex* index, const char* guid) = 0;
  virtual void CreateScanner(ISILCScanner** scanner) = 0;  // null when no family has one

  // This family alone. `object` receives a pointer to the interface that `guid` names.
  virtual bool _CreateImp(void** object, const ISILCDevIndex* index, const char* guid) = 0;
  virtual bool _CanHandle(const ISILCDevIndex* index, const char* guid) = 0;
  virtual bool _CreateScannerImp(ISILCScanner** scanner) = 0;
};

// The chain. A plug-in adds `Init` and the operations for its family; few have a scanner.
class ZORObjFactBase : public ISILCObjFact {
 public:
  void Release() override { delete this; }
  void AddSibling(ISILCObjFact* next) override;
  bool Create(void** object, const ISILCDevIndex* index, const char* guid) override;
  void CreateScanner(ISILCScanner** scanner) override;
  bool _CreateScannerImp(ISILCScanner**) override { return false; }

 private:
  Owned<ISILCObjFact> sibling_;
  std::mutex creation_;  // one object at a time
};

// Every plug-in's export. Stores a new factory and answers 1; anything else means that the plug-in
// is not used.
extern "C" int CreateNewObject(ISILCObjFact** factory);
using CreateNewObjectFunction = int (*)(ISILCObjFact** factory);
