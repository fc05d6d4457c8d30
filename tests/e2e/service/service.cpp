// The product as its user has it: installed, started, pulled at, killed, and without its servers.

#include <gmock/gmock.h>
#include <signal.h>

#include <regex>

#include "Dev/Pres/TalSVCLib/message.h"
#include "mac/host.h"
#include "mac/machine/machine.h"
#include "tests/support/server.h"
#include "tests/support/user_interfaces.h"

using namespace std::chrono_literals;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

class Installed : public testing::Test {
 protected:
  Installed() { control::Install(ProductFile("../.."), true); }

  mac::NSTask Start(const std::map<std::string, std::string>& environment = {}) const {
    mac::NSTask service;
    service.launchPath =
        support_ +
        "/OrvendaTalveron.app/Contents/Service/OrvendaTalveronSVC.app/Contents/MacOS/"
        "OrvendaTalveronSVC";
    service.environment = environment;
    EXPECT_TRUE(service.launch()) << service.launchError();
    return service;
  }

  // The answers are for the application.
  static void RegisterApplication() {
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
    MsgXPort request, reply;
    request.Set(
        R"({"to":"SVC","from":"TalUI","cmd":"registerName","params":{"uiMsgServerName":"TalUI"}})");
    EXPECT_TRUE(MsgXPortClient("TalSVC").Say(request, reply));
  }

  static std::string Ask(const std::string& command) {
    const Ended asked = TalCLI({R"({"to":"SVC","cmd":")" + command + R"("})"});
    EXPECT_EQ(asked.status, 0) << command << ": " << asked.errors;
    return asked.output;
  }

  // What a person sees first, once the scan has ended. Drives that come back may be other disks.
  static std::string Overview() {
    const Ended shown = TalCLI();
    EXPECT_EQ(shown.status, 0) << shown.errors;
    return std::regex_replace(shown.output, std::regex("\\(disk[0-9]+"), "(disk");
  }

  static void AwaitInSystemLog(const std::string& text) {
    const std::string log = mac::machine::Folder() + "/log/system.log";
    while (ReadWholeFile(log).value_or("").find(text) == std::string::npos)
      std::this_thread::sleep_for(10ms);
  }

  const control::TestMachine mac_{{"system", "usb-nvme"}};
  const std::string support_ =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
  Servers servers_;
  mac::NSTask application_ = DesktopApplication();
};

}  // namespace

// The policy server falls silent in the middle of the first scan, and is back for the next one.
TEST_F(Installed, ShowsEveryDriveWithWhatItCan) {
  Macctl("fault server T2 silent");
  mac::NSTask service = Start();
  RegisterApplication();
  while (servers_.Requests("T2").empty()) std::this_thread::sleep_for(10ms);
  kill(service.processIdentifier(), SIGUSR1);
  AwaitInSystemLog("HandleSVCGracefulExit");
  EXPECT_THAT(Ask("queryState"), HasSubstr("blockingOpInProgress")) << "it doesn't end in a scan";
  Macctl("fault off");
  servers_.Stop();
  EXPECT_THAT(Overview(), HasSubstr("Orvenda SSD 901 (disk, the system's)"));

  servers_.Start();
  Ask("refresh");
  const std::string all = Overview();
  EXPECT_THAT(all, ContainsRegex("Ruvask [^\n]*\n[^\n]*firmware RUV00101, 8.6 GB[^\n]*\n"
                                 "  features: [^\n]*portable drives[^\n]*\n"
                                 "  update: firmware RUV00101 to RUV00102"));
  Macctl("detach usb-nvme");
  Ask("refresh");
  EXPECT_THAT(Overview(), Not(HasSubstr("Ruvask")));
  Macctl("attach usb-nvme");
  Ask("refresh");
  EXPECT_EQ(Overview(), all);

  kill(service.processIdentifier(), SIGUSR1);
  EXPECT_TRUE(service.waitUntilExit(30s));
  EXPECT_EQ(service.terminationStatus(), 0);
  EXPECT_TRUE(application_.waitUntilExit(30s)) << "it is told to exit";
}

// Killed while it stores what it has learnt, at first of the drives, then of the server.
TEST_F(Installed, KeepsWhatItKnows) {
  for (const char* call : {"rename:3", "rename:1"}) {
    mac::NSTask cutOff = Start({{"LD_PRELOAD", FILE_FAULTS},
                                {"MAC_FILE_FAULT", call + (":kill:" + support_)},
                                {"ASAN_OPTIONS", "verify_asan_link_order=0"}});
    EXPECT_TRUE(cutOff.waitUntilExit(30s)) << call;
    EXPECT_EQ(cutOff.terminationStatus(), SIGKILL) << call;
  }
  mac::NSTask service = Start();
  const std::string all = Overview();
  EXPECT_THAT(all, HasSubstr("portable drives"));
  service.endGroup();

  servers_.Stop();
  service = Start();
  EXPECT_EQ(Overview(), all);
  service.endGroup();
}
