// The frame of the system's programs, tried with `sleep`.
#include <gtest/gtest.h>

#include <cstdio>

#include "mac/control/control.h"
#include "mac/machine/places.h"

namespace {

struct Ended {
  int status;
  std::string output;
};

Ended Sh(const std::string& text) {
  Ended ended;
  FILE* pipe = popen(text.c_str(), "r");
  // An int keeps the byte FF apart from EOF, which the bytes test below needs.
  for (int c; (c = fgetc(pipe)) != EOF;) ended.output += static_cast<char>(c);
  ended.status = pclose(pipe);
  return ended;
}

}  // namespace

TEST(Programs, EndAsTheFaultSays) {
  mac::control::TestMachine mac;
  const std::string sleep = std::string(mac::machine::kProgramLinks) + "/bin/sleep ";
  mac::control::Run({"clock", "speed", "1000"});
  EXPECT_EQ(Sh(sleep + "1").status, 0);
  // The fault names the argument 2, so `sleep 1` stays as it was; chatter=4 puts four dots before
  // the output.
  mac::control::Run({"fault", "program", "sleep", "2", "output=a b", "status=3", "chatter=4"});
  EXPECT_EQ(Sh(sleep + "1").output, "");
  Ended faulty = Sh(sleep + "2");
  EXPECT_EQ(faulty.output, "....a b");
  EXPECT_EQ(WEXITSTATUS(faulty.status), 3);
  mac::control::Run({"fault", "program", "sleep", "bytes=FF00"});
  // The length is given because the text holds a zero byte.
  EXPECT_EQ(Sh(sleep + "2").output, std::string("\xFF\0", 2));
  mac::control::Run({"fault", "program", "sleep", "signal=9"});
  // The shell may turn the signal into an exit code, so just failure is asked for.
  EXPECT_NE(Sh(sleep + "2").status, 0);
}
