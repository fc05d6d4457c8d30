/*
 * Turns each request into calls on the UI manager or the service and answers with a small JSON
 * object. Most handlers answer before they return. Restart and shutdown instead leave a callback
 * with the service, which answers once the question to the system has an outcome. Nothing is
 * remembered here between calls: what lasts is in the UI manager and in the settings.
 */
#include "Dev/App/TalveronSVC/handler_system.h"

#include <cerrno>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr const char* kHomeDashboard = product::FeatureId("HOME");
constexpr char kGamerMode[] = "{c888f524-edb9-48b0-b938-984f3f8ba2e3}";

Json::Value With(const char* member, Json::Value value) {
  Json::Value members;
  members[member] = std::move(value);
  return members;
}
Json::Value Result(int result) { return With("result", result); }
// Nested, so "refreshStarted" becomes {"param":{"status":"refreshStarted"}}.
Json::Value Status(const char* status) { return With("param", With("status", status)); }

// The first that applies.
int NetworkState(IUIManager& uiManager) {
  // With a proxy error and a certificate error at once the state is 2, so moving a line changes
  // what is reported.
  if (uiManager.IsNetworkConnectionErr()) return 1;
  if (uiManager.IsProxyOrOtherErr()) return 2;
  if (uiManager.IsCertAuthErr()) return 3;
  if (uiManager.IsServerCommunicationErr()) return 4;
  return 0;
}

// The feature answers to the port that asked; this answer only says that the request has come.
void PassOn(Request& request, IUIManager& uiManager, const char* feature, Json::Value message) {
  message["uiServerName"] = request.sender;
  uiManager.SendP2FMessage(feature, JsonText(message).c_str());
  request.Answer();
}

// Restart and shutdown. The Finder may be frozen, or the system may first ask the user whether the
// service may speak to it.
void AskTheSystem(Request& request, IUIManager& uiManager, const char* function, unsigned code,
                  bool (ICPLSystem::*operation)()) {
  auto made = request.platform ? Make<ICPLSystem>(*request.platform) : nullptr;
  // Shared, because the question below keeps its own hold on the object after this function has
  // returned.
  const std::shared_ptr<ICPLSystem> system =
      Share(Loaded<ICPLSystem>(LoadedLibrary("HOSTOPS"), std::move(made)));
  if (!system) {
    TP_LOG_AS(function, kModule, Failure,
              "Instance of object creation failed, error code:" << GetTalErrorCode(code));
    return request.AnswerFailure();
  }
  // Asked only once the object exists: an acceptance is to be followed by OnPowerOffAnswered,
  // which only the callback below calls.
  if (!uiManager.AcceptPowerOff()) return request.AnswerFailure();
  // The callback may run after this function has returned, so it takes an answerer and not the
  // request. The UI manager is held by reference and must still exist then.
  request.service.Ask([system, operation] { return (system.get()->*operation)(); },
                      [&uiManager, answer = request.Answerer()](bool accepted) {
                        // Told before the answer goes out, so a sender that asks again at once
                        // meets the new state.
                        uiManager.OnPowerOffAnswered(accepted);
                        answer(Result(accepted ? 1 : 2));
                      });
}

// Identifiers stand in the setting one after another, each followed by ";". So one that holds this
// letter itself would be several.
int DisableNotice(ISvcCommon& service, const std::wstring& id) {
  // Gives 1 when the identifier was added, 2 when it was refused or not written, 3 when it already
  // stood there. With "a;b;" stored, "b" gives 3 and "c" stores "a;b;c;".
  if (id.find(L';') != std::wstring::npos) return 2;
  std::wstring disabled;
  service.ReadStringData(kSettingsPath, L"DisabledNotices", disabled);
  for (const std::wstring& other : tp_strutils::Split(disabled, L';')) {
    // Whole identifiers are compared, so "12" isn't found in "123;".
    if (other == id) return 3;
  }
  // Cleared, so that the log doesn't show a number left behind by an earlier call.
  errno = 0;
  if (service.WriteStringData(kSettingsPath, L"DisabledNotices", disabled + id + L";")) return 1;
  TP_LOG_AS("Handle_CMD_disableNotice", kModule, Failure,
            "Failed to write registry, err: " << errno << ", error code:" << GetTalErrorCode(114));
  return 2;
}

}  // namespace

