// The plug-in as the feature module manager runs it, with its real engine.

#include <thread>

#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "mac/host.h"
#include "tests/support/feature_modules.h"
#include "tests/support/server.h"

using namespace std::chrono_literals;

namespace {

constexpr const char* kTelemetry = product::FeatureId("FIT");
constexpr const char* kDriveDetails = product::FeatureId("DD");  // telemetry must not disturb it

class TelemetryFeature : public Modules {
 protected:
  TelemetryFeature() {
    fs::create_directories(product);
    GetFeatBehaviorManager(&policy);
    EXPECT_EQ(modules->LoadModule(product::kTelemetryNumber, "TELEMFEAT"), 1);
  }

  void Send(unsigned type, const std::string& usage = "") const {
    Json::Value command;
    command["FIT_CMD_TYPE"] = type;
    command["FEATURE_USAGE"] = usage;
    EXPECT_EQ(modules->SendP2FMessage(kTelemetry, JsonText(command).c_str()), 1);
  }

  // "5 {"ver":1}": an answer and its usage text.
  std::vector<std::string> Answers() {
    const std::lock_guard lock(mutex);
    std::vector<std::string> answers;
    for (const std::string& text : received[kTelemetry]) {
      const Json::Value answer = ParseJson(text).value_or("no JSON");
      answers.push_back(answer["RESP_TYPE"].asString() + " " + answer["FEATURE_USAGE"].asString());
    }
    return answers;
  }
  // Commands are carried out in their order, so this one's answer ends the wait for those before.
  bool AwaitAll() {
    Send(4);
    return Await([&] {
      const auto& texts = received[kTelemetry];
      return !texts.empty() && texts.back().find("\"RESP_TYPE\":3") != std::string::npos;
    });
  }

  const fs::path product =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
  IFEATPOLICY* policy = nullptr;
};

}  // namespace

TEST_F(TelemetryFeature, GivesEachCommandItsOwnAnswerOrNone) {
  Send(6);
  Send(7, R"({"ver":1})");
  for (const unsigned silent : {8, 9, 11, 12, 99, 8}) Send(silent);
  Send(6);
  Send(1);
  Send(2);
  Send(5);
  modules->SendP2FMessage(kTelemetry, "no command");
  EXPECT_TRUE(AwaitAll());
  EXPECT_THAT(Answers(),
              testing::ElementsAre("5 ", R"(0 {"ver":1})", R"(5 {"ver":1})", "2 ", "4 ", "3 "));
  EXPECT_EQ(ReadWholeFile(product / "FITBCC"), "2");
}

// Sending takes minutes when the server says nothing, but neither other commands nor the end wait.
TEST_F(TelemetryFeature, AnswersAndEndsWhileAReportIsSent) {
  const Servers servers;
  Macctl("fault server report silent");
  ReplaceFile(product / "smartData", R"({"application":"Orvenda Talveron"})");
  Send(10);
  while (Macctl("show faults").size() != 0) std::this_thread::sleep_for(5ms);
  Send(3);
  Send(7, "counts");
  EXPECT_TRUE(AwaitAll());
  EXPECT_THAT(Answers(), testing::ElementsAre("0 counts", "3 "));
  EXPECT_EQ(modules->UnloadModule(product::kTelemetryNumber), 1);
  EXPECT_EQ(control::Records("report").size(), 0);
}

TEST_F(TelemetryFeature, TellsTheDashboardWhatBecameOfADrivesLog) {
  Send(13);
  const char* const dashboard = product::FeatureId("HOME");
  EXPECT_TRUE(Await([&] { return !received[dashboard].empty(); }));
  EXPECT_EQ(received[dashboard].front(), "{\"DISK_INDEX\":0,\"RESP_TYPE\":18,\"result\":0}\n");
}

// While another feature must not be disturbed, nothing happens, but that the report of an
// uninstallation is written. No command leaves a mark that would hold others up.
TEST_F(TelemetryFeature, KeepsToTheFeaturePolicy) {
  constexpr char kHeldUpByTelemetry[] = "{2DB977C4-F3B1-4856-8E76-46DB1AC8E244}";
  const fs::path report = product / "DIDIRIROZ_EDI";
  ReplaceFile(report, "");
  policy->SetFeatureStatus(kDriveDetails, true);
  Send(7, "counts");
  Send(5);
  EXPECT_TRUE(Await([&] { return !received[kTelemetry].empty(); }));
  EXPECT_NE(ReadWholeFile(report), "");
  EXPECT_FALSE(fs::exists(product / "FITFeatureUsage"));
  policy->SetFeatureStatus(kDriveDetails, false);
  EXPECT_TRUE(AwaitAll());
  EXPECT_THAT(Answers(), testing::ElementsAre("4 ", "3 "));
  EXPECT_TRUE(policy->CheckToFeatureBehavior(kHeldUpByTelemetry));
}
