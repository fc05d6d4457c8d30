// Requests, good and bad, and what is answered.

#include <sstream>

#include "Dev/Foun/ProductData/features.h"
#include "mac/control/control.h"
#include "mac/settings.h"
#include "tests/service/core/running_service.h"
#include "tests/support/log_records.h"

using testing::_;
using testing::HasSubstr;
using testing::Not;
using testing::Return;
using testing::StrEq;

namespace {

constexpr char kCommands[] = R"(
    registerName unregisterName registerFeatCB givePolicy giveNetworkState
    getBasicDiskInfoForAllDevice getGamerMode getDiskWidgetList setDiskWidgetList loadAllWidgetInfo
    giveServerAddress refresh queryState giveUpdates doUpdate_App doUpdate_FW doUpdate_Feat
    doUpdate_RIRA doUpdate_VARDEN featCMD getLocale_Req setLocale_Req getDashHistOn_Req
    setDashHistOn_Req getManualRatio_Req setManualRatio_Req getAppScale_Req setAppScale_Req
    setDefaultProgram_Req getDefaultProgram_Req getAutoRefresh_Req setAutoRefresh_Req removeHistory
    giveBanners getSysNotices giveFuncLinks getNotices_Req disableNotice_Req startWMI doReboot
    doShutdown incrementFeatureUsage incBanner setUIBlocking clearUIBlocking getUIBlocking
    getTemperatureUnit_Req setTemperatureUnit_Req send_fit_immediately getAppTheme_Req
    setAppTheme_Req setVisitiedNoticesVer_Req doStopFileFetcher sendDataToServer closeSysNoti
    giveAutoBackupDueStatus setBackupRemindOrCancelState setAutoBackupReminderOnNoticeClose)";

// Members that some command reads, each with a value that doesn't suit.
std::vector<std::string> OddMembers() {
  std::vector<std::string> odd;
  for (const std::string value : {"-1", R"("text")", "[[]]", R"({"a":[]})"}) {
    for (const char* name : {"params", "param", "id", "featID", "serialNo", "serialNoArr"}) {
      odd.push_back('"' + std::string(name) + "\":" + value);
    }
    odd.push_back(R"("params":{"uiMsgServerName":)" + value + R"(,"featMsgCallbacks":)" + value +
                  R"(,"GUID":)" + value + R"(,"msg":)" + value + R"(,"widgetList":)" + value + "}");
  }
  return odd;
}

}  // namespace

