// Locking a drive, and the way back to the factory state for whoever holds it in the hand.

#include "portable.h"

namespace {

// Sends Lock, Unlock, CheckPSID and Revert to drives that ServiceOn provides and compares the mode
// before and after; 1 means the request succeeded, 2 that it was refused. Most requests go through
// a new object from Opened, so a mode or a lock that an earlier request left has to be found again
// on the drive.
constexpr char kPassword[] = "a password";

std::string PsidOf(const std::string& drive) {
  return Macctl("drive " + drive)["options"]["psid"].asString();
}

TEST(Lock, HidesTheContentUntilItIsUnlocked) {
  const std::string drive = "usb-nvme";
  const ServiceOn mac({drive});
  const std::vector<std::string> content = VolumesOf(drive);
  ASSERT_FALSE(content.empty());
  EXPECT_EQ(Opened(drive)->Lock(kPassword), 2) << "has no password";
  ASSERT_EQ(Opened(drive)->SetPassword(kPassword), 1);

  EXPECT_EQ(Opened(drive)->Lock("not the password"), 2);
  EXPECT_EQ(Opened(drive)->Lock(""), 2);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(Opened(drive)->Lock(kPassword), 1);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(Opened(drive)->Lock(kPassword), 2) << "is locked";
  // The volumes are compared after a relink because what the drive shows then fits its state.
  Relinked(drive);
  EXPECT_NE(VolumesOf(drive), content);

  EXPECT_EQ(Opened(drive)->Unlock(kPassword), 1);
  Relinked(drive);
  EXPECT_EQ(VolumesOf(drive), content);
}

class Revert : public testing::TestWithParam<std::string> {};

TEST_P(Revert, MakesTheDriveNewForWhoeverHasItsPsid) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=4 password=forgotten");
  const std::string psid = PsidOf(drive);
  std::string wrong = psid;
  // A last character 'A' becomes 'B' and any other becomes 'A', so the wrong PSID differs in one
  // place and keeps its length. The PSID must not be empty here.
  wrong.back() = wrong.back() == 'A' ? 'B' : 'A';

  EXPECT_EQ(Opened(drive)->CheckPSID(""), 2);
  EXPECT_EQ(Opened(drive)->CheckPSID(wrong), 2);
  EXPECT_EQ(Opened(drive)->Revert(wrong), 2);
  EXPECT_EQ(Opened(drive)->CheckPSID(psid), 1);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);

  // Kept in one object, so that the set-up follows the revert without a new Init in between.
  const Portable portable = Opened(drive);
  EXPECT_EQ(portable->Revert(psid), 1);
  EXPECT_EQ(portable->InitTCGDevice(), 1) << "at once";
  EXPECT_EQ(Opened(drive)->SetPassword("remembered"), 1);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
}
INSTANTIATE_TEST_SUITE_P(Of, Revert, testing::Values("usb-nvme", "zaphe"), DriveName);

}  // namespace
