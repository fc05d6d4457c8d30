// Password, lock and name: what the owner of a drive relies on.

#include "portable.h"

namespace {

class Password : public testing::TestWithParam<std::string> {};

const std::string kWrong = "not the password";

void Relink(const std::string& drive) {
  EXPECT_EQ(Found(drive)->Relink(), 1);
  control::AdvanceClock(std::chrono::seconds(2));
}

TEST_P(Password, PasswordProtectsTheDriveUntilItIsRemoved) {
  const std::string drive = GetParam();
  const bool isLegacy = drive == "usb-sata-legacy";
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=1 area=7");
  const std::vector<std::string> volumes = VolumesOf(drive);

  ASSERT_EQ(Opened(drive)->SetMasterUserName("Ada", "first"), 1);
  EXPECT_STREQ(Opened(drive)->GetMasterUserName(), "Ada");
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);

  Macctl("cycle " + drive + " 0");
  ASSERT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(VolumesOf(drive), std::vector<std::string>{"ORVENDA"}) << "of the secure area";
  EXPECT_EQ(Opened(drive)->ValidatePassword(kWrong), 2);
  EXPECT_EQ(Opened(drive)->Unlock(kWrong), 2);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(Opened(drive)->ValidatePassword("first"), 1);
  EXPECT_EQ(Opened(drive)->Unlock("first"), 1);
  Relink(drive);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(VolumesOf(drive), volumes);

  EXPECT_EQ(Opened(drive)->ChangePassword(kWrong, "second"), 2);
  EXPECT_EQ(Opened(drive)->ChangePassword("first", "second"), 1);
  EXPECT_EQ(Opened(drive)->ValidatePassword("first"), isLegacy ? 1 : 2);
  EXPECT_EQ(Opened(drive)->SetMasterUserName("Bea", kWrong), 2);
  EXPECT_EQ(Opened(drive)->SetMasterUserName("Bea", "second"), 1);
  EXPECT_EQ(Opened(drive)->DeletePassword("first"), 2);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(Opened(drive)->DeletePassword("second"), 1);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_SecurityOff);
  EXPECT_EQ(Opened(drive)->SetMasterUserNameWithoutPassword("Cleo"), 1);
  EXPECT_STREQ(Opened(drive)->GetMasterUserName(), "Cleo");
  EXPECT_EQ(Opened(drive)->SetPassword(std::string(32, 'x')), 1) << "fills its field";
  EXPECT_EQ(Opened(drive)->DeletePassword(std::string(32, 'x')), 1);
}

TEST_P(Password, FactoryResetNeedsTheDrivesRandomKey) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=3 password=first name=Ada");
  const Portable portable = Opened(drive);
  unsigned long long key = 0;
  EXPECT_EQ(portable->GetRandomKey(key), 1);
  if (drive == "usb-sata-legacy") {
    EXPECT_EQ(portable->FactoryReset(0), 2);
    EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
    return;
  }
  EXPECT_EQ(portable->FactoryReset(key + 1), 6);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(portable->GetRandomKey(key), 1);
  EXPECT_EQ(portable->FactoryReset(key), 1);
  EXPECT_EQ(ModeOf(drive), ISIL_PortableSSD::eMode_NotSetUp);
}

// It is compared as the drive has it.
TEST_P(Password, BlanksBelongToTheSerialNumber) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  control::Run({"drive", drive, "mode=1", "serial=  A serial number  "});
  EXPECT_EQ(Opened(drive)->SetMasterUserNameWithoutPassword("Ada"), 1);
  if (drive == "usb-sata-legacy") return;
  unsigned long long key = 0;
  const Portable portable = Opened(drive);
  EXPECT_EQ(portable->GetRandomKey(key), 1);
  EXPECT_EQ(portable->FactoryReset(key), 1);
}

TEST_P(Password, TheOwnersNameStaysWhereItIs) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=2 name=Ada");
  const Portable portable = Opened(drive);
  const char* name = portable->GetMasterUserName();
  EXPECT_STREQ(name, "Ada");
  const std::string longest(128, 'x');
  EXPECT_EQ(portable->SetMasterUserNameWithoutPassword(longest), 1);
  EXPECT_EQ(portable->CheckStatus(), 1);
  EXPECT_EQ(name, longest);
}

INSTANTIATE_TEST_SUITE_P(Of, Password, kFamilies, DriveName);

}  // namespace
