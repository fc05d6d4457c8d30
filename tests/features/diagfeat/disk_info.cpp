// What a user is told of a drive before he chooses a scan. Whole scans are in tests/e2e/diagnosis.

#include <gtest/gtest.h>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/json.h"
#include "mac/control/control.h"
#include "tests/support/feature_host.h"

namespace {

// The driver of an NVMe drive; all else is 0.
struct PlayedLink : IDINVMe {
  // The strings are taken by value and moved in, so an object keeps its own copies and doesn't
  // depend on the Drives that made it.
  PlayedLink(std::string driver, std::string version)
      : driver(std::move(driver)), version(std::move(version)) {}
  // An object of this type deletes itself when it is released, so it must come from new, as in
  // GetNewDiskInfo_ExtNVMe, and must not be touched afterwards.
  void Release() const override { delete this; }
  bool CheckDevIdx(unsigned) const override { return true; }
  double GetPCIMaxBandWidth() const override { return 0; }
  double GetPCICurBandWidth() const override { return 0; }
  double GetPCICurLinkSpeed() const override { return 0; }
  double GetPCIMaxLinkSpeed() const override { return 0; }
  double GetPCISlotMaxLinkSpeed() const override { return 0; }
  double GetPCISlotMaxLinkWidth() const override { return 0; }
  double GetPCISysMaxLinkSpeed() const override { return 0; }
  double GetPCISysMaxLinkWidth() const override { return 0; }
  double GetPCICurLinkWidth() const override { return 0; }
  double GetPCIMaxLinkWidth() const override { return 0; }
  double GetPCIDeviceMaxWidth() const override { return 0; }
  double GetPCIDeviceMaxSpeed() const override { return 0; }
  uint32_t GetPCIGeneration() const override { return 0; }
  uint32_t GetMaxPCIGeneration() const override { return 0; }
  const char* GetCtrlDescription() const override { return driver.c_str(); }
  const char* GetDriverVersion() const override { return version.c_str(); }
  const char* GetDriverProvider() const override { return ""; }
  const std::string driver, version;
};

struct Drives : PlayedDrives {
  // Each call makes a new object from the strings as they are at that moment. A test can therefore
  // change driver and version between two questions, and whoever asks has to release what he gets.
  IDINVMe* GetNewDiskInfo_ExtNVMe(unsigned) const override {
    return new PlayedLink(driver, version);
  }
  std::string driver, version;
};

struct Host : PlayedHost {
  // This puts disks in the place of the drives that PlayedHost has itself. Tests here must fill
  // host.disks, or the plug-in won't see their drives.
  IDIM* GetDIM() override { return &disks; }
  const ICPLManager* GetCPLManager() override { return platform.get(); }
  Drives disks;
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
};

// The order of the members matters: feature is made last and destroyed first, so the host that it
// is wired to outlives it.
struct DiskInfo : testing::Test {
  DiskInfo() { host.Wire(*feature); }
  // The command names no type, which is read as type 0, the question for disk details. The answer
  // must have been pushed by the time ProcessCmd returns, as nothing waits here: at(0) throws if
  // there is none.
  Json::Value Of(unsigned disk) {
    feature->ProcessCmd(("{\"DISK_INDEX\":" + std::to_string(disk) + "}").c_str());
    return ParseJson(host.Heard().at(0).json).value()["DISK_INFO"];
  }
  const mac::control::TestMachine machine;
  Host host;
  const Owned<IFeatCommonObj> feature = HandedOut<IFeatCommonObj>(CreateNewObject);
};

TEST_F(DiskInfo, TellsWhetherAnNvmeDriveHasItsDriver) {
  // Model 901 needs a driver and 902 doesn't. The name is matched without regard to case and with
  // more text behind it. Versions are compared number by number: 3.10.0 fits because 10 is more
  // than 3, though as text it would sort before 3.3.1. A bare 3.3 is too old, and the right
  // version of another driver doesn't count.
  constexpr int kFits = 0, kMissing = 1, kNoQuestion = 2;
  const struct {
    eDIM_IntfType type;
    std::string model, driver, version;
    int support;
  } cases[] = {
      {DIM_SATA, "Orvenda SSD 901", "", "", kNoQuestion},
      {DIM_NVME, "Orvenda SSD 902", "", "", kFits},
      {DIM_NVME, "ORVENDA SSD 901 1TB", "Orvenda NVMe Controller", "3.3.1", kFits},
      {DIM_NVME, "Orvenda SSD 901", "Orvenda NVMe Controller", "3.10.0", kFits},
      {DIM_NVME, "Orvenda SSD 901", "Orvenda NVMe Controller", "3.2.9", kMissing},
      {DIM_NVME, "Orvenda SSD 901", "Orvenda NVMe Controller", "3.3", kMissing},
      {DIM_NVME, "Orvenda SSD 901", "Another Controller", "3.3.1", kMissing},
  };
  for (const auto& c : cases) {
    PlayedDrive drive;
    drive.model = c.model;
    drive.type = c.type;
    host.disks.drives = {drive};
    host.disks.driver = c.driver;
    host.disks.version = c.version;
    EXPECT_EQ(Of(0)["DRIVER_SUPPORT"], c.support) << c.model << " " << c.version;
  }
}

TEST_F(DiskInfo, OffersWhatThereIsForTheKindOfDrive) {
  // A short scan is expected for each kind, so it has no column. The bridge matters as well as the
  // drive: NVMe gets no full scan when built in, but gets one behind USB. Both self-tests share a
  // column, as they are offered together or not at all.
  const struct {
    eDIM_IntfType type;
    bool fullScan, selfTest;
  } cases[] = {
      {DIM_SATA, true, true},
      {DIM_NVME, false, false},
      {DIM_USB_SATA, true, true},
      {DIM_USB_NVME, true, false},
      {DIM_USB_FLASH_DRIVE, false, false},
      {DIM_SD_CARD_SD_HOST, false, false},
  };
  for (const auto& c : cases) {
    PlayedDrive drive;
    drive.type = c.type;
    host.disks.drives = {drive};
    // This has to be a copy. Of returns a temporary, and a reference to one of its members would
    // dangle after this line.
    const Json::Value offered = Of(0)["SCAN_SUPPORTED_LIST"];
    EXPECT_EQ(offered["SHORT_SCAN_SUPPORTED"], true) << c.type;
    EXPECT_EQ(offered["FULL_SCAN_SUPPORTED"], c.fullScan) << c.type;
    EXPECT_EQ(offered["SHORT_SMART_SELF_TEST_SUPPORTED"], c.selfTest) << c.type;
    EXPECT_EQ(offered["EXTENDED_SMART_SELF_TEST_SUPPORTED"], c.selfTest) << c.type;
  }
}

TEST_F(DiskInfo, TellsThatAPortableDriveIsLocked) {
  host.disks.drives.resize(1);
  // The drive is changed in place, and the second question must see it: 3 gives false and 4 gives
  // true, so nothing of the first answer may be kept.
  for (const uint8_t mode : {3, 4}) {
    host.disks.drives[0].mode = mode;
    EXPECT_EQ(Of(0)["DISK_LOCKED"], mode == 4);
  }
}

TEST_F(DiskInfo, KnowsNothingOfADriveThatIsntThere) {
  // No drive was put into host.disks. The answer still has its usual shape, but gives 255 as the
  // index and not the 3 that was asked for, and the command leaves no mark behind.
  const Json::Value info = Of(3);
  EXPECT_EQ(info["DISK_INDEX"], 255);
  EXPECT_EQ(info["MODEL"], "");
  EXPECT_EQ(host.marks, 0);
}

}  // namespace
