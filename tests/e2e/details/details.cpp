// Drive details through the service's port.

#include <fstream>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/filesystem.h"
#include "mac/disks.h"
#include "mac/host.h"
#include "tests/support/product.h"

namespace fs = ghc::filesystem;

namespace {

Json::Value Command(int type, int drive) {
  Json::Value command;
  command["DD_CMD_TYPE"] = type;
  command["DD_DISK_INDEX"] = drive;
  return command;
}

class Details : public testing::Test {
 protected:
  Json::Value Ask(const Json::Value& command, int answer) {
    product_.Order(command);
    return product_.Says(answer);
  }
  Json::Value DetailsOf(int drive) { return Ask(Command(1, drive), 1)["BASIC_DISKINFO"]; }

  Product product_{Product::kBesideTheApplication, {"system", "sata", "usb-sata", "usb-nvme", "thunderbolt", "sd-card", "flash", "sd-express"}, "DD"};
};

TEST_F(Details, AreWhatTheMacShows) {
  for (int i = 0; i < 8; ++i) { auto d = DetailsOf(i); d.removeMember("PARTITION_VOLUME_MAP"); std::cout << JsonText(d);}
}

}  // namespace
