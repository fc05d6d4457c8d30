// The frame of all plug-ins, with one that does what commands may do.

#include <gmock/gmock.h>

#include <condition_variable>
#include <future>
#include <set>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/json_record.h"
#include "tests/support/feature_host.h"

using testing::ElementsAre;

namespace {

// Parse fills the members through kKeys. A value of the wrong type makes it fail, and the frame
// then has no command to show to Refusal.
struct Command {
  uint32_t cmdType = 0;
  unsigned drive = 0;
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"TYPE", &Command::cmdType}, JsonKey{"DRIVE", &Command::drive});

  bool Parse(const std::string& text) {
    return ParseMessage(L"TEST", text, [this](const Json::Value& json) { ReadJson(json, *this); });
  }
};

// The handlers cover what a plug-in may do: answer, stay silent, refuse or throw. Without a Pace a
// command is carried out inside ProcessCmd. With kLong it runs later and waits for its line; with
// kChange it starts at once or is refused.
class PlayedFeature : public Feature<PlayedFeature, Command> {
 public:
  explicit PlayedFeature(PlayedHost& host)
      : Feature(L"TEST", {{1, &PlayedFeature::Answer},
                          {2, [](auto&, auto&) { return FeatureAnswer("quiet", false); }},
                          {3, [](auto&, auto&) { return FeatureAnswer::kNoneNow; }},
                          {4, [](auto&, auto&) { return FeatureAnswer::kRefused; }},
                          {5, &PlayedFeature::Fail},
                          {6, &PlayedFeature::Wait},
                          {7, &PlayedFeature::Stop},
                          {8, {&PlayedFeature::Wait, Pace::kLong}},
                          {9, {&PlayedFeature::Wait, Pace::kChange}},
                          {10, {&PlayedFeature::TakeAMoment, Pace::kLong}},
                          {11, {&PlayedFeature::TakeAMoment, Pace::kChange}}}),
        host_(host) {}
  const char* GetRespGUID() override { return "id"; }

 private:
  // The pointer is null when the text couldn't be read, so it must be tested before use.
  FeatureAnswer Refusal(const Command* command) override {
    return command ? "refused " + std::to_string(command->cmdType) : "no command";
  }
  // The count is taken while the command runs. "1 running" shows that the frame sets its mark
  // before it calls the handler.
  std::string Answer(const Command&) { return std::to_string(host_.marks) + " running"; }
  std::string Fail(const Command&) { throw std::runtime_error("played"); }
  // Long commands for the same drive share a line and run one after another; those for different
  // drives may overlap.
  unsigned LineOf(const Command& command) const override { return command.drive; }

  // Until it is stopped for its drive.
  std::string Wait(const Command& command) {
    std::unique_lock lock(mutex_);
    // extract takes out a single entry, so one stop ends one wait. A stop that came first is still
    // in the set and ends the wait at once.
    changed_.wait(lock, [&] { return !stopped_.extract(command.drive).empty(); });
    return "stopped " + std::to_string(command.drive);
  }
  // The members are used after the pause, so an object that was destroyed too early would be
  // touched here.
  std::string TakeAMoment(const Command& command) {
    std::this_thread::sleep_for(std::chrono::seconds(1));
    const std::lock_guard lock(mutex_);
    return std::to_string(stopped_.count(command.drive)) + " brief";
  }
  FeatureAnswer Stop(const Command& command) {
    const std::lock_guard lock(mutex_);
    stopped_.insert(command.drive);
    // Waits for different drives share one condition variable. Waking just one of them might pick
    // a wait for another drive, and the right one would sleep on.
    changed_.notify_all();
    return FeatureAnswer::kNoneNow;
  }

  PlayedHost& host_;
  std::mutex mutex_;
  std::condition_variable changed_;
  // Stops are counted, not merely noted: two for the same drive end two waits.
  std::multiset<unsigned> stopped_;
};

class Frame : public testing::Test {
 protected:
  Frame() { host.Wire(*feature); }

