// What the owner of a portable drive sees of it, with a drive of each family.

#include <fstream>

#include "Dev/CPL/disk.h"
#include "owner.h"
#include "tests/support/firmware_image.h"

namespace {

std::string MountPointOf(const std::string& drive) {
  for (const mac::Value& disk : Macctl("show disks").items()) {
    const std::string path = disk["mount"].asString();
    if (disk["drive"].asString() == drive && !path.empty()) return path;
  }
  return "";
}

// A folder of the owner's on the drive. Some come without a volume.
std::string FolderOn(const std::string& drive, const Owner& owner) {
  if (MountPointOf(drive).empty()) {
    const auto disk = Make<ICPLDisk>(owner.platform());
    const uint32_t number = owner.service().Index(drive).PhyDrvNo();
    EXPECT_TRUE(disk->InitializeAndFormatDisk(static_cast<unsigned char>(number), 1ull << 33));
  }
  return MountPointOf(drive);
}

std::string TextOf(const std::string& path) {
  const Bytes bytes = FileBytes(path);
  return {bytes.begin(), bytes.end()};
}

class PortableDrive : public testing::TestWithParam<std::string> {};

TEST_P(PortableDrive, KeepsItsFilesBehindThePassword) {
  const std::string drive = GetParam();
  const bool canBeLocked = drive == "usb-nvme" || drive == "zaphe";
  Owner owner(drive);
  const std::string folder = FolderOn(drive, owner), file = folder + "/letter";
  ASSERT_FALSE(folder.empty());
  std::ofstream writing(file);
  ASSERT_EQ(owner->SetPassword(owner.disk, kPassword), 1);
  ASSERT_TRUE(writing << "Dear Ada" << std::flush);

  if (canBeLocked) {
    EXPECT_EQ(owner->Lock(owner.disk, "another"), 7);
  }
  EXPECT_TRUE(control::Records("sync").empty());
  EXPECT_EQ(owner->Lock(owner.disk, kPassword), canBeLocked ? 1 : 37);
  const std::vector<mac::Value> written = control::Records("sync");
  ASSERT_FALSE(written.empty());
  EXPECT_EQ(written.front()["path"].asString(), folder);
  if (canBeLocked) {
    EXPECT_EQ(owner->GetBlockedRelinkEvent(), IPSSD::eRelinkEvent_Lock);
    owner.AwaitReturn();
  } else {
    EXPECT_EQ(owner->GetBlockedRelinkEvent(), IPSSD::eRelinkEvent_None);
    owner.Replug();
  }

  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(TextOf(file), "");
  EXPECT_EQ(owner->Unlock(owner.disk, "another"), 7);
  EXPECT_EQ(owner->Unlock(owner.disk, kPassword), 1);
  owner.AwaitReturn();
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(TextOf(file), "Dear Ada");

  Macctl("fault drive.scsi " + drive + " key=5 asc=0x24 match=E6");  // it hides what it is
  EXPECT_EQ(owner->RemovePassword(owner.disk, kPassword), 1);
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_SecurityOff);
}

INSTANTIATE_TEST_SUITE_P(Of, PortableDrive,
                         testing::Values("usb-nvme", "zaphe", "usb-sata", "usb-sata-legacy",
                                         "morvel", "thunderbolt"),
                         DriveName);

TEST(LockedDrive, StaysLockedWhileWhatItShowsIsMounted) {
  const std::string drive = "usb-nvme";
  Owner owner(drive);
  owner.Set({"area=7", "mode=3", "password=" + std::string(kPassword)});
  owner.Replug();
  Macctl("fault volume.unmount times=always");
  EXPECT_EQ(owner->Unlock(owner.disk, kPassword), 8);
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_Locked);
  Macctl("fault off");
  EXPECT_EQ(owner->Unlock(owner.disk, kPassword), 1);
}

TEST(NewDrive, IsSetUpAndMadeNewAgainByWhoeverHasItsPsid) {
  const std::string drive = "usb-nvme";
  Owner owner(drive);
  owner.Set({"mode=0"});
  EXPECT_EQ(owner->InitTCG(owner.disk, false), 6);
  EXPECT_EQ(owner->InitTCG(owner.disk, true), 1);
  EXPECT_EQ(owner->SetMasterName(owner.disk, "Ada", kPassword), 1);
  EXPECT_EQ(owner.State().masterUserName, "Ada");
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_Unlocked);

  const std::string psid = Macctl("drive " + drive)["options"]["psid"].asString();
  EXPECT_EQ(owner->CheckPSID(owner.disk, psid, false), 11) << "it isn't locked";
  EXPECT_EQ(owner->CheckPSID(owner.disk, "another", true), 35);
  EXPECT_EQ(owner->Revert(owner.disk, "another", true), 17);
  EXPECT_EQ(owner->CheckPSID(owner.disk, psid, true), 1);
  EXPECT_EQ(owner->Revert(owner.disk, psid, true), 1);
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_NotSetUp);
  EXPECT_EQ(owner->SetMasterName(owner.disk, "Bea"), 1);
  EXPECT_EQ(owner.Mode(), ISIL_PortableSSD::eMode_SecurityOff);
}

}  // namespace