TEST(Requests, NoMalformedOneStopsTheNext) {
  RunningService running;
  InterfacePort ui("TalUI");
  const std::string deep(10'000, '[');
  const std::string envelope = R"({"to":"SVC","from":"TalUI","cmd":)";
  const std::vector<std::string> texts = {
      "",
      "hi",
      "no JSON",
      "null",
      "7",
      "[]",
      R"([{"to":"SVC"}])",
      deep,
      envelope + R"("featCMD","params":)" + deep,
      envelope + '"' + std::string(4 << 20, 'x') + "\"}",
      envelope + "{}}",
      envelope + "[1]}",
      R"({"to":["SVC"],"from":"TalUI","cmd":"startWMI"})",
      R"({"to":"SVC","from":{"a":1}})",
      R"({"to":"svc","from":"TalUI","cmd":"closeSysNoti"})",
      envelope + R"("STARTWMI"})",
  };

  for (const std::string& text : texts) running.Send(text);
  running.Ask(R"("cmd":"startWMI")");
  ASSERT_TRUE(running.service.Start());
  EXPECT_EQ(ui.NextEvent()["cmd"], "startWMI_Resp") << "there was no UI manager yet";

  std::istringstream commands(kCommands);
  for (std::string command; commands >> command;) {
    for (const std::string& member : OddMembers()) {
      running.Ask("\"cmd\":\"" + command + "\"," + member);
    }
  }
  running.Ask(R"("cmd":"incrementFeatureUsage","featID":4711)");
  for (Json::Value answer; answer["featID"] != 4711;) {
    answer = ui.NextEvent();
    ASSERT_TRUE(answer.isObject() && answer["cmd"].isString()) << answer;
  }
}

TEST(Requests, NothingOfThemIsLogged) {
  RunningService running;
  ASSERT_TRUE(running.service.Start());
  running.Ask(R"("cmd":"featCMD","params":{"GUID":"{A}","msg":"my secret"})");
  running.Ask(R"("cmd":"featCMD","params":"my secret")");
  running.Ask(R"("cmd":"featCMD","params":{"msg":"my secret")");
  const std::string log = testing::PrintToString(LogRecords());
  EXPECT_THAT(log, HasSubstr("UI Request cmd::featCMD Received"));
  EXPECT_THAT(log, HasSubstr("Failed to parse message, error code:T090014105"));
  EXPECT_THAT(log, Not(HasSubstr("my secret")));
}

// Whoever could bring his own would have every computer start it that the drive is plugged into.
TEST(Requests, OnlyTheServiceHasImagesForSecureAreas) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  const std::string reset = product::FeatureId("PR"), home = product::FeatureId("HOME");
  const std::string order = R"({"PR_CMD_TYPE":2,"PR_DISK_INDEX":1})",
                    image = R"({"PR_CMD_TYPE":3,"PR_DISK_INDEX":1})";
  EXPECT_CALL(running.uiManager, SendP2FMessage).Times(2);
  for (const auto& [feature, command] :
       {std::pair(reset, order), {home, image}, {reset, image}, {reset + '\0', image}}) {
    Json::Value params;
    params["GUID"] = feature;
    params["msg"] = command;
    running.Ask(R"("cmd":"featCMD","params":)" + JsonText(params));
    EXPECT_EQ(ui.NextEvent()["cmd"], "featCMD_Resp");
  }
}

TEST(Requests, OfTheMachineAreAnswered) {
  RunningService running;
  InterfacePort ui("TalUI");
  MockUIManager& uiManager = running.uiManager;
  ON_CALL(uiManager, IsCertAuthErr).WillByDefault(Return(true));
  ON_CALL(uiManager, IsServerCommunicationErr).WillByDefault(Return(true));
  ON_CALL(uiManager, GetHttpStatusCode).WillByDefault(Return(495));
  ON_CALL(uiManager, GetServerAddress).WillByDefault(Return("https://example.com:8443/api/v1"));
  EXPECT_CALL(uiManager, CheckOperationInprogress).WillOnce(Return(true)).WillOnce(Return(false));
  EXPECT_CALL(uiManager, Refresh);
  EXPECT_CALL(uiManager, AcceptPowerOff)
      .WillOnce(Return(false))
      .WillOnce(Return(false))
      .WillRepeatedly(Return(true));
  EXPECT_CALL(uiManager, OnPowerOffAnswered(true)).Times(2);
  EXPECT_CALL(uiManager, SetFeatureUsage(7));
  EXPECT_CALL(uiManager, IncrementBannerClickCount);
  EXPECT_CALL(uiManager, SendFITDataImmediately);
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq("{76EDAF71-4B68-4E5E-8021-3B196FD1E6B5}"),
                                        StrEq("{\"DISK_INDEX\":0,\"HOME_CMD_TYPE\":18,"
                                              "\"uiServerName\":\"TalUI\"}\n")));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq("{c888f524-edb9-48b0-b938-984f3f8ba2e3}"),
                                        StrEq("{\"GM_CMD_TYPE\":2,\"uiServerName\":\"TalUI\"}\n")));
  ASSERT_TRUE(running.service.Start());

  const char* const cases[][2] = {
      {R"("cmd":"giveNetworkState")",
       R"("to":"all","cmd":"thisIsNetworkState","state":3,"httpStatusCode":495)"},
      {R"("cmd":"getBasicDiskInfoForAllDevice")",
       R"("to":"all","cmd":"getBasicDiskInfoAcknowledge")"},
      {R"("cmd":"getGamerMode")", R"("to":"all","cmd":"getGamerModeResp")"},
      {R"("cmd":"giveServerAddress")",
       R"("to":"all","cmd":"thisIsServerAddress","param":"https://example.com:8443")"},
      {R"("cmd":"refresh")",
       R"("to":"all","cmd":"status","param":{"status":"blockingOpInProgress"})"},
      {R"("cmd":"refresh")", R"("to":"all","cmd":"status","param":{"status":"refreshStarted"})"},
      {R"("cmd":"startWMI")", R"("to":"talUI","cmd":"startWMI_Resp","result":1)"},
      {R"("cmd":"incrementFeatureUsage","featID":7)",
       R"("to":"talUI","cmd":"incrementFeatureUsage_Resp","featID":7,"result":1)"},
      {R"("cmd":"incBanner")", R"("to":"talUI","cmd":"incBanner_Resp","result":1)"},
      {R"("cmd":"send_fit_immediately")", R"("to":"all","cmd":"sendFitImmediatlyResp")"},
      {R"("cmd":"doReboot")", R"("to":"talUI","cmd":"doReboot_Resp","result":2)"},
      {R"("cmd":"doShutdown")", R"("to":"talUI","cmd":"doShutdown_Resp","result":2)"},
      {R"("cmd":"doReboot")", R"("to":"talUI","cmd":"doReboot_Resp","result":1)"},
      {R"("cmd":"doShutdown")", R"("to":"talUI","cmd":"doShutdown_Resp","result":1)"},
  };
  for (const auto& [request, answer] : cases) {
    running.Ask(request);
    EXPECT_EQ(ui.NextEvent(), Parsed(R"({"from":"SVC",)" + std::string(answer) + "}")) << request;
  }
  EXPECT_EQ(control::Records("power").size(), 2u);
}

TEST(Requests, ANoticeIsDisabledOnce) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  const std::pair<const char*, int> cases[] = {{"\"40\"", 1},  {"\"4\"", 1}, {"\"40\"", 3},
                                               {"\"A;B\"", 2}, {"[]", 2},    {"\"\\u00e9\"", 1}};
  for (const auto& [id, result] : cases) {
    running.Ask(R"("cmd":"disableNotice_Req","id":)" + std::string(id));
    EXPECT_EQ(ui.NextEvent()["result"], result) << id;
  }
  EXPECT_EQ(mac::NSUserDefaults::standardUserDefaults().stringForKey("DisabledNotices"),
            "40;4;\u00e9;");
}
