// The user's settings, as user interfaces read and change them.

#include "mac/settings.h"

#include <future>

#include "mac/host.h"
#include "tests/service/core/running_service.h"
#include "tests/support/log_records.h"

using testing::_;
using testing::Contains;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Return;
using testing::StrEq;

TEST(Settings, AreStoredAndAnsweredAsTexts) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  EXPECT_CALL(running.uiManager, SetLanguage(StrEq("Kor")));

  // What is answered before the user has chosen, what is refused, what is stored.
  const struct {
    const char *name, *unset;
    std::vector<const char*> refused;
    const char *chosen, *read, *setter;
  } cases[] = {
      {"ManualRatio", "false", {"[]"}, "1", "true", "setManualRatio_Resp"},
      {"AppScale", "0", {"\"12a\"", "1.5", "-3", "\"\"", "{}"}, "125", "125", "setAppScale_Resp"},
      {"AutoRefresh", "10", {"\" 5\"", "null"}, "\"30\"", "30", "setAutoRefresh_Resp"},
      {"TemperatureUnit", "C", {"[]"}, "\"F\"", "F", "setTemperatureUnit_Resp"},
      {"Locale", nullptr, {"\"\"", "null", "{}"}, "\"Kor\"", "Kor", "setLocal_Resp"},
      {"AppTheme", nullptr, {"\"\"", "[]"}, "\"Blue\"", "Blue", "setAppTheme_Resp"},
  };
  for (const auto& [name, unset, refused, chosen, read, setter] : cases) {
    const std::string get = "\"cmd\":\"get" + std::string(name) + "_Req\"";
    const std::string set = "\"cmd\":\"set" + std::string(name) + "_Req\",\"param\":";
    const auto got = [&, name = name](int result, const std::string& value) {
      return R"("to":"talUI","cmd":"get)" + std::string(name) + R"(_Resp","result":)" +
             std::to_string(result) + ",\"value\":\"" + value + '"';
    };
    const auto stored = [&, setter = setter](int result) {
      return R"("to":"talUI","cmd":")" + std::string(setter) +
             "\",\"result\":" + std::to_string(result);
    };
    if (unset) ExpectAnswers(running, ui, {{get.c_str(), got(2, unset).c_str()}});
    for (const char* param : refused) {
      ExpectAnswers(running, ui, {{(set + param).c_str(), stored(2).c_str()}});
    }
    ExpectAnswers(
        running, ui,
        {{(set + chosen).c_str(), stored(1).c_str()}, {get.c_str(), got(1, read).c_str()}});
  }
}

TEST(Settings, TheThemeIsTheDesktopsUntilOneIsChosen) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  ExpectAnswers(running, ui,
                {{R"("cmd":"getAppTheme_Req")",
                  R"("to":"talUI","cmd":"getAppTheme_Resp","result":1,"value":"Light")"},
                 {R"("cmd":"setVisitiedNoticesVer_Req","param":42)",
                  R"("to":"talUI","cmd":"setVisitiedNoticesVer_Resp","result":1)"},
                 {R"("cmd":"setVisitiedNoticesVer_Req","param":"42")",
                  R"("to":"talUI","cmd":"setVisitiedNoticesVer_Resp","result":2)"}});
  auto& settings = mac::NSUserDefaults::standardUserDefaults();
  EXPECT_EQ(settings.stringForKey("AppTheme"), "Light");
  EXPECT_EQ(settings.integerForKey("VisitiedNoticesVer"), 42);
}

// The desktop is still being asked, and the user has chosen one.
TEST(Settings, AChosenThemeHolds) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  Macctl("fault program defaults seconds=30");
  running.Ask(R"("cmd":"getAppTheme_Req")");
  running.Ask(R"("cmd":"setAppTheme_Req","param":"Blue")");
  EXPECT_EQ(ui.NextEvent()["cmd"], "setAppTheme_Resp");
  control::SetClockSpeed(30);
  EXPECT_EQ(ui.NextEvent()["value"], "Blue");
  EXPECT_EQ(mac::NSUserDefaults::standardUserDefaults().stringForKey("AppTheme"), "Blue");
}

