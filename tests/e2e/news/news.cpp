// Two user interfaces read the news and count what their user does, whatever the service goes
// through.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/features.h"
#include "tests/support/interface_port.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"

namespace {

constexpr const char* kNews = product::FeatureId("NR");
constexpr const char* kPoints = product::FeatureId("GF");

constexpr char kCountLaunch[] = R"({"CMD_TYPE":1,"TARGET_ACTIVITY":1})";
constexpr char kReport[] = R"({"CMD_TYPE":0})";
constexpr char kMainPage[] = R"({"NR_CMD_TYPE":1})";
constexpr char kNotices[] = R"({"NR_CMD_TYPE":3,"NR_PAGENUMBER":1,"NR_PAGESIZE":2})";

class Interface {
 public:
  Interface(const std::string& name, const std::string& program) : name_(name), port_(name) {
    control::AddProcess(mac::NSUserName(), ProductFile(program));
  }

  // With each new service. Returns when its first scan has ended, so all features are there.
  void Register() {
    Send("registerName", R"({"uiMsgServerName":")" + name_ + "\"}");
    Send("registerFeatCB", R"({"uiMsgServerName":")" + name_ + R"(","featMsgCallbacks":[")" +
                               kNews + "\",\"" + kPoints + "\"]}");
    std::string status;
    while (status != "idle") {
      Send("queryState", "{}");
      status = Next([](const Json::Value& message) {
                 return message["param"].isMember("status");
               })["param"]["status"]
                   .asString();
      std::this_thread::sleep_for(20ms);
    }
  }

  void Order(const char* feature, const std::string& command) {
    Json::Value params;
    params["GUID"] = feature;
    params["msg"] = command;
    Send("featCMD", JsonText(params));
  }

  // The next answer to anybody's command for this feature.
  Json::Value Answer(const char* feature) {
    const Json::Value message = Next(
        [&](const Json::Value& message) { return message["param"]["GUID"].asString() == feature; });
    return ParseJson(message["param"]["msg"].asString()).value_or("no JSON");
  }
  Json::Value Ask(const char* feature, const std::string& command) {
    Order(feature, command);
    return Answer(feature);
  }

  // All answers of a feature, until there are none for a while.
  std::vector<Json::Value> AllAnswers(const char* feature) {
    std::vector<Json::Value> answers;
    for (std::string text; (text = port_.Next(2s)) != "nothing";) {
      const Json::Value param = ParseJson(text).value()["param"];
      if (param.isObject() && param["GUID"].asString() == feature)
        answers.push_back(ParseJson(param["msg"].asString()).value_or("no JSON"));
    }
    return answers;
  }

 private:
  void Send(const std::string& command, const std::string& params) {
    Tell(R"({"to":"SVC","from":")" + name_ + R"(","cmd":")" + command + R"(","params":)" + params +
         "}");
  }

  // The next message that fits. Those before it are dropped.
  template <class Fits>
  Json::Value Next(const Fits& fits) {
    for (;;) {
      const Json::Value message = ParseJson(port_.Next(40s)).value_or("nothing");
      if (!message.isObject()) {
        ADD_FAILURE() << name_ << " hears nothing more";
        return {};
      }
      if (message["param"].isObject() && fits(message)) return message;
    }
  }

  const std::string name_;
  InterfacePort port_;
};

class NewsAndPoints : public testing::Test {
 protected:
  NewsAndPoints() {
    control::SetClockSpeed(20);
    Start();
  }
  ~NewsAndPoints() override { service.endGroup(); }

  void Start() {
    service = StartService();
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
    for (Interface* one : {&desktop, &console}) one->Register();
  }

  const control::TestMachine machine{{"system"}};
  const Servers servers;
  Interface desktop{"TalUI", "../MacOS/OrvendaTalveron"};
  Interface console{"TalCLI-1", "Tools/TalCLI/bin/TalCLI"};
  mac::NSTask service;
};

unsigned Launches(const Json::Value& answer) {
  EXPECT_EQ(answer["ERR_TYPE"], 0);
  return answer["ACTIVITY_POINT"]["LAUNCH_TALVERON"].asUInt();
}

}  // namespace

// Each hears the answers to both.
TEST_F(NewsAndPoints, EachCommandHasOneAnswerAndCounts) {
  constexpr int kEach = 20;
  const auto use = [&](Interface& one) {
    for (int i = 0; i < kEach; ++i) {
      one.Order(kPoints, kCountLaunch);
      one.Order(kNews, i % 2 == 0 ? kMainPage : kNotices);
      if (i == kEach / 2) control::AdvanceClock(24h);
    }
  };
  std::thread other([&] { use(console); });
  use(desktop);
  other.join();
  std::thread counted([&] { EXPECT_EQ(console.AllAnswers(kPoints).size(), 2 * kEach); });
  EXPECT_EQ(desktop.AllAnswers(kNews).size(), 2 * kEach);
  counted.join();

  EXPECT_EQ(Launches(desktop.Ask(kPoints, kReport)), 2 * kEach);
  TellToEnd(service, [&] { return !service.isRunning(); });
  Start();
  EXPECT_EQ(Launches(desktop.Ask(kPoints, kReport)), 2 * kEach);
}

TEST_F(NewsAndPoints, NoAnsweredCountIsLostWhenTheServiceIsKilled) {
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 30; ++i) console.Order(kPoints, kCountLaunch);
    unsigned answered = 0;
    for (int i = 0; i < 1 + 7 * round; ++i) answered = Launches(desktop.Answer(kPoints));
    kill(service.processIdentifier(), SIGKILL);
    StatusOf(service);
    for (const Json::Value& late : desktop.AllAnswers(kPoints)) answered = Launches(late);
    Start();
    EXPECT_GE(Launches(desktop.Ask(kPoints, kReport)), answered);
  }
}

TEST_F(NewsAndPoints, NewsAreAnsweredWithoutAServer) {
  for (const char* fault : {"policy down", "NewsRoomReq silent"}) {
    Macctl(std::string("fault server ") + fault);
    EXPECT_EQ(console.Ask(kNews, kMainPage)["ERR_TYPE"], 1) << fault;
    Macctl("fault off");
  }
  EXPECT_EQ(console.Ask(kNews, kMainPage)["ERR_TYPE"], 0);
}
