// How the UI manager's own parts reach it: its lists, flags and neighbours. (The service has an
// interface of its own for its handlers, ISvcCommon.)
//
// - Flags and counters are atomics: read the value as it is at that moment.
// - Lists are only touched with GetListsMutex locked, and nobody else is called meanwhile: copy
//   what you need. Whoever replaces a list builds the new one aside.
// - Pointers are null until the initialisation has made their object; from then on they hold until
//   the UI manager ends.

#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Dev/Pres/UIMGR/ui_manager.h"

class FEATMODULES;
class IFITC;
class IVM;
class MsgHandler;

class ICommon : public IUIManager {
 public:
  // Written by the exchange with the server.
  virtual std::atomic<bool>& GetNetworkConnErr() = 0;
  virtual std::atomic<bool>& GetProxyOrOtherErr() = 0;
  virtual std::atomic<bool>& GetCertAuthErr() = 0;
  virtual std::atomic<bool>& GetSvrComErr() = 0;
  virtual std::atomic<int>& p_GetHttpStatusCode() = 0;

  // Guards the lists behind the next four.
  virtual std::mutex& GetListsMutex() = 0;
  virtual std::set<std::string>& GetDeviceSeqList() = 0;
  virtual FeatureMap& GetAddFeatList() = 0;
  virtual std::vector<AdditionalFeatureForOneDrive>& GetAdditionalFeatList() = 0;
  virtual std::vector<SystemNoticeInfo>& GetSysNoticeList() = 0;

  // The version manager; null while there is none. A rescan replaces it, so take it once for a run,
  // and keep it until the run's end.
  virtual std::shared_ptr<IVM> GetVerMgr() = 0;

  virtual const ICPLManager* GetHOSTOPS() = 0;
  virtual FEATMODULES* GetFEATMODULES() = 0;
  virtual MsgHandler* GetMsgHandler() = 0;
  virtual IFITC* GetPFITCtrl() = 0;

  // A running update.
  virtual void OnUpdateResult() = 0;               // right before its result is told
  virtual std::atomic<int>& GetDriveWrites() = 0;  // updates that write to a drive at the moment
  virtual std::atomic<int>& GetTotalUpdateCount() = 0;
  virtual std::atomic<int>& GetCurrentUpdateCount() = 0;
  virtual std::atomic<bool>& GetTalveronUpdateStatus() = 0;  // the installer is being downloaded
  virtual std::atomic<bool>& GetIsPSIDRevertCancelled() = 0;
  // 0 none, 1 downloading the secure area, 2 preparing the revert, 3 reverting
  virtual std::atomic<int>& GetSAreaDownloadInProgress() = 0;

  // Stops the dashboard's performance monitor, and waits up to 10 s for its word. False: it may
  // still run. Each pause needs a resume, whatever it answered; the last one starts the monitor.
  virtual bool PausePerfMon() = 0;
  virtual void ResumePerfMon() = 0;

  // The service's callbacks; null when none is registered.
  virtual NotifyViewCallback GetNotifyViewCallbackFunc() = 0;
  virtual TalveronUpdateCallback GetNotifyTalveronUpdateCbFunc() = 0;
  virtual FeatureUpdateCallback GetNotifyFeatureUpdateCbFunc() = 0;
  virtual StageProgressCallback GetNotifyOprStageProgressCbFunc() = 0;
  virtual void (*GetNotifyNetworkStateCbFunc())() = 0;
  virtual FirmwareUpdateCallback GetNotifyFirmwareUpdateCbFunc() = 0;
};

// After a module's update: the lists have its new version at once, not only after the next scan.
inline void _RemoveUpdateAvailableFlag(ICommon& common, unsigned number,
                                       const std::string& version) {
  const auto mark = [&](UIM_FuncInfo& feature) {
    feature.info.updateAvail = false;
    feature.info.loVersion = version;
  };
  std::lock_guard lock(common.GetListsMutex());
  const auto found = common.GetAddFeatList().find(number);
  if (found != common.GetAddFeatList().end()) mark(found->second);
  for (AdditionalFeatureForOneDrive& drive : common.GetAdditionalFeatList())
    for (UIM_FuncInfo& feature : drive.funcList)
      if (feature.id == number) mark(feature);
}
