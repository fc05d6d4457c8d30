// Password, lock and name: what the owner of a drive relies on.

#include "portable.h"

namespace {

// Takes a drive of each listed model through the life of a password: set-up, name and first
// password, loss of power, unlocking, change, removal and the password of the next owner. The
// steps share one drive and build on each other, so their order matters. Requests after the set-up
// use new objects from Opened, which must find on the drive what the earlier ones left there.
const std::string kWrong = "not the password";

class Password : public testing::TestWithParam<std::string> {};

TEST_P(Password, ProtectsTheDriveUntilItIsRemoved) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=0");
  const std::vector<std::string> content = VolumesOf(drive);

  EXPECT_EQ(Found(drive)->CheckStatus(), 1) << "no ComID known yet";
  Portable fresh = Found(drive);
  ASSERT_EQ(fresh->Init(HasReader(drive)), 1);
  ASSERT_EQ(fresh->InitTCGDevice(), 1);
  ASSERT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_NotSetUp);

  ASSERT_EQ(Opened(drive)->SetMasterUserName("Ada", "first"), 1);
  EXPECT_STREQ(Opened(drive)->GetMasterUserName(), "Ada");
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(Opened(drive)->Unlock("first"), 2) << "is not locked";

  // Unlike a relink, this takes the drive's power away, and an unlocked drive with a password
  // comes back locked.
  Macctl("detach " + drive);
  Macctl("attach " + drive);
  ASSERT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);
  EXPECT_THAT(VolumesOf(drive), testing::IsEmpty());
  EXPECT_EQ(Opened(drive)->ValidatePassword(kWrong), 2);
  EXPECT_EQ(Opened(drive)->Unlock(kWrong), 2);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);
  // Checking the password doesn't unlock: the Unlock that follows would give 2 on an unlocked
  // drive, as it did above.
  EXPECT_EQ(Opened(drive)->ValidatePassword("first"), 1);
  EXPECT_EQ(Opened(drive)->Unlock("first"), 1);
  Macctl("relink " + drive + " 0");
  EXPECT_EQ(VolumesOf(drive), content);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);

  EXPECT_EQ(Opened(drive)->ChangePassword(kWrong, "second"), 2);
  EXPECT_EQ(Opened(drive)->ChangePassword("first", "second"), 1);
  EXPECT_EQ(Opened(drive)->ValidatePassword("first"), 2);
  EXPECT_EQ(Opened(drive)->SetPassword("third"), 2) << "has one already";
  EXPECT_EQ(Opened(drive)->DeletePassword("first"), 2);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(Opened(drive)->DeletePassword("second"), 1);
  // Removal leads to SecurityOff, not back to NotSetUp, and a new password can be set without
  // another InitTCGDevice.
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_SecurityOff);
  EXPECT_EQ(Opened(drive)->SetPassword("third"), 1) << "the next owner's";
}
INSTANTIATE_TEST_SUITE_P(Of, Password, testing::Values("usb-nvme", "usb-nvme-finger", "zaphe"),
                         DriveName);

}  // namespace
