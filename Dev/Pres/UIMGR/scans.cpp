#include "Dev/Pres/UIMGR/scans.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "outside/include/featmodules.h"

void Scans::Init() {
  ++manager_.state.scanInProgress;
  initThread_ =
      std::thread([this] { AtBoundary(L"UIMGR", "_InitThread", [&] { _InitThread(); }); });
}

void Scans::Refresh() {}

void Scans::End() {
  if (initThread_.joinable()) initThread_.join();
}

void Scans::_InitThread() {
  UIMgrState& state = manager_.state;
  manager_.riraUpdate.UpdateOprStageProgress("FirstScanOpr", "FirstScanOpr_Stage_1_Initialize");
  auto modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
  if (!modules) {
    TP_LOG(L"UIM", Caught, L"Failed to load critical module");
    if (state.displayInitFailErrorCb) state.displayInitFailErrorCb();
  } else {
    modules->Init(state.hostOps, &state.featModulesLock);
    state.featModules.Set(std::move(modules));
    manager_.messages.StartRelay();
  }
  --state.scanInProgress;
  _NotifyBlockingOperationCompleted(kFirstScan);
}

void Scans::_NotifyBlockingOperationCompleted(unsigned operation) {
  TP_LOG(L"UIMgr", Info, L"Blocking operation is completed");
  if (manager_.state.notiBlkCompCb) manager_.state.notiBlkCompCb(operation);
}
