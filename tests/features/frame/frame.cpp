// The frame of all plug-ins, with one that does what commands may do.

#include <gmock/gmock.h>

#include <future>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/json_record.h"
#include "tests/support/feature_host.h"

namespace {

struct Command {
  uint32_t cmdType = 0;
  static constexpr auto kKeys = JsonKeys(JsonKey{"TYPE", &Command::cmdType});

  bool Parse(const std::string& text) {
    return ParseMessage(L"TEST", text, [this](const Json::Value& json) { ReadJson(json, *this); });
  }
};

class PlayedFeature : public Feature<PlayedFeature, Command> {
 public:
  explicit PlayedFeature(PlayedHost& host)
      : Feature(L"TEST", {{1, &PlayedFeature::Answer},
                          {2, [](auto&, auto&) { return FeatureAnswer("quiet", false); }},
                          {3, [](auto&, auto&) { return FeatureAnswer::kNoneNow; }},
                          {4, [](auto&, auto&) { return FeatureAnswer::kRefused; }},
                          {5, &PlayedFeature::Fail},
                          {6, &PlayedFeature::WaitForStop},
                          {7, &PlayedFeature::Stop}}),
        host_(host) {}
  const char* GetRespGUID() override { return "id"; }

 private:
  FeatureAnswer Refusal(const Command* command) override {
    return command ? "refused " + std::to_string(command->cmdType) : "no command";
  }
  std::string Answer(const Command&) { return std::to_string(host_.marks) + " running"; }
  std::string Fail(const Command&) { throw std::runtime_error("played"); }
  std::string WaitForStop(const Command&) {
    stop_.get_future().wait();
    return "stopped";
  }
  std::string Stop(const Command&) {
    stop_.set_value();
    return "stops";
  }

  PlayedHost& host_;
  std::promise<void> stop_;
};

class Frame : public testing::Test {
 protected:
  Frame() { host.Wire(feature); }

  PlayedHost host;
  PlayedFeature feature{host};
};

}  // namespace

TEST_F(Frame, PushesWhatACommandHasComeToAndLeavesNoMark) {
  const struct {
    const char* command;
    bool allowed;
    int result;
    std::vector<PlayedHost::Message> pushed;
  } cases[] = {
      {R"({"TYPE":1})", true, 1, {{"id", "1 running", true}}},
      {R"({"TYPE":2})", true, 1, {{"id", "quiet", false}}},
      {R"({"TYPE":3})", true, 1, {}},
      {R"({"TYPE":4})", true, 2, {{"id", "refused 4", true}}},
      {R"({"TYPE":5})", true, 2, {{"id", "refused 5", true}}},
      {R"({"TYPE":99})", true, 2, {{"id", "refused 99", true}}},
      {R"({"TYPE":1})", false, 2, {{"id", "refused 1", true}}},
      {R"({"TYPE":"1"})", true, 2, {{"id", "no command", true}}},
  };
  for (const auto& each : cases) {
    host.allows = each.allowed;
    EXPECT_EQ(feature.ProcessCmd(each.command), each.result) << each.command;
    EXPECT_EQ(host.Heard(), each.pushed) << each.command;
    EXPECT_EQ(host.marks, 0) << each.command;
  }
}

TEST_F(Frame, CarriesOutAStopBesideWhatItStops) {
  auto running = std::async([&] { return feature.ProcessCmd(R"({"TYPE":6})"); });
  EXPECT_EQ(feature.ProcessCmd(R"({"TYPE":7})"), 1);
  EXPECT_EQ(running.get(), 1);
  EXPECT_EQ(host.Heard().size(), 2);
  EXPECT_EQ(host.marks, 0);
}
