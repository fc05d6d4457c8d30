#include "Dev/Foun/program_output.h"

#include <gtest/gtest.h>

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
}
