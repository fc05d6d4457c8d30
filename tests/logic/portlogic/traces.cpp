// Passwords and PSIDs pass through the manager and leave no trace in memory.

#include "owner.h"
#include "played_drive.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

TEST(Traces, SecretsAreNotKept) {
  const std::string secret = "a password in the clear";
  Owner owner("usb-nvme");
  Play play;
  const PlayedManager manager(owner.service().Manager(), play);
  owner->SetZOR(&manager, &owner.service().List());

  const FreedMemory freed(secret);
  play.mode = ISIL_PortableSSD::eMode_Unlocked;
  EXPECT_EQ(owner->ValidatePassword(owner.disk, secret), 1);
  EXPECT_EQ(owner->SetMasterName(owner.disk, "Ada", secret), 1);
  EXPECT_EQ(owner->Lock(owner.disk, secret), 1);
  play.mode = ISIL_PortableSSD::eMode_Locked;
  EXPECT_EQ(owner->Unlock(owner.disk, secret), 1);
  EXPECT_EQ(owner->CheckPSID(owner.disk, secret, false), 1);
  EXPECT_EQ(freed.Traces(), 0);
}

}  // namespace

#endif
