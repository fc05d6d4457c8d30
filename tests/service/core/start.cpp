// The service's start and end, and what holds when a step of the start fails.

#include "Dev/Foun/ProductData/features.h"
#include "mac/settings.h"
#include "tests/service/core/running_service.h"

using namespace std::chrono_literals;
using testing::_;
using testing::Return;
using testing::StrEq;

IUIManager* s_uiManager = nullptr;
extern "C" IUIManager* CreateNew_UI_Manager() { return s_uiManager; }

namespace {

constexpr char kState[] = R"("cmd":"queryState")";

std::string StateOf(const Json::Value& answer) { return answer["param"]["status"].asString(); }

}  // namespace

TEST(Start, TakesTheUsersLanguageOrTheSystems) {
  control::TestMachine machine;
  testing::NiceMock<MockUIManager> uiManager;
  s_uiManager = &uiManager;
  auto& settings = mac::NSUserDefaults::standardUserDefaults();

  EXPECT_CALL(uiManager, Init(StrEq("Eng"), _));
  EXPECT_TRUE(TalSVC().Start());
  EXPECT_EQ(settings.stringForKey("Locale"), "Eng");
  settings.setString("Locale", "Kor");
  EXPECT_CALL(uiManager, Init(StrEq("Kor"), _));
  EXPECT_TRUE(TalSVC().Start());
}

// The port answers before the UI manager stands, and also when it never will.
TEST(Start, RequestsAreAnsweredWithoutAUIManager) {
  RunningService running;
  InterfacePort ui("TalUI");
  EXPECT_CALL(running.uiManager, Init).WillOnce([&](auto...) {
    running.Ask(kState);
    running.Ask(R"("cmd":"refresh")");
    return 2;
  });
  EXPECT_CALL(running.uiManager, Refresh).Times(0);
  EXPECT_FALSE(running.service.Start());
  running.Ask(kState);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(StateOf(ui.NextEvent()), "blockingOpInProgress");
  EXPECT_TRUE(running.service.Stop()) << "a start that failed is no operation";
}

TEST(Start, HandsOverWhatWasSubscribedBefore) {
  RunningService running;
  InterfacePort ui("TalUI");
  running.Register(R"(["{A}","{B}"])");
  FeatureMessageCallback push = nullptr;
  for (const char* feature : {product::kServiceFeature, "{A}", "{B}"}) {
    EXPECT_CALL(running.uiManager, RegisterMessageCallbackFunc(StrEq(feature), _))
        .WillOnce(testing::SaveArg<1>(&push));
  }
  ASSERT_TRUE(running.service.Start());
  for (int i = 0; i < 2; ++i) EXPECT_EQ(ui.NextEvent()["param"]["result"], "Ok");

  push("{C}", "for nobody", true);
  push("{A}", "no {JSON", true);
  EXPECT_EQ(ui.NextEvent(), Parsed(R"({"from":"SVC","to":"TalUI","cmd":"featCMD_Result",
                                     "param":{"GUID":"{A}","msg":"no {JSON"}})"));
}

TEST(Stop, RefusesWhileAnythingMustNotBeInterrupted) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  EXPECT_CALL(running.uiManager, GetUIBlockingOperation)
      .WillOnce(Return(true))
      .WillRepeatedly(Return(false));
  EXPECT_CALL(running.uiManager, PrepareExit).WillOnce(Return(false)).WillOnce(Return(true));
  EXPECT_FALSE(running.service.Stop());
  EXPECT_FALSE(running.service.Stop());
  running.Ask(R"("cmd":"startWMI")");
  EXPECT_EQ(ui.NextEvent()["cmd"], "startWMI_Resp") << "all goes on";
  EXPECT_TRUE(running.service.Stop());
}

TEST(Stop, TellsTheUserInterfacesAndWaitsForThem) {
  RunningService running;
  ON_CALL(running.uiManager, PrepareExit).WillByDefault(Return(true));
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  running.Register();
  for (int i = 0; i < 2; ++i) ui.Next();

  // It hears of the end, and ignores it.
  control::SetClockSpeed(100);
  const auto before = mac::Uptime();
  EXPECT_TRUE(running.service.Stop());
  EXPECT_GE(mac::Uptime() - before, 30s);
  EXPECT_EQ(ui.NextEvent()["cmd"], "exit");
}
