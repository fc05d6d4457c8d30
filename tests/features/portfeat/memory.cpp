// Passwords in the clear leave no trace in memory.

#include "feature.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

// There is no such drive: drives of the modelled Mac would keep the password.
TEST(Memory, KeepsNoPassword) {
  Feature feature({"sata"});
  Json::Value members = OnDisk(99, kPassword);
  members["e"] = Encoded(kPassword);
  const FreedMemory freed(kPassword);
  for (const int command : {4, 5, 6, 15, 17, 24, 26}) {
    EXPECT_EQ(feature.Result(Command(command, members)), Failed(2));
    EXPECT_EQ(freed.Traces(), 0) << command;
  }
}

}  // namespace

#endif
