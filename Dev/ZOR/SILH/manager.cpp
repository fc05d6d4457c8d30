#include "Dev/ZOR/SILH/manager.h"

#include "Dev/Foun/boundary.h"
#include "Dev/ZOR/SILH/device_list.h"

eZOR_Err ZORMgr::Init() {
  return AtBoundary(L"SILH", "Init", ZOR_FAILED, [this] {
    // Loaded aside, so that a second call leaves objects of the first one their modules.
    PlugInMgr plugins;
    Owned<ISILCObjFact> chain(new NullObjFact);
    plugins.LoadComponents(chain.get());
    plugins_.swap(plugins);
    chain_.swap(chain);
    return ZOR_OK;
  });
}

eZOR_Err ZORMgr::UnloadAll() {
  return AtBoundary(L"SILH", "UnloadAll", ZOR_FAILED, [this] {
    chain_.reset(new NullObjFact);
    return plugins_.UnloadAllComponents() ? ZOR_OK : ZOR_FAILED;
  });
}

template <class ChainScan>
eZOR_Err ZORMgr::ScanInto(ISILDevIndexList** list, const char* function, ChainScan scan) {
  return AtBoundary(L"SILH", function, ZOR_FAILED, [&] {
    ISILCScanner* scanners = nullptr;
    chain_->CreateScanner(&scanners);
    if (scanners == nullptr) return ZOR_FAILED;
    const Owned<ISILCScanner> owned(scanners);

    Owned<SILHDevIndexList> found(new SILHDevIndexList);
    scan(*scanners, found.get());
    *list = found.release();
    return ZOR_OK;
  });
}

eZOR_Err ZORMgr::Scan(ISILDevIndexList** list) {
  return ScanInto(list, "Scan", [](auto& scanners, auto* found) { scanners.Scan(found); });
}

eZOR_Err ZORMgr::ScanWithPath(ISILDevIndexList** list, const char* path) {
  return ScanInto(list, "ScanWithPath",
                  [path](auto& scanners, auto* found) { scanners.ScanWithPath(found, path); });
}

eZOR_Err ZORMgr::ScanCardReaders(ISILDevIndexList** list) {
  return ScanInto(list, "ScanCardReaders",
                  [](auto& scanners, auto* found) { scanners.ScanCardReaders(found); });
}

eZOR_Err ZORMgr::CreateObj(void** object, const ISILDevIndex* index, const char* guid) const {
  return AtBoundary(L"SILH", "CreateObj", ZOR_FAILED, [&] {
    if (index->DevPath() == nullptr || index->Detail() == nullptr) return ZOR_FAILED;
    DevIndex copy;
    copy.interfaceType = KnownInterface(index->IntfType());
    copy.devicePath = index->DevPath();
    copy.detail = index->Detail();
    copy.driveNumber = index->PhyDrvNo();
    return chain_->Create(object, &copy, guid) ? ZOR_OK : ZOR_FAILED;
  });
}
