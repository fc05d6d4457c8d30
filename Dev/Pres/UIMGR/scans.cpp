/*
 * Runs the first scan on a thread of its own and rescans as jobs in a queue, and reports stages
 * and ends through the callbacks in the shared UIMgrState. The first run makes the feature module
 * manager, telemetry and the version manager that later runs rely on, so a rescan waits for
 * `initialised_` before it takes its turn. `scanInProgress` rises when a scan is announced and
 * falls when it has ended, but stays up after a failed start. Requests during an update shrink to
 * one waiting job, marked by `rescanWaits_`. `Init` has to come before `Refresh`, which otherwise
 * does nothing.
 */
#include "Dev/Pres/UIMGR/scans.h"

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/together.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "outside/include/featmodules.h"

namespace {

constexpr char kFirstScanOperation[] = "FirstScanOpr";
constexpr char kRescanOperation[] = "RefreshScanOpr";

template <class Callback, class... Arguments>
void Tell(Callback callback, Arguments... arguments) {
  if (callback != nullptr) callback(arguments...);
}

// Nobody updates or scans beside a scan.
class ScanTurn {
 public:
  explicit ScanTurn(UIMgrState& state) : gate_(state.updateGate), scan_(state.featModulesLock) {}

 private:
  // The gate is taken first and released last, since members are built in this order and destroyed
  // in reverse. Swapping the two would turn the lock order round.
  UpdateGate::Scan gate_;
  std::lock_guard<RecursiveMutex> scan_;
};

void TellTelemetry(UIMgrState& state, void (IFITC::*command)()) {
  AtBoundary(L"UIMGR", __func__, [&] {
    if (IFITC* telemetry = state.fitCtrl.get()) (telemetry->*command)();
  });
}

// Others that work with drives rest during a rescan: the performance monitor, and telemetry.
class Rest {
 public:
  explicit Rest(UIMgr& manager) : pause_(manager.perfMonitor), state_(manager.state) {
    TellTelemetry(state_, &IFITC::FITPauseSending);
  }
  // The boundary inside TellTelemetry matters here: an exception that left a destructor would end
  // the process.
  ~Rest() { TellTelemetry(state_, &IFITC::FITResumeSending); }
  Rest(const Rest&) = delete;
  Rest& operator=(const Rest&) = delete;

 private:
  const PerfMonPause pause_;
  UIMgrState& state_;
};

}  // namespace

void Scans::Init() {
  announced_ = manager_.state.updateGate.Announce();
  ++manager_.state.scanInProgress;
  // The future becomes ready when `_InitThread` returns, after success and failure alike. If the
  // thread can't be started, the task is destroyed without having run, which makes the future
  // ready too, so a waiting rescan doesn't hang.
  std::packaged_task<void()> start(
      [this] { AtBoundary(L"UIMGR", "_InitThread", [this] { _InitThread(); }); });
  initialised_ = start.get_future().share();
  if (!AtBoundary(L"UIMGR", __func__, [&] { initThread_ = std::thread(std::move(start)); }))
    GiveUp();
}

void Scans::Refresh() {
  if (!initialised_.valid()) return;
  UIMgrState& state = manager_.state;
  const UpdateGate::Announced announced = state.updateGate.Announce();
  // With two requests during one update, the first finds false, sets the flag and starts a job;
  // the second finds true and leaves.
  if (!announced && rescanWaits_.exchange(true)) return;  // one after the update is enough
  if (announced) ++state.scanInProgress;
  TP_LOG(L"UIMGR", Info, L"Rescan initiated");
  const bool started = AtBoundary(L"UIMGR", __func__, [&] {
    rescans_.Start([this, announced] {
      if (announced) return _RefreshThread();
      _RefreshAfterUpdate();
    });
  });
  if (started) return;
  // No job will undo these now. A count left up would make PrepareExit refuse for good, and a flag
  // left up would swallow later requests made during an update.
  if (announced) {
    --state.scanInProgress;
  } else {
    rescanWaits_ = false;
  }
}

void Scans::End() {
  if (initThread_.joinable()) initThread_.join();
  manager_.state.updateGate.End();
  rescans_.End();
}

void Scans::_InitThread() {
  UIMgrState& state = manager_.state;
  Report(kFirstScanOperation, "FirstScanOpr_Stage_1_Initialize");
  if (!AtBoundary(L"UIMGR", __func__, false, [this] { return MakeNeighbours(); })) return GiveUp();

  const ScanTurn turn(state);
  AtBoundary(L"UIMGR", "_FirstScanAndPostRoutine", [this] { _FirstScanAndPostRoutine(); });
  TellTelemetry(state, &IFITC::FITResumeSending);
  // The count falls before the callback, so a listener that asks whether a scan runs is told no.
  // This happens also when an exception has cut the scan short.
  --state.scanInProgress;
  _NotifyBlockingOperationCompleted(kFirstScan);
  announced_.reset();
}

void Scans::GiveUp() {
  manager_.state.startFailed = true;
  announced_.reset();
  Tell(manager_.state.displayInitFailErrorCb);
}

