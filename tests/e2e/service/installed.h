// The product as its user has it: installed with copies of all its files, beside the maker's
// servers and both user interfaces.

#pragma once

#include "mac/host.h"
#include "mac/machine/machine.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"
#include "tests/support/users.h"

class Installed : public testing::Test {
 protected:
  Installed() { control::Install(ProductFile("../.."), true); }

  mac::NSTask Start(const std::map<std::string, std::string>& environment = {}) const {
    mac::NSTask service;
    service.launchPath = support_ + "/OrvendaTalveron.app/Contents/Service/" + kServiceProgram;
    service.environment = environment;
    EXPECT_TRUE(service.launch()) << service.launchError();
    return service;
  }

  static std::string AnswerTo(const std::string& command) {
    const Ended asked = TalCLI(R"({"to":"SVC","cmd":")" + command + R"("})");
    EXPECT_EQ(asked.status, 0) << command << ": " << asked.errors;
    return asked.output;
  }

  // What a person sees first, once the scan has ended.
  static std::string Overview() {
    const Ended shown = TalCLI();
    EXPECT_EQ(shown.status, 0) << shown.errors;
    return shown.output;
  }

  static void AwaitInSystemLog(const std::string& text) {
    const std::string log = mac::machine::Folder() + "/log/system.log";
    while (ReadWholeFile(log).value_or("").find(text) == std::string::npos)
      std::this_thread::sleep_for(10ms);
  }

  const control::TestMachine mac_{{"system", "usb-nvme"}};
  const AnyUser user_;
  const std::string support_ =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
  Servers servers_;
  mac::NSTask application_ = DesktopApplication();
};
