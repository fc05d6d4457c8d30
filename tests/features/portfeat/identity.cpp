// An index means one drive, whatever others do meanwhile: who refreshes, who pulls drives, and
// drives that leave the bus at a command.

#include <atomic>
#include <cstdlib>
#include <random>
#include <thread>

#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "feature.h"

namespace {

// A few, or as many as REQUESTS says.
int Requests() {
  const char* count = std::getenv("REQUESTS");
  return count ? std::atoi(count) : 20;
}

// Refreshes without a pause while it lives.
class Refreshing {
 public:
  explicit Refreshing(Feature& feature) : feature_(feature) {}
  ~Refreshing() {
    over_ = true;
    thread_.join();
  }

 private:
  Feature& feature_;
  std::atomic<bool> over_ = false;
  std::thread thread_{[this] {
    while (!over_) feature_.Rescan();
  }};
};

// What its owner does next with a drive in this mode.
int NextCommand(int mode) {
  constexpr int kSetPassword = 4, kUnlock = 5, kRemovePassword = 6;
  return mode == ISIL_PortableSSD::eMode_SecurityOff ? kSetPassword
         : mode == ISIL_PortableSSD::eMode_Unlocked  ? kRemovePassword
                                                     : kUnlock;
}

// Each drive has a password of its own, and none ever gets that of another.
TEST(Index, MeansOneDriveWhileOthersComeAndGo) {
  const std::vector<std::string> drives = {"usb-sata", "usb-nvme", "morvel", "zaphe"};
  Feature feature({"sata", drives[0], drives[1], drives[2], drives[3]});
  StartDesktopApplication();
  feature.Rescan();
  std::map<std::string, unsigned> indexes;
  for (const std::string& drive : drives) {
    Macctl("drive " + drive + " mode=2");
    indexes[drive] = feature.NumberOf(drive);
  }

  std::mt19937 random(1);
  const auto any = [&] { return drives[random() % drives.size()]; };
  int reached = 0;
  const Refreshing refreshing(feature);
  for (int i = 0; i < Requests(); ++i) {
    const std::string moved = any(), asked = any();
    Macctl((DiskOf(moved).empty() ? "attach " : "detach ") + moved);
    const Json::Value drive = OnDisk(indexes[asked], asked);
    const Json::Value state = feature.Ask(Command(2, drive));
    if (state["ERROR"] != 1) continue;
    const Result result =
        feature.Result(Command(NextCommand(state["Result"]["Mode"].asInt()), drive));
    EXPECT_NE(result, Failed(7)) << "another one's password: " << asked;
    reached += result == Done;
  }
  EXPECT_GT(reached, 0);
}

// The drive needs 3 s to come back, and a second user refreshes at every moment.
TEST(Index, IsThatOfADriveWhichWasLockedAndUnlocked) {
  const std::string drive = "usb-nvme";
  Feature feature({"sata", drive, "usb-sata"});
  control::SetClockSpeed(20);
  StartDesktopApplication();
  feature.Rescan();
  const unsigned number = feature.NumberOf(drive);
  const Json::Value mine = OnDisk(number, kPassword);
  ASSERT_EQ(feature.Result(Command(4, mine)), Done);
  Macctl("fault relink.back " + drive + " seconds=3 times=always");
  for (int i = 0; i < Requests() / 10; ++i) {
    SCOPED_TRACE(i);
    std::thread other([&] {
      mac::Sleep(std::chrono::milliseconds(i * 700));
      feature.Rescan();
    });
    for (const int command : {26, 5}) {
      EXPECT_EQ(feature.Result(Command(command, mine)), Done);
      const Json::Value state = feature.Ask(Command(2, mine));
      EXPECT_EQ(state["Result"]["Mode"], command == 26 ? 4 : 3);
    }
    other.join();
    EXPECT_EQ(feature.NumberOf(drive), number);
    const Owned<IDIComm> record(feature.modules->GetDIM()->GetNewDiskInfo_Common(number));
    ASSERT_TRUE(record);
    EXPECT_EQ("disk" + std::to_string(record->GetPhysicalDriveNumber()), DiskOf(drive));
    EXPECT_EQ(record->GetRiraMode(), 3);
  }
}

}  // namespace
