#include "napi_modules/uibridge/requests.h"

#include <cstdint>
#include <cstring>
#include <string>

namespace {

Json::Value Text(const Napi::Value& value) { return value.As<Napi::String>().Utf8Value(); }

Json::Value Flag(const Napi::Value& value) { return value.As<Napi::Boolean>().Value(); }

Json::Value Number(const Napi::Value& value) { return value.As<Napi::Number>().Uint32Value(); }

Json::Value LongNumber(const Napi::Value& value) {
  return Json::Int64{value.As<Napi::Number>().Int64Value()};
}

// The service reads these as texts.
Json::Value NumberText(const Napi::Value& value) {
  return std::to_string(value.As<Napi::Number>().Uint32Value());
}
Json::Value Celsius(const Napi::Value& value) { return Flag(value).asBool() ? "C" : "F"; }
Json::Value OnOff(const Napi::Value& value) { return Flag(value).asBool() ? "on" : "off"; }
Json::Value OneZero(const Napi::Value& value) { return Flag(value).asBool() ? "1" : "0"; }

// The buffer's 32-bit integers; null when it has none.
Json::Value Numbers(const Napi::Value& value) {
  auto buffer = value.As<Napi::ArrayBuffer>();
  const auto* bytes = static_cast<const char*>(buffer.Data());
  Json::Value numbers;
  for (size_t at = 0; at + sizeof(std::int32_t) <= buffer.ByteLength();
       at += sizeof(std::int32_t)) {
    std::int32_t number = 0;
    std::memcpy(&number, bytes + at, sizeof number);
    numbers.append(number);
  }
  return numbers;
}

// Without what isn't text.
Json::Value Texts(const Napi::Value& value) {
  if (!value.IsArray()) throw Napi::TypeError::New(value.Env(), "An array was expected");
  const auto array = value.As<Napi::Array>();
  Json::Value texts(Json::arrayValue);
  for (std::uint32_t i = 0, length = array.Length(); i < length; ++i) {
    const Napi::Value element = array[i];
    if (element.IsString()) texts.append(Text(element));
  }
  return texts;
}

}  // namespace

