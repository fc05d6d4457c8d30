// The product as its user has it: installed, started, pulled at, killed, and without its servers.

#include <gmock/gmock.h>

#include "mac/bundle.h"
#include "outside/talpack/packages.h"
#include "tests/e2e/service/installed.h"
#include "tests/support/file_faults.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// The policy server falls silent in the middle of the first scan, and is back for the next one.
TEST_F(Installed, ShowsEveryDriveWithWhatItCan) {
  Macctl("fault server T2 silent");
  mac::NSTask service = Start();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  while (servers_.Requests("T2").empty()) std::this_thread::sleep_for(10ms);
  kill(service.processIdentifier(), SIGUSR1);
  AwaitInSystemLog("HandleSVCGracefulExit");
  EXPECT_THAT(AnswerTo("queryState"), HasSubstr("blockingOpInProgress"))
      << "it doesn't end in a scan";
  Macctl("fault off");
  servers_.Stop();
  EXPECT_THAT(Overview(), HasSubstr("Ruvask")) << "all drives are there";

  servers_.Start();
  Macctl("detach usb-nvme");
  AnswerTo("refresh");
  EXPECT_THAT(Overview(), Not(HasSubstr("Ruvask")));
  Macctl("attach usb-nvme");
  AnswerTo("refresh");
  EXPECT_THAT(Overview(),
              ContainsRegex("Orvenda Portable SSD Ruvask \\(disk[0-9]+\\)\n"
                            "  DISK_INDEX 1, serial [^\n]*, 8.6 GB, 38 Celsius, health good\n"
                            "  features: home dashboard, [^\n]*portable drives[^\n]*\n"
                            "  update: firmware RUV00101 to RUV00102"));

  kill(service.processIdentifier(), SIGUSR1);
  EXPECT_EQ(StatusOf(service), 0);
  EXPECT_EQ(StatusOf(application_), 0) << "it is told to exit";
}

// The client sees to it that the desktop application is registered: when the last interface leaves,
// all long work ends.
TEST_F(Installed, LetsAFeatureBeUsedByHand) {
  mac::NSTask service = Start();
  const auto use = [](const std::string& feature, const std::string& command) {
    return Started(ProductFile("Tools/TalCLI/bin/TalCLI"), {feature, command});
  };
  control::SetClockSpeed(20);
  const Ended used = use("GF", R"({"CMD_TYPE":1,"TARGET_ACTIVITY":3})");
  EXPECT_EQ(used.status, 0) << used.errors;
  EXPECT_THAT(used.output, ContainsRegex("^\\{[^\n]*\"TRY_UPDATE\":1[^\n]*\\}\n$"));
  EXPECT_EQ(use("GF", "").status, 0) << "a refusal";
  EXPECT_EQ(use("NOTHING", "{}").status, 1);
  EXPECT_THAT(AnswerTo("queryState"), HasSubstr("idle"));
  EXPECT_EQ(Heard("result").at(0)["param"]["result"], "Ok") << "the desktop application stays";
  service.endGroup();
}

// Killed while it stores what it has learnt, of the drives and then of the server, which is gone
// later.
TEST_F(Installed, KeepsWhatItKnows) {
  for (const char* call : {"rename:3", "rename:1"}) {
    mac::NSTask cutOff = Start(FileFaultIn(FILE_FAULTS, call + (":kill:" + support_ + "/Config")));
    EXPECT_EQ(StatusOf(cutOff), SIGKILL) << call;
  }
  servers_.Stop();
  mac::NSTask service = Start();
  EXPECT_THAT(Overview(), ContainsRegex("features: home dashboard, [^\n]*portable drives"));
  service.endGroup();
}

// Its own module is what shows the drives' health, and it keeps their temperatures meanwhile.
TEST_F(Installed, ReplacesTheDashboardThatRuns) {
  MakePackage(servers_.catalogue, "HOME", {{"version", "99.0.0"}});
  mac::NSTask service = Start();
  const std::string before = Overview();
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  Ask("setDashHistOn_Req", R"("param":"on")");
  Ask("doUpdate_Feat", R"("param":"HOME")");
  EXPECT_EQ(Next("doUpdate_Feat_Result", 0)["result"], 1);

  const std::string own = mac::CodeVersion(ProductFile("libDASHFEAT.dylib"));
  EXPECT_EQ(Overview() + "  update: home dashboard " + own + " to 99.0.0\n", before);
  const std::string file =
      fs::canonical(support_ + "/OrvendaTalveron.app/Contents/Service/libDASHFEAT.dylib");
  EXPECT_EQ(mac::CodeVersion(file), "99.0.0");
  const std::string process = "/proc/" + std::to_string(service.processIdentifier());
  EXPECT_NE(ReadWholeFile(process + "/maps")->find(file + "\n"), std::string::npos) << "it runs";
  service.endGroup();
}
