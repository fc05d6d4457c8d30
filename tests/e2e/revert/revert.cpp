// A user has forgotten the password of his portable drive, and has it reset with the number that is
// printed on it.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/encoding.h"
#include "mac/machine/machine.h"
#include "outside/talpack/packages.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/product.h"

using testing::ElementsAre;

namespace {

// RESP_TYPE and ERROR_TYPE of an answer.
using Result = std::pair<int, int>;
const Result kReverted{2, 0}, kNotReverted{0, 0}, kPsidRefused{0, 8}, kCancelled{0, 6},
    kInvalidPsid{0, 3}, kRevertFailed{0, 2}, kNotRecovered{3, 9}, kRecovered{5, 0},
    kNotRecoveredByRevert{4, 10}, kPsidRefusedForRecovery{4, 8}, kRevertedAndRecovered{6, 0},
    kCancelledForRecovery{4, 6}, kRefused{7, 0};

enum Command { kCheckSupport = 1, kRevert, kImage, kRecover, kRevertAndRecover };
enum Support { kUnsupported, kSupported, kSystemDisk, kNeedsRecovery };

constexpr char kDrive[] = "usb-nvme";
constexpr int kIndex = 1;  // behind the system's
constexpr char kFormatted[] = "exfat NewVolume/128K 8190";

std::string Psid() { return Macctl("drive usb-nvme")["options"]["psid"].asString(); }
int Mode() { return static_cast<int>(Macctl("drive usb-nvme")["mode"].asInt()); }
void AwaitDrive() {
  ASSERT_TRUE(Await([] { return !DiskOf(kDrive).empty(); }));
}

class Forgotten : public testing::Test {
 protected:
  Forgotten() {
    Offer("3145728");
    Lock();
  }

  // The image of the drive's secure area, of this size.
  void Offer(const std::string& size) {
    MakePackage(
        product.MakersServers().catalogue, "SAREA",
        {{"model", product::IdentityOf(kDrive).model}, {"version", "00010203"}, {"size", size}});
  }
  void Lock() {
    if (Mode() == 4) return;
    Macctl("drive usb-nvme mode=3 password=forgotten area=7");
    Macctl("cycle usb-nvme");
    AwaitDrive();
    product.Rescan();
  }

  void Order(Command command, const Json::Value& drive = kIndex, const std::string& psid = Psid()) {
    Json::Value order;
    order["PR_CMD_TYPE"] = command;
    if (!drive.isNull()) order["PR_DISK_INDEX"] = drive;
    order["PR_PSID"] = psid;
    order["PR_DISK_REFORMAT"] = true;
    product.Order(order);
  }
  Json::Value Answer() {
    Json::Value said;
    do said = product.Says();
    while (said.isObject() && !said.isMember("PR_SUPPORT"));  // of the feature for portable drives
    return said;
  }
  Result Hears() {
    const Json::Value answer = Answer();
    return {answer["RESP_TYPE"].asInt(), answer["ERROR_TYPE"].asInt()};
  }
  template <class... Words>
  Result Do(Words... words) {
    Order(words...);
    return Hears();
  }
  int Support(int drive = kIndex) {
    Order(kCheckSupport, drive);
    return Answer()["PR_SUPPORT"].asInt();
  }
  // The stages up to this one.
  std::vector<std::string> AwaitStage(const std::string& last) {
    constexpr char kStage[] = "PSIDRevertOpr_Stage_";
    std::vector<std::string> stages;
    while (!HasFailure() && (stages.empty() || stages.back() != last)) {
      const Json::Value progress = product.Hears("OprStageProgress")["param"];
      stages.push_back(progress["oprStage"].asString().substr(strlen(kStage)));
    }
    return stages;
  }

  // As its owner does with a new drive.
  bool TakesPassword() {
    Json::Value order, params;
    std::string password;
    tp_encoder::Base64Encode(password, tp_cipher::Encryption({'n', 'e', 'w'}));
    order["CMD_TYPE"] = 17;
    order["useIndex"] = true;
    order["diskIndex"] = kIndex;
    order["name"] = "Ada";
    order["d"] = password;
    params["GUID"] = product::FeatureId("RIRA");
    params["msg"] = JsonText(order);
    product.Send("featCMD", params);
    return Await([] { return Mode() == 3; });
  }

