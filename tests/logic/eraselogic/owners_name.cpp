#include "Dev/BL/ERASELOGIC/manager.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

// Without a password it goes. A drive that its next owner has yet to set up stays one.
TEST(EraseRIRA, ForgetsTheOwnersName) {
  const Service service({"usb-nvme"});
  const Owned<IERASELOGIC> logic(CreateNew_SecureErase());
  logic->SetZOR(&service.Manager(), &service.List());
  const std::pair<int, std::string> cases[] = {{1, "Ada"}, {2, ""}, {3, "Ada"}};
  for (const auto& [mode, name] : cases) {
    Macctl("drive usb-nvme name=Ada password=secret mode=" + std::to_string(mode));
    EXPECT_EQ(logic->EraseRIRA(static_cast<uint8_t>(service.PlaceOf("usb-nvme"))),
              IERASELOGIC::kErased);
    const auto drive = Ready(service.Make<ISIL_PortableSSD>("usb-nvme"));
    EXPECT_EQ(drive->GetMode(), mode);
    EXPECT_EQ(drive->GetMasterUserName(), name) << mode;
  }
}