void HandlerSystem::Handle_CMD_giveNetworkState(Request& request, IUIManager& uiManager) {
  Json::Value answer = With("state", NetworkState(uiManager));
  answer["httpStatusCode"] = static_cast<unsigned>(uiManager.GetHttpStatusCode());
  request.Answer(answer);
}

void HandlerSystem::Handle_CMD_giveServerAddress(Request& request, IUIManager& uiManager) {
  // Without the path: what stands before the first "/" behind "https://" and a letter.
  const std::string address = uiManager.GetServerAddress();
  request.Answer(With("param", address.substr(0, address.find('/', 9))));
}

void HandlerSystem::Handle_CMD_getBasicDiskInfoForAllDevice(Request& request,
                                                            IUIManager& uiManager) {
  Json::Value message = With("HOME_CMD_TYPE", 18);
  message["DISK_INDEX"] = 0;
  PassOn(request, uiManager, kHomeDashboard, message);
}

void HandlerSystem::Handle_CMD_getGamerMode(Request& request, IUIManager& uiManager) {
  PassOn(request, uiManager, kGamerMode, With("GM_CMD_TYPE", 2));
}

void HandlerSystem::Handle_CMD_refresh(Request& request, IUIManager& uiManager) {
  // Nothing is queued for later: a sender that is turned away has to ask again.
  if (uiManager.CheckOperationInprogress()) {
    TP_LOG(kModule, Info, "Blocking operation is in progress");
    return request.Answer(Status("blockingOpInProgress"));
  }
  // Must come before Refresh, since it is the list from before the rescan that is wanted.
  request.service.GetDeviceListBeforeRefresh();
  uiManager.Refresh();
  request.Answer(Status("refreshStarted"));
}

void HandlerSystem::Handle_CMD_disableNotice(Request& request) {
  // JsonCpp reads a missing id as an empty text.
  const std::wstring id = tp_strutils::MBToWide(request.message["id"].asString());
  request.Answer(Result(DisableNotice(request.service, id)));
}

void HandlerSystem::Handle_CMD_startWMI(Request& request) { request.Answer(Result(1)); }

void HandlerSystem::Handle_CMD_doReboot(Request& request, IUIManager& uiManager) {
  // __func__ is passed along because inside the helper it would name the helper, and the log
  // couldn't tell restart from shutdown.
  AskTheSystem(request, uiManager, __func__, 104, &ICPLSystem::Restart);
}

void HandlerSystem::Handle_CMD_doShutdown(Request& request, IUIManager& uiManager) {
  AskTheSystem(request, uiManager, __func__, 116, &ICPLSystem::Shutdown);
}

void HandlerSystem::Handle_CMD_setFeatureUsage(Request& request, IUIManager& uiManager) {
  // A missing featID is read as 0, and is then counted and sent back as 0. A text makes JsonCpp
  // throw before anything is counted.
  const int feature = request.message["featID"].asInt();
  uiManager.SetFeatureUsage(feature);
  Json::Value answer = Result(1);
  answer["featID"] = feature;
  request.Answer(answer);
}

void HandlerSystem::Handle_CMD_incBannerClick(Request& request, IUIManager& uiManager) {
  uiManager.IncrementBannerClickCount();
  request.Answer(Result(1));
}

void HandlerSystem::Handle_CMD_sendFitImmediatly(Request& request, IUIManager& uiManager) {
  uiManager.SendFITDataImmediately();
  request.Answer();
}
