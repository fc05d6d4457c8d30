// The service object: one per process, made by the entry, started and stopped on the main thread.
//
// It is put together from small parts, each with a file, a state and a lock of its own; what stands
// here only connects them. Where its operations are: the start and the end in talsvc.cpp, requests
// in dispatch.cpp, drives that come and go in device_events.cpp, what the UI manager reports in
// events.cpp, and what the features push in feature_messages.cpp.

#pragma once

#include <atomic>
#include <list>
#include <string>

#include "Dev/App/TalveronSVC/auto_backups.h"
#include "Dev/App/TalveronSVC/blocking_mark.h"
#include "Dev/App/TalveronSVC/held_messages.h"
#include "Dev/App/TalveronSVC/open_questions.h"
#include "Dev/App/TalveronSVC/registrations.h"
#include "Dev/App/TalveronSVC/reply_queue.h"
#include "Dev/App/TalveronSVC/subscriptions.h"
#include "Dev/App/TalveronSVC/svc_common.h"
#include "Dev/App/TalveronSVC/system_notices.h"
#include "Dev/App/TalveronSVC/varden_updates.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/job_queue.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/TalSVCLib/server.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

class TalSVC : public ISvcCommon {
 public:
  TalSVC();  // from now on the UI manager's callbacks come to this object
  ~TalSVC() override;

  // True when the port answers and the UI manager is at work. After a failure, which is logged,
  // what has been started goes on: requests get their failure answers, and a port whose name was
  // taken opens later.
  bool Start();
  // False while an operation runs that must not be interrupted; then nothing has changed. Gives the
  // user interfaces 30 s to end.
  bool Stop();
  // After Stop: the UI manager cleans up. What features are doing ends only with their module
  // manager, when this object goes.
  void OnShutdownSignal();
  // Before the process ends without Stop. Returns when no drive is being written, and none will be.
  void CeaseWriting();

  // One request, as text. Never throws; answers through the reply queue.
  void ProcessMsg(const std::string& request, std::string& reply, unsigned long processId,
                  unsigned long reserved);

  // Any thread may call these, with the text by which a drive is known.
  void DeviceArrived(const wchar_t* deviceText);
  void DeviceLeft(const wchar_t* deviceText);
  static bool IsThunderboltCandidate(const std::wstring& deviceText);

  // What the UI manager reports, on its own threads (UIMgrCallbackHelper). Each becomes an event
  // for all user interfaces.
  void OnBlockingOperationStarted(unsigned featureNumber);
  void OnBlockingOperationCompleted(unsigned featureNumber);
  void OnOprStageProgress(const std::string& operation, const std::string& stage);
  void OnFeatureUpdateCompleted(bool done, const std::string& feature);
  void OnFirmwareUpdateCompleted(std::list<unsigned>& results);  // takes them out of the list
  void OnTalveronUpdateCompleted(unsigned status);
  void OnVARDENUpdateCompleted(bool done, unsigned error);
  void OnSystemNotices(const std::string& message) { notices_.Replace(message); }

  // A feature's message: for whoever has subscribed to it, or for the service itself.
  void OnF2PCallBack(const char* featureId, const char* message, bool visible);

  VardenUpdates& GetVardenUpdates() { return vardenUpdates_; }

  // ISvcCommon
  bool ReadStringData(const std::wstring& keyPath, const std::wstring& valueName,
                      std::wstring& value) override;
  bool WriteStringData(const std::wstring& keyPath, const std::wstring& valueName,
                       const std::wstring& value) override;
  Json::Value GetSysNotice() override { return notices_.Get(); }
  void ReplyOneUI(const std::string& message, const std::string& target, bool retry) override;
  void NotifyUIs(const std::string& message) override;
  void VardenUpdate() override;
  void RunInLine(const std::string& line, std::function<void()> job) override {
    lines_.Start(line, std::move(job));
  }
  void Ask(std::function<bool()> ask, std::function<void(bool)> answered) override {
    questions_.Ask(std::move(ask), std::move(answered));
  }
  void GetDeviceListBeforeRefresh() override { backups_.GetDeviceListBeforeRefresh(); }
  Registrations& GetRegistrations() override { return registrations_; }
  F2PMsgCallbackList& GetF2pMsgSubscribers() override { return subscriptions_; }
  AutoBackups& GetAutoBackups() override { return backups_; }
  BlockingMark& GetBlockingMark() override { return blockingMark_; }

 private:
  // What the port hands its requests to.
  struct HandleMsg : MsgXPortServer::IMsgHandler {
    explicit HandleMsg(TalSVC& service) : service(service) {}
    void ProcessMsg(const std::string& request, std::string& reply, unsigned long processId,
                    unsigned long reserved) override {
      service.ProcessMsg(request, reply, processId, reserved);
    }
    TalSVC& service;
  };
  // The user interfaces' blocking mark means nothing to the service but when it is asked for.
  struct UIMgrStateChange : IUIManager::IStateChange {
    void UIBlockingSet() override {}
    void UIBlockingClear() override {}
  };

  bool StartUIManager();
  void OnInterfaceLeft(const std::string& port, bool isLast);
  std::string Language();
  void Dispatch(const std::string& text, unsigned long processId);
  void OnFeatureRequest(const char* text);
  void Broadcast(const char* to, const char* name, Json::Value members);
  bool MayAnnounce() const;
  void RepeatHeldDepartures(IUIManager& uiManager);
  void AnnounceHeldArrivals(IUIManager& uiManager);
  std::string DevicePath(const std::wstring& deviceText) const;

  // Null until it has been started; its own threads and callbacks use `uiManager_`. It and the
  // platform layer stay until the end.
  IUIManager* UIManager() const { return running_; }

  SystemNotices notices_;
  HeldMessages arrivals_, departures_;
  AutoBackups backups_{*this, [this] { return UIManager(); }};
  F2PMsgCallbackList subscriptions_;
  BlockingMark blockingMark_;
  Registrations registrations_;
  ReplyQueue replies_;
  VardenUpdates vardenUpdates_{
      [this](bool done, unsigned error) { OnVARDENUpdateCompleted(done, error); }};
  JobQueues lines_{L"TalSVC"};
  OpenQuestions questions_;
  Loaded<ICPLManager> platform_;
  UIMgrStateChange stateChange_;
  Owned<IUIManager> uiManager_;
  std::atomic<const ICPLManager*> loaded_{nullptr};  // platform_, once it can be used
  std::atomic<IUIManager*> running_{nullptr};        // uiManager_, likewise
  HandleMsg handler_{*this};
  MsgXPortServer server_{"TalSVC", &handler_};
};
