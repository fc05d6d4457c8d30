// The PSID leaves no trace in memory but in the messages that carry it.

#include "Dev/Foun/texts.h"
#include "tests/features/revertfeat/feature.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

// The command has small letters, so capitals are the plug-in's own.
TEST(Memory, KeepsNoPsid) {
  ResetFeature host;
  const auto revert = [&, small = tp_strutils::LowerCase(host.psid)](unsigned disk) {
    host.Load();
    const std::string command = R"({"PR_CMD_TYPE":2,"PR_DISK_INDEX":)" + std::to_string(disk) +
                                R"(,"PR_PSID":")" + small + "\"}";
    EXPECT_EQ(host.feature->ProcessCmd(command.c_str()), 1);
  };
  {
    const FreedMemory freed(host.psid);
    revert(host.internal);
    host.feature = {};
    EXPECT_EQ(freed.Traces(), 0);
  }
  revert(host.portable);
  host.HearsUntil(host.psid);  // the image is asked for
  const FreedMemory freed(host.psid);
  host.feature = {};
  EXPECT_EQ(freed.Traces(), 0);
}

}  // namespace

#endif
