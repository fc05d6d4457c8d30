// The Mac is restarted, or the service ended, while a drive gets new firmware.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "outside/talpack/packages.h"
#include "tests/e2e/service/installed.h"

using testing::HasSubstr;

// One user has ordered the update, another one restarts.
TEST_F(Installed, WritesNoFirmwareWhileTheMacRestarts) {
  MakePackage(servers_.catalogue, "FWUP", {{"model", product::IdentityOf("system").model}});
  mac::NSTask service = Start();
  Overview();
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  const auto order = [] { Ask("doUpdate_FW", R"("param":[0])"); };
  const auto result = [](size_t known) { return Next("doUpdate_FW_Result", known)["result"][0]; };

  Macctl("fault server files trickle");
  Macctl("fault drive.nvme system match=11");  // the first write would fail, and take it away
  order();
  std::optional<pid_t> download;
  while (!(download = mac::FindProgram("filefetcher"))) std::this_thread::sleep_for(10ms);
  EXPECT_THAT(AnswerTo("doReboot"), HasSubstr("\"result\":1"));
  kill(*download, SIGKILL);  // the next attempt gets the file
  EXPECT_EQ(result(0), 7);
  EXPECT_EQ(Macctl("show faults").size(), 1u) << "nothing was written";

  // The user has kept an application open, and the Mac with it.
  Macctl("fault off");
  control::AdvanceClock(2min);
  order();
  EXPECT_EQ(result(1), 1);
  service.endGroup();
}

// As at a logout.
TEST_F(Installed, EndsWhenTheDriveHasItsFirmware) {
  const Json::Value offer =
      MakePackage(servers_.catalogue, "FWUP", {{"model", product::IdentityOf("system").model}});
  mac::NSTask service = Start();
  Overview();
  Macctl("fault drive.slow system match=11 seconds=3");  // the first write
  Ask("doUpdate_FW", R"("param":[0])");
  ASSERT_TRUE(Await([] { return Macctl("show faults").size() == 0; }));
  service.terminate();
  EXPECT_EQ(StatusOf(service), 0);
  control::Reboot();
  EXPECT_EQ(Macctl("drive system")["options"]["firmware"].asString(),
            offer["LATESTVER"].asString());
}
