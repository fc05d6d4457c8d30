// What lies on the drives, and which of them holds the running system.

#include "mac/disks/picture.h"
#include "tests/support/drives.h"

using testing::ElementsAre;

namespace {

// Asks each index for a record of its own and skips those without one. The names come from the
// physical drive number, not from the index, and stand in the order of the list, which ElementsAre
// checks too.
std::vector<std::string> SystemDrives(const Drives& drives) {
  std::vector<std::string> names;
  for (unsigned i = 0; i < drives->GetDiskCount(); ++i) {
    const Owned<IDIComm> drive(drives->GetNewDiskInfo_Common(i));
    if (drive && drive->IsOsDisk()) {
      names.push_back("disk" + std::to_string(drive->GetPhysicalDriveNumber()));
    }
  }
  return names;
}

}  // namespace

TEST(SystemDrive, IsTheOneInUse) {
  Drives drives({"system", "sata"});
  // The machine names a volume of disk1, one of disk2 or none as the one it started from. The
  // result has to be disk0 each time, so this answer can't be what decides alone.
  for (const std::string answer : {"/dev/disk1s5s1", "/dev/disk2s1", "none"}) {
    Macctl("set boot.volume " + answer);
    drives->UpdateDiskInfo();
    EXPECT_THAT(SystemDrives(drives), ElementsAre("disk0")) << answer;
  }

  // The disk utility never ends and the session fails every time, so neither can tell what is
  // mounted.
  Fault({"program", "diskutil"}, {"seconds=never", "times=always"});
  Fault({"da.session"}, {"times=always"});
  // Without this the test would wait as long as the product does. At 500 times the speed, five
  // minutes pass in 0.6 seconds.
  control::SetClockSpeed(500);  // it is given some minutes
  drives->UpdateDiskInfo();
  EXPECT_THAT(SystemDrives(drives), ElementsAre("disk0"));
}

// No volumes would mean that nothing of the drive is in use.
TEST(Volumes, StayKnownWhileTheDiskUtilityFails) {
  Drives drives({"system", "sata"});
  // The record is fetched anew at each call, so the number is that of the latest update.
  const auto volumes = [&] { return drives.Common("sata")->GetVolumeInfoList().size(); };
  const size_t all = volumes();
  // With no volumes at the start, the comparisons below would hold even if all had been lost.
  ASSERT_NE(all, 0u);
  // One failure is made good by another try, and the result is 1. When every try fails it is 2,
  // and the volumes known before stay in both cases.
  for (const auto& [failures, result] : {std::pair("1", 1), std::pair("always", 2)}) {
    Fault({"program", "diskutil"}, {"status=1", std::string("times=") + failures});
    EXPECT_EQ(drives->UpdateVolumeAndPartitionInfo(), result) << failures;
    // Reading the drive itself again makes a new record, which has to take over the volumes as
    // well.
    drives->UpdateOneDiskInfo(drives.IndexOf("sata"));
    EXPECT_EQ(volumes(), all) << failures;
    EXPECT_THAT(SystemDrives(drives), ElementsAre("disk0"));
  }
}

TEST(SystemDrive, IsBothDisksOfAFusionContainer) {
  Drives drives({"system", "fusion"});
  mac::disks::Edit([](mac::disks::State& state) {
    for (auto& volume : state.volumes) {
      // The root moves from one volume to the other. Both changes are needed, or two volumes would
      // claim to be mounted at "/".
      if (volume.name == "Fusion") volume.mount = "/";
      if (volume.role == "System") volume.mount = "";
    }
  });
  drives->UpdateDiskInfo();
  EXPECT_THAT(SystemDrives(drives), ElementsAre("disk2", "disk3"));
}

// Names are compared as a whole; a container takes what its volumes freed.
TEST(FreedSpace, GoesToTheVolumeThatIsNamed) {
  Drives drives({"system", "sd-card"});
  const auto freeOn = [&](const char* drive) {
    const auto record = drives.Common(drive);
    std::vector<uint64_t> sizes;
    // The order is that of the record, so the places in these lists can be used as indexes into
    // its volumes.
    for (const auto& volume : record->GetVolumeInfoList()) sizes.push_back(volume.freeSize);
    return sizes;
  };
  const auto freed = [&](const char* drive, const wchar_t* volume, uint64_t bytes) {
    return drives->UpdateCleanupInfoTargetVolume(drives.IndexOf(drive), volume, bytes);
  };

  std::vector<uint64_t> card = freeOn("sd-card");
  const auto used = drives.Common("sd-card")->GetTotalVolumeUsedCapacity();
  EXPECT_EQ(freed("sd-card", L"disk2s2", 1000), 1);
  EXPECT_EQ(drives.Common("sd-card")->GetTotalVolumeUsedCapacity(), used - 1000);
  // This name begins with "disk2s1" but belongs to no volume here. The call still gives 1, and
  // only the entry of disk2s2, card[1], has grown.
  EXPECT_EQ(freed("sd-card", L"disk2s10", 1000), 1);
  card[1] += 1000;
  EXPECT_EQ(freeOn("sd-card"), card);

  std::vector<uint64_t> system = freeOn("system");
  EXPECT_EQ(freed("system", L"disk1s6", 1000), 1);
  // The space goes to the entry of the container, which is the first, though the call named a
  // volume inside it.
  system[0] += 1000;
  EXPECT_EQ(freeOn("system"), system);

  // More than there was.
  EXPECT_EQ(freed("sd-card", L"disk2s1", ~uint64_t{0}), 1);
  // Taking the largest 64-bit number from what is used would wrap around. It ends at 0 instead,
  // and the free space ends at the size of the volume.
  EXPECT_EQ(drives.Common("sd-card")->GetTotalVolumeUsedCapacity(), 0u);
  card[0] = drives.Common("sd-card")->GetVolumeInfoList()[0].totalSize;
  EXPECT_EQ(freeOn("sd-card"), card);
  // There is no drive 9, which gives 2, while an unknown volume on a known drive gave 1.
  EXPECT_EQ(drives->UpdateCleanupInfoTargetVolume(9, L"disk2s1", 1), 2);
}
