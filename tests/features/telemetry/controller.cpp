// The controller on the UI manager's relay: what it sends, and what it makes of the answers.

#include <future>
#include <memory>

#include "Dev/App/FIT/FITC/fit_messages.h"
#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Pres/UIMGR/msg_handler.h"
#include "tests/support/played_modules.h"
#include "tests/support/ui_manager.h"

namespace {

constexpr char kTelemetry[] = "{C29B9DA0-C507-4409-9FF4-FD7864C14428}";

// The order of the members matters. The relay is built on the modules, so they come first. It is
// destroyed before the controller and the listener, to which answers are passed on, and they are
// still there when it ends. The constructor's body may take its address because all members exist
// by then.
struct Controller : testing::Test {
  Controller() {
    controller->Init(&listener);
    controller->SetMessageHandler(&relay);
  }

  PlayedModules modules;
  // Strict, so that a call no test has announced is a failure. That is how answers which should be
  // ignored are checked.
  testing::StrictMock<MockNotifyUIM> listener;
  // The factory hands the object out through a pointer, and the test owns it from then on.
  const std::unique_ptr<IFITC> controller = [] {
    IFITC* made = nullptr;
    CreateNew_FIT(&made);
    return std::unique_ptr<IFITC>(made);
  }();
  MsgHandler relay{&modules};
};

}  // namespace

// The calls are made in the order of their command numbers, 1 to 13, so the list below checks
// number and order at once. Calls that concern no single disk carry 65535, and the last one names
// disk 3. The usage text is itself JSON and travels as a string, so its quotes are escaped.
TEST_F(Controller, SendsOneCommandForEachCall) {
  const auto command = [](int type, const char* disk = "65535", const char* usage = "") {
    return std::string(kTelemetry) + " {\"DISK_INDEX\":" + disk + ",\"FEATURE_USAGE\":\"" + usage +
           "\",\"FIT_CMD_TYPE\":" + std::to_string(type) + "}\n";
  };
  std::string usage = R"({"ver":1})";
  EXPECT_TRUE(controller->StartFITThread());
  EXPECT_TRUE(controller->SetTimerEvent());
  EXPECT_TRUE(controller->UpdateSMART());
  // It returns false although its command, 4, is sent like the others.
  EXPECT_FALSE(controller->RequestUnloadComponents());
  EXPECT_TRUE(controller->PrepareUninstallMessage());
  controller->GetFeatureUsage();
  controller->SetFeatureUsage(std::move(usage));
  controller->IncrementBannerClickCount();
  controller->UpdateRIRAAllDiskInfoFile();
  EXPECT_TRUE(controller->SendFITImmediately());
  controller->FITPauseSending();
  controller->FITResumeSending();
  EXPECT_TRUE(controller->SendDataToServer(3));
  EXPECT_THAT(
      modules.Calls("SendP2FMessage"),
      testing::ElementsAre(command(1), command(2), command(3), command(4), command(5), command(6),
                           command(7, "65535", R"({\"ver\":1})"), command(8), command(9),
                           command(10), command(11), command(12), command(13, "3")));
}

// Of these answers only three may reach the listener. Other numbers, broken JSON, a number in
// quotes and a usage that is an object instead of text are dropped. A usage that is missing is
// told as an empty one.
TEST_F(Controller, TellsTheUIManagerOfTwoAnswers) {
  std::promise<void> heard;
  const testing::InSequence order;
  EXPECT_CALL(listener, GetFeatureUsageComplete(""));
  EXPECT_CALL(listener, GetFeatureUsageComplete(R"({"ver":1})"));
  // This belongs to the last answer pushed. As the calls are expected in sequence, the wait for it
  // covers those before.
  EXPECT_CALL(listener, UninstallreportComplete).WillOnce([&] { heard.set_value(); });
  for (const char* answer :
       {R"({"RESP_TYPE":0})", R"({"RESP_TYPE":1})", R"({"RESP_TYPE":6})", "", "{", "[]",
        R"({"RESP_TYPE":"5"})", R"({"FEATURE_USAGE":{"ver":1},"RESP_TYPE":5})",
        R"({"RESP_TYPE":5})", R"({"FEATURE_USAGE":"{\"ver\":1}","RESP_TYPE":5})",
        R"({"RESP_TYPE":4})"}) {
    modules.Push(kTelemetry, answer, false);
  }
  heard.get_future().wait();
}

// A user interface that subscribes to the feature doesn't take the answers away.
TEST_F(Controller, HearsThemBesideAUserInterface) {
  // A promise can be set once, so a second delivery of the same answer would throw.
  struct {
    std::promise<void> heard;
    void Hear(const char*, const char*, bool) { heard.set_value(); }
  } subscriber;
  using Subscriber = decltype(subscriber);
  relay.RegisterMessageFunc(kTelemetry, &subscriber, &Subscriber::Hear);
  std::promise<void> heard;
  EXPECT_CALL(listener, UninstallreportComplete).WillOnce([&] { heard.set_value(); });
  modules.Push(kTelemetry, R"({"RESP_TYPE":4})", false);
  heard.get_future().wait();
  // Waiting for both, in whichever order they hear it, also keeps the subscriber alive until it
  // has been called.
  subscriber.heard.get_future().wait();
}

// What a command says of its drive decides whose log is sent.
TEST(TelemetryCommand, ReadsWhatCanBeANumber) {
  // The type is read before the disk, and a failure leaves the rest as it was: with "2" in quotes
  // the type is already 13 and the disk still 0xFFFF, with -1 neither has changed. A disk that is
  // missing from a readable command becomes 0, true becomes 1, and 3.7 is cut to 3.
  const struct {
    const char* text;
    bool isRead;
    unsigned type, disk;
  } kCases[] = {
      {R"({"FIT_CMD_TYPE":13})", true, 13, 0},  // not 65535
      {R"({"FIT_CMD_TYPE":3.7,"DISK_INDEX":true})", true, 3, 1},
      {"null", true, 0, 0},
      {R"({"FIT_CMD_TYPE":-1})", false, 0, 0xFFFF},
      {R"({"FIT_CMD_TYPE":13,"DISK_INDEX":"2"})", false, 13, 0xFFFF},
      {"[13]", false, 0, 0xFFFF},
      {"", false, 0, 0xFFFF},
  };
  for (const auto& one : kCases) {
    FITPresMsg command;
    EXPECT_EQ(command.Parse(one.text), one.isRead) << one.text;
    EXPECT_EQ(command.cmdType, one.type) << one.text;
    EXPECT_EQ(command.diskIndex, one.disk) << one.text;
  }
}
