// The frame of the system's programs, tried with `sleep`.
#include "tests/support/programs.h"

#include <gtest/gtest.h>

namespace {

Ended Sleep(const char* seconds) { return Started("/bin/sleep", {seconds}); }

}  // namespace

TEST(Programs, EndAsTheFaultSays) {
  mac::control::TestMachine mac;
  Macctl("clock speed 1000");
  EXPECT_EQ(Sleep("1").status, 0);
  // The fault is tied to the argument 2, so the next Sleep("1") still prints nothing, while
  // Sleep("2") prints four dots, then the output.
  mac::control::Run({"fault", "program", "sleep", "2", "output=a b", "status=3", "chatter=4"});
  EXPECT_EQ(Sleep("1").output, "");
  Ended faulty = Sleep("2");
  EXPECT_EQ(faulty.output, "....a b");
  EXPECT_EQ(faulty.status, 3);
  Macctl("fault program sleep bytes=FF00");
  // The length is given because a bare literal would end at the zero byte.
  EXPECT_EQ(Sleep("2").output, std::string("\xFF\0", 2));
  Macctl("fault program sleep signal=9");
  EXPECT_NE(Sleep("2").status, 0);
}
