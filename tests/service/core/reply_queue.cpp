// The order in which each user interface gets its messages, and how long they wait for it.

#include "Dev/App/TalveronSVC/reply_queue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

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

}  // namespace

TEST(ReplyQueue, ARegisteredPortIsMissedForTwoSecondsOnly) {
  Answers answers;
  answers.queue.Push({"TalUI", "early", false});
  answers.queue.Push({"ALL", "event", false});
  {
    InterfacePort ui("TalUI");
    EXPECT_EQ(ui.Next(), "early") << "the port came in time";
    EXPECT_EQ(ui.Next(), "event");
  }
  answers.queue.Push({"TalUI", "late", false});
  std::this_thread::sleep_for(100ms);
  control::AdvanceClock(2s);
  std::this_thread::sleep_for(100ms);
  InterfacePort ui("TalUI");
  answers.queue.Push({"TalUI", "next", false});
  EXPECT_EQ(ui.Next(), "next");
}

// A program that is suspended keeps what is meant for it, and nobody else waits.
TEST(ReplyQueue, ASilentPortHoldsUpItsOwnMessagesAlone) {
  control::TestMachine machine;
  ReplyQueue queue([] { return std::set<std::string>{"TalCLI-1", "TalUI"}; });
  InterfacePort ui("TalUI"), cli("TalCLI-1");
  Refuse("TalUI", "-1", "always");
  queue.Start();
  const std::string million(1'000'000, 'x');
  for (int i = 10; i < 30; ++i) queue.Push({"TalUI", std::to_string(i) + million, false});
  queue.Push({"ALL", "30", false});
  EXPECT_EQ(cli.Next(), "30");

  Macctl("fault off");
  std::string next = ui.Next();
  if (next < "14") next = ui.Next();  // that one was being sent when it was dropped
  for (int i = 14; i < 30; ++i, next = ui.Next()) EXPECT_EQ(next.substr(0, 2), std::to_string(i));
  EXPECT_EQ(next, "30");
  EXPECT_EQ(ui.Next(0s), "nothing");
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

// Anybody can ask in any name.
TEST(ReplyQueue, NamesLeaveNothingBehind) {
  Answers answers;
  InterfacePort ui("TalUI");
  const auto threads = [] {
    const std::filesystem::directory_iterator all("/proc/self/task");
    return std::distance(begin(all), end(all));
  };
  const auto before = threads();
  for (int i = 0; i < 300; ++i) answers.queue.Push({"stranger " + std::to_string(i), "", false});
  for (int i = 0; i < 1000 && threads() > before + 1; ++i) {
    answers.queue.Push({"TalUI", "next", false});
    EXPECT_EQ(ui.Next(), "next");
  }
  EXPECT_LE(threads(), before + 1);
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
