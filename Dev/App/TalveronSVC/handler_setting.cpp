/*
 * Reads and changes the user's settings, kept mainly as texts in the service's store, and answers
 * with a result code. Param takes the value from the message, Stored and Store reach the setting,
 * and Answer or AnswerValue sends the outcome. Numbers and switches are checked before they are
 * stored, so a refused value leaves the setting as it was. Some changes go further once they are
 * stored: to the UI manager, to the feature "HOME" or to the agents for portable drives. Work that
 * may take time is handed to AnswerLater as a function that returns the answer.
 */
#include "Dev/App/TalveronSVC/handler_setting.h"

#include <memory>
#include <optional>
#include <string>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/CPL/monitors.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

constexpr wchar_t kModule[] = L"HandlerSetting";

// What 3 means depends on the request. For a number it is a failed write, and a text that isn't a
// number gets 2; for a switch it is a wrong word, and a failed write gets 2.
enum Result {
  kDone = 1,
  kFailed = 2,
  kNumberNotStored = 3,
  kNoSwitch = 3,  // neither "on" nor "off"
};

using Host = OSAL::SystemUtilsImplMac;

// A missing member reads as an empty text, so each setter decides for itself whether empty is
// allowed.
std::string Param(const Request& request) { return request.message["param"].asString(); }

// None means that the read failed, which differs from a stored empty text; "result" in the answers
// rests on that. It takes the service alone, so that a later answer can use it without the
// request.
std::optional<std::string> Stored(ISvcCommon& service, const wchar_t* name) {
  std::wstring value;
  if (!service.ReadStringData(kSettingsPath, name, value)) return {};
  return tp_strutils::WideToUTF8(value);
}
std::optional<std::string> Stored(const Request& request, const wchar_t* name) {
  return Stored(request.service, name);
}

bool Store(const Request& request, const wchar_t* name, const std::string& value) {
  return request.service.WriteStringData(kSettingsPath, name, tp_strutils::UTF8ToWide(value));
}

void Answer(Request& request, Result result) {
  Json::Value answer;
  answer["result"] = result;
  request.Answer(answer);
}

// Kept apart from sending, because a function given to AnswerLater has to return its answer.
Json::Value ValueMembers(bool known, const std::string& value) {
  Json::Value answer;
  answer["result"] = known ? kDone : kFailed;
  answer["value"] = value;
  return answer;
}
void AnswerValue(Request& request, bool known, const std::string& value) {
  request.Answer(ValueMembers(known, value));
}

// Digits only: "10" and "007" pass, while "", "-1" and "1.5" don't. The length has no limit, and
// the text is never converted here.
bool IsNumber(const std::string& text) {
  return !text.empty() && text.find_first_not_of("0123456789") == std::string::npos;
}

void AnswerNumber(Request& request, const wchar_t* name, const char* fallback) {
  const auto stored = Stored(request, name);
  // With the fallback "10", a stored "15" is answered as "15" with 1, a stored "abc" as "10" with
  // 1, and nothing stored as "10" with 2.
  AnswerValue(request, stored.has_value(), stored && IsNumber(*stored) ? *stored : fallback);
}

void StoreNumber(Request& request, const wchar_t* name) {
  const std::string number = Param(request);
  if (!IsNumber(number)) return Answer(request, kFailed);
  Answer(request, Store(request, name, number) ? kDone : kNumberNotStored);
}

void AnswerSwitch(Request& request, const wchar_t* name) {
  const auto stored = Stored(request, name);
  // An empty optional equals no text, so it reads as "off". So does any stored text but "on",
  // though with result 1.
  AnswerValue(request, stored.has_value(), stored == "on" ? "on" : "off");
}

