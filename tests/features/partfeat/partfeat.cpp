// What others notice while the disk-partition feature changes a disk. tests/e2e/partitions shows
// what its users see.

#include <future>

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/Foun/ProductData/features.h"
#include "mac/machine/machine.h"
#include "tests/support/feature_modules.h"
#include "tests/support/service.h"

namespace {

// It is both the address of a command and the key under which its answers are found in received.
constexpr const char* kId = product::FeatureId("DP");

class PartitionsFeature : public Modules {
 protected:
  // The drives are scanned before the module is loaded, so the plug-in finds their records from
  // the start. The faster clock shortens what the modelled Mac waits for.
  PartitionsFeature() : Modules({"usb-sata"}) {
    control::SetClockSpeed(100);
    StartDesktopApplication();
    EXPECT_EQ(modules->LoadZOR(), 1);
    modules->ScanDevices(false);
    EXPECT_EQ(modules->LoadModule(product::FindFeature("DP")->number, "PARTFEAT"), 1);
  }

  // The record is fetched anew on each call, so it shows the volumes as they are known now, and
  // Owned releases it.
  std::vector<std::wstring> RecordedVolumes(unsigned drive) {
    std::vector<std::wstring> names;
    const Owned<IDIComm> record(modules->GetDIM()->GetNewDiskInfo_Common(drive));
    for (const auto& volume : record->GetVolumeInfoList()) names.push_back(volume.volumeName);
    return names;
  }
};

}  // namespace

TEST_F(PartitionsFeature, ClaimsNoDriveWhileTheAdministratorIsAwaited) {
  const unsigned drive = PlaceOf(*modules->GetDevIndexList(), "usb-sata");
  EXPECT_EQ(RecordedVolumes(drive), std::vector<std::wstring>{L"Portable"});
  // The prompt is held open, which keeps the command half done for as long as the test needs.
  Macctl("set prompt hold");
  const std::string command =
      R"({"DP_CMD_TYPE":3,"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"Films","PARTITION_MOUNT_POINT":")" +
      DiskOf("usb-sata") + R"(s1","PARTITION_ALLOCATION_UNIT_SIZE":"64","DP_DISK_INDEX":)" +
      std::to_string(drive) + "}";
  ASSERT_EQ(modules->SendP2FMessage(kId, command.c_str()), 1);
  ASSERT_TRUE(::Await([] { return Macctl("show prompts").size() > 0; }));

  // The claim would block if the plug-in held one, so it is tried on another thread and given
  // limited time. It has to be launch::async: a deferred call would never start under wait_for.
  auto claimed = std::async(std::launch::async, [&] {
    AllDrivesClaim(*modules->GetDIM());
    return true;
  });
  EXPECT_EQ(claimed.wait_for(kPatience), std::future_status::ready);
  // The permission comes after the check. It also lets a claim that was blocked go on, or the
  // future would hold up the test's end.
  Macctl("set prompt grant");
  EXPECT_TRUE(Await([&] { return !received[kId].empty(); }));
  // The new name must be in the record as soon as the answer is there, without another scan.
  EXPECT_EQ(RecordedVolumes(drive), std::vector<std::wstring>{L"Films"});
}

TEST_F(PartitionsFeature, LeavesNoRecordOfVolumesThatWereErased) {
  const unsigned drive = PlaceOf(*modules->GetDevIndexList(), "usb-sata");
  const std::string command =
      R"({"DP_CMD_TYPE":2,"PARTITION_STYLE":0,"CREATE_PARTITIONS_LIST":[],"DP_DISK_INDEX":)" +
      std::to_string(drive) + "}";
  ASSERT_EQ(modules->SendP2FMessage(kId, command.c_str()), 1);
  EXPECT_TRUE(Await([&] { return !received[kId].empty(); }));
  // With an empty list of partitions the disk is left without volumes. The old name must be gone
  // from the record by the time of the answer.
  EXPECT_EQ(RecordedVolumes(drive), std::vector<std::wstring>());
}
