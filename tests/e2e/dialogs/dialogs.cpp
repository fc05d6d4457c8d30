// A drive is emptied, and an administrator asked how its new volume shall be. He answers a day
// later. Others have used all volumes meanwhile.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/whole_file.h"
#include "mac/machine/machine.h"
#include "outside/talpack/packages.h"
#include "tests/support/product.h"
#include "tests/support/programs.h"

using testing::Contains;
using testing::StartsWith;

namespace {

constexpr char kDrive[] = "usb-nvme";
constexpr char kFile[] = "Letter.txt";

// One order gets two answers here. The first order ends with done, whether the administrator
// grants or refuses; a second one, sent while the first still waits for him, ends with refused.
// For the format that is 6 for the second order, and later 3 for the first.
struct Order {
  const char* feature;
  const char* members;
  const char* volume;  // the new one
  int done, refused;   // RESP_TYPE

  // GoogleTest prints a parameter with this; without it a failure would show the bytes of the
  // struct.
  friend std::ostream& operator<<(std::ostream& out, const Order& order) {
    return out << order.feature;
  }
};

// The service knows the drive by the index 1.
const Order kFormat = {"DP",
                       R"({"DP_CMD_TYPE":3,"DP_DISK_INDEX":1,"PARTITION_FILE_SYSTEM":1,
                           "PARTITION_LABEL":"New","PARTITION_ALLOCATION_UNIT_SIZE":"64",
                           "FORMAT_PARTITION_DETAILS_EXISTING_FILE_SYSTEM":3})",
                       "New", 3, 6},
            kErase = {"SE", R"({"SE_CMD_TYPE":6,"SE_DISK_INDEX":1,"SE_DISK_REFORMAT":true})",
                      "NewVolume", 6, 5},
            kReset = {"PR", R"({"PR_CMD_TYPE":2,"PR_DISK_INDEX":1,"PR_DISK_REFORMAT":true})",
                      "NewVolume", 2, 7};

class Dialog : public testing::TestWithParam<std::tuple<Order, std::string>> {
 protected:
  void Send() {
    Json::Value command = *ParseJson(order.members);
    // Read anew at each call, so the second order names the disk number the drive has by then.
    command["PARTITION_MOUNT_POINT"] = DiskOf(kDrive) + "s2";
    command["PR_PSID"] = Macctl("drive usb-nvme")["options"]["psid"].asString();
    product.Order(command);
  }
  // The owner of the drive forgets its password.
  void Forget() {
    MakePackage(product.MakersServers().catalogue, "SAREA",
                {{"model", product::IdentityOf(kDrive).model}, {"version", "00010203"}});
    Macctl("drive usb-nvme mode=3 password=forgotten area=7");
    Macctl("cycle usb-nvme");
    ASSERT_TRUE(mac::machine::Await([] { return !DiskOf(kDrive).empty(); }, 1h));
    product.Rescan();
  }

  // It has to stand before product, whose constructor takes order.feature: members are initialized
  // in the order of their declaration.
  const Order order = std::get<0>(GetParam());
  Product product{Product::kBesideTheApplication, {kDrive, "flash"}, order.feature};
};

// The user's own volumes, by their mount points.
std::vector<std::string> Volumes() {
  std::vector<std::string> volumes;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    // rfind with position 0 can only match at the start, so this tests the prefix. Read-only
    // volumes are left out, as the test writes a file to each one listed.
    if (!volume.readOnly && !volume.hidden && volume.f_mntonname.rfind("/Volumes/", 0) == 0)
      volumes.push_back(volume.f_mntonname);
  }
  return volumes;
}

std::string NameOf(const testing::TestParamInfo<Dialog::ParamType>& dialog) {
  return std::get<0>(dialog.param).feature + ("_" + std::get<1>(dialog.param));
}

}  // namespace

TEST_P(Dialog, CostsNobodyHisFiles) {
  if (order.feature == std::string("PR")) Forget();
  Macctl("set prompt hold");
  const size_t known = Macctl("show prompts").size();
  Send();
  ASSERT_TRUE(mac::machine::Await([&] { return Macctl("show prompts").size() > known; }, 1h));
  Send();
  product.Says(order.refused);

  // The list is taken while the dialog is still open, and the new volume must already be in it:
  // users can fill it before the administrator answers.
  const std::vector<std::string> volumes = Volumes();
  EXPECT_THAT(volumes, Contains(StartsWith(std::string("/Volumes/") + order.volume)));
  for (const std::string& volume : volumes)
    EXPECT_TRUE(ReplaceFile(fs::path(volume) / kFile, "Dear Ada"));
  const std::string answer = std::get<1>(GetParam());
  // Only the grant meets an unmounted volume. The file on it has to survive as well, so a late
  // grant mustn't format the volume again.
  if (answer == "grant") {
    EXPECT_EQ(Diskutil({"unmount", DeviceOfVolume(order.volume)}).status, 0);
  }
  control::AdvanceClock(24h);
  Macctl("set prompt " + answer);
  product.Says(order.done);
  // After a refusal the volume was never unmounted here, so the status of this mount isn't
  // checked.
  Diskutil({"mount", DeviceOfVolume(order.volume)});
  for (const std::string& volume : volumes)
    EXPECT_EQ(ReadWholeFile(fs::path(volume) / kFile), "Dear Ada");
}

INSTANTIATE_TEST_SUITE_P(After, Dialog,
                         testing::Combine(testing::Values(kFormat, kErase, kReset),
                                          testing::Values("grant", "refuse")),
                         NameOf);
