// The manager behind `ISILManager`: a chain of plug-in factories and the modules that they live in.

#pragma once

#include "Dev/ZOR/SILH/plugins.h"
#include "Dev/ZOR/ZORCommon/factory.h"
#include "Dev/ZOR/ZORCommon/manager.h"

// Head of the chain: handles nothing, carries what is behind it.
class NullObjFact : public ZORObjFactBase {
 public:
  bool Init() override { return false; }
  bool _CreateImp(void**, const ISILCDevIndex*, const char*) override { return false; }
  bool _CanHandle(const ISILCDevIndex*, const char*) override { return false; }
};

class ZORMgr : public ISILManager {
 public:
  void Release() override { delete this; }
  eZOR_Err Init() override;
  eZOR_Err UnloadAll() override;
  eZOR_Err Scan(ISILDevIndexList** list) override;
  eZOR_Err ScanWithPath(ISILDevIndexList** list, const char* path) override;
  eZOR_Err ScanCardReaders(ISILDevIndexList** list) override;
  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* guid) const override;

 private:
  template <class ChainScan>
  eZOR_Err ScanInto(ISILDevIndexList** list, const char* function, ChainScan scan);

  // In this order: the factories go before the modules that hold their code.
  PlugInMgr plugins_;
  Owned<ISILCObjFact> chain_{new NullObjFact};
};