bool Scans::MakeNeighbours() {
  UIMgrState& state = manager_.state;
  auto modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
  if (!modules) {
    TP_LOG(L"UIM", Caught, L"Failed to load critical module");
    return false;
  }
  modules->Init(state.hostOps, &state.featModulesLock);
  // Published only after its `Init`, because other threads can find it through `featModules` from
  // here on.
  state.featModules.Set(std::move(modules));
  manager_.messages.StartRelay();

  IFITC* telemetry = nullptr;
  CreateNew_FIT(&telemetry);
  if (telemetry != nullptr) {
    // Owned at once, so that an exception further down frees it, and published only when it has
    // its listener and message handler.
    std::shared_ptr<IFITC> owned(telemetry);
    telemetry->Init(&manager_.listener);
    telemetry->SetMessageHandler(manager_.messages.relay());
    state.fitCtrl.Set(std::move(owned));
  }

  _VERMGRLoad();
  const std::shared_ptr<IVM> versions = state.verMgr.get();
  if (!versions) {
    TP_LOG(L"UIM", Caught, L"Failed to load VERMGR module");
    return false;
  }
  versions->SetTalveronLanguage(manager_.Language().c_str());
  return true;
}

void Scans::_FirstScanAndPostRoutine() {
  TP_LOG(L"UIMgr", Info, L"First scan begin");
  UIMgrState& state = manager_.state;
  FEATMODULES& modules = *state.featModules.get();
  const std::shared_ptr<IVM> versions = state.verMgr.get();
  versions->PrepareModuleStatus();
  versions->SetTalveronVersionLocal();
  modules.UnloadZOR();
  modules.LoadZOR();
  modules.UpdateSysInfoNonDevice();
  _SetOSAndTalInfoForVerMgr();

  Report(kFirstScanOperation, "FirstScanOpr_Stage_2_Scan_Devices");
  _CheckCoreUpdateAndStartScan(true);
  Report(kFirstScanOperation, "FirstScanOpr_Stage_3_Get_Information_From_Server");
  manager_.featList.GetFeatureListViaT2();
  Report(kFirstScanOperation, "FirstScanOpr_Stage_4_Load_Modules");
  manager_.featList.AuthenticateSSDsAndUpdateVM();
  Report(kFirstScanOperation, "FirstScanOpr_Stage_5_Finalize");
  RunTogether(L"UIMGR", {[this] { _GetUpdatedVMFeatureListAndLoad(); },
                         [this] { _SetBuiltInFunctions(); }, [this] { _CheckRIRAMonitorState(); }});

  manager_.stops.StopDM();
  Tell(state.scanCompleteCb);
  Tell(state.updateBalloonAlarmCb);
  manager_.featList.DispatchSysNotice();
  manager_.telemetry.StartFITThread();
  TellTelemetry(state, &IFITC::GetFeatureUsage);
  manager_.banners.UpdateBannerInfo();
  TP_LOG(L"UIMGR", Info, L"First scan completed");
  modules.FirstScanCompleted();
}

void Scans::_RefreshAfterUpdate() {
  const UpdateGate::Announced announced = manager_.state.updateGate.AnnounceLater();
  if (announced) ++manager_.state.scanInProgress;
  // Lowered only once the rescan is counted: until then a further request joins this one, and
  // afterwards it is announced by itself. Without an announcement the flag still falls, and
  // nothing runs.
  rescanWaits_ = false;
  if (announced) _RefreshThread();
}

void Scans::_RefreshThread() {
  UIMgrState& state = manager_.state;
  Report(kRescanOperation, "RefreshScanOpr_Stage_1_ReInitilize");
  _NotifyBlockingOperationStarted(kRescan);

  // This has to come before the turn. The first scan needs the same turn, so holding it while
  // waiting would block both for ever.
  initialised_.wait();
  const ScanTurn turn(state);
  if (!state.startFailed) {
    const Rest rest(manager_);
    AtBoundary(L"UIMGR", "_RescanAndPostRoutine", [this] { _RescanAndPostRoutine(); });
  }
  --state.scanInProgress;
  _NotifyBlockingOperationCompleted(kRescan);
  TP_LOG(L"UIMGR", Info, L"Rescan finished");
}

void Scans::_RescanAndPostRoutine() {
  UIMgrState& state = manager_.state;
  _VERMGRLoad();
  // Fetched after the load, which puts a new version manager in place; that one has to be told the
  // language and the version again.
  const std::shared_ptr<IVM> versions = state.verMgr.get();
  versions->SetTalveronLanguage(manager_.Language().c_str());
  versions->SetTalveronVersionLocal();
  state.featModules.get()->UnloadZOR();
  _SetOSAndTalInfoForVerMgr();

  Report(kRescanOperation, "RefreshScanOpr_Stage_2_Rescan_Devices");
  _CheckCoreUpdateAndStartScan(false);
  Report(kRescanOperation, "RefreshScanOpr_Stage_3_Get_Information_From_Server");
  manager_.featList.GetFeatureListViaT2();
  Report(kRescanOperation, "RefreshScanOpr_Stage_4_Load_Modules");
  manager_.featList.AuthenticateSSDsAndUpdateVM();
  _GetUpdatedVMFeatureListAndLoad();

  Tell(state.updateBalloonAlarmCb);
  manager_.featList.DispatchSysNotice();
  _CheckRIRAMonitorState();
  Report(kRescanOperation, "RefreshScanOpr_Stage_5_Finalize");
  manager_.banners.UpdateBannerInfo();
  manager_.UpdateRIRAAllDiskInfoFile();
}

void Scans::_NotifyBlockingOperationStarted(BlockingOperation operation) {
  TP_LOG(L"UIMgr", Info, L"Blocking operation is started");
  Tell(manager_.state.notiBlkStartCb, operation);
}

void Scans::_NotifyBlockingOperationCompleted(BlockingOperation operation) {
  TP_LOG(L"UIMgr", Info, L"Blocking operation is completed");
  Tell(manager_.state.notiBlkCompCb, operation);
}

void Scans::Report(const std::string& operation, const std::string& stage) {
  Tell(manager_.state.oprStageProgressCb, operation, stage);
}
