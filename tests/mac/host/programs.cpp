// The system's programs, started as the product starts them.

#include "tests/support/programs.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "mac/control/control.h"
#include "mac/host.h"
#include "mac/machine/machine.h"

TEST(SystemPrograms, PrintWhatCallersRead) {
  mac::control::TestMachine machine;
  const struct {
    const char* program;
    std::vector<std::string> arguments;
    int status;
    const char* output;
  } kCases[] = {
      {"sw_vers", {"-productVersion"}, 0, "14.5\n"},
      {"/usr/bin/sw_vers", {"-buildVersion"}, 0, "23X001\n"},
      {"arch", {}, 0, "i386\n"},
      {"defaults", {"read", "-g", "AppleInterfaceStyle"}, 1, ""},
      {"/usr/sbin/ipconfig", {"getoption", "en0", "router"}, 0, "192.0.2.1\n"},
      {"/usr/sbin/ipconfig", {"getoption", "en7", "router"}, 1, ""},
      {"/usr/bin/open", {"/nowhere"}, 1, ""},
      {"/usr/bin/killall", {"nobody"}, 1, ""},
      {"trimforce", {"enable"}, 1, ""},
      {"sw_vers", {"-wrong"}, 64, ""},
      {"pgrep", {"-q", "OrvendaTalveron"}, 127, ""},
  };
  for (const auto& expected : kCases) {
    Ended result = Started(expected.program, expected.arguments);
    EXPECT_EQ(result.status, expected.status) << expected.program;
    EXPECT_EQ(result.output, expected.output) << expected.program;
  }
}

TEST(SystemPrograms, ProfilerGroupsItsLines) {
  mac::control::TestMachine machine;
  EXPECT_EQ(mac::ShellOutput("system_profiler SPHardwareDataType | grep \"Hardware UUID\" | "
                             "cut -d ':' -f 2- | awk '{print $1}' | tr -d '\\n'"),
            "D15C0000-0000-4000-8000-0000C0FFEE01");
  std::string memory = Started("system_profiler", {"SPMemoryDataType"}).output;
  EXPECT_NE(memory.find("Size: 8 GB\n"), std::string::npos) << memory;
  Macctl("set memory.slots []");
  memory = Started("system_profiler", {"SPMemoryDataType"}).output;
  EXPECT_NE(memory.find("Memory: 16 GB\n"), std::string::npos) << memory;
}

TEST(SystemPrograms, UsbBusesMovedWithMacOs26) {
  mac::control::TestMachine machine;
  auto buses = [](const std::string& type) {
    return mac::machine::FromJson(Started("system_profiler", {type, "-json"}).output)[type].size();
  };
  EXPECT_EQ(buses("SPUSBHostDataType"), 0u);
  EXPECT_EQ(buses("SPUSBDataType"), 2u);
  Macctl("set os.version 26.0");
  EXPECT_EQ(buses("SPUSBHostDataType"), 2u);
  EXPECT_NE(Started("system_profiler", {"SPUSBDataType", "-xml"}).output.find("_items"),
            std::string::npos);
}

TEST(SystemPrograms, LastListsTheMachinesBoots) {
  mac::control::TestMachine machine;
  setenv("TZ", "UTC", 1);
  mac::control::Run(
      {"set", "boots",
       R"([{"name":"reboot","time":1709629920},{"name":"shutdown","time":1709630000}])"});
  EXPECT_EQ(
      Started("/usr/bin/last", {"reboot"}).output,
      "reboot    ~                         Tue Mar  5 09:12\n\nwtmp begins Tue Mar  5 09:12\n");
  mac::control::Reboot();
  std::string boots = Started("/usr/bin/last", {"reboot"}).output;
  EXPECT_EQ(std::count(boots.begin(), boots.end(), '~'), 2) << boots;
}