// The dashboard may take its time, and the next request doesn't wait for it.
TEST(Settings, TheHistoryIsRemovedMeanwhile) {
  RunningService running;
  InterfacePort ui("TalUI");
  std::promise<bool> removed;
  EXPECT_CALL(running.uiManager, RemovePerfHistory).WillOnce([&] {
    return removed.get_future().get();
  });
  running.Ask(R"("cmd":"removeHistory")");
  ASSERT_TRUE(running.service.Start());
  EXPECT_EQ(ui.NextEvent()["result"], 0) << "there was no UI manager yet";
  running.Ask(R"("cmd":"removeHistory")");
  running.Ask(R"("cmd":"startWMI")");
  EXPECT_EQ(ui.NextEvent()["cmd"], "startWMI_Resp");
  removed.set_value(false);
  EXPECT_EQ(ui.NextEvent(),
            Parsed(R"({"from":"SVC","to":"talUI","cmd":"removeHistory_Resp","result":2})"));
}

TEST(Settings, TheHistorySwitchIsToldToTheDashboardAndNotAnswered) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  for (const char* on : {"true", "false"}) {
    const std::string command =
        "{\"HOME_CMD_TYPE\":12,\"PERF_MON_ENABLE\":" + std::string(on) + "}\n";
    EXPECT_CALL(running.uiManager,
                SendP2FMessage(StrEq("{76EDAF71-4B68-4E5E-8021-3B196FD1E6B5}"), StrEq(command)));
  }
  const char* const kGet = R"("cmd":"getDashHistOn_Req")";
  const char* const kOff = R"("to":"talUI","cmd":"getDashHistOn_Resp","result":1,"value":"off")";
  ExpectAnswers(running, ui,
                {{kGet, R"("to":"talUI","cmd":"getDashHistOn_Resp","result":2,"value":"off")"}});
  running.Ask(R"("cmd":"setDashHistOn_Req","param":"on")");
  ExpectAnswers(running, ui,
                {{kGet, R"("to":"talUI","cmd":"getDashHistOn_Resp","result":1,"value":"on")"}});
  running.Ask(R"("cmd":"setDashHistOn_Req","param":"off")");
  for (const char* param : {"\"On\"", "true", "1", "\"\"", "null"}) {
    const std::string request = R"("cmd":"setDashHistOn_Req","param":)" + std::string(param);
    ExpectAnswers(
        running, ui,
        {{request.c_str(), R"("to":"talUI","cmd":"setDashHistOn_Resp","result":3)"}, {kGet, kOff}});
  }
}

// Success is 2 as well; only the log tells the difference.
TEST(Settings, TheDefaultProgramSwitchesTheOtherApplicationsAgents) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  const char* const kChanged = R"("to":"talUI","cmd":"setDefaultProgram_Resp","result":2)";
  ExpectAnswers(running, ui,
                {{R"("cmd":"setDefaultProgram_Req","param":"ON")",
                  R"("to":"talUI","cmd":"setDefaultProgram_Resp","result":3)"},
                 {R"("cmd":"setDefaultProgram_Req","param":"on")", kChanged},
                 {R"("cmd":"getDefaultProgram_Req")",
                  R"("to":"talUI","cmd":"getDefaultProgram_Resp","result":1,"value":"on")"}});
  EXPECT_THAT(LogRecords(), testing::Not(Contains(HasSubstr("RIRA Monitor"))));
  ExpectAnswers(running, ui, {{R"("cmd":"setDefaultProgram_Req","param":"off")", kChanged}});
  EXPECT_THAT(LogRecords(),
              Contains(EndsWith("Failed to Start RIRA Monitor, error code:T090014121")))
      << "they aren't installed";
}
