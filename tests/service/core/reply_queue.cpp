// The order in which answers leave, and whom the queue waits for.

#include "Dev/App/TalveronSVC/reply_queue.h"

#include <gtest/gtest.h>

#include <atomic>

#include "tests/support/interface_port.h"
#include "tests/support/machine.h"

using namespace std::chrono_literals;

namespace {

// With the desktop application registered, whether it has a port or not.
struct Answers {
  Answers() { queue.Start(); }
  control::TestMachine machine;
  std::atomic<bool> isRegistered = true;
  ReplyQueue queue{
      [this] { return isRegistered ? std::set<std::string>{"TalUI"} : std::set<std::string>(); }};
};

// As a fault of sending to this port.
void Refuse(const std::string& port, const std::string& code, const std::string& times) {
  Macctl("fault port.send " + port + " code=" + code + " times=" + times);
}

// So many that the shortest pause for each would be seen.
constexpr int kMany = 250;

}  // namespace

TEST(ReplyQueue, NobodyWaitsForAPortThatIsNotThere) {
  Answers answers;
  InterfacePort cli("TalCLI-1");
  for (int i = 0; i < kMany; ++i) answers.queue.Push({"stranger", "lost", i % 2 == 0});
  answers.queue.Push({"TalCLI-1", "heard", false});
  EXPECT_EQ(cli.Next(), "heard");
}

TEST(ReplyQueue, ARegisteredPortIsMissedForTwoSecondsOnly) {
  Answers answers;
  InterfacePort cli("TalCLI-1");
  answers.queue.Push({"TalUI", "early", false});
  answers.queue.Push({"ALL", "event", false});
  {
    InterfacePort ui("TalUI");
    EXPECT_EQ(ui.Next(), "early") << "the port came in time";
    EXPECT_EQ(ui.Next(), "event");
  }
  answers.queue.Push({"TalUI", "late", false});
  answers.queue.Push({"TalCLI-1", "behind it", false});
  control::AdvanceClock(2s);
  EXPECT_EQ(cli.Next(), "behind it");

  for (int i = 0; i < kMany; ++i) answers.queue.Push({i % 2 ? "TalUI" : "ALL", "lost", true});
  answers.queue.Push({"TalCLI-1", "next", false});
  EXPECT_EQ(cli.Next(), "next") << "it is known to be missing";

  // It was killed, and the next one registers before it opens its port.
  answers.isRegistered = false;
  answers.queue.Push({"TalCLI-1", "meanwhile", false});
  EXPECT_EQ(cli.Next(), "meanwhile");
  answers.isRegistered = true;
  answers.queue.Push({"TalUI", "welcome", false});
  EXPECT_EQ(cli.Next(100ms), "nothing");
  InterfacePort ui("TalUI");
  EXPECT_EQ(ui.Next(), "welcome");
}

TEST(ReplyQueue, WhatAPortDoesNotTakeIsSentAgain) {
  Answers answers;
  InterfacePort ui("TalUI"), cli("TalCLI-1"), stranger("stranger");
  Refuse("TalUI", "-1", "7");
  answers.queue.Push({"TalUI", "for a registered one", false});
  EXPECT_EQ(ui.Next(), "for a registered one");

  // Others get as many attempts as they were promised.
  Refuse("stranger", "-1", "4");
  answers.queue.Push({"stranger", "once", false});
  answers.queue.Push({"stranger", "four times", true});
  EXPECT_EQ(stranger.Next(), "four times");

  // What may have been carried out is not sent twice.
  for (const char* code : {"-2", "0"}) {
    Refuse("TalCLI-1", code, "1");
    answers.queue.Push({"TalCLI-1", code, true});
    answers.queue.Push({"TalCLI-1", "next", false});
    EXPECT_EQ(cli.Next(), "next") << code;
  }
}

TEST(ReplyQueue, AnEventIsForAllWhoAreRegistered) {
  control::TestMachine machine;
  std::set<std::string> names = {"TalCLI-1", "TalUI", "gone"};
  ReplyQueue queue([&] { return names; });
  InterfacePort ui("TalUI"), cli("TalCLI-1"), all("all");
  queue.Push({"ALL", "event", false});
  queue.Push({"all", "no event", false});
  queue.Start();
  EXPECT_EQ(ui.Next(), "event");
  EXPECT_EQ(cli.Next(), "event");
  EXPECT_EQ(all.Next(), "no event");
  queue.Stop();
  names.clear();
  EXPECT_EQ(ui.Next(0s), "nothing");
}

// A user interface that hangs must not keep the service from ending.
TEST(ReplyQueue, StopsBehindASilentPort) {
  Answers answers;
  InterfacePort ui("TalUI");
  Refuse("TalUI", "-1", "always");
  for (int i = 0; i < 100; ++i) answers.queue.Push({"TalUI", "never", true});
  answers.queue.Stop();
  EXPECT_EQ(ui.Next(0s), "nothing");
}
