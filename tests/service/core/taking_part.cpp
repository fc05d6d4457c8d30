// How a user interface takes part: names, features, commands, the mark, and its small requests.

#include "mac/settings.h"
#include "tests/service/core/running_service.h"

using testing::_;
using testing::Return;
using testing::StrEq;

namespace {

constexpr char kOk[] = R"("to":"all","cmd":"result","param":{"result":"Ok"})";
constexpr char kNotOk[] = R"("to":"all","cmd":"result","param":{"result":"Not Ok"})";

}  // namespace

TEST(TakingPart, NamesAndFeatures) {
  RunningService running;
  InterfacePort ui("TalUI");
  StartDesktopApplication();
  ASSERT_TRUE(running.service.Start());
  for (const char* feature : {"{A}", "{B}"}) {
    EXPECT_CALL(running.uiManager, RegisterMessageCallbackFunc(StrEq(feature), _)).Times(1);
  }
  const char* const kFeatures =
      R"("cmd":"registerFeatCB","params":{"uiMsgServerName":"TalUI","featMsgCallbacks":["{A}","{B}"]})";
  const char* const kRegister = R"("cmd":"registerName","params":{"uiMsgServerName":"TalUI"})";
  const char* const kUnregister = R"("cmd":"unregisterName","params":{"uiMsgServerName":"TalUI"})";
  ExpectAnswers(running, ui,
                {{kFeatures, kNotOk},
                 {kUnregister, kNotOk},
                 {kRegister, kOk},
                 {kRegister, kNotOk},
                 {R"("cmd":"registerFeatCB","params":{"uiMsgServerName":"TalUI"})", kOk},
                 {kFeatures, kOk},
                 {kFeatures, kOk},
                 {kUnregister, kOk},
                 {kRegister, kOk}});
  EXPECT_EQ(running.service.GetF2pMsgSubscribers().GetUIs("{A}").size(), 0u);

  // The answer goes to the port that registers, whoever asks for it.
  running.Send(
      R"({"to":"SVC","from":"x","cmd":"registerName","params":{"uiMsgServerName":"TalUI"}})");
  EXPECT_EQ(ui.NextEvent()["param"]["result"], "Not Ok");
}

TEST(TakingPart, ACommandIsConfirmedAndPassedOn) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  EXPECT_CALL(running.uiManager, SendP2FMessage(StrEq("{A}"), StrEq("{\"a\":\"\\n\"}")))
      .WillOnce([&](auto...) {
        EXPECT_EQ(ui.NextEvent()["cmd"], "featCMD_Resp") << "the receipt goes out first";
        return 2;
      });
  running.Ask(R"("cmd":"featCMD","params":{"GUID":"{A}","msg":"{\"a\":\"\\n\"}"})");
}

TEST(TakingPart, TheMarkIsSetOnceAndClearedOnce) {
  RunningService running;
  InterfacePort ui("TalUI");
  bool mark = false;
  MockUIManager& uiManager = running.uiManager;
  ON_CALL(uiManager, GetUIBlockingOperation).WillByDefault([&] { return mark; });
  EXPECT_CALL(uiManager, SetUIBlockingOperation).WillOnce([&] { mark = true; });
  EXPECT_CALL(uiManager, ClearUIBlockingOperation).WillOnce([&] { mark = false; });
  EXPECT_CALL(uiManager, CheckOperationInprogress).WillOnce(Return(true)).WillOnce(Return(false));
  ASSERT_TRUE(running.service.Start());

  ExpectAnswers(
      running, ui,
      {{R"("cmd":"clearUIBlocking")", R"("to":"talUI","cmd":"clearUIBlocking_Resp","result":2)"},
       {R"("cmd":"setUIBlocking")", R"("to":"talUI","cmd":"setUIBlocking_Resp","result":1)"},
       {R"("cmd":"setUIBlocking")", R"("to":"talUI","cmd":"setUIBlocking_Resp","result":2)"},
       {R"("cmd":"getUIBlocking")", R"("to":"talUI","cmd":"getUIBlocking_Resp","result":1)"},
       {R"("cmd":"clearUIBlocking")", R"("to":"talUI","cmd":"clearUIBlocking_Resp","result":1)"},
       {R"("cmd":"getUIBlocking")", R"("to":"talUI","cmd":"getUIBlocking_Resp","result":2)"},
       {R"("cmd":"queryState")",
        R"("to":"all","cmd":"status","param":{"status":"blockingOpInProgress"})"},
       {R"("cmd":"queryState")", R"("to":"all","cmd":"status","param":{"status":"idle"})"}});
}

TEST(TakingPart, ClosingANoticeIsRemembered) {
  RunningService running;
  InterfacePort ui("TalUI");
  EXPECT_CALL(running.uiManager, StopFilefetcherIfRunning).Times(2);  // and at the end
  EXPECT_CALL(running.uiManager, SendDataToServer(2)).Times(2);
  ASSERT_TRUE(running.service.Start());
  const auto closed = [] {
    return mac::NSUserDefaults::standardUserDefaults().integerForKey("SysNoticeClosedTime");
  };
  ExpectAnswers(running, ui,
                {{R"("cmd":"doStopFileFetcher")", R"("to":"all","cmd":"status","result":1)"},
                 {R"("cmd":"sendDataToServer")", R"("to":"all","cmd":"sendDataToServerResp")"}});
  EXPECT_EQ(closed(), 0) << "without a number nothing is sent";

  constexpr int64_t kSecond = 1'000'000'000;
  int64_t before = mac::Now().time_since_epoch().count() * 1000;
  for (const Exchange& exchange : std::vector<Exchange>{
           {R"("cmd":"sendDataToServer","param":"2")",
            R"("to":"all","cmd":"sendDataToServerResp")"},
           {R"("cmd":"sendDataToServer","param":2)", R"("to":"all","cmd":"sendDataToServerResp")"},
           {R"("cmd":"closeSysNoti")", R"("to":"talUI","cmd":"closeSysNotiResp")"}}) {
    control::AdvanceClock(std::chrono::seconds(2));
    ExpectAnswers(running, ui, {exchange});
    EXPECT_GT(closed(), before + kSecond) << exchange.request;
    before = closed();
  }
}
