// Password, lock and name: what the owner of a drive relies on.

#include "portable.h"

namespace {

constexpr char kWrong[] = "not the password";

TEST(Password, ProtectsTheDriveUntilItIsRemoved) {
  ThunderboltService service;
  Set({"mode=1", "area=7"});
  const std::vector<std::string> volumes = VolumesOf(kDrive);
  EXPECT_STREQ(service.Opened()->GetMasterUserName(), "");
  ASSERT_EQ(service.Opened()->SetMasterUserName("Ada", "first"), 1);
  EXPECT_STREQ(service.Opened()->GetMasterUserName(), "Ada");
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_Unlocked);

  Macctl("detach " + kDrive);
  Macctl("attach " + kDrive);
  ASSERT_EQ(service.Mode(), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(VolumesOf(kDrive), std::vector<std::string>{"ORVENDA"}) << "of the secure area";
  EXPECT_EQ(service.Opened()->ValidatePassword(kWrong), 2);
  EXPECT_EQ(service.Opened()->Unlock(kWrong), 2);
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_Locked);
  EXPECT_EQ(service.Opened()->ValidatePassword("first"), 1);
  EXPECT_EQ(service.Opened()->Unlock("first"), 1);
  EXPECT_EQ(service.Opened()->Relink(), 1);
  control::AdvanceClock(std::chrono::milliseconds(200));
  EXPECT_FALSE(service.Object()) << "has left";
  control::AdvanceClock(std::chrono::seconds(3));
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_Unlocked);
  EXPECT_EQ(VolumesOf(kDrive), volumes);

  EXPECT_EQ(service.Opened()->SetMasterUserName("Eve", kWrong), 2);
  EXPECT_EQ(service.Opened()->SetMasterUserName("Ada L.", "first"), 1);
  EXPECT_STREQ(service.Opened()->GetMasterUserName(), "Ada L.");

  EXPECT_EQ(service.Opened()->ChangePassword(kWrong, "second"), 2);
  EXPECT_EQ(service.Opened()->ChangePassword("first", ""), 2);
  EXPECT_EQ(service.Opened()->ChangePassword("first", "second"), 1);
  EXPECT_EQ(service.Opened()->SetPassword("third"), 2) << "has one already";
  EXPECT_EQ(service.Opened()->DeletePassword("first"), 2);
  EXPECT_EQ(service.Opened()->DeletePassword("second"), 1);
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_SecurityOff);
}

TEST(Password, HasOneTo32Bytes) {
  ThunderboltService service;
  const std::string longest(32, 'x');
  const Portable portable = service.Opened();
  EXPECT_EQ(portable->SetPassword(""), 2) << "nobody could present it again";
  EXPECT_EQ(portable->SetPassword(longest + "x"), 2);
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_SecurityOff);
  EXPECT_EQ(portable->SetPassword(longest), 1);
  EXPECT_EQ(portable->ChangePassword(longest, longest + "x"), 2);
  EXPECT_EQ(portable->ValidatePassword(longest), 1);
}

TEST(Name, HasAtMost128Bytes) {
  ThunderboltService service;
  const std::string longest(128, 'x');
  for (const char* mode : {"mode=1", "mode=2"}) {
    Set({mode});
    const Portable portable = service.Opened();
    EXPECT_EQ(portable->SetMasterUserNameWithoutPassword(longest + "x"), 2) << mode;
    EXPECT_EQ(portable->SetMasterUserNameWithoutPassword(longest), 1) << mode;
    EXPECT_EQ(service.Opened()->GetMasterUserName(), longest) << mode;
    EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_SecurityOff) << mode;
  }
}

}  // namespace
