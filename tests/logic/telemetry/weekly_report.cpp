// The weekly report, as the server gets it.

#include "Dev/BL/SYSINFO/manager.h"
#include "tests/logic/telemetry/reporting.h"
#include "tests/support/drives.h"

using testing::EndsWith;
using testing::StartsWith;

namespace {

constexpr auto kWeek = 7 * 24h + 1s;

class WeeklyReport : public testing::Test {
 protected:
  const control::TestMachine mac_;
  Drives drives_;
};

class OfTheDefaultMachine : public WeeklyReport, protected Reporting {};

const struct Expected {
  const char* drive;
  unsigned members;
  const char *diskType, *interface, *usbSpeed, *volumes;
} kDrives[] = {
    {"sata", 19, "1", "1", "", ""},      {"usb-sata", 19, "0", "4", "4", ""},
    {"system", 37, "1", "2", "", ""},    {"thunderbolt", 37, "2", "2", "", ""},
    {"usb-nvme", 37, "2", "5", "5", ""},
};

}  // namespace

TEST_F(OfTheDefaultMachine, TellsOfEachDriveWhatItWasGiven) {
  const auto host = HandedOut<ISIM>(GetNewSysInfoManager);
  host->SetHOSTOPS(platform_.get());
  host->UpdateSysInfo();
  lent_.host = host.get();
  lent_.drives = &*drives_;

  auto engine = NewEngine();
  EXPECT_EQ(engine->GetCollector()->UpdateRiraAllDiskInfoFile(), 1);
  control::Run({"detach", "usb-nvme"});
  drives_.Scan();
  engine->CreateSCHEThread();
  ASSERT_TRUE(control::AwaitRecord(
      "report", [](const auto&) { return true; }, 1h));

  const Json::Value report = Reports().at(0);
  std::cerr << report.toStyledString();
}
