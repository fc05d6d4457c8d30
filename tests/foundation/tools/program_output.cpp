#include "Dev/Foun/program_output.h"

#include <gtest/gtest.h>

#include <future>

#include "mac/control/control.h"

TEST(ProgramOutput, OnlyOfAProgramThatSucceedsInTime) {
  const mac::control::TestMachine machine;
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "printf '%s' \"$1\"", "sh", "a  $b"}), "a  $b");
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "echo lost; exit 3"}), std::nullopt);
  EXPECT_EQ(ProgramOutput("/usr/bin/missing", {}), std::nullopt);
}

// The first caller waits, the next ones don't.
TEST(ProgramOutput, AProgramThatHangsIsLeftAloneForAMinute) {
  const mac::control::TestMachine machine;
  mac::control::SetClockSpeed(100);
  const auto lasts = [&](const std::string& what) {
    const auto begun = std::chrono::steady_clock::now();
    EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "echo lost; sleep 3600"}, what), std::nullopt);
    return std::chrono::steady_clock::now() - begun > std::chrono::seconds(1);
  };
  EXPECT_TRUE(lasts("disk4"));
  mac::control::SetClockSpeed(1);
  EXPECT_FALSE(lasts("disk4"));
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "echo other"}, "disk5"), "other\n");
  mac::control::AdvanceClock(std::chrono::minutes(1));
  mac::control::SetClockSpeed(100);
  EXPECT_TRUE(lasts("disk4"));
  for (int i : {1, 2}) EXPECT_TRUE(lasts("")) << "an order is always tried, " << i;
}

// Whoever begins later has waited for less than a minute by then.
TEST(ProgramOutput, AllWhoWaitForTheSameGiveUpTogether) {
  const mac::control::TestMachine machine;
  const auto ask = [] {
    const size_t before = mac::control::Records("start").size();
    auto answer = std::async(std::launch::async, ProgramOutput, "/bin/sh",
                             std::vector<std::string>{"-c", "sleep 3600"}, "disk4");
    while (mac::control::Records("start").size() == before) std::this_thread::yield();
    return answer;
  };
  auto first = ask();
  mac::control::AdvanceClock(std::chrono::seconds(40));
  auto second = ask();
  mac::control::AdvanceClock(std::chrono::seconds(20));
  EXPECT_EQ(first.get(), std::nullopt);
  EXPECT_EQ(second.wait_for(std::chrono::seconds(30)), std::future_status::ready);
}
