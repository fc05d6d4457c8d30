// Drives that come and go: what the service and the user interfaces hear of them, and when the
// desktop application is called.

#include <signal.h>

#include <future>
#include <thread>

#include "Dev/BL/PORTLOGIC/manager.h"
#include "feature.h"

namespace {

using Message = Feature::Message;

void EndDesktopApplication() {
  while (const auto running = mac::FindProgram("OrvendaTalveron")) kill(*running, SIGKILL);
}

// The arguments of each start so far.
std::vector<std::string> Started() {
  std::vector<std::string> arguments;
  for (const mac::Value& start : control::Records("start")) {
    if (start["path"].asString().find("/MacOS/OrvendaTalveron") == std::string::npos) continue;
    EXPECT_EQ(start["arguments"].items().size(), 1u);
    arguments.push_back(start["arguments"][0].asString());
  }
  return arguments;
}

std::string SerialOf(const std::string& drive) {
  return Macctl("drive " + drive)["options"]["serial"].asString();
}

// That the drive is announced; what the user interfaces are to do about it, 0: nothing.
void ExpectArrival(Feature& feature, const std::string& drive, int notice = 25) {
  const Json::Value order = feature.Next(Message::kService);
  EXPECT_EQ(order["cmd"], "AddDeviceSeq");
  EXPECT_EQ(order["sn"], SerialOf(drive));
  if (notice == 0) return;
  const Json::Value told = feature.Next(Message::kInterfaces);
  EXPECT_EQ(told["RESP_TYPE"], notice);
  EXPECT_EQ(told["dev"]["sn"], SerialOf(drive));
  EXPECT_EQ(told["dev"]["path"], TextOf(drive));
}

void ExpectDeparture(Feature& feature, const std::string& drive) {
  const Json::Value told = feature.Next(Message::kInterfaces);
  EXPECT_EQ(told["RESP_TYPE"], 12);
  EXPECT_EQ(told["dev"]["sn"], SerialOf(drive));
  const Json::Value order = feature.Next(Message::kService);
  EXPECT_EQ(order["cmd"], "RemoveDeviceSeq");
  EXPECT_EQ(order["sn"], SerialOf(drive));
}

const std::string kLocked = "mode=4 password=secret area=7";

TEST(PortableDrive, IsBroughtToItsOwnersNotice) {
  const struct {
    std::string options;
    int notice;
    std::string sequence;  // empty: the application isn't started
  } cases[] = {{"mode=1", 13, "/RIRA_INIT_SETUP_SEQ;"},
               {"mode=2", 25, ""},
               {kLocked, 14, "/RIRA_UNLOCK_SEQ;"}};
  const std::string drive = "usb-nvme";
  Feature feature({"sata"});
  for (const auto& each : cases) {
    StartDesktopApplication();
    feature.Arrives(drive, each.options);
    ExpectArrival(feature, drive, each.notice);
    feature.Leaves(drive);
    ExpectDeparture(feature, drive);

    EndDesktopApplication();
    const size_t before = Started().size();
    feature.Arrives(drive, each.options);
    ExpectArrival(feature, drive, 0);
    const std::string text = TextOf(drive);
    feature.Leaves(drive);
    ExpectDeparture(feature, drive);
    feature.Rescan();  // the scan has ended then
    std::vector<std::string> started = Started();
    started.erase(started.begin(), started.begin() + static_cast<long>(before));
    if (each.sequence.empty()) {
      EXPECT_TRUE(started.empty());
    } else {
      const std::string model = Macctl("drive " + drive)["options"]["model"].asString();
      EXPECT_THAT(started, testing::ElementsAre(each.sequence + text + ";" + model));
    }
  }
}

// A locked drive whose state is unknown would pass for an open one.
TEST(PortableDrive, IsAskedAgainForItsState) {
  Feature feature({"sata"});
  StartDesktopApplication();
  Macctl("fault drive.tcg usb-nvme code=0x3F times=2");
  Macctl("fault drive.ata usb-sata error=4 match=B0D5C8");
  for (const std::string drive : {"usb-nvme", "usb-sata"}) {
    feature.Arrives(drive, kLocked);
    ExpectArrival(feature, drive, 14);
  }
}

// Drives that wait for their scan, and leave: one is pulled before anybody hears of it, the other
// right after.
TEST(PortableDrive, TakesNoOtherWithIt) {
  Feature feature({"sata"});
  StartDesktopApplication();
  feature.scanLock.lock();
  feature.Arrives("usb-nvme");
  feature.Arrives("usb-sata");
  feature.Arrives("morvel");
  feature.Leaves("usb-nvme");
  Macctl("detach usb-sata");
  feature.Ask(Command(1));
  feature.scanLock.unlock();
  ExpectArrival(feature, "morvel");
}

TEST(FlashDrive, IsAnnouncedWheneverItComesBack) {
  Feature feature({"sata", "flash"});
  StartDesktopApplication();
  feature.Rescan();
  const std::string place = DiskOf("flash");
  const std::string text = TextOf("flash");
  feature.Tell(11, text);  // it is known
  Macctl("detach flash");
  feature.Tell(11, text);  // that comes late
  feature.Tell(12, text);
  const Json::Value told = feature.Next(Message::kInterfaces);
  EXPECT_EQ(told["RESP_TYPE"], 12);
  EXPECT_EQ(told["dev"]["sn"], SerialOf("flash"));

  for (const char* next : {"flash", "flash2", "flash"}) {
    feature.Arrives(next, "like=flash");
    EXPECT_EQ(DiskOf(next), place);
    ExpectArrival(feature, next);
    feature.Leaves(next);
    ExpectDeparture(feature, next);
  }
}

// Whatever else is plugged in meanwhile, another portable drive in its place included.
TEST(LockedDrive, ComesBackWithoutAQuestion) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const unsigned number = feature.NumberOf("usb-nvme");
  const std::string before = TextOf("usb-nvme");
  EXPECT_EQ(feature.Result(Command(4, OnDisk(number, kPassword))), Done);
  Macctl("fault relink.number usb-nvme other=zaphe");
  EXPECT_EQ(feature.Result(Command(26, OnDisk(number, kPassword))), Done);
  EXPECT_EQ(feature.NumberOf("usb-nvme"), number);