  // Whatever has become of a reset.
  void ExpectUsable() {
    const int support = Support();
    if (support == kSupported) {
      EXPECT_EQ(Do(kRevert), kReverted);
    } else if (support == kNeedsRecovery && Do(kRecover) != kRecovered) {
      EXPECT_EQ(Do(kRevertAndRecover), kRevertedAndRecovered);
    }
    EXPECT_TRUE(TakesPassword()) << support;
  }

  Product product{Product::kBesideTheApplication, {kDrive}, "PR"};
};

}  // namespace

// Another drive gets its number while it is away.
TEST_F(Forgotten, DriveIsUsableAgainAndNoOtherIsTouched) {
  Macctl("attach usb-sata");
  Macctl("detach usb-sata");
  Macctl("fault relink.number usb-nvme other=usb-sata");
  const std::string number = DiskOf(kDrive);
  const fs::path images = Product::Libraries() / "../../../B0ED1BB6-0C9B-467B-AA1A-D27AE44DCEBA";
  EXPECT_EQ(Support(), kSupported);
  Order(kRevert, kIndex, tp_strutils::LowerCase(Psid()));
  ASSERT_TRUE(Await([&] { return DiskOf("usb-sata") == number; }));
  const auto others = AllBut(kDrive);
  EXPECT_THAT(
      AwaitStage("5_RIRA_Revert_Completed"),
      ElementsAre("1_Validate_PSID", "2_RIRA_Download_SArea", "3_RIRA_Prepare_For_PSID_Revert",
                  "4_RIRA_Execute_Revert_And_Update_SArea", "5_RIRA_Revert_Completed"));
  EXPECT_FALSE(fs::exists(images)) << "nobody needs them any more";
  EXPECT_EQ(Hears(), kReverted);
  EXPECT_EQ(LayoutOf(kDrive), kFormatted);
  EXPECT_EQ(AllBut(kDrive), others);
  EXPECT_TRUE(TakesPassword());
}

TEST_F(Forgotten, DriveKeepsEverythingUnlessItsOwnerWantsTheReset) {
  const std::string layout = LayoutOf(kDrive);
  const auto others = AllBut(kDrive);
  const std::string wrong(32, 'A');
  const struct {
    Json::Value drive;
    std::string psid;
    Result result;
  } cases[] = {
      {kIndex, wrong, kPsidRefused},
      {kIndex, "", kPsidRefused},
      {kIndex, "A-B", kInvalidPsid},
      {0, wrong, kRevertFailed},
      {Json::nullValue, Psid(), kRefused},
      {256 + kIndex, Psid(), kRefused},
      {99, Psid(), kRefused},
  };
  for (const auto& [drive, psid, result] : cases)
    EXPECT_EQ(Do(kRevert, drive, psid), result) << drive << psid;
  EXPECT_EQ(Do(kRecover), kNotRecovered) << "it has its image";
  EXPECT_EQ(Do(kRevertAndRecover), kNotRecoveredByRevert);
  EXPECT_EQ(Do(kRevertAndRecover, kIndex, wrong), kPsidRefusedForRecovery);
  EXPECT_EQ(Support(0), kSystemDisk);

  // Portable drives can be updated again, whatever came of it.
  Order(kRevert, kIndex, wrong);
  AwaitStage("5_RIRA_Revert_Completed");
  EXPECT_EQ(Hears(), kPsidRefused);

  EXPECT_TRUE(product.MakersServers().Requests("U1").empty()) << "no image was asked for";
  EXPECT_EQ(Mode(), 4);
  EXPECT_EQ(LayoutOf(kDrive), layout);
  EXPECT_EQ(AllBut(kDrive), others);
}

