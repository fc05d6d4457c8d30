// What the parts of the UI manager share. uimgr.h tells which part does what.

#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Dev/Foun/release.h"
#include "Dev/Pres/UIMGR/drive_writes.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "Dev/Pres/UIMGR/ui_manager.h"
#include "Dev/Pres/UIMGR/update_gate.h"

class IFITC;
class IVM;

// An object that the initialisation makes once, and that any thread uses from then on.
template <class Owner>
class Lasting {
 public:
  using Pointer = typename Owner::element_type*;

  void Set(Owner object) {
    object_ = std::move(object);
    seen_ = object_.get();
  }
  // Nobody finds it any more, then it ends.
  void End() {
    seen_ = nullptr;
    object_.reset();
  }
  Pointer get() const { return seen_; }

 private:
  Owner object_;
  std::atomic<Pointer> seen_{nullptr};
};

// An object that a rescan replaces: get it once for a run, and keep it until the run's end.
template <class Object>
class Replaceable {
 public:
  void Set(std::shared_ptr<Object> object) { std::atomic_store(&object_, std::move(object)); }
  std::shared_ptr<Object> get() const { return std::atomic_load(&object_); }

 private:
  std::shared_ptr<Object> object_;
};

// Flags and counters are atomics: read the value as it is at that moment.
struct UIMgrState {
  // The service's callbacks and neighbours: set before Init, only read afterwards.
  NotifyViewCallback notifyViewCb = nullptr;
  BlockingOperationCallback notiBlkStartCb = nullptr;
  BlockingOperationCallback notiBlkCompCb = nullptr;
  void (*updateBalloonAlarmCb)() = nullptr;
  bool (*prepareExitCb)() = nullptr;
  TalveronUpdateCallback talveronUpdateCb = nullptr;
  FeatureUpdateCallback featureUpdateCb = nullptr;
  FirmwareUpdateCallback firmwareUpdateCb = nullptr;
  void (*networkStateCb)() = nullptr;
  void (*getFeatureUsageCb)(int) = nullptr;
  void (*displayInitFailErrorCb)() = nullptr;
  void (*languageUpdateCb)() = nullptr;
  StageProgressCallback oprStageProgressCb = nullptr;
  void (*scanCompleteCb)() = nullptr;
  IUIManager::IStateChange* stateChangeListener = nullptr;
  const ICPLManager* hostOps = nullptr;

  // Guards what follows, and is only held to copy, change or swap. New lists are built aside.
  std::mutex listsMutex;
  FeatureMap features;
  std::vector<AdditionalFeatureForOneDrive> drives;
  std::vector<SystemNoticeInfo> sysNotices;
  std::vector<std::wstring> notices;  // the server's
  std::string funcLinks;              // as a JSON array
  std::set<std::string> arrivals;     // portable drives that came later, by serial number
  std::set<std::string> updated;      // device paths that drives had when updated
  std::string language;
  std::wstring appCrashMessage;

  Lasting<Owned<FEATMODULES>> featModules;
  Lasting<std::shared_ptr<IFITC>> fitCtrl;
  Replaceable<IVM> verMgr;  // with its library

  // One scan at a time. The feature module manager lends it to the plug-ins, but never takes it.
  RecursiveMutex featModulesLock;
  // Taken by a running update, and by a scan just before `featModulesLock`.
  UpdateGate updateGate;

  // Scans that were asked for and haven't ended, without the one that waits for an update's end.
  std::atomic<int> scanInProgress{0};
  // There is no first scan and never will be. It still counts above, so nobody asks for another.
  std::atomic<bool> startFailed{false};
  std::atomic<bool> uiBlockingOperation{false};
  std::atomic<bool> exitPrepared{false};

  // The last exchange with the server.
  std::atomic<bool> networkConnErr{false};
  std::atomic<bool> proxyOrOtherErr{false};
  std::atomic<bool> certAuthErr{false};
  std::atomic<bool> svrComErr{false};
  std::atomic<int> httpStatusCode{200};

  // Updates.
  std::atomic<PsidRevert> psidRevertState{PsidRevert::kNone};
  std::atomic<bool> psidRevertCancelled{false};
  // Both say that the installer is being downloaded: the first is 1 while the last stage that was
  // reported is this download, the second is true from its beginning to its end.
  std::atomic<int> talveronUpdateState{0};
  std::atomic<bool> talveronUpdateStatus{false};
  std::atomic<bool> talveronUpdateCancelled{false};  // since it was last ordered
  std::atomic<int> totalUpdateCount{0};
  std::atomic<int> currentUpdateCount{0};
  std::atomic<unsigned> moduleUpdates{0};  // updates of feature modules that have begun
  DriveWrites driveWrites{psidRevertState, exitPrepared};
};

// After a module's update: the lists have its new version at once, not only after the next scan.
inline void _RemoveUpdateAvailableFlag(UIMgrState& state, unsigned number,
                                       const std::string& version) {
  const auto mark = [&](UIM_FuncInfo& feature) {
    feature.info.updateAvail = false;
    feature.info.loVersion = version;
  };
  std::lock_guard lock(state.listsMutex);
  const auto found = state.features.find(number);
  if (found != state.features.end()) mark(found->second);
  for (AdditionalFeatureForOneDrive& drive : state.drives)
    for (UIM_FuncInfo& feature : drive.funcList)
      if (feature.id == number) mark(feature);
}
