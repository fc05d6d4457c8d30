// Disks and volumes of the default machine, asked one by one.

#include <gmock/gmock.h>

#include <future>

#include "Dev/Foun/ProductData/usb_ids.h"
#include "mac/clock.h"
#include "mac/disks.h"
#include "tests/platform/host/objects.h"
#include "tests/support/log_records.h"
#include "tests/support/programs.h"

using mac::control::TestMachine;
using testing::Contains;
using testing::EndsWith;

namespace {

using Space = std::pair<unsigned long long, unsigned long long>;  // total, free

// A size that none of the volumes here has, so outputs still holding it were not written.
constexpr Space kUnknown{1, 1};

// Also checks the rule that a failed call leaves both outputs alone: the result must be true
// exactly when the pair has changed.
Space SpaceOf(const std::wstring& volume) {
  Space space = kUnknown;
  const bool told = DiskObject()->GetDiskSpace(volume, &space.first, &space.second);
  EXPECT_EQ(told, space != kUnknown);
  return space;
}

std::vector<std::string> MountedDevices() {
  std::vector<std::string> devices;
  for (const mac::StatFs& volume : mac::getmntinfo()) devices.push_back(volume.f_mntfromname);
  return devices;
}

}  // namespace

TEST(DiskSpace, IsThatOfTheVolumeOrOfItsContainer) {
  TestMachine machine;
  EXPECT_EQ(SpaceOf(L"disk2s1"), Space(1'073'741'824, 805'306'368));
  // Volumes of one container draw on the same space, so the numbers for such a volume are the
  // container's, while disk2s1 above has a size of its own.
  EXPECT_EQ(SpaceOf(L"disk1s6"), Space(255'848'701'952, 191'886'526'466));
  EXPECT_EQ(SpaceOf(L"disk5s1"), SpaceOf(L"disk5s3")) << "two volumes of one container";
  EXPECT_EQ(SpaceOf(L"disk99"), kUnknown);

  // Zero bytes free is a valid answer and must not be taken for a failure.
  Macctl("volume disk2s1 free=0");
  EXPECT_EQ(SpaceOf(L"disk2s1"), Space(1'073'741'824, 0)) << "a full volume";
  ASSERT_TRUE(Diskutil({"unmount", "disk2s1"}).status == 0);
  EXPECT_EQ(SpaceOf(L"disk2s1"), kUnknown);
  EXPECT_THAT(LogRecords(),
              Contains(EndsWith("GetDiskSpace: Failed to get mount point, volume: disk2s1")));
}

TEST(DiskSpace, OfAFusionContainerIsTheSumOfItsDisks) {
  TestMachine machine({"fusion"});
  // Each of the two disks gives 8'587'837'440 bytes, so the total is 17'175'674'880.
  EXPECT_EQ(SpaceOf(L"disk4s1"), Space(2 * 8'587'837'440, 15'028'715'520));
}

TEST(Volumes, TakeTheFilesOfThoseWhoMayWriteThere) {
  TestMachine machine;
  Macctl("volume disk2s3 readonly=1");
  Macctl("volume disk3s1 inaccessible=1");
  ASSERT_TRUE(Diskutil({"unmount", "disk5s1"}).status == 0);
  // The first four rows ask about the same volume, so the name passed in decides and not what is
  // on the disk. "EXFAT" is enough for the benchmark but not for scan or backup. The rows without
  // access or mount still allow a backup.
  struct {
    const wchar_t *volume, *fileSystem;
    bool benchmark, scan, backup;
  } const cases[] = {
      {L"disk2s1", L"exfat", true, true, true},
      {L"disk2s1", L"exFAT", true, true, true},
      {L"disk2s1", L"EXFAT", true, false, false},
      {L"disk2s1", L"ntfs", false, false, false},
      {L"disk7s1", L"msdos", true, false, true},
      {L"disk2s3", L"hfs", false, false, false},   // read-only
      {L"disk3s1", L"exfat", false, false, true},  // no access
      {L"disk5s1", L"apfs", false, false, true},   // not mounted
  };
  const auto disk = DiskObject();
  for (const auto& c : cases) {
    SCOPED_TRACE(tp_strutils::WideToUTF8(std::wstring(c.volume) + L" " + c.fileSystem));
    EXPECT_EQ(disk->IsVolEligibleForPB(c.volume, CPLVOL_UNLOCKED, c.fileSystem), c.benchmark);
    EXPECT_EQ(disk->IsVolEligibleForDIS(c.volume, c.fileSystem), c.scan);
    EXPECT_EQ(disk->IsVolEligibleForBKP(c.volume, c.fileSystem), c.backup);
  }
  // The same volume passed above as unlocked, so the lock alone refuses it here.
  EXPECT_FALSE(disk->IsVolEligibleForPB(L"disk2s1", CPLVOL_LOCKED, L"exfat"));
}

TEST(Volumes, TellWhereTheyAreMounted) {
  TestMachine machine;
  const auto disk = DiskObject();
  const std::string store = disk->GetMountPointFromVolString("disk2s1");
  EXPECT_THAT(store, testing::StartsWith("/Volumes/Store"));
  // A path inside the volume leads back to its mount point. One that doesn't exist gives an empty
  // string and not the mount point of its parent.
  EXPECT_EQ(disk->GetMountPointFromFolderPath(store + "/."), store);
  EXPECT_EQ(disk->GetMountPointFromFolderPath(store + "/nothing"), "");
  EXPECT_EQ(disk->GetMountPointFromVolString("disk1s2"), "") << "not mounted";
  EXPECT_EQ(disk->GetMountPointFromVolString("disk99"), "");
}

TEST(Volumes, TheSystemsOwnAreTold) {
  TestMachine machine;
  const auto disk = DiskObject();
  EXPECT_TRUE(disk->IsOSVolumeForMac(L"disk1s5"));
  EXPECT_FALSE(disk->IsOSVolumeForMac(L"disk2s1"));
  // A snapshot has a further number behind that of its volume: disk1s5s1 belongs to disk1s5.
  EXPECT_TRUE(disk->IsVolAPFSSnapshot(L"disk1s5s1"));
  EXPECT_FALSE(disk->IsVolAPFSSnapshot(L"disk1s5"));
  EXPECT_EQ(disk->GetOSDiskPathMac(), "/dev/disk1s1");
  Macctl("set boot.volume none");
  EXPECT_EQ(disk->GetOSDiskPathMac(), "");
}

TEST(CardReader, IsTheUsbDeviceBehindTheDisk) {
  TestMachine machine;
  const auto details = [](const char* device) {
    // The dashes show whether anything was written. A disk without a USB device gives zeros, but a
    // name that leads to no disk leaves all three as they were.
    std::string vendor = "-", product = "-", release = "-";
    DiskObject()->GetCardReaderDetails(device, vendor, product, release);
    return vendor + " " + product + " " + release;
  };
  char reader[16];
  // Vendor and product are expected as four upper-case hexadecimal digits, built from the same
  // table that the product uses.
  std::snprintf(reader, sizeof reader, "%04X %04X 32", product::kUsbVendor,
                product::kCardReaders[0][0]);
  EXPECT_EQ(details("/dev/rdisk7"), reader);
  EXPECT_EQ(details("disk7"), details("/dev/rdisk7"));
  EXPECT_EQ(details("disk2"), "0000 0000 0") << "no USB device";
  for (const char* none : {"disk99", "/dev/rdisk", (const char*)nullptr})
    EXPECT_EQ(details(none), "- - -");
}

TEST(DiskHandle, OpensByNumberNameAndDevicePath) {
  TestMachine machine;
  const auto disk = DiskObject();
  const int handle = disk->OpenDisk(3ul, {});
  EXPECT_TRUE(disk->CheckDiskHandleValid(handle));
  EXPECT_TRUE(disk->CloseDisk(handle));
  // The first handle is closed by now, and opening the disk under any of these names gives the
  // same value again. In the long forms disk_num picks the disk.
  for (const char* same : {"disk3", "parent_id:4294968000,entry_id:4294968001,disk_num:3,name",
                           "entry_id:4294968001,disk_num:3"})
    EXPECT_EQ(disk->OpenDisk(same, {}), handle) << same;
  // The entry numbers alone don't name a disk, and neither does disk_num without a number.
  for (const char* none : {"disk99", "parent_id:4294968000,entry_id:4294968001", "disk_num:", ""})
    EXPECT_FALSE(disk->CheckDiskHandleValid(disk->OpenDisk(none, {}))) << none;
}

TEST(DiskOffline, TakesAllItsVolumesAndNoOthers) {
  TestMachine machine;
  const auto before = MountedDevices();
  ASSERT_TRUE(DiskObject()->SetDiskOffline(4));  // its volumes are those of container disk5
  std::vector<std::string> expected;
  for (const std::string& device : before) {
    // rfind with position 0 compares the beginning only, so devices of disk5 are left out and the
    // rest keep their order.
    if (device.rfind("/dev/disk5", 0) != 0) expected.push_back(device);
  }
  // Three volumes have to go. Without this check the test would also pass if none of disk5 had
  // been mounted to begin with.
  EXPECT_EQ(expected.size() + 3, before.size());
  EXPECT_EQ(MountedDevices(), expected);
  EXPECT_TRUE(DiskObject()->SetDiskOffline(99)) << "nothing of it is mounted";
}

TEST(DiskOffline, FailsWhileAVolumeIsInUse) {
  TestMachine machine;
  Macctl("volume disk3s1 busy=1");
  mac::control::SetClockSpeed(20);
  // A volume in use can't be unmounted, so the disk as a whole must not be called offline.
  EXPECT_FALSE(DiskObject()->SetDiskOffline(3));
  EXPECT_THAT(LogRecords(), Contains(EndsWith("SetDiskOffline: Failed to set offline disk")));
}

TEST(DiskOffline, IsNotSaidOfADiskThatCannotBeDescribed) {
  TestMachine machine;
  const auto before = MountedDevices();
  // Without its description nobody can tell which volumes belong to the disk. That must not pass
  // for a disk with nothing mounted, which would succeed like disk 99 above.
  Macctl("fault da.description disk3 times=always");
  mac::control::SetClockSpeed(20);
  EXPECT_FALSE(DiskObject()->SetDiskOffline(3));
  EXPECT_EQ(MountedDevices(), before);
}

TEST(DeviceAccess, WaitsForADiskThatComesBack) {
  TestMachine machine;
  mac::control::SetClockSpeed(20);
  const auto start = mac::Uptime();
  // There is no disk 10 yet, so the call has to keep looking for at least five seconds before it
  // gives up.
  EXPECT_FALSE(DiskObject()->CheckDeviceIsAccessible(10, true));
  EXPECT_GE(mac::Uptime() - start, std::chrono::seconds(5));

  auto found = std::async(std::launch::async,
                          [] { return DiskObject()->CheckDeviceIsAccessible(10, false); });
  // The drive arrives as disk 10 while the other thread is still looking for it, and that same
  // call must find it.
  mac::Sleep(std::chrono::seconds(2));
  Macctl("attach sata2");
  EXPECT_TRUE(found.get());
}
