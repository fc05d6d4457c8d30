// The UI manager: everything between the service and the feature plug-ins. It scans for drives and
// asks the server what each can do, loads the plug-ins, passes their messages on, and starts
// updates.
//
//   const Owned<IUIManager> manager(CreateNew_UI_Manager());
//   manager->SetHOSTOPS(platform);
//   manager->Register...(...);          // all callbacks that the caller wants
//   manager->Init("Eng", OnScanned);    // returns at once; the first scan follows
//
// After Init any thread may call any operation, also while the first scan still runs: what is not
// there yet answers with its failure or empty form. Nothing is ever thrown. Callbacks come on
// threads of the UI manager, without a lock, and may call it.

#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <vector>

#include "Dev/Pres/UIMGR/feature_records.h"

class ICPLManager;
class INotifyUIM;

enum eUIM_NOTICE : unsigned {
  kSystemNotices = 1,  // the text is the whole list: {"SYS_NOTICE":[...]}
};

// Which operation blocks the others.
enum BlockingOperation : unsigned { kFirstScan = 0, kRescan = 1 };

using NotifyViewCallback = void (*)(eUIM_NOTICE kind, const char* text);
using BlockingOperationCallback = void (*)(unsigned operation);
using TalveronUpdateCallback = void (*)(unsigned result);
using FeatureUpdateCallback = void (*)(bool done, const std::string& feature);
using FirmwareUpdateCallback = void (*)(std::list<unsigned>& results);
// `stage` is a name, or a JSON text that holds it.
using StageProgressCallback = void (*)(const std::string& operation, const std::string& stage);
using FeatureMessageCallback = void (*)(const char* featureId, const char* json, bool visible);

class IUIManager {
 public:
  // Told of the user interface's blocking mark.
  class IStateChange {
   public:
    virtual void UIBlockingSet() = 0;
    virtual void UIBlockingClear() = 0;

   protected:
    ~IStateChange() = default;
  };

  virtual ~IUIManager() = default;

  // Waits for a running scan or update, then ends the plug-ins and the object.
  virtual void Release() = 0;

  // Once. Always 1: what goes wrong later is told to the display-failure callback. `language` is
  // "Eng", "Kor", ...
  virtual int Init(const char* language, void (*scanComplete)()) = 0;

  virtual INotifyUIM* GetUIMListener() = 0;
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;  // outlives the UI manager
  virtual void SetLanguage(const char* language) = 0;

  // Scans again, on a thread of its own. A second one follows the first.
  virtual void Refresh() = 0;

  // Gives the pending system notices to the notify-view callback.
  virtual void Dispatch() = 0;

  // What the last scan found. The drives are in the order in which they are shown.
  virtual void GetAdditionalFeatureList(std::vector<AdditionalFeatureForOneDrive>& drives) = 0;
  virtual void GetFeatureList(FeatureMap& features) = 0;
  virtual void GetNotices(std::vector<std::wstring>& notices) = 0;
  virtual std::string GetFuncLinks() = 0;  // a JSON array; empty before the first server check
  virtual void GetSysCompNotices(std::vector<SystemNoticeInfo>& notices) = 0;

  // True when the service may end now. May wait for the report of an uninstallation. The argument
  // is not read.
  virtual bool PrepareExit(bool) = 0;

  virtual bool CheckOperationInprogress() = 0;   // a scan, or a PSID revert that changes the drive
  virtual bool CheckPSIDRevertInprogress() = 0;  // any stage of it
  // Before the system is asked to restart or shut down. False: it must not be, since an update or a
  // PSID revert writes to a drive, or it hasn't answered the last time. From true on nobody writes:
  // tell its answer.
  virtual bool AcceptPowerOff() = 0;
  virtual void OnPowerOffAnswered(bool accepted) = 0;
  // Before the service ends at once. Returns when no update or PSID revert writes to a drive; none
  // begins to from now on.
  virtual void CeaseWriting() = 0;

  // The service passes on here every stage that it hears of.
  virtual void SetStageUpdateStatus(std::string stage, std::string operation) = 0;

  // Updates. Each start returns at once; stages and results come through the callbacks. An update
  // that finds another one running follows it.
  virtual void UpdateTalveron() = 0;
  virtual void GetTalveronUpdateInfo(bool& available, std::string& next, std::wstring& notice,
                                     bool& alarm, std::string& current) = 0;

  // How the last exchange with the server went.
  virtual bool IsNetworkConnectionErr() = 0;
  virtual bool IsProxyOrOtherErr() = 0;
  virtual bool IsCertAuthErr() = 0;
  virtual bool IsServerCommunicationErr() = 0;
  virtual int GetHttpStatusCode() = 0;  // 200 before the first one
  virtual std::string GetServerAddress() = 0;

  // 1 loaded, 4 no such feature, 6 it could not be loaded.
  virtual unsigned LoadFeature(const unsigned& feature) = 0;

  virtual void UpdateFeature(const std::string& feature) = 0;  // by its code
  virtual void UpdateFirmware(const std::list<unsigned>& disks) = 0;
  virtual void UpdateRIRA(const unsigned& disk) = 0;
  virtual void DeleteSAreaFiles(const std::string& folder) = 0;

