// What over-provisioning tells of a drive, as far as this platform goes.

#include "Dev/BL/PROVLOGIC/manager.h"

#include <gmock/gmock.h>

#include "tests/support/disk_layouts.h"
#include "tests/support/machine.h"

// Asks one manager about three drives of a played Mac, and expects analysing, setting and clearing
// to give the same result for a drive. A snapshot of the machine taken before the first call must
// match at the end, so none of them may change a thing.
TEST(OverProvisioning, AnswersByTheDrivesTable) {
  control::TestMachine machine({"sata", "usb-sata", "usb-nvme"});
  Macctl("describe " + DiskOf("usb-nvme") + " DAMediaContent \"unknown\"");
  const Owned<ICPLManager> platform(CreateNew_CPL_Manager());
  const auto manager = HandedOut<IPROVLOGIC>(GetNewPROVLOGIC);
  manager->SetHOSTOPS(platform.get());
  // Taken after Macctl, whose change would otherwise count as one made by the manager.
  const auto before = AllBut("");

  const struct {
    const char* drive;
    int32_t result;
  } kDrives[] = {{"sata", PROVLOGIC_FAILED},      // GPT: nobody analyses it yet
                 {"usb-sata", PROVLOGIC_FAILED},  // MBR
                 {"usb-nvme", PROVLOGIC_UNKNOWN_SCHEME}};
  for (const auto& row : kDrives) {
    // Cuts off the four letters of "disk": "disk5" gives 5.
    const uint32_t disk = std::stoul(DiskOf(row.drive).substr(4));
    EXPECT_EQ(manager->AnalyzeVolume(disk, true), row.result) << row.drive;
    // The size is known even where the analysis fails.
    EXPECT_GT(manager->GetBytesOfDiskSize(), 0) << row.drive;
    EXPECT_EQ(manager->GetAvailableOPSize(), 0) << row.drive;
    EXPECT_EQ(manager->SetOP(disk, 1 << 30), row.result) << row.drive;
    EXPECT_EQ(manager->ClearOP(disk), row.result) << row.drive;
  }
  EXPECT_EQ(manager->AnalyzeVolume(99, true), PROVLOGIC_NO_DISK_SIZE);
  EXPECT_EQ(AllBut(""), before);
}