TEST(Launchctl, RunsAJobUntilItIsUnloaded) {
  mac::control::TestMachine machine;
  std::string list = *mac::UserDirectory(mac::Directory::kLibrary) + "/job.plist";
  std::filesystem::create_directories(std::filesystem::path(list).parent_path());
  EXPECT_EQ(Started("/bin/launchctl", {"load", list}).status, 1) << "no such file";
  std::ofstream(list) << mac::CFPropertyListCreateData(
      mac::Value::dictionary({{"Label", "com.example.job"},
                              {"ProgramArguments", mac::Value::array({"/bin/sleep", "1000"})},
                              {"RunAtLoad", true}}));
  EXPECT_EQ(Started("/bin/launchctl", {"list", "com.example.job"}).status, 113);
  EXPECT_EQ(Started("/bin/launchctl", {"load", list}).status, 0);
  std::optional<pid_t> job = mac::FindProgram("sleep");
  ASSERT_TRUE(job);
  EXPECT_EQ(Started("/bin/launchctl", {"load", list}).status, 0) << "loaded already";
  EXPECT_EQ(mac::ShellOutput("launchctl list | grep com.example.job"),
            std::to_string(*job) + "\t0\tcom.example.job\n");

  EXPECT_EQ(Started("/bin/launchctl", {"unload", list}).status, 0);
  EXPECT_EQ(mac::FindProgram("sleep"), std::nullopt) << "gone when the command returns";
  EXPECT_EQ(Started("/bin/launchctl", {"list", "com.example.job"}).status, 113);
}

TEST(Launchctl, GivesAJobTheTimeToEndThatItsListSays) {
  mac::control::TestMachine machine;
  mac::control::SetClockSpeed(10);
  const std::string folder = *mac::UserDirectory(mac::Directory::kLibrary),
                    list = folder + "/plist";
  std::filesystem::create_directories(folder);
  const std::string script = "cd '" + folder + "'; trap '' TERM; >begun; sleep 40; >done";
  std::ofstream(list) << mac::CFPropertyListCreateData(
      mac::Value::dictionary({{"Label", "com.example.job"},
                              {"ProgramArguments", mac::Value::array({"/bin/bash", "-c", script})},
                              {"RunAtLoad", true},
                              {"ExitTimeOut", 200}}));
  Started("/bin/launchctl", {"load", list});
  while (!std::filesystem::exists(folder + "/begun")) std::this_thread::yield();
  EXPECT_EQ(Started("/bin/launchctl", {"unload", list}).status, 0);
  EXPECT_TRUE(std::filesystem::exists(folder + "/done"));
}

TEST(Launchctl, PrintsDisabledServices) {
  mac::control::TestMachine machine;
  Macctl("set launch.disabled.com.orvenda.talveronapp disabled");
  EXPECT_EQ(Started("/bin/launchctl", {"print-disabled", "user/501"}).output,
            "disabled services = {\n\t\"com.orvenda.talveronapp\" => disabled\n}\n");
}

TEST(Install, PutsTheApplicationIntoTheUsersHome) {
  mac::control::TestMachine machine;
  std::string built = std::string(getenv("MAC_MACHINE")) + "/root/OrvendaTalveron.app";
  std::filesystem::create_directories(built + "/Contents/Service/Tests");
  std::ofstream(built + "/Contents/Service/file") << "x";
  std::filesystem::path installed = *mac::UserDirectory(mac::Directory::kApplicationSupport) +
                                    "/Orvenda/Orvenda Talveron/OrvendaTalveron.app";
  for (bool copy : {false, true}) {
    mac::control::Install(built + "/", copy);
    EXPECT_EQ(std::filesystem::is_symlink(installed / "contents/Service/file"), !copy);
    EXPECT_FALSE(std::filesystem::exists(installed / "Contents/Service/Tests"));
  }
  EXPECT_FALSE(std::filesystem::exists(built + "/contents")) << "what was built stays as it is";
  EXPECT_EQ(mac::ShellOutput("ls ~/Library/LaunchAgents"), "com.orvenda.talveronsvc.plist\n");
}