  feature.Tell(12, before);
  EXPECT_EQ(feature.Next(Message::kInterfaces)["RESP_TYPE"], 12);
  feature.Tell(12, before);  // again, since a refresh ran beside it
  feature.Tell(11, "");
  feature.Arrives("flash");
  ExpectArrival(feature, "flash");
  feature.Tell(11, TextOf("zaphe"));
  feature.Tell(11, TextOf("usb-nvme"));
  ExpectArrival(feature, "zaphe");
  feature.Arrives("usb-sata");
  ExpectArrival(feature, "usb-sata");

  // The next time it is a question.
  feature.Leaves("usb-nvme");
  EXPECT_EQ(feature.Next(Message::kInterfaces)["RESP_TYPE"], 12);
  feature.Arrives("usb-nvme");
  ExpectArrival(feature, "usb-nvme", 14);
}

// One after the other, and both are away at once.
TEST(LockedDrives, ComeBackWithoutAQuestion) {
  const std::vector<std::string> drives = {"usb-nvme", "usb-nvme-finger"};
  Feature feature({"sata", drives[0], drives[1]});
  StartDesktopApplication();
  feature.Rescan();
  for (const std::string& drive : drives) {
    const Json::Value mine = OnDisk(feature.NumberOf(drive), kPassword);
    EXPECT_EQ(feature.Result(Command(4, mine)), Done);
    EXPECT_EQ(feature.Result(Command(26, mine)), Done);
  }
  for (const std::string& drive : drives) {
    while (DiskOf(drive).empty()) mac::Sleep(std::chrono::seconds(1));
    feature.Tell(11, TextOf(drive));
  }
  feature.Arrives("usb-sata");
  ExpectArrival(feature, "usb-sata");
}

// Its owner takes it away, and is back an hour later.
TEST(LockedDrive, ThatIsPulledWhileItIsAwayIsAskedAbout) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const Json::Value drive = OnDisk(feature.NumberOf("usb-nvme"), kPassword);
  EXPECT_EQ(feature.Result(Command(4, drive)), Done);
  EXPECT_EQ(feature.Result(Command(26, drive)), Done);
  Macctl("detach usb-nvme");
  control::AdvanceClock(std::chrono::hours(1));
  feature.Arrives("usb-nvme");
  ExpectArrival(feature, "usb-nvme", 14);
}

// Pulled before it could come back by itself: the next drive is another one.
TEST(LockedDrive, ThatIsPulledIsNotAwaited) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const Json::Value drive = OnDisk(feature.NumberOf("usb-nvme"), kPassword);
  EXPECT_EQ(feature.Result(Command(4, drive)), Done);
  Macctl("fault drive.gone usb-nvme match=E8 before=1");
  EXPECT_EQ(feature.Result(Command(26, drive)), Failed(10));
  feature.Arrives("usb-sata");
  ExpectArrival(feature, "usb-sata");
}

// The computer has given up when it leaves.
TEST(LockedDrive, ComesBackWithoutAQuestionThoughItsRelinkWasntAnswered) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const Json::Value drive = OnDisk(feature.NumberOf("usb-nvme"), kPassword);
  EXPECT_EQ(feature.Result(Command(4, drive)), Done);
  Macctl("fault drive.slow usb-nvme seconds=1000000 done=1 match=E8");
  EXPECT_EQ(feature.Result(Command(26, drive)), Done);
  feature.Tell(11, TextOf("usb-nvme"));
  feature.Arrives("usb-sata");
  ExpectArrival(feature, "usb-sata");
}

Loaded<IPSSD> ManagerFor(const Feature& feature) {
  auto logic = LoadObject<CreatePortLogicFunction>("PORTLOGIC", "CreateNew_RIRA");
  logic->SetZOR(feature.modules->GetStorageManager(), feature.modules->GetDevIndexList());
  return logic;
}

