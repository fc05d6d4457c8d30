// Two drives at work at once, each on a thread of its own, as when the owner has plugged in both.

#include <thread>

#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

namespace {

// One drive's share: everything that it says must be its own.
void Use(const Service& service, const std::string& drive, int operations) {
  const ISILDevIndex& index = service.Index(drive);
  const std::string password = "password of " + drive;
  std::string name = "Owner of " + drive;
  const auto opened = [&] { return Ready(service.Make<ISIL_PortableSSD>(index)); };
  ASSERT_EQ(opened()->SetMasterUserNameWithoutPassword(name), 1);

  bool isProtected = false;
  for (int i = 0; i < operations; ++i) {
    SCOPED_TRACE(drive + " " + std::to_string(i));
    const Portable portable = opened();
    ASSERT_EQ(portable->GetMode(),
              isProtected ? ISIL_PortableSSD::eMode_Unlocked : ISIL_PortableSSD::eMode_SecurityOff);
    ASSERT_EQ(portable->GetMasterUserName(), name);
    if (i % 5 == 0) {
      ASSERT_EQ(portable->SetPassword(password), 1);
      isProtected = true;
    } else if (i % 5 == 1) {
      name = drive + " " + std::to_string(i);
      ASSERT_EQ(portable->SetMasterUserName(name, password), 1);
    } else if (i % 5 == 2) {
      ASSERT_EQ(portable->ValidatePassword(password), 1);
    } else if (i % 5 == 4) {
      ASSERT_EQ(portable->DeletePassword(password), 1);
      isProtected = false;
    }
  }
}

TEST(TwoDrives, DoNotDisturbEachOther) {
  const Service service({"usb-nvme", "usb-sata"});
  std::thread other([&] { Use(service, "usb-nvme", 500); });
  Use(service, "usb-sata", 500);
  other.join();
}

}  // namespace