const Request kRequests[57] = {
    {"registerService", "registerName", "TSFN_REG_SERVICE"},
    {"registerFeatModules", "registerFeatCB", "TSFN_REG_FEAT_MODULES"},
    {"unRegisterService", "unregisterName", "TSFN_UN_REG_SERVICE"},
    {"pushMessage", "featCMD", "TSFN_PUSH_MSG", {{"params.GUID", Text}, {"params.msg", Text}}},
    {"givePolicy", "givePolicy", "TSFN_GIVE_POLICY"},
    {"refresh", "refresh", "TSFN_REFRESH"},

    // Settings and widgets.
    {"getDiskWidgetList", "getDiskWidgetList", "TSFN_GET_WIDGETLIST"},
    {"setDiskWidgetList", "setDiskWidgetList", "TSFN_SET_WIDGETLIST", {{"param", Text}}},
    {"loadAllWidgetInfo",
     "loadAllWidgetInfo",
     "TSFN_SET_WIDGETLIST",
     {{"params.widgetList", Text}, {"params.index", Number}},
     nullptr,
     "loadAllWidgetInfo"},
    {"getLocale", "getLocale_Req", "TSFN_GET_LOCALE"},
    {"setLocale", "setLocale_Req", "TSFN_SET_LOCALE", {{"param", Text}}},
    {"getTemperatureUnit", "getTemperatureUnit_Req", "TSFN_GET_TEMPERATURE_UNIT"},
    {"setTemperatureUnit",
     "setTemperatureUnit_Req",
     "TSFN_SET_TEMPERATURE_UNIT",
     {{"param", Celsius}}},
    {"getDashboadHistoryStatus",
     "getDashHistOn_Req",
     "TSFN_GET_DASHBOARD_HISTORY",
     {},
     "GetDashboardHistoryStatus"},
    {"setDashboadHistoryStatus",
     "setDashHistOn_Req",
     "TSFN_SET_DASHBOARD_HISTORY",
     {{"param", OnOff}},
     "SetDashboardHistoryStatus"},
    {"getDefaultProgramForRIRAMgmt",
     "getDefaultProgram_Req",
     "TSFN_GET_DEFAULT_PROGRAM",
     {},
     "GetDefaultProgramOptionForRIRAMgmt"},
    {"setDefaultProgramForRIRAMgmt",
     "setDefaultProgram_Req",
     "TSFN_SET_DEFAULT_PROGRAM",
     {{"param", OnOff}},
     "SetDefaultProgramOptionForRIRAMgmt"},
    {"getManualRatioValue", "getManualRatio_Req", "TSFN_GET_MANUAL_RATIO"},
    {"getAppScaleValue", "getAppScale_Req", "TSFN_GET_APP_SCALE"},
    {"setManualRatioValue", "setManualRatio_Req", "TSFN_SET_MANUAL_RATIO", {{"param", OneZero}}},
    {"setAppScaleValue", "setAppScale_Req", "TSFN_SET_APP_SCALE", {{"param", NumberText}}},
    {"getAutoRefreshValue", "getAutoRefresh_Req", "TSFN_GET_AUTO_REFRESH"},
    {"setAutoRefreshValue", "setAutoRefresh_Req", "TSFN_SET_AUTO_REFRESH", {{"param", NumberText}}},

    // Updates, notices, the system.
    {"giveBanners", "giveBanners", "TSFN_GIVE_BANNERS"},
    {"giveFuncLinks", "giveFuncLinks", "TSFN_GIVE_FUNCLINKS"},
    {"getBasicDiskInfo", "getBasicDiskInfoForAllDevice", "TSFN_GET_BASIC_DISK_INFO"},
    {"getGamerMode", "getGamerMode", "TSFN_GET_GAMER_MODE"},
    {"getNetworkState", "giveNetworkState", "TSFN_GET_NETWORK_STATE"},
    {"getServerAddress", "giveServerAddress", "TSFN_GET_SERVER_ADDRESS"},
    {"getUpdates", "giveUpdates", "TSFN_GET_UPDATES"},
    {"updateApp", "doUpdate_App", "TSFN_UPDATE_APP"},
    {"updateFirmware", "doUpdate_FW", "TSFN_UPDATE_FIRMWARE", {{"param", Numbers}}},
    {"updateFeature", "doUpdate_Feat", "TSFN_UPDATE_FEATURE", {{"param", Text}}},
    {"updateVARDENFeature", "doUpdate_VARDEN", "TSFN_UPDATE_VARDEN_FEATURE"},
    {"getSysNotices", "getSysNotices", "TSFN_GET_SYS_NOTICES"},
    {"getNotices", "getNotices_Req", "TSFN_GET_NOTICES"},
    {"disableNotice", "disableNotice_Req", "TSFN_DISABLE_NOTICE", {{"id", Text}}},
    {"remindAfter24Hrs", "closeSysNoti", "TSFN_REMIND_24HRS"},
    {"sendDumpFiles", "sendDataToServer", "TSFN_SEND_DUMP", {{"param", NumberText}}},
    {"doReboot", "doReboot", "TSFN_DO_REBOOT"},
    {"doStopfilefetcher", "doStopFileFetcher", "TSFN_DO_STOPFILEFETCHER"},
    {"doShutDown", "doShutdown", "TSFN_DO_SHUTDOWN"},
    {"updateRIRA", "doUpdate_RIRA", "TSFN_UPDATE_RIRA", {{"param", NumberText}}},
    {"queryState", "queryState", "TSFN_QUERY_STATE"},
    {"startWMI", "startWMI", "TSFN_START_WMI"},

    // The state of the user interface, usage, backups.
    {"incrementFeatureUsage", "incrementFeatureUsage", "TSFN_SET_FEAT_USAGE", {{"featID", Number}}},
    {"incrementBannerClick", "incBanner", "TSFN_INCR_BANNER_CLICK"},
    {"setUIBlocking", "setUIBlocking", "TSFN_SET_UI_BLOCKING"},
    {"clearUIBlocking", "clearUIBlocking", "TSFN_CLEAR_UI_BLOCKING"},
    {"getUIBlocking", "getUIBlocking", "TSFN_GET_UI_BLOCKING"},
    {"removeHistory", "removeHistory", "TSFN_REMOVE_HISTORY"},
    {"getAppTheme", "getAppTheme_Req", "TSFN_GET_APPTHEME"},
    {"setAppTheme", "setAppTheme_Req", "TSFN_SET_APPTHEME", {{"param", Text}}},
    {"setVisitiedNoticesVer",
     "setVisitiedNoticesVer_Req",
     "TSFN_SET_VISITIED_NOTICES_VER",
     {{"param", LongNumber}}},
    {"giveAutoBackupDueStatus", "giveAutoBackupDueStatus", "TSFN_GIVEAUTOBACKUPDUE_STATUS"},
    {"sendBackupRemindOrCancelState",
     "setBackupRemindOrCancelState",
     "TSFN_SET_BACKUP_REMIND_CANCEL",
     {{"serialNo", Text}, {"isReminder", Flag}},
     nullptr,
     "sendBackupRemindOrCancelState"},
    {"sendAutoBackupReminderOnNoticeClose",
     "setAutoBackupReminderOnNoticeClose",
     "TSFN_AUTOBACKUP_NOTIFYCLOSE",
     {{"serialNoArr", Texts}}},
};