// Other features make a drive leave the bus, and say why. After a revert it is a new one; without a
// reason it was unlocked. All its paths name it.
TEST(PortableDrive, ThatIsRelinkedIsNobodysNews) {
  Feature feature({"sata", "usb-sata"});
  StartDesktopApplication();
  feature.Rescan();
  const auto logic = ManagerFor(feature), another = ManagerFor(feature);
  const std::string drive = "usb-sata";
  const unsigned number = feature.NumberOf(drive);
  std::vector<std::string> paths;
  for (const int reason : {1, 2, 3, 5, 0}) {
    SCOPED_TRACE(reason);
    paths.push_back(TextOf(drive));
    logic->SetBlockRelinkEvent(static_cast<IPSSD::eRelinkEvent>(reason));
    another->SetBlockRelinkEvent(IPSSD::eRelinkEvent_Lock);  // for a drive of its own
    auto relink = std::async([&] { return logic->Relink(static_cast<uint8_t>(number)); });
    while (paths.back().find(Id(drive, kUsbDriver)) != std::string::npos) std::this_thread::yield();
    feature.Tell(12, paths.back());  // maybe before it is back
    EXPECT_EQ(relink.get(), 1);
    EXPECT_EQ(feature.NumberOf(drive), number);
    feature.Tell(11, TextOf(drive));
    if (reason == IPSSD::eRelinkEvent_Revert || reason == IPSSD::eRelinkEvent_None)
      ExpectArrival(feature, drive);
    feature.Ask(Command(1));
  }
  for (const std::string& path : paths) {
    Json::Value members;
    members["devPath"] = path;
    EXPECT_EQ(feature.Result(Command(2, members)), Done);
  }
}

TEST(Relink, SaysWhetherTheDriveIsBack) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const unsigned number = feature.NumberOf("usb-nvme");
  const auto relink = [&] { return ManagerFor(feature)->Relink(static_cast<uint8_t>(number)); };
  EXPECT_EQ(relink(), 1);
  Macctl("fault drive.scsi usb-nvme key=5 asc=0x24 match=E8");
  EXPECT_EQ(relink(), 10);
  EXPECT_TRUE(feature.modules->GetDevIndexList()->IsThere(number)) << "it has refused";
  Macctl("fault relink.back usb-nvme seconds=3600");
  EXPECT_EQ(relink(), 10);
  EXPECT_FALSE(feature.modules->GetDevIndexList()->IsThere(number));
}

// It has no place to come back into, and nobody waits for it.
TEST(LockedDrive, ThatNoRefreshHasListedIsAskedAbout) {
  Feature feature({"sata"});
  StartDesktopApplication();
  feature.Arrives("usb-nvme", "mode=2");
  ExpectArrival(feature, "usb-nvme");
  const std::string path = TextOf("usb-nvme");
  Json::Value drive;
  drive["devPath"] = path;
  drive["d"] = Encoded(kPassword);
  EXPECT_EQ(feature.Result(Command(4, drive)), Done);
  EXPECT_EQ(feature.Result(Command(26, drive)), Done);
  while (path.find(Id("usb-nvme", kUsbDriver)) != std::string::npos || DiskOf("usb-nvme").empty())
    mac::Sleep(std::chrono::seconds(1));
  feature.Tell(12, path);
  EXPECT_EQ(feature.Next(Message::kInterfaces)["RESP_TYPE"], 12);
  EXPECT_EQ(feature.Next(Message::kService)["cmd"], "RemoveDeviceSeq");
  feature.Tell(11, TextOf("usb-nvme"));
  ExpectArrival(feature, "usb-nvme", 14);
  drive["devPath"] = TextOf("usb-nvme");
  EXPECT_EQ(feature.Result(Command(5, drive)), Done);
}

// It is pulled while it is away: its departure is told, and whatever other drives do.
TEST(PortableDrive, ThatDoesntComeBackIsGone) {
  Feature feature({"sata", "usb-nvme"});
  StartDesktopApplication();
  feature.Rescan();
  const Json::Value drive = OnDisk(feature.NumberOf("usb-nvme"), kPassword);
  EXPECT_EQ(feature.Result(Command(4, drive)), Done);
  const std::string path = TextOf("usb-nvme"), serial = SerialOf("usb-nvme");
  Macctl("fault relink.back usb-nvme seconds=3600");
  feature.Send(Command(26, drive));
  feature.Tell(12, path);
  feature.Arrives("usb-sata");
  EXPECT_EQ(feature.Next(Message::kAsker)["DETAIL"], 10);
  const Json::Value told = feature.Next(Message::kInterfaces);
  EXPECT_EQ(told["RESP_TYPE"], 12);
  EXPECT_EQ(told["dev"]["sn"], serial);
  ExpectArrival(feature, "usb-sata");
}

// Its owner may hold the scan lock for long.
TEST(Feature, EndsWhileAScanWaits) {
  Feature feature({"sata"});
  feature.scanLock.lock();
  feature.Arrives("usb-nvme");
  feature.Ask(Command(1));
  EXPECT_EQ(feature.modules->UnloadModule(Feature::kNumber), 1);
  feature.scanLock.unlock();
}

}  // namespace
