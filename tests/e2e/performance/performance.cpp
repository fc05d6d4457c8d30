// A user wants his drive to be fast, and later quiet again.

#include <gmock/gmock.h>

#include "mac/bundle.h"
#include "outside/talpack/packages.h"
#include "tests/support/product.h"

namespace {

enum Mode { kFullPerformance = 1, kStandard = 2 };
enum Answer { kScan = 3, kRead = 11, kSet = 12 };

struct Performance : Product {
  Performance() : Product(kAlone, {"system", "sata"}, "PO") {}

  void Order(int command, int disk, Mode mode = {}) {
    Json::Value message;
    message["PO_CMD_TYPE"] = command;
    message["PO_DISK_INDEX"] = disk;
    message["MODE"] = mode;
    Product::Order(message);
  }
  int StateOf(int disk) {
    Order(14, disk);
    return Says(kRead)["POMODE"]["attr_varden"].asInt();
  }
  // The first from this index on.
  int AcceleratedDrive(int disk = 0) {
    while (disk < 10 && StateOf(disk) < 2) ++disk;
    return disk;
  }
};

TEST(PerformanceThroughTheService, SwitchesTheAccelerationOnAndOff) {
  Performance product;
  const int drive = product.AcceleratedDrive();
  product.Order(3, drive);
  const Json::Value scan = product.Says(kScan);
  EXPECT_EQ(scan["ERR_TYPE"], 0) << scan;
  const auto isSwitched = [&] {
    product.Order(15, drive, kFullPerformance);
    const Json::Value on = product.Says(kSet);
    EXPECT_EQ(on["DEVICE_INDEX"], drive);
    EXPECT_EQ(on["POMODE"]["attr_varden"], 6) << on;
    EXPECT_EQ(product.StateOf(drive), 3);
    product.Order(15, drive, kStandard);
    EXPECT_EQ(product.Says(kSet)["POMODE"]["attr_varden"], 7);
    EXPECT_EQ(product.StateOf(drive), 2);
  };
  const auto version = [&] {
    return mac::CodeVersion(fs::canonical(product.Libraries() / "libVARDENLOGIC.dylib"));
  };
  isSwitched();

  const std::string old = version();
  MakePackage(product.MakersServers().catalogue, "VARDEN", {{"version", "99.0.0"}});
  product.Rescan();
  Macctl("fault server files reset times=always");
  isSwitched();
  EXPECT_EQ(version(), old) << "the download has failed";
  Macctl("fault off");
  isSwitched();
  EXPECT_EQ(version(), "99.0.0");

  // An update that the user asks for must find it off.
  product.Order(15, drive, kFullPerformance);
  product.Says(kSet);
  MakePackage(product.MakersServers().catalogue, "VARDEN", {{"version", "100.0.0"}});
  product.Rescan();
  product.Send("doUpdate_VARDEN");
  product.Hears("doUpdate_VARDEN_Result");
  EXPECT_EQ(version(), "100.0.0");
  EXPECT_EQ(product.StateOf(drive), 2);
}

// Each of two user interfaces wants another drive to be the fast one, and somebody looks for drives
// meanwhile.
TEST(PerformanceThroughTheService, LaterOfTwoWishesHolds) {
  Performance product;
  control::Run({"attach", "second", "like=sata", "model=Orvenda SSD 131 2GB"});
  product.Rescan();
  const int first = product.AcceleratedDrive(), second = product.AcceleratedDrive(first + 1);
  MakePackage(product.MakersServers().catalogue, "VARDEN", {{"version", "99.0.0"}});
  product.Rescan();

  Macctl("fault server files silent");
  product.Order(15, first, kFullPerformance);
  product.Order(15, second, kFullPerformance);
  while (Macctl("show faults").size() != 0) std::this_thread::sleep_for(10ms);
  product.Send("refresh");
  for (const int drive : {first, second}) {
    const Json::Value answer = product.Says(kSet);
    EXPECT_EQ(answer["DEVICE_INDEX"], drive);
    EXPECT_EQ(answer["POMODE"]["attr_varden"], 6) << answer;
  }
  // What the server says of a drive is known again once the scan has ended.
  product.AwaitIdle();
  EXPECT_EQ(product.StateOf(first), 5) << "on for the other one";
  EXPECT_EQ(product.StateOf(second), 3);
}

}  // namespace
