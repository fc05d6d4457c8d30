// The weekly report of the default machine, as the server gets it.

#include "Dev/BL/SYSINFO/manager.h"
#include "tests/logic/telemetry/reporting.h"
#include "tests/support/drives.h"

using testing::EndsWith;
using testing::HasSubstr;

namespace {

// The machine comes first because the drives are found on it.
struct DefaultMachine {
  const control::TestMachine mac;
  Drives drives;
};

class WeeklyReport : DefaultMachine, protected Reporting, public testing::Test {
 protected:
  WeeklyReport() {
    host_->SetHOSTOPS(platform_.get());
    host_->UpdateSysInfo();
    host_->UpdateSysInfoForUPPLC_NoneDevice();
    lent_.host = host_.get();
    // Only lent: `drives` and `host_` stay the owners. The tests keep their engine in a local
    // variable, so it's gone before either of them.
    lent_.drives = &*drives;
  }

  // The new scan is needed so that the lent list, too, no longer has the drive.
  void Detach(const std::string& drive) {
    control::Run({"detach", drive});
    drives.Scan();
  }

 private:
  const Owned<ISIM> host_ = HandedOut<ISIM>(GetNewSysInfoManager);
};

// In the report's order.
const struct Expected {
  const char* drive;
  // The size of the whole record, 19 for the two SATA drives and 37 for the others. It catches a
  // member that was added or lost, which the comparisons by name would miss.
  unsigned members;
  // Only what sets this drive apart. The values that can be worked out from the machine's own
  // description are compared in `ExpectDrive`.
  std::map<std::string, std::string> special;
} kDrives[] = {
    {"sata", 19, {{"DiskType", "1"}, {"InterfaceType", "1"}, {"SATAMode", "3"}}},
    {"usb-sata", 19, {{"DiskType", "0"}, {"InterfaceType", "4"}, {"USB_SPEED", "4"}}},
    {"system",
     37,
     {{"DiskType", "1"},
      {"InterfaceType", "2"},
      {"IsOsDisk", "true"},
      {"PCICurLinkSpeed", "8.000000"},
      {"PCICurLinkWidth", "32.000000"},
      {"AdvPCIDriveCurLinkWidth", "4.000000"},
      {"MaxPowerLeveling", "-1"}}},
    {"thunderbolt", 37, {{"DiskType", "2"}, {"InterfaceType", "2"}, {"USB_SPEED", ""}}},
    {"usb-nvme", 37, {{"DiskType", "2"}, {"InterfaceType", "5"}, {"USB_SPEED", "5"}}},
};

void ExpectDrive(const Json::Value& record, const Expected& expected) {
  SCOPED_TRACE(expected.drive);
  // The expected values come from the played machine itself, so a change to its drives needs no
  // change here.
  const mac::Value given = control::Run({"drive", expected.drive})["options"];
  EXPECT_EQ(record.size(), expected.members);
  EXPECT_EQ(record["SerialNumber"].asString(), given["serial"].asString());
  EXPECT_EQ(record["FirmwareVersion"].asString(), given["firmware"].asString());
  // The report may leave out the beginning of the model's name, so it's the machine's name that
  // has to end with the reported one.
  EXPECT_THAT(given["model"].asString(), EndsWith(record["ModelName"].asString()));
  // The machine counts sectors of 512 bytes, the report bytes: 1000 sectors would be "512000".
  EXPECT_EQ(record["DiskCapacity"].asString(),
            std::to_string(std::stoull(given["sectors"].asString()) * 512));
  EXPECT_THAT(record["SmartInfo"].asString(), HasSubstr("Raw Data"));
  EXPECT_THAT(record["VolInfo"].asString(), EndsWith("|"));
  EXPECT_EQ(record["BYPASS"].asString(), "BLOCK");
  // A missing member reads as null, and null as "". So an expected "" is also met by a member that
  // isn't there, and only the count above tells the difference.
  for (const auto& [name, value] : expected.special) EXPECT_EQ(record[name].asString(), value);
}

}  // namespace

TEST_F(WeeklyReport, TellsOfHostAndDrivesWhatTheyAre) {
  auto engine = NewEngine();
  // Notes all five drives while they're attached. The one detached next must still be in the
  // report, as the last of them.
  EXPECT_EQ(engine->GetCollector()->UpdateRiraAllDiskInfoFile(), 1);
  Detach("usb-nvme");
  engine->CreateSCHEThread();
  ASSERT_TRUE(control::AwaitRecord(
      "report", [](const auto&) { return true; }, 1h));

  const Json::Value report = Reports().at(0);
  const Json::Value& records = report["smartAttributeInformation"];
  // An assertion, since the loop takes its index from the records and mustn't run past the end of
  // `kDrives`.
  ASSERT_EQ(records.size(), std::size(kDrives));
  for (unsigned i = 0; i < records.size(); ++i) ExpectDrive(records[i], kDrives[i]);

  // The host's part is JSON text within a JSON string, so it has to be parsed a second time.
  const Json::Value host = *ParseJson(report["systemInformation"].asString());
  EXPECT_EQ(host["OS"]["Name"], "Sonoma");
  EXPECT_EQ(host["CPU"]["Name"], "Example CPU @ 2.60GHz");
  EXPECT_EQ(host["Memory"]["Physical"], "16.000 GB");
  EXPECT_EQ(host["MotherBoard"]["Manufacturer"], "Example Computer");
  EXPECT_EQ(host["Display"]["Adapters"][0]["Chipset"], "Example Graphics");
  EXPECT_TRUE(host["Storage"].isNull());
}

TEST_F(WeeklyReport, ForgetsADriveOnceItIsStored) {
  auto engine = NewEngine();
  // Sends a report now, whatever the week says, and counts the drives in it.
  const auto drivesInNextReport = [&] {
    EXPECT_EQ(engine->SendFITImmediately(), 1);
    return Reports().back()["smartAttributeInformation"].size();
  };
  engine->GetCollector()->UpdateRiraAllDiskInfoFile();
  Detach("usb-nvme");
  // While there is no room for the report, the drive is remembered.
  fs::create_directory(installed_.product / "smartData");
  // A directory bears the name of the file, so the report can't be written and the result is
  // something other than 1.
  EXPECT_NE(engine->GetCollector()->UpdateSMARTInfoFromFile(), 1);
  fs::remove(installed_.product / "smartData");
  // Four attached drives and the remembered one. Now that this report has been stored, the next
  // has only the four.
  EXPECT_EQ(drivesInNextReport(), 5u);
  EXPECT_EQ(drivesInNextReport(), 4u);

  // What was attached at the last report needs no update to be remembered.
  Detach("thunderbolt");
  // Three are still attached and the thunderbolt drive is remembered from the last report. One
  // report later it's forgotten.
  EXPECT_EQ(drivesInNextReport(), 4u);
  EXPECT_EQ(drivesInNextReport(), 3u);
}
