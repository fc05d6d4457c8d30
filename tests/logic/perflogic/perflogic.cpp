// Power settings reach the drive, and its refusal reaches the caller.

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

#include "Dev/BL/PERFLOGIC/manager.h"
#include "Dev/Foun/filesystem.h"
#include "mac/control/control.h"
#include "tests/logic/perflogic/played_power.h"

namespace {

class Power : public testing::Test {
 protected:
  Power() {
    logic_->SetZOR(&drive_, &drive_);
    logic_->SetDiskIndex(0);
  }
  ~Power() override { EXPECT_EQ(drive_.alive, 0); }

  const mac::control::TestMachine machine_;
  PlayedPower drive_;
  const Owned<IPERFLOGIC> logic_ = HandedOut<IPERFLOGIC>(GetNewPERFLOGIC);
};

// All that asks a drive, with the values that a caller starts from.
struct Values {
  bool enabled = false, supported = true;
  uint8_t level = 77;
};
const std::vector<std::function<bool(IPERFLOGIC&, Values&)>> kRequests = {
    [](IPERFLOGIC& logic, Values&) { return logic.RetrieveDiskInfo(); },
    [](IPERFLOGIC& logic, Values&) { return logic.DoDiskIdentify(); },
    [](IPERFLOGIC& logic, Values&) { return logic.DoEnableLPM(); },
    [](IPERFLOGIC& logic, Values& out) { return logic.IsLPMEnabled(out.enabled); },
    [](IPERFLOGIC& logic, Values&) { return logic.DoDisableLPM(); },
    [](IPERFLOGIC& logic, Values&) { return logic.SetMaxPower(2); },
    [](IPERFLOGIC& logic, Values& out) { return logic.GetMaxPower(out.level); },
    [](IPERFLOGIC& logic, Values& out) { return logic.GetPowerLevelingSupported(out.supported); }};

TEST_F(Power, ReachesTheDrive) {
  Values values;
  for (const auto& request : kRequests) EXPECT_TRUE(request(*logic_, values));
  EXPECT_EQ(drive_.asked, 8);
  EXPECT_TRUE(values.enabled);
  EXPECT_FALSE(drive_.lowPower);
  EXPECT_EQ(values.level, 2);
  EXPECT_TRUE(logic_->IsDiskSupportTrim() && logic_->IsDiskSecurityLocked());
}

TEST_F(Power, EveryFailureIsFalseAndChangesNothing) {
  const std::vector<std::function<void()>> failures = {
      [&] { drive_.answer = ZOR_FAILED; }, [&] { drive_.made = ZOR_FAILED; },
      [&] { drive_.drives = 0; }, [&] { logic_->SetZOR(&drive_, nullptr); }};
  for (const auto& fail : failures) {
    drive_.answer = drive_.made = ZOR_OK;
    drive_.drives = 1;
    fail();
    Values values;
    for (const auto& request : kRequests) EXPECT_FALSE(request(*logic_, values));
    EXPECT_EQ(values.level, 77);
    EXPECT_TRUE(values.supported);
    EXPECT_FALSE(logic_->IsDiskSupportTrim());
  }
}

TEST_F(Power, DriveWithoutLevelsSaysSo) {
  drive_.answer = 9;
  bool supported = true;
  EXPECT_TRUE(logic_->GetPowerLevelingSupported(supported));
  EXPECT_FALSE(supported);
  uint8_t level = 0;
  EXPECT_FALSE(logic_->GetMaxPower(level));
}

TEST_F(Power, RemovesItsOwnFile) {
  const std::filesystem::path volume = "/Volumes/power-" + std::to_string(getpid());
  std::filesystem::create_directories(volume.string() + ":");
  std::ofstream(volume.string() + "://Talveron_Tmp.tmp") << "file";
  EXPECT_TRUE(logic_->DeleteTempfiles(volume.wstring().c_str()));
  EXPECT_FALSE(logic_->DeleteTempfiles(volume.wstring().c_str()));
  EXPECT_TRUE(std::filesystem::remove(volume.string() + ":"));
}

}  // namespace
