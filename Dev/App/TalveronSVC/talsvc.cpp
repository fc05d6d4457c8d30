/*
 * Brings the parts of the service up and down in a fixed order, and passes settings and replies
 * on. Start goes from the reply queues over the port and the platform layer to the UI manager.
 * Stop first asks the UI manager, then closes the port, and keeps the reply queues until the
 * interfaces have left or their time is up. Other threads get the UI manager through `running_`,
 * which stays null until Init has succeeded.
 */
#include "Dev/App/TalveronSVC/talsvc.h"

#include <utility>

#include "Dev/App/TalveronSVC/callbacks.h"
#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr std::chrono::seconds kTimeToLeave{30};

using Host = OSAL::SystemUtilsImplMac;

}  // namespace

// `registrations_` keeps a reference to `subscriptions_`, which is declared before it and so is
// made earlier and destroyed later.
TalSVC::TalSVC()
    : registrations_(subscriptions_, [this](const std::string& port,
                                            bool isLast) { OnInterfaceLeft(port, isLast); }),
      replies_([this] { return registrations_.Names(); }) {
  UIMgrCallbackHelper::g_TalSVC = this;
}

// Whoever calls others ends before them: requests, watchdogs, long jobs, reminders, then the UI
// manager with its threads, and the platform layer last.
TalSVC::~TalSVC() {
  server_.Stop();
  registrations_.End();
  if (uiManager_) uiManager_->StopFilefetcherIfRunning();  // a job may wait for it
  lines_.Close();
  questions_.End();
  // The members go next, in reverse order of declaration: `uiManager_` before `stateChange_` and
  // `platform_`, as it has been given pointers to both.
  backups_.End();
}

bool TalSVC::Start() {
  return AtBoundary(kModule, __func__, false, [this] {
    if (Host::IsMachineBooted()) Host::MarkLastUpTime();
    // Before the port opens, so that answers to the first requests find running queues.
    replies_.Start();
    // A failure here doesn't end the start; it only makes the result false.
    const bool answers = server_.StartListenerThread();
    if (!answers) {
      TP_LOG_AS("Start", kModule, Failure,
                "Failed to start Talveron, error code:" << GetTalErrorCode(101));
    }
    platform_ = LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
    if (!platform_) {
      TP_LOG_AS("Start", kModule, Failure,
                "Failed to load module, error code:" << GetTalErrorCode(102));
      return false;
    }
    loaded_ = platform_.get();
    // StartUIManager stands first, or a port that failed to open would keep it from being called.
    return StartUIManager() && answers;
  });
}

bool TalSVC::StartUIManager() {
  uiManager_.reset(CreateNew_UI_Manager());
  if (!uiManager_) return false;
  uiManager_->SetHOSTOPS(platform_.get());
  UIMgrCallbackHelper::RegisterAll(*uiManager_);
  uiManager_->SetStateChangeListener(&stateChange_);
  // Callbacks, listener and subscriptions are in place before Init, so nothing that it reports is
  // missed. The port is already open, and interfaces may have subscribed by now.
  subscriptions_.Connect(*uiManager_, UIMgrCallbackHelper::f2pCallbackFunc);
  if (uiManager_->Init(Language().c_str(), UIMgrCallbackHelper::scanCallbackFuncImp) != 1) {
    TP_LOG(kModule, Failure, "Init failed, error code:" << GetTalErrorCode(103));
    return false;
  }
  // Published last, so whoever gets a pointer from UIManager() gets one that is initialized. After
  // a failed Init the object stays in `uiManager_`, but nobody is given it.
  running_ = uiManager_.get();
  return true;
}

void TalSVC::OnInterfaceLeft(const std::string& port, bool isLast) {
  IUIManager* const uiManager = UIManager();
  if (uiManager == nullptr) return;
  blockingMark_.Left(*uiManager, port);
  if (isLast) uiManager->OnUILeft();
}

// The user's choice; at the first start that of the system.
std::string TalSVC::Language() {
  std::wstring language;
  // A missing setting is logged as a failure by ReadStringData, so the first start leaves such an
  // entry.
  if (ReadStringData(kSettingsPath, L"Locale", language)) return tp_strutils::WideToUTF8(language);
  language = Host::GetDefaultLanguage();
  if (!WriteStringData(kSettingsPath, L"Locale", language)) return "";
  return tp_strutils::WideToUTF8(language);
}

bool TalSVC::Stop() {
  if (IUIManager* uiManager = UIManager()) {
    // PrepareExit is asked only when no blocking operation runs. Both checks come before anything
    // is stopped, so a refusal leaves the service at work.
    if (uiManager->GetUIBlockingOperation() || !uiManager->PrepareExit(false)) return false;
  }
  server_.Stop();
  // The queues must still run here, as Stop on them drops what hasn't been sent.
  Broadcast("all", "exit", {});
  registrations_.AwaitAllLeft(kTimeToLeave);
  // Only after the wait, which needs the watchdog to notice who has left. Whether all did or the
  // 30 s ran out, the stop goes on.
  registrations_.End();
  replies_.Stop();
  return true;
}

void TalSVC::OnShutdownSignal() {
  IUIManager* const uiManager = UIManager();
  if (uiManager == nullptr) return;
  uiManager->OnShutdown();
  TP_LOG(kModule, Info, "Shutdown cleanup finished");
}

void TalSVC::CeaseWriting() {
  if (IUIManager* uiManager = UIManager()) uiManager->CeaseWriting();
}

bool TalSVC::ReadStringData(const std::wstring& keyPath, const std::wstring& valueName,
                            std::wstring& value) {
  if (Host::GetRegistryAppDataValue(keyPath, valueName, value)) return true;
  TP_LOG(kModule, Failure,
         "Failed to get value from registry, error code:" << GetTalErrorCode(124));
  return false;
}

bool TalSVC::WriteStringData(const std::wstring& keyPath, const std::wstring& valueName,
                             const std::wstring& value) {
  if (Host::SetRegistryAppDataValue(keyPath, valueName, value)) return true;
  TP_LOG(kModule, Failure,
         "Failed to write value to registry, error code:" << GetTalErrorCode(114));
  return false;
}

void TalSVC::ReplyOneUI(const std::string& message, const std::string& target, bool retry) {
  replies_.Push({target, message, retry});
}

// The name must match kEverybody in reply_queue.cpp, or it would be taken for a port.
void TalSVC::NotifyUIs(const std::string& message) { replies_.Push({"ALL", message, false}); }
