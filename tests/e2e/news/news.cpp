// Two users read the news and are counted, whatever the service goes through.

#include <gmock/gmock.h>

#include "tests/support/product.h"

namespace {

const std::string kPoints = product::FeatureId("GF"), kNews = product::FeatureId("NR");

constexpr char kCountLaunch[] = R"({"CMD_TYPE":1,"TARGET_ACTIVITY":1})";
constexpr char kMainPage[] = R"({"NR_CMD_TYPE":1})";
constexpr char kNotices[] = R"({"NR_CMD_TYPE":3,"NR_PAGENUMBER":1,"NR_PAGESIZE":2})";

// The console is the test itself; the desktop application records what it hears. Each hears the
// answers to both.
class NewsAndPoints : public testing::Test {
 protected:
  // The members are built before this body runs, so the service and the application are both there
  // when Register speaks to them.
  NewsAndPoints() { Register(); }

  // With each new service, which knows the console already.
  void Register() {
    Say("TalUI", "registerName", R"({"uiMsgServerName":"TalUI"})");
    for (const std::string name : {"TalCLI-1", "TalUI"}) {
      Say(name, "registerFeatCB",
          R"({"uiMsgServerName":")" + name + R"(","featMsgCallbacks":[")" + kPoints + "\",\"" +
              kNews + "\"]}");
    }
  }

  // params is put in without quotes, so it must be JSON already; plain text would break the
  // message.
  static void Say(const std::string& name, const std::string& command, const std::string& params) {
    Tell(R"({"to":"SVC","from":")" + name + R"(","cmd":")" + command + R"(","params":)" + params +
         "}");
  }
  static void Order(const std::string& name, const std::string& feature, const char* command) {
    Json::Value params;
    params["GUID"] = feature;
    params["msg"] = command;
    Say(name, "featCMD", JsonText(params));
  }

  // What the console is told when it asks.
  unsigned Launches() { return Launches(product.Tell({}, 0)); }
  // JsonCpp reads a missing member as 0, so an answer without points gives 0.
  static unsigned Launches(const Json::Value& answer) {
    return answer["ACTIVITY_POINT"]["LAUNCH_TALVERON"].asUInt();
  }

  Product product{Product::kAlone, {"system"}, "GF"};
  mac::NSTask desktop = DesktopApplication();
};

}  // namespace

TEST_F(NewsAndPoints, EachCommandHasOneAnswerAndCounts) {
  constexpr unsigned kEach = 20;
  const auto use = [&](const char* name) {
    for (unsigned i = 0; i < kEach; ++i) {
      Order(name, kPoints, kCountLaunch);
      Order(name, kNews, i % 2 == 0 ? kMainPage : kNotices);
      // Both threads do this, each in its eleventh round, so two days pass while orders of the
      // other may be on their way.
      if (i == kEach / 2) control::AdvanceClock(24h);
    }
  };
  std::thread other(use, "TalUI");
  use("TalCLI-1");
  other.join();

  unsigned counts = 0;
  // Two users send 20 pairs of orders each, so 80 answers are due, and 40 of them carry points.
  for (unsigned i = 0; i < 4 * kEach; ++i) {
    const Json::Value answer = product.Says();
    EXPECT_EQ(answer["ERR_TYPE"], 0) << answer;
    counts += answer.isMember("ACTIVITY_POINT");
  }
  EXPECT_EQ(counts, 2 * kEach);
  EXPECT_EQ(Launches(), 2 * kEach);
  // The application must hear the same 80 answers and then the one to Launches. A lost or doubled
  // answer would shift it.
  EXPECT_EQ(Next("featCMD_Result", 4 * kEach)["param"]["GUID"], kPoints) << "the last one's answer";

  product.Restart();
  EXPECT_EQ(Launches(), 2 * kEach);
}

TEST_F(NewsAndPoints, NoAnsweredCountIsLostWhenTheServiceIsKilled) {
  for (int answers : {1, 8, 15}) {
    for (int i = 0; i < 30; ++i) Order("TalUI", kPoints, kCountLaunch);
    // The last answer taken carries the latest count. The service may have counted more than it
    // could answer before it was killed, hence LE and not EQ.
    unsigned answered = 0;
    while (answers-- > 0) answered = Launches(product.Says());
    product.Crash();
    const unsigned counted = Launches();
    EXPECT_LE(answered, counted);
    // The application may have heard more answers than the console has read, and those counts
    // mustn't be lost either.
    for (const Json::Value& heard : Heard("featCMD_Result"))
      EXPECT_LE(Launches(ParseJson(heard["param"]["msg"].asString()).value()), counted);
    Register();
  }
}

TEST_F(NewsAndPoints, ANoticeIsNewUntilTheUserHasSeenIt) {
  product.MakersServers().Offer(
      "NEWSNOTICE", *ParseJson(R"({"ITEMS":[{"ITEMVER":9},{"ITEMVER":8},{"ITEMVER":7}]})"));
  // The flag comes with a page of notices, so each call orders that page afresh.
  const auto hasNew = [&] {
    Order("TalCLI-1", kNews, kNotices);
    return product.Says()["NEWSROOM_NOTICE_INFO"]["NR_IS_NEW_NOTCIES_AVAILABLE"];
  };
  EXPECT_EQ(hasNew(), true);
  Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":"setVisitiedNoticesVer_Req","param":7})");
  EXPECT_EQ(hasNew(), false);
}

TEST_F(NewsAndPoints, NewsAreAnsweredWithoutAServer) {
  const auto error = [&] {
    Order("TalCLI-1", kNews, kMainPage);
    return product.Says()["ERR_TYPE"].asInt();
  };
  // A server that stays silent must lead to an answer too, with error 1. The last call shows that
  // the error goes away with the fault.
  for (const char* fault : {"policy down", "NewsRoomReq silent"}) {
    Macctl(std::string("fault server ") + fault);
    EXPECT_EQ(error(), 1) << fault;
    Macctl("fault off");
  }
  EXPECT_EQ(error(), 0);
}
