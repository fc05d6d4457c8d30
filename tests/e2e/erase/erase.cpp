// A user erases a portable drive, and has it formatted anew.

#include <gmock/gmock.h>

#include "tests/support/disk_layouts.h"
#include "tests/support/product.h"
#include "tests/support/server.h"

namespace {

// RESP_TYPE and ERR_TYPE of an answer.
using Result = std::pair<int, int>;
const Result kErased{6, 0}, kWithoutUnitSize{6, 5}, kVolumeInUse{7, 0}, kNoSuchDrive{7, 0},
    kDriveRefused{7, 3}, kNotBack{7, 6}, kRefused{5, 0};

class SecureErase : public testing::Test {
 protected:
  // The service counts drives by their disk numbers.
  explicit SecureErase(const std::vector<std::string>& drives = {"usb-sata", "usb-nvme"})
      : product(Product::kBesideTheApplication, drives, "SE") {
    product.Rescan();  // now there is a server, and it offers the feature
  }

  void Order(int drive, bool reformat) {
    Json::Value command;
    command["SE_CMD_TYPE"] = 6;
    command["SE_DISK_INDEX"] = drive;
    command["SE_DISK_REFORMAT"] = reformat;
    product.Order(command);
  }
  Result Hears() {
    const Json::Value answer = product.Says();
    return {answer["RESP_TYPE"].asInt(), answer["ERR_TYPE"].asInt()};
  }
  Result Erase(int drive, bool reformat = false) {
    Order(drive, reformat);
    return Hears();
  }

  static constexpr int kSystem = 0, kUsbSata = 1, kUsbNvme = 2;
  Product product;
  const Servers servers;
};

}  // namespace

TEST_F(SecureErase, LeavesTheDriveAsItWasAskedFor) {
  const auto others = AllBut("usb-nvme");
  EXPECT_EQ(Erase(kUsbNvme), kErased);
  EXPECT_EQ(LayoutOf("usb-nvme"), "");
  for (auto [answer, result, layout] : {std::tuple("grant", kErased, "exfat NewVolume/128K 8190"),
                                        {"refuse", kWithoutUnitSize, "exfat NewVolume 8190"}}) {
    Macctl(std::string("set prompt ") + answer);
    EXPECT_EQ(Erase(kUsbNvme, true), result);
    EXPECT_EQ(LayoutOf("usb-nvme"), layout);
    product.Rescan();  // it is still listed
  }
  EXPECT_EQ(AllBut("usb-nvme"), others);
}