  // Whether the drive is still attached. Sends nothing to it.
  virtual bool PingDevice(const unsigned& disk) = 0;
  virtual bool PingDevice(const std::string& devicePath) = 0;

  // Telemetry.
  virtual void SetFeatureUsage(int usage) = 0;
  virtual void IncrementBannerClickCount() = 0;
  virtual void UpdateRIRAAllDiskInfoFile() = 0;
  virtual void SetSystemTimeChangedEvent() = 0;
  virtual void SendFITDataImmediately() = 0;
  virtual void SendDataToServer(unsigned disk) = 0;

  // Serial numbers of portable drives that came while the service runs: they are shown last.
  virtual void AddDeviceSeq(const std::string& serialNumber) = 0;
  virtual void RemoveDeviceSeq(const std::string& serialNumber) = 0;

  virtual void SetBlockingOperation(bool running) = 0;

  // Callbacks. To be registered before Init; the last one of a kind holds, null is none.
  virtual void RegisterNotifyViewCallbackFunc(NotifyViewCallback) = 0;
  virtual void RegNotiBlkStartCbFunc(BlockingOperationCallback) = 0;
  virtual void RegNotiBlkCompCbFunc(BlockingOperationCallback) = 0;
  virtual void RegisterUpdateBalloonAlarm(void (*)()) = 0;  // after each scan
  virtual void RegisterPrepareExit(bool (*)()) = 0;
  virtual void RegisterTalveronUpdateCbFunc(TalveronUpdateCallback) = 0;
  virtual void RegisterFeatureUpdateCbFunc(FeatureUpdateCallback) = 0;
  virtual void RegisterFirmwareUpdateCbFunc(FirmwareUpdateCallback) = 0;
  virtual void RegisterNetworkStateCbFunc(void (*)()) = 0;
  virtual void RegisterGetFeatureUsageCbFunc(void (*)(int)) = 0;  // kept, never called
  virtual void RegisterDisplayInitFailErrorCbFunc(void (*)()) = 0;
  virtual void RegisterLanguageUpdateCbFunc(void (*)()) = 0;

  // Subscribes to a feature's messages. The callback is one for all features. Any time, also before
  // Init and from a callback.
  virtual void RegisterMessageCallbackFunc(const char* featureId, FeatureMessageCallback) = 0;
  // 1: the command is queued for the feature's plug-in. 2: there is no such plug-in.
  virtual int SendP2FMessage(const char* featureId, const char* json) = 0;

  virtual void RegisterOprStageProgressCbFunc(StageProgressCallback) = 0;

  // Writes to the same log. Kinds 0, 1, 3, 4 and 5 are the levels 5, 4, 3, 2 and 1; any other
  // writes nothing.
  virtual void WriteUIMLOG(int kind, const wchar_t* module, const wchar_t* message, int line,
                           const wchar_t* function) = 0;
  virtual void SetAppCrashMessage(const wchar_t* message) = 0;  // kept, never read

  // What the service hears, from features and of the user interface.
  virtual void OnPerfMonStopped() = 0;
  virtual void OnPerfMonStarted() = 0;
  virtual void OnUILeft() = 0;
  virtual void OnShutdown() = 0;
  // Waits for the download.
  virtual void OnRequest_SAreaDownload(unsigned char disk, const std::string& psid, bool reformat,
                                       bool recoverRevertUpdate, const std::string& folder,
                                       const std::string& zipPath, const std::string& hash,
                                       const std::string& key) = 0;

  // The user interface's mark that it must not be interrupted.
  virtual bool GetUIBlockingOperation() = 0;
  virtual void SetUIBlockingOperation() = 0;
  virtual void ClearUIBlockingOperation() = 0;

  virtual void StopFilefetcherIfRunning() = 0;  // a download for a PSID revert or an installer
  virtual void SetStateChangeListener(IStateChange* listener) = 0;  // outlives the UI manager
  // Deletes the dashboard's history. False: it is still there, or there was none. Waits up to 20 s.
  virtual bool RemovePerfHistory() = 0;

  // Whether the server has an update for a portable drive. `offer` is "from_to", two versions; it
  // stays as it was when there is none.
  virtual bool CheckRIRAUpdatable_FW(const AdditionalFeatureForOneDrive& drive) = 0;
  virtual bool CheckRIRAUpdatable_BB(const AdditionalFeatureForOneDrive& drive,
                                     std::string& offer) = 0;
  virtual bool CheckRIRAUpdatable_SArea(const AdditionalFeatureForOneDrive& drive,
                                        std::string& offer) = 0;
  virtual bool CheckRIRAUpdatable_SArea_PSID(const AdditionalFeatureForOneDrive& drive,
                                             std::string& offer) = 0;
};

// The library's export. One object in a process, which its owner ends with Release; null on
// failure.
extern "C" IUIManager* CreateNew_UI_Manager();
using CreateUIManagerFunction = IUIManager* (*)();
