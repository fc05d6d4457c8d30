// The initialisation with the first scan, and rescans. scans.cpp tells their order, scan_steps.cpp
// holds the steps that both have.
//
// A scan goes on without a server, and with the last good answer. Without the feature module
// manager or the version manager's library there is none, and the start counts as failed for good.

#pragma once

#include <atomic>
#include <future>
#include <memory>
#include <string>
#include <thread>

#include "Dev/Foun/job_queue.h"
#include "Dev/Pres/UIMGR/ui_manager.h"
#include "Dev/Pres/UIMGR/update_gate.h"

class IVM;
class UIMgr;

class Scans {
 public:
  explicit Scans(UIMgr& manager) : manager_(manager) {}

  void Init();  // both return at once
  // One that is asked for during an update waits for its end, and counts as running from then on. A
  // second one joins it.
  void Refresh();
  void End();  // waits for the scan that runs

 private:
  void _InitThread();
  bool MakeNeighbours();
  void GiveUp();  // there will be no scan
  void _FirstScanAndPostRoutine();

  void _RefreshAfterUpdate();
  void _RefreshThread();
  void _RescanAndPostRoutine();

  void _VERMGRLoad();
  void _SetOSAndTalInfoForVerMgr();
  void _CheckCoreUpdateAndStartScan(bool firstScan);
  void _CheckCoreUpdateViaT1();
  void _GetUpdatedVMFeatureListAndLoad();
  void _SetBuiltInFunctions();
  void _CheckRIRAMonitorState();
  void _NotifyBlockingOperationStarted(BlockingOperation);
  void _NotifyBlockingOperationCompleted(BlockingOperation);
  void Report(const std::string& operation, const std::string& stage);

  UIMgr& manager_;
  UpdateGate::Announced announced_;  // the first scan, until it has ended
  std::thread initThread_;
  std::shared_future<void> initialised_;  // ready when the first scan has ended, too
  JobQueue rescans_{L"UIMGR"};
  std::atomic<bool> rescanWaits_ = false;  // for the end of an update
};

// A new version manager, with its library; null when there is none, which is logged. This is the
// library's own (library.cpp): tests bring one that they play.
std::shared_ptr<IVM> LoadVersionManager();