  int Do(int type, int drive = 0) {
    const std::string text =
        R"({"TYPE":)" + std::to_string(type) + R"(,"DRIVE":)" + std::to_string(drive) + "}";
    return feature->ProcessCmd(text.c_str());
  }
  // The next `count` answers.
  std::vector<std::string> Hears(size_t count = 1) {
    std::vector<std::string> heard;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (heard.size() < count && std::chrono::steady_clock::now() < end) {
      for (const PlayedHost::Message& message : host.Heard()) heard.push_back(message.json);
      std::this_thread::yield();
    }
    return heard;
  }

  PlayedHost host;
  // Tests call through this pointer, while owner decides how long the object lives. Once owner is
  // reset, feature dangles.
  PlayedFeature* const feature = new PlayedFeature(host);
  Owned<PlayedFeature> owner{feature};
};

}  // namespace

// A result of 1 means carried out, even if nothing is pushed; 2 means refused. An exception and a
// host that doesn't allow the command end in the same refusal as an unknown type. The mark must be
// gone in each case.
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
    EXPECT_EQ(feature->ProcessCmd(each.command), each.result) << each.command;
    EXPECT_EQ(host.Heard(), each.pushed) << each.command;
    EXPECT_EQ(host.marks, 0) << each.command;
  }
}

TEST_F(Frame, CarriesOutAStopBesideWhatItStops) {
  // It doesn't matter which of the two commands gets there first, as a stop is remembered. The
  // stop itself pushes nothing, so the one message is from the command that was stopped.
  auto running = std::async([&] { return Do(6); });
  EXPECT_EQ(Do(7), 1);
  EXPECT_EQ(running.get(), 1);
  EXPECT_EQ(host.Heard().size(), 1);
  EXPECT_EQ(host.marks, 0);
}

TEST_F(Frame, ChangesADriveAtOnceOrNotAtAll) {
  EXPECT_EQ(Do(9, 1), 1);
  // A change is refused while another is under way, even for a different drive. Quick commands
  // such as type 2 still get through.
  EXPECT_EQ(Do(9, 2), 2);
  EXPECT_THAT(Hears(), ElementsAre("refused 9"));
  EXPECT_EQ(Do(2), 1);
  EXPECT_THAT(Hears(), ElementsAre("quiet"));
  EXPECT_EQ(feature->RequestToCompleteJobToFEATPOLICY(), 2);
  Do(7, 1);
  EXPECT_THAT(Hears(), ElementsAre("stopped 1"));
  EXPECT_EQ(feature->RequestToCompleteJobToFEATPOLICY(), 1);
  EXPECT_EQ(host.marks, 0);

  for (int i = 0; i < 100; ++i) {
    // The stop is left in advance, so the change ends at once. If its answer were pushed before
    // the frame was free again, the next order could be refused. That depends on timing, hence the
    // hundred rounds.
    Do(7, 1);
    EXPECT_EQ(Do(9, 1), 1) << "who has heard the answer may order again";
    EXPECT_THAT(Hears(), ElementsAre("stopped 1"));
  }
}

TEST_F(Frame, LongCommandsWaitOnlyInTheirLine) {
  // The first command for drive 1 and the one for drive 2 run, while the second for drive 1 waits.
  // A change for drive 3 is taken beside them. Stopping drive 1 once then lets the waiting command
  // start, so the frame isn't done until drive 1 is stopped again.
  for (const int drive : {1, 1, 2}) EXPECT_EQ(Do(8, drive), 1);
  EXPECT_EQ(Do(9, 3), 1);
  for (const int drive : {2, 3, 1}) {
    Do(7, drive);
    EXPECT_THAT(Hears(), ElementsAre("stopped " + std::to_string(drive)));
  }
  EXPECT_EQ(feature->RequestToCompleteJobToFEATPOLICY(), 2) << "one waits";
  Do(7, 1);
  EXPECT_THAT(Hears(), ElementsAre("stopped 1"));
}

// They use its members.
TEST_F(Frame, EndsAfterItsLongCommands) {
  // All three are for drive 0: the first long command and the change run side by side, the second
  // long one waits. Two marks show that both have begun. The reset has to wait for these two, and
  // the third never answers.
  for (const int type : {10, 10, 11}) Do(type);
  while (host.marks < 2) std::this_thread::yield();
  owner.reset();
  EXPECT_THAT(Hears(2), ElementsAre("0 brief", "0 brief")) << "what waited is dropped";
  EXPECT_EQ(host.marks, 0);
}