// Whether it is on now. None: it stays as it was, and that has been answered.
std::optional<bool> StoreSwitch(Request& request, const char* function, const wchar_t* name) {
  const std::string value = Param(request);
  if (value != "on" && value != "off") {
    // Logged under the name that the caller passes in, so the log shows which request failed.
    TP_LOG_AS(function, kModule, Failure,
              "Invalid parameter: " << value << ", error code:" << GetTalErrorCode(117));
    Answer(request, kNoSwitch);
    return {};
  }
  if (!Store(request, name, value)) {
    TP_LOG_AS(function, kModule, Failure,
              "Failed to set the configuration, error code:" << GetTalErrorCode(118));
    Answer(request, kFailed);
    return {};
  }
  // Nothing has been answered on this path; what follows is up to the caller.
  return value == "on";
}

// Those that look for portable drives while the application doesn't run.
void SwitchAgents(ICPLPSSDAppMgmt& agents, bool on) {
  // The switch is the row number. Row 0, for "off", starts the monitor and creates its scheduled
  // task; row 1, for "on", ends the monitor and deletes the task. Swapping the rows would turn the
  // setting round.
  const struct {
    bool (ICPLPSSDAppMgmt::*operation)();
    const char* failure;
    unsigned code;
  } steps[2][2] = {
      {{&ICPLPSSDAppMgmt::StartRIRAMonitor, "Failed to Start RIRA Monitor", 121},
       {&ICPLPSSDAppMgmt::StartRIRATaskScheduler, "Failed to create RIRA Scheduled task", 122}},
      {{&ICPLPSSDAppMgmt::KillRIRAMonitor, "Failed to kill RIRA Monitor", 119},
       {&ICPLPSSDAppMgmt::DeleteRIRATaskScheduler, "Failed to delete RIRA Scheduled task", 120}},
  };
  for (const auto& step : steps[on]) {
    // A step that fails doesn't hold back the other one.
    if ((agents.*step.operation)()) continue;
    // The name is written out because this runs inside a later answer, where __func__ wouldn't
    // name the handler.
    TP_LOG_AS("Handle_CMD_setDefaultProgramForRIRAMgmt", kModule, Failure,
              step.failure << ", error code:" << GetTalErrorCode(step.code));
  }
}

}  // namespace

void HandlerSetting::Handle_CMD_getLocale(Request& request) {
  const auto language = Stored(request, L"Locale");
  AnswerValue(request, language.has_value(), language.value_or(""));
}

void HandlerSetting::Handle_CMD_setLocale(Request& request, IUIManager& uiManager) {
  const std::string language = Param(request);
  // An empty text is refused before the store is touched, and the UI manager hears only of a
  // language that has been stored.
  if (language.empty() || !Store(request, L"Locale", language)) return Answer(request, kFailed);
  uiManager.SetLanguage(language.c_str());
  Answer(request, kDone);
}

void HandlerSetting::Handle_CMD_getManualRatio(Request& request) {
  const auto stored = Stored(request, L"ManualRatio");
  // The store holds "1" for on, but the answer spells it "true".
  AnswerValue(request, stored.has_value(), stored == "1" ? "true" : "false");
}

void HandlerSetting::Handle_CMD_setManualRatio(Request& request) {
  Answer(request, Store(request, L"ManualRatio", Param(request)) ? kDone : kFailed);
}

void HandlerSetting::Handle_CMD_getAppScale(Request& request) {
  AnswerNumber(request, L"AppScale", "0");
}

void HandlerSetting::Handle_CMD_setAppScale(Request& request) { StoreNumber(request, L"AppScale"); }

void HandlerSetting::Handle_CMD_getAutoRefresh(Request& request) {
  AnswerNumber(request, L"AutoRefresh", "10");
}

void HandlerSetting::Handle_CMD_setAutoRefresh(Request& request) {
  StoreNumber(request, L"AutoRefresh");
}

void HandlerSetting::Handle_CMD_getTemperatureUnit(Request& request) {
  const auto unit = Stored(request, L"TemperatureUnit");
  AnswerValue(request, unit.has_value(), unit.value_or("C"));
}

