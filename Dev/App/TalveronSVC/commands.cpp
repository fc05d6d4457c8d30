#include "Dev/App/TalveronSVC/commands.h"

#include "Dev/App/TalveronSVC/handler_backup.h"
#include "Dev/App/TalveronSVC/handler_command_control.h"
#include "Dev/App/TalveronSVC/handler_policy.h"
#include "Dev/App/TalveronSVC/handler_service.h"
#include "Dev/App/TalveronSVC/handler_setting.h"
#include "Dev/App/TalveronSVC/handler_system.h"
#include "Dev/App/TalveronSVC/handler_update.h"
#include "Dev/App/TalveronSVC/request.h"

namespace {

template <void (*handle)(Request&, IUIManager&)>
void WithUIManager(Request& request) {
  if (request.uiManager == nullptr) return request.AnswerFailure();
  handle(request, *request.uiManager);
}

// What a failure answer says beside its name.
constexpr char kResult0[] = R"("result":0)";
constexpr char kResult2[] = R"("result":2)";
constexpr char kNotOk[] = R"("param":{"result":"Not Ok"})";
constexpr char kBusy[] = R"("param":{"status":"blockingOpInProgress"})";
constexpr char kReceipt[] = "";  // the answer only says that the request has come

// Groups are those of the handlers' files.
constexpr Command kCommands[] = {
    // name, handler, "to" and "cmd" of its answer, failure

    // handler_command_control.h
    {"registerName", HandlerCommandControl::Handle_CMD_registerName, "all", "result", kNotOk},
    {"unregisterName", HandlerCommandControl::Handle_CMD_unregisterName, "all", "result", kNotOk},
    {"registerFeatCB", HandlerCommandControl::Handle_CMD_registerFeatCB, "all", "result", kNotOk},
    {"featCMD", HandlerCommandControl::Handle_CMD_featCMD, "talUI", "featCMD_Resp", kReceipt},
    {"queryState", WithUIManager<HandlerCommandControl::Handle_CMD_queryState>, "all", "status",
     kBusy},
    {"setUIBlocking", WithUIManager<HandlerCommandControl::Handle_CMD_setUIBlocking>, "talUI",
     "setUIBlocking_Resp", kResult2},
    {"clearUIBlocking", WithUIManager<HandlerCommandControl::Handle_CMD_clearUIBlocking>, "talUI",
     "clearUIBlocking_Resp", kResult2},
    {"getUIBlocking", WithUIManager<HandlerCommandControl::Handle_CMD_getUIBlocking>, "talUI",
     "getUIBlocking_Resp", kResult2},

    {"loadAllWidgetInfo", WithUIManager<HandlerCommandControl::Handle_CMD_loadAllDiskWidgetInfo>,
     "talUI", "loadAllDiskWidgetInfo_Resp", kResult0},

    // handler_policy.h
    {"givePolicy", WithUIManager<HandlerPolicy::Handle_CMD_givePolicy>, "all", "thisIsPolicy",
     R"("param":{"deviceInfo":null,"featList":null})"},
    {"giveBanners", HandlerPolicy::Handle_CMD_getBanner, "all", "theseAreBanners",
     R"("param":{"banners":null})"},
    {"getSysNotices", HandlerPolicy::Handle_CMD_getSysNotices, "talUI", "getSysNotices",
     R"("notices":null)"},

    {"giveFuncLinks", WithUIManager<HandlerPolicy::Handle_CMD_getFuncLinks>, "all",
     "theseAreFuncLinks", R"("funclinks":[])"},
    {"getNotices_Req", WithUIManager<HandlerPolicy::Handle_CMD_getNotices>, "talUI",
     "getNotices_Resp",
     R"("notice":null,"notice_BBFW":null,"notice_FW":null,"notice_SW":null,"sysNotice":null)"},

    // handler_setting.h
    {"getLocale_Req", HandlerSetting::Handle_CMD_getLocale, "talUI", "getLocale_Resp", kResult2},
    {"setLocale_Req", WithUIManager<HandlerSetting::Handle_CMD_setLocale>, "talUI", "setLocal_Resp",
     kResult2},
    {"getManualRatio_Req", HandlerSetting::Handle_CMD_getManualRatio, "talUI",
     "getManualRatio_Resp", kResult2},
    {"setManualRatio_Req", HandlerSetting::Handle_CMD_setManualRatio, "talUI",
     "setManualRatio_Resp", kResult2},
    {"getAppScale_Req", HandlerSetting::Handle_CMD_getAppScale, "talUI", "getAppScale_Resp",
     kResult2},
    {"setAppScale_Req", HandlerSetting::Handle_CMD_setAppScale, "talUI", "setAppScale_Resp",
     kResult2},
    {"getAutoRefresh_Req", HandlerSetting::Handle_CMD_getAutoRefresh, "talUI",
     "getAutoRefresh_Resp", kResult2},
    {"setAutoRefresh_Req", HandlerSetting::Handle_CMD_setAutoRefresh, "talUI",
     "setAutoRefresh_Resp", kResult2},
    {"getTemperatureUnit_Req", HandlerSetting::Handle_CMD_getTemperatureUnit, "talUI",
     "getTemperatureUnit_Resp", kResult2},
    {"setTemperatureUnit_Req", HandlerSetting::Handle_CMD_setTemperatureUnit, "talUI",
     "setTemperatureUnit_Resp", kResult2},
    {"getAppTheme_Req", HandlerSetting::Handle_CMD_getAppTheme, "talUI", "getAppTheme_Resp",
     kResult2},
    {"setAppTheme_Req", HandlerSetting::Handle_CMD_setAppTheme, "talUI", "setAppTheme_Resp",
     kResult2},
    {"setVisitiedNoticesVer_Req", HandlerSetting::Handle_CMD_setVisitiedNoticesVer, "talUI",
     "setVisitiedNoticesVer_Resp", kResult2},
    {"removeHistory", WithUIManager<HandlerSetting::Handle_CMD_removePerfTempHistory>, "talUI",
     "removeHistory_Resp", kResult0},

    {"getDashHistOn_Req", HandlerSetting::Handle_CMD_getDashHistOn, "talUI", "getDashHistOn_Resp",
     kResult2},
    {"setDashHistOn_Req", WithUIManager<HandlerSetting::Handle_CMD_setDashHistOn>, "talUI",
     "setDashHistOn_Resp", kResult2},

    {"getDefaultProgram_Req", HandlerSetting::Handle_CMD_getDefaultProgramForRIRAMgmt, "talUI",
     "getDefaultProgram_Resp", kResult2},
    {"setDefaultProgram_Req", HandlerSetting::Handle_CMD_setDefaultProgramForRIRAMgmt, "talUI",
     "setDefaultProgram_Resp", kResult2},

    {"getDiskWidgetList", WithUIManager<HandlerSetting::Handle_CMD_getDiskWidgetList>, "all",
     "getWidgets_Resp", R"("result":null)"},
    {"setDiskWidgetList", HandlerSetting::Handle_CMD_setDiskWidgetList, "talUI",
     "setDiskWidgetList_Resp", kResult2},

    // handler_update.h
    {"giveUpdates", WithUIManager<HandlerUpdate::Handle_CMD_giveUpdates>, "ui", "theseAreUpdate",
     R"("app":null,"feat":null,"fw":null)"},
    {"doUpdate_App", WithUIManager<HandlerUpdate::Handle_CMD_doUpdate_App>, "talUI",
     "doUpdate_App_Resp", kReceipt},
    {"doUpdate_FW", WithUIManager<HandlerUpdate::Handle_CMD_doUpdate_FW>, "talUI",
     "doUpdate_FW_Resp", kReceipt},
    {"doUpdate_Feat", WithUIManager<HandlerUpdate::Handle_CMD_doUpdate_Feat>, "talUI",
     "doUpdate_Feat_Resp", kReceipt},
    {"doUpdate_RIRA", WithUIManager<HandlerUpdate::Handle_CMD_doUpdate_RIRA>, "talUI",
     "doUpdate_FW_Resp", kReceipt},
    {"doUpdate_VARDEN", WithUIManager<HandlerUpdate::Handle_CMD_doUpdate_VARDEN>, "talUI",
     "doUpdate_VARDEN_Resp", kReceipt},

    // handler_system.h
    {"giveNetworkState", WithUIManager<HandlerSystem::Handle_CMD_giveNetworkState>, "all",
     "thisIsNetworkState", R"("state":4,"httpStatusCode":0)"},
    {"giveServerAddress", WithUIManager<HandlerSystem::Handle_CMD_giveServerAddress>, "all",
     "thisIsServerAddress", R"("param":"")"},
    {"getBasicDiskInfoForAllDevice",
     WithUIManager<HandlerSystem::Handle_CMD_getBasicDiskInfoForAllDevice>, "all",
     "getBasicDiskInfoAcknowledge", kReceipt},
    {"getGamerMode", WithUIManager<HandlerSystem::Handle_CMD_getGamerMode>, "all",
     "getGamerModeResp", kReceipt},
    {"refresh", WithUIManager<HandlerSystem::Handle_CMD_refresh>, "all", "status", kBusy},
    {"disableNotice_Req", HandlerSystem::Handle_CMD_disableNotice, "talUI", "disableNotice_Resp",
     kResult2},
    {"startWMI", HandlerSystem::Handle_CMD_startWMI, "talUI", "startWMI_Resp", kResult2},
    {"doReboot", WithUIManager<HandlerSystem::Handle_CMD_doReboot>, "talUI", "doReboot_Resp",
     kResult2},
    {"doShutdown", WithUIManager<HandlerSystem::Handle_CMD_doShutdown>, "talUI", "doShutdown_Resp",
     kResult2},
    {"incrementFeatureUsage", WithUIManager<HandlerSystem::Handle_CMD_setFeatureUsage>, "talUI",
     "incrementFeatureUsage_Resp", kResult2},
    {"incBanner", WithUIManager<HandlerSystem::Handle_CMD_incBannerClick>, "talUI",
     "incBanner_Resp", kResult2},
    {"send_fit_immediately", WithUIManager<HandlerSystem::Handle_CMD_sendFitImmediatly>, "all",
     "sendFitImmediatlyResp", kReceipt},

    // handler_service.h
    {"doStopFileFetcher", WithUIManager<HandlerService::Handle_CMD_stopFileFetcher>, "all",
     "status", kResult2},
    {"sendDataToServer", WithUIManager<HandlerService::Handle_CMD_sendDataToServer>, "all",
     "sendDataToServerResp", kReceipt},
    {"closeSysNoti", HandlerService::Handle_CMD_closeSystemNotification, "talUI",
     "closeSysNotiResp", kReceipt},

    // handler_backup.h; two of them are never answered
    {"giveAutoBackupDueStatus", HandlerBackup::Handle_CMD_getAutoBackupDueStatus, "talUI",
     "giveAutoBackupDue_Resp", R"("result":[])"},
    {"setBackupRemindOrCancelState",
     WithUIManager<HandlerBackup::Handle_CMD_setBackupRemindOrCancelState>, nullptr, nullptr,
     nullptr},
    {"setAutoBackupReminderOnNoticeClose",
     HandlerBackup::Handle_CMD_setAutoBackupReminderOnNoticeClose, nullptr, nullptr, nullptr},
};

}  // namespace

const Command* FindCommand(const std::string& name) {
  for (const Command& command : kCommands) {
    if (name == command.name) return &command;
  }
  return nullptr;
}
