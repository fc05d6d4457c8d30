#include "Dev/App/TalveronSVC/commands.h"

namespace {

// What a failure answer says beside its name.
constexpr char kResult2[] = R"("result":2)";
constexpr char kNotOk[] = R"("param":{"result":"Not Ok"})";
constexpr char kBusy[] = R"("param":{"status":"blockingOpInProgress"})";
constexpr char kReceipt[] = "";  // the answer only says that the request has come

// To serve a command, put its handler in place of `nullptr`. Groups are those of the handlers'
// files.
constexpr Command kCommands[] = {
    // name, handler, "to" and "cmd" of its answer, failure

    // handler_command_control.h
    {"registerName", nullptr, "all", "result", kNotOk},
    {"unregisterName", nullptr, "all", "result", kNotOk},
    {"registerFeatCB", nullptr, "all", "result", kNotOk},
    {"featCMD", nullptr, "talUI", "featCMD_Resp", kReceipt},
    {"queryState", nullptr, "all", "status", kBusy},
    {"setUIBlocking", nullptr, "talUI", "setUIBlocking_Resp", kResult2},
    {"clearUIBlocking", nullptr, "talUI", "clearUIBlocking_Resp", kResult2},
    {"getUIBlocking", nullptr, "talUI", "getUIBlocking_Resp", kResult2},

    {"loadAllWidgetInfo", nullptr, "talUI", "loadAllDiskWidgetInfo_Resp", kResult2},

    // handler_policy.h
    {"givePolicy", nullptr, "all", "thisIsPolicy",
     R"("param":{"deviceInfo":null,"featList":null})"},
    {"giveBanners", nullptr, "all", "theseAreBanners", R"("param":{"banners":null})"},
    {"getSysNotices", nullptr, "talUI", "getSysNotices", R"("notices":null)"},

    {"giveFuncLinks", nullptr, "all", "theseAreFuncLinks", R"("funclinks":[])"},
    {"getNotices_Req", nullptr, "talUI", "getNotices_Resp",
     R"("notice":null,"notice_BBFW":null,"notice_FW":null,"notice_SW":null,"sysNotice":null)"},

    // handler_setting.h
    {"getLocale_Req", nullptr, "talUI", "getLocale_Resp", kResult2},
    {"setLocale_Req", nullptr, "talUI", "setLocal_Resp", kResult2},
    {"getManualRatio_Req", nullptr, "talUI", "getManualRatio_Resp", kResult2},
    {"setManualRatio_Req", nullptr, "talUI", "setManualRatio_Resp", kResult2},
    {"getAppScale_Req", nullptr, "talUI", "getAppScale_Resp", kResult2},
    {"setAppScale_Req", nullptr, "talUI", "setAppScale_Resp", kResult2},
    {"getAutoRefresh_Req", nullptr, "talUI", "getAutoRefresh_Resp", kResult2},
    {"setAutoRefresh_Req", nullptr, "talUI", "setAutoRefresh_Resp", kResult2},
    {"getTemperatureUnit_Req", nullptr, "talUI", "getTemperatureUnit_Resp", kResult2},
    {"setTemperatureUnit_Req", nullptr, "talUI", "setTemperatureUnit_Resp", kResult2},
    {"getAppTheme_Req", nullptr, "talUI", "getAppTheme_Resp", kResult2},
    {"setAppTheme_Req", nullptr, "talUI", "setAppTheme_Resp", kResult2},
    {"setVisitiedNoticesVer_Req", nullptr, "talUI", "setVisitiedNoticesVer_Resp", kResult2},
    {"removeHistory", nullptr, "talUI", "removeHistory_Resp", kResult2},

    {"getDashHistOn_Req", nullptr, "talUI", "getDashHistOn_Resp", kResult2},
    {"setDashHistOn_Req", nullptr, "talUI", "setDashHistOn_Resp", kResult2},

    {"getDefaultProgram_Req", nullptr, "talUI", "getDefaultProgram_Resp", kResult2},
    {"setDefaultProgram_Req", nullptr, "talUI", "setDefaultProgram_Resp", kResult2},

    {"getDiskWidgetList", nullptr, "all", "getWidgets_Resp", R"("result":null)"},
    {"setDiskWidgetList", nullptr, "talUI", "setDiskWidgetList_Resp", kResult2},

    // handler_update.h
    {"giveUpdates", nullptr, "ui", "theseAreUpdate", R"("app":null,"feat":null,"fw":null)"},
    {"doUpdate_App", nullptr, "talUI", "doUpdate_App_Resp", kReceipt},
    {"doUpdate_FW", nullptr, "talUI", "doUpdate_FW_Resp", kReceipt},
    {"doUpdate_Feat", nullptr, "talUI", "doUpdate_Feat_Resp", kReceipt},
    {"doUpdate_RIRA", nullptr, "talUI", "doUpdate_FW_Resp", kReceipt},
    {"doUpdate_VARDEN", nullptr, "talUI", "doUpdate_VARDEN_Resp", kReceipt},

    // own_commands.h: drives, network, notices, power, telemetry
    {"giveNetworkState", nullptr, "all", "thisIsNetworkState", R"("state":1,"httpStatusCode":0)"},
    {"giveServerAddress", nullptr, "all", "thisIsServerAddress", R"("param":"")"},
    {"getBasicDiskInfoForAllDevice", nullptr, "all", "getBasicDiskInfoAcknowledge", kReceipt},
    {"getGamerMode", nullptr, "all", "getGamerModeResp", kReceipt},
    {"refresh", nullptr, "all", "status", kBusy},
    {"disableNotice_Req", nullptr, "talUI", "disableNotice_Resp", kResult2},
    {"startWMI", nullptr, "talUI", "startWMI_Resp", kResult2},
    {"doReboot", nullptr, "talUI", "doReboot_Resp", kResult2},
    {"doShutdown", nullptr, "talUI", "doShutdown_Resp", kResult2},
    {"incrementFeatureUsage", nullptr, "talUI", "incrementFeatureUsage_Resp", kResult2},
    {"incBanner", nullptr, "talUI", "incBanner_Resp", kResult2},
    {"send_fit_immediately", nullptr, "all", "sendFitImmediatlyResp", kReceipt},

    // service_commands.h
    {"doStopFileFetcher", nullptr, "all", "status", kResult2},
    {"sendDataToServer", nullptr, "all", "sendDataToServerResp", kReceipt},
    {"closeSysNoti", nullptr, "talUI", "closeSysNotiResp", kReceipt},

    // backup_commands.h; two of them are never answered
    {"giveAutoBackupDueStatus", nullptr, "talUI", "giveAutoBackupDue_Resp", R"("result":[])"},
    {"setBackupRemindOrCancelState", nullptr, nullptr, nullptr, nullptr},
    {"setAutoBackupReminderOnNoticeClose", nullptr, nullptr, nullptr, nullptr},
};

}  // namespace

const Command* FindCommand(const std::string& name) {
  for (const Command& command : kCommands) {
    if (name == command.name) return &command;
  }
  return nullptr;
}