// At each stage; the last one has no image any more. Then the same drive can be reset.
TEST_F(Forgotten, DriveKeepsEverythingWhenItsOwnerCancels) {
  const std::string layout = LayoutOf(kDrive);
  const auto cancel = [&](Command command, const char* stage) {
    Order(command);
    AwaitStage(stage);
    product.Send("doStopFileFetcher");
    return Hears();
  };
  control::SetClockSpeed(5);  // its programs have a minute, also on a busy machine
  Offer("67108864");          // takes a while
  product.Rescan();
  for (const char* stage :
       {"1_Validate_PSID", "2_RIRA_Download_SArea", "3_RIRA_Prepare_For_PSID_Revert"})
    EXPECT_EQ(cancel(kRevert, stage), kCancelled) << stage;
  EXPECT_EQ(Mode(), 4);
  EXPECT_EQ(LayoutOf(kDrive), layout);

  Macctl("drive usb-nvme area=0");
  product.Rescan();
  for (const char* stage : {"1_Validate_PSID", "2_RIRA_Download_SArea"})
    EXPECT_EQ(cancel(kRevertAndRecover, stage), kCancelledForRecovery) << stage;
  EXPECT_EQ(Mode(), 4);
  EXPECT_EQ(Do(kRevertAndRecover), kRevertedAndRecovered);
}

// He would take back that the first one has cancelled, or bring an image of his own, from which
// every computer would start what he wants.
TEST_F(Forgotten, SecondUserChangesNothing) {
  Offer("67108864");
  product.Rescan();
  Order(kRevert);
  Order(kRevert);
  EXPECT_EQ(Hears(), kRefused);
  Json::Value image;
  image["PR_CMD_TYPE"] = kImage;
  image["PR_DISK_INDEX"] = kIndex;
  image["PR_PSID"] = Psid();
  image["PR_DISK_REFORMAT"] = true;
  image["REQ_RESULT"] = 1;
  image["IMAGE_PATH"] = (Product::Libraries() / "libuimgr.dylib").string();
  product.Order(image);
  product.Send("doStopFileFetcher");
  EXPECT_EQ(Hears(), kCancelled);
  EXPECT_EQ(Mode(), 4);
}

// As when he logs out.
TEST_F(Forgotten, DriveGetsItsImageBeforeTheServiceEnds) {
  Order(kRevert);
  AwaitStage("4_RIRA_Execute_Revert_And_Update_SArea");
  product.Unload();
  EXPECT_TRUE(TakesPassword());
}

// The administrator may take a day to answer.
TEST_F(Forgotten, NobodyWaitsForADialog) {
  Macctl("set prompt hold");
  const size_t prompts = Macctl("show prompts").size();
  Order(kRevert);
  ASSERT_TRUE(Await([&] { return Macctl("show prompts").size() > prompts; }));
  for (const Command command : {kRevert, kRecover, kRevertAndRecover})
    EXPECT_EQ(Do(command), kRefused) << command;
  EXPECT_EQ(Support(0), kSystemDisk);
  Macctl("set prompt grant");
  EXPECT_EQ(Hears(), kReverted);
  EXPECT_EQ(LayoutOf(kDrive), kFormatted);
}

// It is pulled during the download, and another one gets its number.
TEST_F(Forgotten, DriveThatHasGoneIsNoOther) {
  control::SetClockSpeed(1);
  Order(kRevert);
  const Servers& servers = product.MakersServers();
  ASSERT_TRUE(Await([&] { return !servers.Requests("U1").empty(); }));
  const std::string number = DiskOf(kDrive);
  Macctl("detach usb-nvme");
  Macctl("attach usb-nvme-finger mode=4 password=another area=7");
  EXPECT_EQ(DiskOf("usb-nvme-finger"), number);
  const auto others = AllBut(kDrive);
  EXPECT_EQ(Hears(), kNotReverted);
  EXPECT_EQ(AllBut(kDrive), others);
  EXPECT_EQ(Macctl("drive usb-nvme-finger")["mode"].asInt(), 4);
  Macctl("detach usb-nvme-finger");
  EXPECT_EQ(Support(), 0) << "nobody knows its disk, but it isn't the system's";
}

