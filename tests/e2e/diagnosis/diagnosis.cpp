// A user doubts his drives, and has them diagnosed and repaired.

#include <fstream>
#include <set>

#include "Dev/Foun/ProductData/drives.h"
#include "mac/machine/machine.h"
#include "tests/support/portable_drive.h"
#include "tests/support/product.h"

namespace {

enum Command {
  kDiskInfo = 0,
  kFullScan = 1,
  kRecoverFullScan = 2,
  kPause = 3,
  kResume = 4,
  kShortScan = 5,
  kRecoverShortScan = 6,
  kExtendedSelfTest = 7,
  kShortSelfTest = 8,
  kStop = 9,
};
enum Response {
  kInfo = 0,
  kFullScanEnded = 1,
  kFullScanRecovered = 2,
  kShortScanEnded = 3,
  kShortScanRecovered = 4,
  kSelfTestEnded = 5,
  kBlock = 7,
  kStarted = 8,
  kStopping = 9,
  kRefused = 10,
};
enum Error { kDone = 0, kFailed = 1, kFoundErrors = 2, kStopped = 3, kPaused = 4 };

struct Diagnosis : Product {
  explicit Diagnosis(const std::vector<std::string>& drives)
      : Product(kBesideTheApplication, drives, "DIS") {}

  void Order(int command, unsigned disk) {
    Json::Value message;
    message["CMD_TYPE"] = command;
    message["DISK_INDEX"] = disk;
    Product::Order(message);
  }
  Json::Value Order(int command, unsigned disk, Response answer) {
    Order(command, disk);
    return Says(answer);
  }

  // Its index, as the feature knows it.
  unsigned IndexOf(const std::string& drive) {
    const std::string model = product::IdentityOf(drive).model;
    for (unsigned disk = 0; disk < 10; ++disk) {
      if (Order(kDiskInfo, disk, kInfo)["DISK_INFO"]["MODEL"] == model) return disk;
    }
    throw std::runtime_error("not found: " + drive);
  }
};

// "3:1 7:2": the results of blocks.
std::string Text(const Json::Value& blocks) {
  std::string text;
  for (const Json::Value& block : blocks) {
    text += " " + block["BLK_NO"].asString() + ":" + block["EXEC_RESULT"].asString();
  }
  return text.empty() ? text : text.substr(1);
}

// What a drive holds in its first sectors.
class Content {
 public:
  explicit Content(const std::string& drive)
      : path_(mac::machine::Folder() + "/disks/" + drive + ".img") {}

  void Fill(size_t sectors) const {
    std::string data(sectors * 512, 0);
    for (size_t i = 0; i < data.size(); ++i) data[i] = static_cast<char>(1 + i / 512 % 250);
    std::fstream(path_, std::ios::binary | std::ios::in | std::ios::out)
        .write(&data[0], data.size());
  }
  std::set<size_t> Changed(size_t sectors) const {
    std::ifstream file(path_, std::ios::binary);
    std::set<size_t> changed;
    for (size_t sector = 0; sector < sectors; ++sector) {
      std::string data(512, 0);
      file.read(&data[0], 512);
      if (data != std::string(512, static_cast<char>(1 + sector % 250))) changed.insert(sector);
    }
    return changed;
  }

 private:
  const std::string path_;
};

class Damaged : public testing::TestWithParam<std::string> {};

// Damage at the start, at the border of two blocks and behind the last one; sector 5000 is worn
// out.
TEST_P(Damaged, IsFoundAndRepairedAndNothingElseChanges) {
  constexpr unsigned kSectors = 88550;
  const std::string drive = GetParam();
  Diagnosis diagnosis({drive});
  Macctl("drive " + drive + " sectors=" + std::to_string(kSectors) +
         " bad=0,99-100,88549 badKept=5000");
  diagnosis.Rescan();
  const Content content(drive);
  content.Fill(kSectors);
  const unsigned disk = diagnosis.IndexOf(drive);

  diagnosis.Order(kFullScan, disk, kStarted);
  for (int i = 0; i < 2; ++i) {
    diagnosis.Says(kBlock);
    diagnosis.Order(kPause, disk);
    EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kPaused);
    diagnosis.Order(kResume, disk, kStarted);
  }
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFoundErrors);
  const Json::Value info = diagnosis.Order(kDiskInfo, disk, kInfo)["DISK_INFO"];
  EXPECT_EQ(Text(info["READ_SCAN_ERR"]), "0:1 0:1 1:1 50:1 884:1");

  const Json::Value recovery = diagnosis.Order(kRecoverFullScan, disk, kFullScanRecovered);
  EXPECT_EQ(recovery["ERR_TYPE"], kFoundErrors);
  EXPECT_EQ(Text(recovery["ERR_LIST"]), "0:0 0:0 1:0 50:2 884:0");
  EXPECT_EQ(content.Changed(kSectors), (std::set<size_t>{0, 99, 100, 5000, 88549}));
}

INSTANTIATE_TEST_SUITE_P(Drive, Damaged, testing::Values("sata", "usb-sata", "usb-nvme"),
                         DriveName);

}  // namespace
