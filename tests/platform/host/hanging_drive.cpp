// A drive for which the disk utility hangs.

#include <gtest/gtest.h>

#include <functional>

#include "Dev/Foun/host.h"
#include "mac/disks/layout.h"
#include "tests/platform/host/objects.h"
#include "tests/support/macctl.h"

namespace {

// Goes through the machine's record of started programs and adds 1 for each whose first argument
// is "info". Runs with another first argument don't count.
size_t Questions() {
  size_t count = 0;
  for (const mac::Value& start : mac::control::Records("start"))
    count += start["arguments"][0].asString() == "info";
  return count;
}

}  // namespace

TEST(HangingDrive, CostsAllWhoAskAboutItOneMinuteTogether) {
  mac::control::TestMachine machine({"usb-nvme", "usb-sata"});
  const mac::disks::Volume volume =
      *mac::disks::Find("disk3s1")->volume;  // in a container on disk2
  // One drive can be asked about by disk, volume, device path, mount point or UUID, so the fault
  // has to cover each name that may be handed to diskutil.
  for (const std::string& name : {std::string("disk2"), std::string("disk3s1"),
                                  std::string("/dev/disk3s1"), volume.mountPoint, volume.uuid})
    Macctl("fault program diskutil " + name + " seconds=never times=always");
  const auto disk = DiskObject();
  long long size = 0;
  std::string text;

  mac::control::SetClockSpeed(30);
  EXPECT_FALSE(disk->GetDiskSize(2, &size));
  EXPECT_FALSE(disk->GetVolumeGUIDFromDriveLetter("disk3s1", text));
  EXPECT_FALSE(disk->GetVolumeGUIDFromDriveLetter(volume.mountPoint, text));
  EXPECT_FALSE(disk->GetDriveLetterFromVolumeGUID(text, volume.uuid));
  OSAL::SystemUtilsImplMac::GetDiskIdentifier(text, volume.mountPoint);
  EXPECT_EQ(text, "");
  // Five calls have failed by now with a single start between them, so four had to fail from what
  // the one hung question had shown.
  EXPECT_EQ(Questions(), 1u);
  mac::control::SetClockSpeed(1);
  EXPECT_TRUE(disk->GetDiskSize(4, &size)) << "another drive";

  // A tool that works again is no news by itself: the drive stays given up until an order or a new
  // arrival, as the last test shows.
  Macctl("fault off program");
  EXPECT_FALSE(disk->GetDiskSize(2, &size)) << "nobody has heard that it answers again";
}

TEST(HangingDrive, HidesNoOtherDrivesVolumes) {
  mac::control::TestMachine machine({"usb-nvme", "usb-sata"});
  // Listing the physical disks hangs too, so the answer about disk 4 must not depend on it.
  for (const char* asked : {"physical", "disk2"})
    Macctl(std::string("fault program diskutil ") + asked + " seconds=never times=always");
  mac::control::SetClockSpeed(30);
  const auto disk = DiskObject();
  std::vector<CPLVolumeInfo> volumes;
  EXPECT_FALSE(disk->GetDiskVolumeList(volumes, 2, true, false));
  EXPECT_TRUE(disk->GetDiskVolumeList(volumes, 4, true, false));
  EXPECT_EQ(volumes.size(), 1);
}

TEST(HangingDrive, IsAskedAgainAfterAnOrderAndWhenItComesBack) {
  mac::control::TestMachine machine({"usb-sata"});
  const auto disk = DiskObject();
  long long size = 0;
  const std::function<void()> kNews[] = {
      [&] { EXPECT_TRUE(disk->InitializeAndFormatDisk(2, 0)) << "an order is always tried"; },
      [] { Macctl("detach usb-sata"), Macctl("attach usb-sata"); }};
  for (const auto& happens : kNews) {
    // Without times=always the fault strikes once. The first GetDiskSize uses it up, so the order
    // and the last question meet a tool that works.
    Macctl("fault program diskutil seconds=never");
    mac::control::SetClockSpeed(30);
    EXPECT_FALSE(disk->GetDiskSize(2, &size));
    mac::control::SetClockSpeed(1);
    happens();
    EXPECT_TRUE(disk->GetDiskSize(2, &size));
  }
}
