#include "Dev/Foun/program_output.h"

#include <gtest/gtest.h>

#include "mac/control/control.h"

TEST(ProgramOutput, OnlyOfAProgramThatSucceedsInTime) {
  const mac::control::TestMachine machine;
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "printf '%s' \"$1\"", "sh", "a  $b"}), "a  $b");
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "echo lost; exit 3"}), std::nullopt);
  EXPECT_EQ(ProgramOutput("/usr/bin/missing", {}), std::nullopt);

  mac::control::SetClockSpeed(100);
  EXPECT_EQ(ProgramOutput("/bin/sh", {"-c", "echo lost; sleep 3600"}, std::chrono::seconds(60)),
            std::nullopt);
}
