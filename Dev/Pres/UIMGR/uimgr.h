// The UI manager's object. It holds what its parts share (state.h), and passes each call to the
// part that knows about it:
//
//   part               file                    what
//   scans              scans.h                 initialisation, first scan, rescan
//   featList           feat_list.h             what each drive can do; one file for each step
//   messages           feature_messages.cpp    subscriptions, commands; the relay is msg_handler.h
//   updates            update_starts.cpp       starts of updates, stages, what the server offers
//   updateWorker       Updates/                the updates themselves
//   riraUpdate         Updates/                those of portable drives
//   devices            device_presence.cpp     whether a drive is there, which ones came later
//   acceleration       drive_acceleration.cpp  the drive acceleration and its module
//   banners            banners.cpp             the desktop application's banners
//   stops              stops.cpp               blocking operations, stops, exit
//   perfMonitor        perf_monitor.cpp        pauses of the performance monitor, its history
//   telemetry          telemetry_control.cpp   commands to the telemetry feature
//   featureUsage       feature_usage.cpp       counts of what the user does
//
// Parts are made without doing anything. Each gets the state, and the parts that it needs beside
// it; those that need many get this object.

#pragma once

#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/banners.h"
#include "Dev/Pres/UIMGR/device_presence.h"
#include "Dev/Pres/UIMGR/drive_acceleration.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "Dev/Pres/UIMGR/feature_messages.h"
#include "Dev/Pres/UIMGR/feature_usage.h"
#include "Dev/Pres/UIMGR/perf_monitor.h"
#include "Dev/Pres/UIMGR/scans.h"
#include "Dev/Pres/UIMGR/state.h"
#include "Dev/Pres/UIMGR/stops.h"
#include "Dev/Pres/UIMGR/telemetry_control.h"
#include "Dev/Pres/UIMGR/update_starts.h"

class UIMgr : public IUIManager {
 public:
  // What the telemetry controller and the service call.
  class Notification : public INotifyUIM {
   public:
    explicit Notification(UIMgr& owner) : owner_(owner) {}

    void SMARTComplete() override;
    void UninstallreportComplete() override;
    bool DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode,
                              bool isOrdered) override;
    bool ReplaceVardenUpdate(bool isOrdered) override;
    bool ForceDeleteVardenUpdate() override;
    void WriteVARDENT3Data(std::string serialNumber, std::string targetVersion,
                           uint8_t state) override;
    VardenStatusInfo GetVardenStatus() override;
    void GetFeatureUsageComplete(const std::string& usage) override;