// Its secure area has no image, so it can't ask for a password either. Whoever has set one all the
// same needs no recovery, which would fail: what comes next is a reset.
TEST_F(Forgotten, DriveWithoutItsImageIsRecovered) {
  Macctl("drive usb-nvme mode=2 area=0");
  product.Rescan();
  EXPECT_EQ(Support(), kNeedsRecovery);
  Macctl("drive usb-nvme mode=3 password=forgotten");
  EXPECT_EQ(Support(), kUnsupported);
  Macctl("drive usb-nvme mode=4");
  EXPECT_EQ(Support(), kSupported);
  EXPECT_EQ(Do(kRevert), kReverted);
  EXPECT_EQ(Support(), kUnsupported) << "it has its image";

  Macctl("drive usb-nvme mode=4 password=forgotten area=0");
  product.Rescan();
  EXPECT_EQ(Do(kRecover), kNotRecovered) << "it is locked";
  Macctl("fault server files status=500 times=always");  // the image is there already
  EXPECT_EQ(Do(kRevertAndRecover), kRevertedAndRecovered);
  EXPECT_TRUE(TakesPassword());
}

// The drive refuses a command: while its security is set up anew, and while it gets its image.
TEST_F(Forgotten, DriveThatRefusesCanBeResetAgain) {
  for (const char* command : {"40", "130"}) {
    SCOPED_TRACE(command);
    Lock();
    Macctl(std::string("fault drive.scsi usb-nvme key=5 asc=0x24 skip=") + command);
    const Result told = Do(kRevert);
    if (told == kReverted) {  // it was a question that is asked again
      EXPECT_TRUE(TakesPassword());
      continue;
    }
    EXPECT_EQ(told, kNotReverted);
    ExpectUsable();
  }
}

// During a reset the drive is pulled, or the service killed.
class ResetInTrouble : public Forgotten, public testing::WithParamInterface<bool> {
 protected:
  // At this command of the drive's. False: the reset had ended before.
  bool IsStruckAt(int command) {
    Macctl(std::string("fault ") +
           (isKilled ? "drive.slow usb-nvme seconds=100" : "drive.gone usb-nvme") +
           " skip=" + std::to_string(command));
    const auto hasStruck = [] { return Macctl("show faults").size() == 0; };
    Order(kRevert);
    if (!isKilled) {
      Hears();
    } else if (mac::machine::Await(hasStruck, 2min)) {
      product.Crash();
    } else {
      Hears();
    }
    const bool struck = hasStruck();
    ComesBack();
    return struck;
  }
  void ComesBack() {
    Macctl("fault off");
    Macctl("set prompt grant");
    if (!isKilled && DiskOf(kDrive).empty()) Macctl("attach usb-nvme");
    AwaitDrive();
    product.Rescan();
  }

  const bool isKilled = GetParam();
};

// While its security is set up anew, and while it gets its image. EVERY=1 tries each command in
// turn, which takes half an hour.
TEST_P(ResetInTrouble, CanBeBroughtToItsEnd) {
  constexpr int kMost = 300;
  std::vector<int> commands = {40, 130};
  if (const char* every = std::getenv("EVERY")) {
    for (commands = {0}; commands.back() < kMost;)
      commands.push_back(commands.back() + std::atoi(every));
  }
  for (const int command : commands) {
    SCOPED_TRACE(command);
    Lock();
    if (!IsStruckAt(command)) break;
    ExpectUsable();
  }
}

// The drive is a new one already: on its way back to the bus, and while it is formatted.
TEST_P(ResetInTrouble, LeavesANewDrive) {
  const size_t prompts = Macctl("show prompts").size();
  const std::pair<const char*, std::function<bool()>> steps[] = {
      {"fault relink.back usb-nvme seconds=10", [] { return DiskOf(kDrive).empty(); }},
      {"set prompt hold", [&] { return Macctl("show prompts").size() > prompts; }}};
  for (const auto& [setUp, isReached] : steps) {
    Lock();
    Macctl(setUp);
    Order(kRevert);
    ASSERT_TRUE(Await(isReached)) << setUp;
    if (isKilled) {
      product.Crash();
    } else {
      Macctl("detach usb-nvme");
      Macctl("attach usb-sata");  // gets its number
      const auto others = AllBut(kDrive);
      Macctl("set prompt grant");
      EXPECT_NE(Hears(), kReverted) << setUp;
      EXPECT_EQ(AllBut(kDrive), others) << setUp;
      Macctl("detach usb-sata");
    }
    ComesBack();
    EXPECT_TRUE(TakesPassword()) << setUp;
  }
}

INSTANTIATE_TEST_SUITE_P(Of, ResetInTrouble, testing::Bool(),
                         [](const auto& isKilled) { return isKilled.param ? "Service" : "Drive"; });
