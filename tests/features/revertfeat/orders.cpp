// What an order to reset a drive meets before the drive is reached: its owner gives it up, or
// somebody sends an image that belongs to another one.

#include "Dev/Foun/json.h"
#include "tests/features/revertfeat/feature.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/patience.h"
#include "tests/support/programs.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr char kCancelled[] = R"("ERROR_TYPE":6)", kAnswer[] = "RESP_TYPE",
               kLastStage[] = "Stage_5_RIRA_Revert_Completed";

class Orders : public testing::Test {
 protected:
  Orders() {
    Macctl("drive usb-nvme mode=4 password=forgotten area=7");
    host.Load();
  }

  int Do(int type, unsigned drive = 0, const std::string& key = "x", const Json::Value& value = 0) {
    Json::Value command;
    command["PR_CMD_TYPE"] = type;
    command["PR_DISK_INDEX"] = drive;
    command["PR_PSID"] = host.psid;
    command["REQ_RESULT"] = 1;
    command["IMAGE_DIR"] = "folder";
    command[key] = value;
    return host.feature->ProcessCmd(JsonText(command).c_str());
  }
  static int Mode() { return static_cast<int>(Macctl("drive usb-nvme")["mode"].asInt()); }

  enum { kCheckSupport = 1, kRevert = 2, kImage = 3, kCancel = 6 };
  ResetFeature host;
};

}  // namespace

TEST_F(Orders, AreGivenUpBeforeTheDriveIsAsked) {
  for (const unsigned drive : {host.internal, host.portable}) {
    host.meanwhile = [&] { Do(kCancel); };
    EXPECT_EQ(Do(kRevert, drive), 1);
    const std::string heard = host.HearsUntil(kAnswer);
    EXPECT_THAT(heard, HasSubstr(kCancelled)) << drive;
    EXPECT_THAT(heard, Not(HasSubstr("RequestToDownload_SArea")));
    EXPECT_EQ(heard.find(kLastStage) != heard.npos, drive == host.portable);
  }
  EXPECT_EQ(Mode(), 4);
}

// Its owner has cancelled, found the password, removed it, had the drive elsewhere, or set it up
// after an earlier reset; or the drive doesn't say. Only then it isn't reset.
TEST_F(Orders, AreGivenUpDuringTheDownload) {
  const std::string locked = "mode=4 password=forgotten", found = "mode=3 password=found";
  const auto becomes = [](const std::string& state) {
    return [=] { Macctl("drive usb-nvme " + state); };
  };
  const struct {
    std::string before;
    std::function<void()> meanwhile;
    int mode;
  } cases[] = {{locked, [&] { Do(kCancel); }, 4},
               {locked, becomes(found), 3},
               {locked, becomes("mode=2"), 2},
               {locked, [&] { becomes(found)(), Macctl("fault volume.unmount times=always"); }, 3},
               {locked,
                [&] {
                  Macctl("detach usb-nvme");
                  Macctl("attach usb-nvme");
                  host.service.Scan();
                },
                4},
               {locked, [] { Macctl("fault drive.tcg usb-nvme code=1 times=6"); }, 4},
               {"mode=1", becomes(found), 3}};
  for (const auto& [before, meanwhile, mode] : cases) {
    Macctl("drive usb-nvme " + before);
    Do(kCancel);  // of an earlier order
    EXPECT_EQ(Do(kRevert, host.portable), 1);
    host.HearsUntil("RequestToDownload_SArea");
    EXPECT_EQ(Do(kRevert, host.portable), 2) << "one at a time";
    EXPECT_EQ(host.feature->RequestToCompleteJobToFEATPOLICY(), 2) << "it would be lost";
    host.HearsUntil(kAnswer);
    meanwhile();
    Do(kImage, host.portable);
    const std::string heard = host.HearsUntil(kAnswer);
    for (const char* told : {kCancelled, kLastStage, "deleteSAreaFiles"})
      EXPECT_THAT(heard, HasSubstr(told)) << mode;
    Macctl("fault off");
    EXPECT_EQ(Mode(), mode);
  }

  Macctl("drive usb-nvme " + locked);
  Do(kRevert, host.portable);
  host.HearsUntil("RequestToDownload_SArea");
  Do(kCancel);
  constexpr int kNetworkError = 6;
  Do(kImage, host.portable, "REQ_RESULT", kNetworkError);
  EXPECT_THAT(host.HearsUntil(kAnswer), HasSubstr(kCancelled)) << "that has ended the download";

  Do(kRevert, host.portable);
  host.HearsUntil("RequestToDownload_SArea");
  Do(kImage, host.portable);
  EXPECT_THAT(host.HearsUntil(kAnswer), Not(HasSubstr(kCancelled)));
  EXPECT_LT(Mode(), 2) << "it is a new one";
}