void HandlerSetting::Handle_CMD_setTemperatureUnit(Request& request) {
  Answer(request, Store(request, L"TemperatureUnit", Param(request)) ? kDone : kFailed);
}

void HandlerSetting::Handle_CMD_getAppTheme(Request& request) {
  // A stored theme is answered at once; only without one is the desktop asked, and that is put
  // off.
  if (const auto theme = Stored(request, L"AppTheme")) return AnswerValue(request, true, *theme);
  request.AnswerLater([&service = request.service] {
    const std::string theme = Host::GetOSAppThemeMode();
    // Looked up again, since a theme may have been chosen while the desktop was being asked. That
    // choice must not be overwritten.
    if (const auto chosen = Stored(service, L"AppTheme")) return ValueMembers(true, *chosen);
    // The desktop's theme is stored as if chosen, so later requests get the same one without
    // asking the desktop again.
    const bool stored = !theme.empty() && service.WriteStringData(kSettingsPath, L"AppTheme",
                                                                  tp_strutils::UTF8ToWide(theme));
    return ValueMembers(stored, stored ? theme : "");
  });
}

void HandlerSetting::Handle_CMD_setAppTheme(Request& request) {
  const std::string theme = Param(request);
  Answer(request, !theme.empty() && Store(request, L"AppTheme", theme) ? kDone : kFailed);
}

void HandlerSetting::Handle_CMD_setVisitiedNoticesVer(Request& request) {
  // Here the parameter has to be a number; a text makes asInt64 throw.
  const unsigned long long version = request.message["param"].asInt64();
  const bool stored = Host::SetRegistryAppDataValue(kSettingsPath, L"VisitiedNoticesVer", version);
  Answer(request, stored ? kDone : kFailed);
}

// The home dashboard is asked to pause first, and may take its time.
void HandlerSetting::Handle_CMD_removePerfTempHistory(Request& request, IUIManager& uiManager) {
  request.AnswerLater([&uiManager] {
    Json::Value answer;
    answer["result"] = uiManager.RemovePerfHistory() ? kDone : kFailed;
    return answer;
  });
}

void HandlerSetting::Handle_CMD_getDashHistOn(Request& request) {
  AnswerSwitch(request, L"DashHistOn");
}

void HandlerSetting::Handle_CMD_setDashHistOn(Request& request, IUIManager& uiManager) {
  const auto on = StoreSwitch(request, __func__, L"DashHistOn");
  // StoreSwitch has answered already.
  if (!on) return;
  Json::Value command;
  command["HOME_CMD_TYPE"] = 12;
  command["PERF_MON_ENABLE"] = *on;
  // Sent only after the setting is stored, so the feature isn't told of a state that wasn't kept.
  uiManager.SendP2FMessage(product::FeatureId("HOME"), JsonText(command).c_str());
}

void HandlerSetting::Handle_CMD_getDefaultProgramForRIRAMgmt(Request& request) {
  AnswerSwitch(request, L"DefaultProgram");
}

void HandlerSetting::Handle_CMD_setDefaultProgramForRIRAMgmt(Request& request) {
  const auto on = StoreSwitch(request, __func__, L"DefaultProgram");
  if (!on) return;
  // Without a platform there are no agents to reach. The setting has been stored by now all the
  // same.
  const std::shared_ptr<ICPLPSSDAppMgmt> agents =
      request.platform ? Make<ICPLPSSDAppMgmt>(*request.platform) : nullptr;
  if (!agents) {  // this isn't answered either
    TP_LOG(kModule, Failure,
           "Instance of object creation failed, error code:" << GetTalErrorCode(104));
    return;
  }
  // The shared pointer is copied into the function and keeps the agents alive after this handler
  // has returned.
  request.AnswerLater([agents, on = *on] {
    SwitchAgents(*agents, on);
    // Also when all went well: user interfaces expect just this. The log tells what has failed.
    Json::Value answer;
    answer["result"] = kFailed;
    return answer;
  });
}
