/*
 * Checks three questions put to a modelled Mac: which power-off events there were, whether the
 * processor is busy and which version is installed. The fixture sets time zone and clock, and each
 * test then supplies the answers through played program output, settings or files in the product
 * folder. The power-off question keeps marks in files between calls, so the order matters: the
 * first call only sets the starting point, and the next tells what came after it.
 */
#include "Dev/BL/TELEMETRY/host_probes.h"

#include <cstdlib>
#include <fstream>

#include "tests/logic/telemetry/reporting.h"

using OSAL::FitUtilsImplMac;

namespace {

class HostProbes : control::TestMachine, protected Installed, public testing::Test {
 protected:
  HostProbes() : TestMachine({"system"}) {
    // The login records and the expected events are in local time, so the zone of the computer
    // that runs the test mustn't count.
    setenv("TZ", "America/New_York", 1);
    control::SetClock(mac::Time(std::chrono::seconds(1719835200)));  // 2024-07-01, 8 o'clock there
  }
};

}  // namespace

TEST_F(HostProbes, PowerOffEventsAreThoseSinceTheLastTime) {
  Write("FITStartUpData", "");
  EXPECT_EQ(JsonText(FitUtilsImplMac::CollectPowerOffRetentionValues()), "[]\n");
  // The first collection is at 8:00, the mark at 9:00 and the second collection at 10:00. So the
  // login at 7:59 is left out, the one at 8:01 counts, and the mark itself becomes the "S" event.
  control::AdvanceClock(1h);
  OSAL::SystemUtilsImplMac::MarkLastUpTime();
  control::AdvanceClock(1h);
  // The login records have no year. The first three are older than the last collection: two of them
  // are last year's.
  Fault({"program", "last", "reboot"},
        {"output=reboot    ~                         Mon Dec 30 09:12\n"
         "reboot    ~                         Sun Jul  2 09:12\n"
         "reboot    ~                         Mon Jul  1 07:59\n"
         "reboot    ~                         Mon Jul  1 08:01\n"
         "reboot    ~                         Mon Foo  1 08:02\n"
         "reboot\n\nwtmp begins Mon Jan 1 00:00\n"});
  Fault({"program", "last", "shutdown"},
        {"output=shutdown  ~                         Mon Jul  1 09:30\n"});
  EXPECT_EQ(JsonText(FitUtilsImplMac::CollectPowerOffRetentionValues()),
            R"([{"event":"CE","event_timestamp":"2024-7-1T8:1:0"},)"
            R"({"event":"CE","event_timestamp":"2024-7-1T9:30:0"},)"
            R"({"event":"S","event_timestamp":"2024-7-1T9:0:0"}])"
            "\n");
  EXPECT_EQ(Read("FITStartUpData"), "-");

  // A damaged mark is renewed.
  Write("FT", "7 bytes");
  // A mark has eight bytes. One of seven gives no events, but is written anew for the next time.
  EXPECT_EQ(FitUtilsImplMac::CollectPowerOffRetentionValues().size(), 0u);
  EXPECT_EQ(Read("FT").size(), 8u);
}

TEST_F(HostProbes, SixBusySamplesOfTenMakeAHighLoad) {
  control::SetClockSpeed(50);
  const Waits waits;
  // Each sample takes two looks.
  const auto isHigh = [&](int busy, int load) {
    std::string loads = "[0";
    // Looks 2n and 2n + 1 belong to sample n; the very first look is the 0 already in the text.
    // With busy = 6, looks 1 to 11 get the load.
    for (int i = 1; i < 20; ++i) loads += i / 2 < busy ? "," + std::to_string(load) : ",0";
    control::Run({"set", "cpu.load", loads + "]"});
    return FitUtilsImplMac::CheckIsCPULoadHigh(waits);
  };
  EXPECT_FALSE(isHigh(5, 100));
  EXPECT_TRUE(isHigh(6, 100));
  // Ten samples at 50 aren't busy ones, so the bound for a single sample isn't below 50.
  EXPECT_FALSE(isHigh(10, 50));
  control::Run({"set", "cpu.load", "still"});
  EXPECT_FALSE(FitUtilsImplMac::CheckIsCPULoadHigh(waits));
}

TEST_F(HostProbes, TheVersionIsTheInstalledApplications) {
  EXPECT_EQ(FitUtilsImplMac::GetTalveronVersionNum(), "");
  const fs::path application = product / "OrvendaTalveron.app";
  // The unnamed stream is closed at the end of this statement, so the text is in the file before
  // the version is asked for.
  std::ofstream(application / "Contents/Info.plist")
      << R"(<plist version="1.0"><dict><key>CFBundleShortVersionString</key>)"
         "<string>8.3.0</string></dict></plist>";
  EXPECT_EQ(FitUtilsImplMac::GetTalveronVersionNum(), "8.3.0");
}
