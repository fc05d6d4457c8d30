// chown, dd and newfs_exfat: what administrator rights are asked for.
#include <gmock/gmock.h>

#include "mac/disks.h"
#include "mac/disks/layout.h"
#include "tests/support/programs.h"

using namespace testing;
using mac::control::TestMachine;

// The volume is unmounted first, because newfs_exfat also ends with 1 on a mounted one. What is
// left to make the three programs fail is the lack of rights.
TEST(DiskTools, NeedRights) {
  TestMachine machine({"usb-sata"});
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  // A format gives the volume a new uuid, so finding this one again at the end shows that nothing
  // was written.
  const std::string uuid = mac::disks::Find("disk2s1")->volume->uuid;
  const struct {
    const char* tool;
    std::vector<std::string> arguments;
  } kTools[] = {
      {"/usr/sbin/chown", {"first", "/dev/rdisk2"}},
      {"/bin/dd", {"if=/dev/rdisk2", "bs=512", "count=1"}},
      {"/sbin/newfs_exfat", {"-R", "-v", "New", "-b", "131072", "/dev/rdisk2s1"}},
  };
  for (const auto& [tool, arguments] : kTools) {
    const Ended ended = Started(tool, arguments);
    EXPECT_EQ(ended.status, 1) << tool;
    EXPECT_EQ(ended.output, "") << tool;
  }
  // chown failed, so the node still belongs to someone else and can't be opened here.
  EXPECT_EQ(mac::raw::open("/dev/rdisk2"), -1);
  EXPECT_EQ(mac::disks::Find("disk2s1")->volume->uuid, uuid);
}

TEST(DiskTools, TheFirstSectorIsReadAndTheNodeStaysAsItIs) {
  TestMachine machine({"usb-sata"});
  // The rights go to this one run of dd. The open below still answers -1, so the test's own access
  // to the node hasn't changed.
  const Ended sector = StartedWithRights("/bin/dd", {"if=/dev/rdisk2", "bs=512", "count=1"});
  EXPECT_EQ(sector.status, 0);
  ASSERT_EQ(sector.output.size(), 512u);
  // The boot signature takes the last two bytes of the sector, 510 and 511.
  EXPECT_EQ(sector.output.substr(510), "\x55\xAA");
  EXPECT_EQ(mac::raw::open("/dev/rdisk2"), -1);
  const Ended gone = StartedWithRights("/bin/dd", {"if=/dev/rdisk77", "bs=512", "count=1"});
  EXPECT_EQ(gone.status, 1);
  EXPECT_EQ(gone.output, "");
}

TEST(DiskTools, TheNewOwnerOpensTheNode) {
  TestMachine machine({"flash"});
  // An unknown user and an unknown disk come before the valid call, while the node still has its
  // old owner.
  EXPECT_EQ(StartedWithRights("/usr/sbin/chown", {"nobody", "/dev/rdisk2"}).status, 1);
  EXPECT_EQ(StartedWithRights("/usr/sbin/chown", {"first", "/dev/rdisk77"}).status, 1);
  EXPECT_EQ(StartedWithRights("/usr/sbin/chown", {"first", "/dev/rdisk2"}).status, 0);
  // This open has no rights behind it. It succeeds because chown made the current user the owner.
  const int node = mac::raw::open("/dev/rdisk2");
  EXPECT_GT(node, 0);
  EXPECT_EQ(mac::raw::close(node), 0);
}

TEST(DiskTools, AVolumeIsMountedAgainOnceItsFormatterHasEnded) {
  TestMachine machine({"usb-sata", "flash"});
  // The arguments differ in the cluster size alone, so a refusal below is due to that number.
  auto format = [](const char* bytes) {
    return std::vector<std::string>{"-R", "-v", "New", "-b", bytes, "/dev/rdisk2s1"};
  };
  const std::string uuid = mac::disks::Find("disk2s1")->volume->uuid;
  EXPECT_EQ(StartedWithRights("/sbin/newfs_exfat", format("131072")).status, 1) << "mounted";
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  // In turn: no size, less than a sector of 512 bytes, no power of two, 64 MiB where exFAT ends at
  // 32 MiB, and no number.
  for (const char* bytes : {"0", "256", "131073", "67108864", "x"}) {
    EXPECT_EQ(StartedWithRights("/sbin/newfs_exfat", format(bytes)).status, 1) << bytes;
  }
  EXPECT_EQ(mac::disks::Find("disk2s1")->volume->uuid, uuid);

  // The formatter has to be still running while the mounts are tried, so it is given 30 seconds of
  // the machine's clock and started through the authorization calls, which hand back the task.
  Macctl("fault program newfs_exfat seconds=30");
  auto rights = mac::AuthorizationCreate({});
  mac::NSTask formatter;
  ASSERT_TRUE(mac::AuthorizationCopyRights(rights, "system.privilege.admin", "/sbin/newfs_exfat"));
  ASSERT_TRUE(mac::AuthorizationExecuteWithPrivileges(rights, "/sbin/newfs_exfat", format("131072"),
                                                      &formatter));
  EXPECT_EQ(Diskutil({"mount", "disk2s1"}).status, 1);
  EXPECT_EQ(Diskutil({"mount", "disk3s1"}).status, 0) << "another volume";
  // Without this step the formatter would not reach its end, and the wait below depends on that.
  Macctl("clock advance 30");
  formatter.waitUntilExit();
  EXPECT_EQ(formatter.terminationStatus(), 0);
  EXPECT_EQ(mac::disks::Find("disk2s1")->volume->mountPoint, "");
  EXPECT_EQ(Diskutil({"mount", "disk2s1"}).status, 0);
  // A copy of the volume, taken after the format. The name and the new uuid together prove that
  // the formatter did its work.
  const mac::disks::Volume volume = *mac::disks::Find("disk2s1")->volume;
  EXPECT_EQ(volume.name, "New");
  EXPECT_NE(volume.uuid, uuid);
}