   private:
    UIMgr& owner_;
  };

  UIMgrState state;
  Notification listener{*this};
  UpdateThread updateWorker{state, perfMonitor, updates};
  RIRAUpdate riraUpdate{state, messages, updates};
  FeatList featList{state};
  FeatureMessages messages{state};
  DevicePresence devices{state};
  DriveAcceleration acceleration{state};
  Banners banners{state};
  Stops stops{*this};
  PerfMonitor perfMonitor{messages};
  TelemetryControl telemetry{state};
  FeatureUsage featureUsage{state};
  UpdateStarts updates{state, updateWorker, riraUpdate};
  Scans scans{*this};

  UIMgr() = default;

  // Life and settings: uimgr.cpp.
  void Release() override;
  int Init(const char* language, void (*scanComplete)()) override;
  INotifyUIM* GetUIMListener() override { return &listener; }
  void SetHOSTOPS(const ICPLManager* platform) override { state.hostOps = platform; }
  void SetLanguage(const char* language) override;
  void SetAppCrashMessage(const wchar_t* message) override;
  void WriteUIMLOG(int kind, const wchar_t* module, const wchar_t* message, int line,
                   const wchar_t* function) override;

  // Copies of the lists.
  void GetAdditionalFeatureList(std::vector<AdditionalFeatureForOneDrive>& drives) override {
    CopyOf(state.drives, drives);
  }
  void GetFeatureList(FeatureMap& features) override { CopyOf(state.features, features); }
  void GetNotices(std::vector<std::wstring>& notices) override { CopyOf(state.notices, notices); }
  void GetSysCompNotices(std::vector<SystemNoticeInfo>& notices) override {
    CopyOf(state.sysNotices, notices);
  }
  std::string GetFuncLinks() override;
  std::string Language();

  // Callbacks.
  void RegisterNotifyViewCallbackFunc(NotifyViewCallback f) override { state.notifyViewCb = f; }
  void RegNotiBlkStartCbFunc(BlockingOperationCallback f) override { state.notiBlkStartCb = f; }
  void RegNotiBlkCompCbFunc(BlockingOperationCallback f) override { state.notiBlkCompCb = f; }
  void RegisterUpdateBalloonAlarm(void (*f)()) override { state.updateBalloonAlarmCb = f; }
  void RegisterPrepareExit(bool (*f)()) override { state.prepareExitCb = f; }
  void RegisterTalveronUpdateCbFunc(TalveronUpdateCallback f) override {
    state.talveronUpdateCb = f;
  }
  void RegisterFeatureUpdateCbFunc(FeatureUpdateCallback f) override { state.featureUpdateCb = f; }
  void RegisterFirmwareUpdateCbFunc(FirmwareUpdateCallback f) override {
    state.firmwareUpdateCb = f;
  }
  void RegisterNetworkStateCbFunc(void (*f)()) override { state.networkStateCb = f; }
  void RegisterGetFeatureUsageCbFunc(void (*f)(int)) override { state.getFeatureUsageCb = f; }
  void RegisterDisplayInitFailErrorCbFunc(void (*f)()) override {
    state.displayInitFailErrorCb = f;
  }
  void RegisterLanguageUpdateCbFunc(void (*f)()) override { state.languageUpdateCb = f; }
  void RegisterOprStageProgressCbFunc(StageProgressCallback f) override {
    state.oprStageProgressCb = f;
  }
  void SetStateChangeListener(IStateChange* listener) override {
    state.stateChangeListener = listener;
  }

  // Scans and features.
  void Refresh() override { scans.Refresh(); }
  void Dispatch() override { featList.DispatchSysNotice(); }
  unsigned LoadFeature(const unsigned& feature) override;
  bool CheckOperationInprogress() override {
    return state.scanInProgress > 0 || state.psidRevertState == PsidRevert::kReverting;
  }
  bool CheckPSIDRevertInprogress() override { return state.psidRevertState != PsidRevert::kNone; }
  bool AcceptPowerOff() override { return state.driveWrites.AcceptPowerOff(); }
  void OnPowerOffAnswered(bool accepted) override {
    state.driveWrites.OnPowerOffAnswered(accepted);
  }
  void CeaseWriting() override { state.driveWrites.Cease(); }

  // The server.
  bool IsNetworkConnectionErr() override { return state.networkConnErr; }
  bool IsProxyOrOtherErr() override { return state.proxyOrOtherErr; }
  bool IsCertAuthErr() override { return state.certAuthErr; }
  bool IsServerCommunicationErr() override { return state.svrComErr; }
  int GetHttpStatusCode() override { return state.httpStatusCode; }
  std::string GetServerAddress() override;

  // Messages.
  void RegisterMessageCallbackFunc(const char* featureId, FeatureMessageCallback f) override {
    messages.RegisterMessageCallbackFunc(featureId, f);
  }
  int SendP2FMessage(const char* featureId, const char* json) override {
    return messages.SendP2FMessage(featureId, json);
  }

  // Updates.
  void UpdateTalveron() override { updates.UpdateTalveron(); }
  void UpdateFeature(const std::string& feature) override { updates.UpdateFeature(feature); }
  void UpdateFirmware(const std::list<unsigned>& disks) override { updates.UpdateFirmware(disks); }
  void UpdateRIRA(const unsigned& disk) override { updates.UpdateRIRA(disk); }
  void GetTalveronUpdateInfo(bool& available, std::string& next, std::wstring& notice, bool& alarm,
                             std::string& current) override {
    updates.GetTalveronUpdateInfo(available, next, notice, alarm, current);
  }
  void SetStageUpdateStatus(std::string stage, std::string operation) override {
    updates.SetStageUpdateStatus(stage, operation);
  }
  void OnRequest_SAreaDownload(unsigned char disk, const std::string& psid, bool reformat,
                               bool recoverRevertUpdate, const std::string& folder,
                               const std::string& zipPath, const std::string& hash,
                               const std::string& key) override {
    updates.OnRequest_SAreaDownload(disk, psid, reformat, recoverRevertUpdate, folder, zipPath,
                                    hash, key);
  }
  void DeleteSAreaFiles(const std::string& folder) override { riraUpdate.DeleteSAreaFiles(folder); }
  bool CheckRIRAUpdatable_FW(const AdditionalFeatureForOneDrive& drive) override {
    return riraUpdate.CheckRIRAUpdatable_FW(drive);
  }
  bool CheckRIRAUpdatable_BB(const AdditionalFeatureForOneDrive& drive,
                             std::string& offer) override {
    return riraUpdate.CheckRIRAUpdatable_BB(drive, offer);
  }
  bool CheckRIRAUpdatable_SArea(const AdditionalFeatureForOneDrive& drive,
                                std::string& offer) override {
    return riraUpdate.CheckRIRAUpdatable_SArea(drive, offer);
  }
  bool CheckRIRAUpdatable_SArea_PSID(const AdditionalFeatureForOneDrive& drive,
                                     std::string& offer) override {
    return riraUpdate.CheckRIRAUpdatable_SArea_PSID(drive, offer);
  }

  // Drives that come and go.
  bool PingDevice(const unsigned& disk) override { return devices.PingDevice(disk); }
  bool PingDevice(const std::string& devicePath) override { return devices.PingDevice(devicePath); }
  void AddDeviceSeq(const std::string& serialNumber) override {
    devices.AddDeviceSeq(serialNumber);
  }
  void RemoveDeviceSeq(const std::string& serialNumber) override {
    devices.RemoveDeviceSeq(serialNumber);
  }

  // Telemetry.
  void SetFeatureUsage(int usage) override { featureUsage.SetFeatureUsage(usage); }
  void IncrementBannerClickCount() override { telemetry.IncrementBannerClickCount(); }
  void UpdateRIRAAllDiskInfoFile() override { telemetry.UpdateRIRAAllDiskInfoFile(); }
  void SetSystemTimeChangedEvent() override { telemetry.SetSystemTimeChangedEvent(); }
  void SendFITDataImmediately() override { riraUpdate.SendFITDataImmediately(); }
  void SendDataToServer(unsigned disk) override { telemetry.SendDataToServer(disk); }

  // Stops.
  bool PrepareExit(bool) override { return stops.PrepareExit(); }
  void SetBlockingOperation(bool running) override { stops.SetBlockingOperation(running); }
  bool GetUIBlockingOperation() override { return state.uiBlockingOperation; }
  void SetUIBlockingOperation() override { stops.SetUIBlockingOperation(); }
  void ClearUIBlockingOperation() override { stops.ClearUIBlockingOperation(); }
  void OnUILeft() override { stops.OnUILeft(); }
  void OnShutdown() override { stops.OnShutdown(); }
  void StopFilefetcherIfRunning() override { stops.StopFilefetcherIfRunning(); }
  void OnPerfMonStopped() override { perfMonitor.OnPerfMonStopped(); }
  void OnPerfMonStarted() override { perfMonitor.OnPerfMonStarted(); }
  bool RemovePerfHistory() override { return perfMonitor.RemovePerfHistory(); }

 private:
  ~UIMgr() override = default;  // Release ends it

  template <class List>
  void CopyOf(const List& list, List& out) {
    if (&out == &list) return;
    std::lock_guard lock(state.listsMutex);
    out = list;
  }
};