TEST_F(Orders, TellThatThereIsNoNetwork) {
  for (const int result : {3, 6}) {  // the server can't be asked; the download has failed
    Do(kRevert, host.portable);
    host.HearsUntil("RequestToDownload_SArea");
    Do(kImage, host.portable, "REQ_RESULT", result);
    EXPECT_THAT(host.HearsUntil(kAnswer), HasSubstr(R"("ERROR_TYPE":5)")) << result;
  }
}

// That takes as long as somebody has files open there, and the owner finds the password just then.
TEST_F(Orders, AreGivenUpWhileTheVolumesAreTakenOff) {
  Do(kRevert, host.portable);
  host.HearsUntil("RequestToDownload_SArea");
  const std::string used = DeviceOfVolume("Vault");
  Macctl("fault volume.unmount " + used);
  Do(kImage, host.portable);
  ASSERT_TRUE(Await([] { return Macctl("show faults").size() == 0; }));
  Macctl("drive usb-nvme mode=3 password=found");
  ASSERT_EQ(Diskutil({"unmount", used}).status, 0);
  EXPECT_THAT(host.HearsUntil(kAnswer), HasSubstr(kCancelled));
  EXPECT_EQ(Mode(), 3);
}

// Who has no password may work with the drive all the time. What he saved during the reset would be
// lost. Of a locked drive only the secure area is open.
TEST_F(Orders, LeaveADriveAloneWhoseFilesAreOpen) {
  control::SetClockSpeed(100);  // each time it is waited for them
  Macctl("fault volume.unmount times=always");
  for (const int mode : {2, 4}) {
    Macctl("drive usb-nvme password=forgotten mode=" + std::to_string(mode));
    Do(kRevert, host.portable);
    host.HearsUntil("RequestToDownload_SArea");
    Do(kImage, host.portable);
    host.HearsUntil(kAnswer);
    EXPECT_EQ(Mode(), mode == 2 ? 2 : 1);
  }
}

// Other features hear of the volumes that are there afterwards: all, when the drive refuses.
TEST_F(Orders, EndWithWhatTheDriveHolds) {
  Macctl("drive usb-nvme mode=2");
  const std::string before = LayoutOf("usb-nvme");
  std::string known;
  host.drives.whenVolumesAreRead = [&] { known = LayoutOf("usb-nvme"); };
  for (const bool refuses : {true, false}) {
    Do(kRevert, host.portable);
    host.HearsUntil("RequestToDownload_SArea");
    if (refuses) Macctl("fault drive.scsi usb-nvme key=5 asc=0x24 times=always");
    known = "not read";
    Do(kImage, host.portable);
    host.HearsUntil(kAnswer);
    Macctl("fault off");
    EXPECT_EQ(known, refuses ? before : "");
  }
}

// Its owner would give up a right one.
TEST_F(Orders, CallNoPsidWrongWhenTheDriveHasNotSaidSo) {
  Macctl("fault drive.gone usb-nvme");
  Do(kRevert, host.portable);
  EXPECT_THAT(host.HearsUntil(kAnswer), HasSubstr(R"("ERROR_TYPE":2)"));
}

TEST_F(Orders, TakeOnlyTheirOwnImage) {
  Do(kRevert, host.portable);
  host.HearsUntil("RequestToDownload_SArea");
  const std::pair<const char*, Json::Value> others[] = {{"PR_DISK_INDEX", host.internal},
                                                        {"PR_PSID", std::string(32, 'A')},
                                                        {"PR_DISK_REFORMAT", true},
                                                        {"PR_RECOV_REVT_UPD_SAREA", true}};
  for (const auto& [key, value] : others) {
    Do(kImage, host.portable, key, value);
    EXPECT_THAT(host.HearsUntil(kAnswer), HasSubstr(R"("RESP_TYPE":7)")) << key;
  }
  EXPECT_EQ(Mode(), 4);
}
