// Disks and mounts: numbers, descriptions, mount points, raw nodes, and what follows a drive that
// comes and goes.
#include "mac/disks.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>

#include "mac/disks/arrivals.h"
#include "mac/disks/layout.h"
#include "mac/machine/machine.h"
#include "tests/support/macctl.h"
#include "tests/support/run_loop.h"

using namespace testing;
using mac::control::TestMachine;
namespace fs = std::filesystem;

namespace {

// Follows drives through the modelled Mac, from attaching to detaching, and checks what the disk
// calls then report. Macctl or mac::disks changes a drive; the tests then look a disk up by its
// BSD name and read its description, its mount point, the callbacks or its raw node. Changes that
// fall due later are brought on by AdvanceClock, while those made in the background are awaited
// with Eventually or a run loop. Numbers such as disk2 depend on the drives named for the
// TestMachine and on the order in which they were attached.
mac::DADiskRef Disk(const std::string& name) {
  return mac::DADiskCreateFromBSDName(mac::DASessionCreate(), name);
}

mac::Value Described(const std::string& name) { return mac::DADiskCopyDescription(Disk(name)); }

// Gives an empty string for a volume that is not mounted, which the tests use as the sign of an
// unmount.
std::string MountPoint(const std::string& name) {
  return Described(name)[mac::kDADiskDescriptionVolumePathKey].asString();
}

// Disks with the drive that they belong to, such as "disk3 usb-sata".
std::vector<std::string> WholeDisks() {
  std::vector<std::string> disks;
  for (const mac::Value& disk : Macctl("show disks").items()) {
    const std::string name = disk["name"].asString();
    // The search begins at index 4, behind the "s" of "disk" itself: "disk2" has no further "s"
    // and is kept, "disk2s1" is a partition and is left out.
    if (name.find('s', 4) == std::string::npos)
      disks.push_back(name + " " + disk["drive"].asString());
  }
  return disks;
}

// Unmounting is asked for and happens later, so its result is polled for up to five seconds.
bool Eventually(const std::function<bool()>& holds) {
  return mac::machine::Await(holds, std::chrono::seconds(5));
}

}  // namespace

TEST(Disks, NumbersAreReused) {
  TestMachine machine({"sata", "usb-sata"});
  EXPECT_THAT(WholeDisks(),
              ElementsAre("disk0 system", "disk1 system", "disk2 sata", "disk3 usb-sata"));
  Macctl("detach sata");
  Macctl("attach flash");
  // unit asks for a certain number, far from the next free one.
  Macctl("attach sata unit=260");
  EXPECT_THAT(WholeDisks(), ElementsAre("disk0 system", "disk1 system", "disk2 flash",
                                        "disk3 usb-sata", "disk260 sata"));
  // At the relink another drive takes disk3 before usb-sata is back. 0 to 3 are then in use, so it
  // comes back as disk4, the lowest free number.
  Macctl("fault relink.number usb-sata other=morvel");
  Macctl("relink usb-sata");
  EXPECT_THAT(WholeDisks(), Contains("disk3 morvel")) << "the number is another drive's now";
  mac::control::AdvanceClock(std::chrono::seconds(1));
  EXPECT_THAT(WholeDisks(), Contains("disk4 usb-sata"));
}

TEST(Disks, ARelinkedDriveIsAnotherDisk) {
  TestMachine machine({"usb-sata"});
  const mac::DADiskRef before = Disk("disk2");
  mac::disks::Relink("usb-sata");
  EXPECT_TRUE(mac::DADiskCopyDescription(before).exists()) << "the drive answers first";
  // A relink has three stages: at first the disk still answers, after 50 milliseconds it is gone,
  // and within another second it is back under its number.
  mac::control::AdvanceClock(std::chrono::milliseconds(50));
  EXPECT_FALSE(Disk("disk2"));
  mac::control::AdvanceClock(std::chrono::seconds(1));
  EXPECT_TRUE(Disk("/dev/disk2"));
  // The reference belongs to the former stay; that a new disk bears the same name does not revive
  // it.
  EXPECT_FALSE(mac::DADiskCopyDescription(before).exists());
}

TEST(Disks, DescriptionsTellWholeDisksPartitionsAndVolumesApart) {
  TestMachine machine;
  using namespace mac;
  const mac::Value whole = Described("disk3"), container = Described("disk5"),
                   volume = Described("disk5s1"), store = Described("disk4s2"),
                   reserved = Described("disk2s2");
  EXPECT_EQ(whole[kDADiskDescriptionMediaContentKey].asString(), "FDisk_partition_scheme");
  EXPECT_EQ(container[kDADiskDescriptionMediaContentKey].asString(),
            "EF57347C-0000-11AA-AA11-00306543ECAC");
  // The key has three states: absent for whole disks and containers, false for a partition that
  // cannot be mounted, true for a volume.
  EXPECT_FALSE(whole[kDADiskDescriptionVolumeMountableKey].exists());
  EXPECT_FALSE(container[kDADiskDescriptionVolumeMountableKey].exists());
  EXPECT_EQ(reserved[kDADiskDescriptionVolumeMountableKey], mac::Value(false));
  EXPECT_EQ(volume[kDADiskDescriptionVolumeMountableKey], mac::Value(true));
  // A volume in a container reports the device path of the partition that stores it, disk4s2, and
  // not that of another drive.
  EXPECT_EQ(volume[kDADiskDescriptionDevicePathKey], store[kDADiskDescriptionDevicePathKey]);
  EXPECT_NE(volume[kDADiskDescriptionDevicePathKey], whole[kDADiskDescriptionDevicePathKey]);
  EXPECT_FALSE(Described("disk1s2")[kDADiskDescriptionVolumePathKey].exists());
  EXPECT_EQ(DADiskGetBSDName(DADiskCopyWholeDisk(Disk("disk5s1"))), "disk5");
  EXPECT_EQ(DADiskGetBSDName(DADiskCreateFromVolumePath(DASessionCreate(), MountPoint("disk5s1"))),
            "disk5s1");

  Macctl("describe disk5s1 VolumeNetwork true");
  EXPECT_TRUE(Described("disk5s1")[kDADiskDescriptionVolumeNetworkKey].asBool());
  // "none" takes the key out of the description, where another word sets its value.
  Macctl("describe disk5s1 VolumeKind none");
  EXPECT_FALSE(Described("disk5s1")[kDADiskDescriptionVolumeKindKey].exists());
}

TEST(Disks, CallbacksTellOfEachDiskOnce) {
  TestMachine machine({"flash"});
  Loop loop;
  std::vector<std::string> come, gone;
  mac::DASessionRef session = mac::DASessionCreate();
  // Both callbacks are limited to USB, so the sata drive, which becomes disk3, must not be heard
  // of.
  const mac::Value usb =
      mac::Value::dictionary({{mac::kDADiskDescriptionDeviceProtocolKey, "USB"}});
  mac::DARegisterDiskAppearedCallback(session, usb, [&](const mac::DADiskRef& disk) {
    loop.Note([&] { come.push_back(mac::DADiskGetBSDName(disk)); });
  });
  mac::DARegisterDiskDisappearedCallback(session, usb, [&](const mac::DADiskRef& disk) {
    // The description must still be readable while the disk's end is told; the volume's name below
    // comes from it.
    const mac::Value last = mac::DADiskCopyDescription(disk);
    loop.Note(
        [&] { gone.push_back(mac::DADiskGetBSDName(disk) + last["DAVolumeName"].asString()); });
  });
  mac::DASessionScheduleWithRunLoop(session, loop.Ref());
  Macctl("attach sata usb-nvme");
  // Two disks from the stick that was there before, three from disk4 and four from disk5 make
  // nine.
  ASSERT_TRUE(loop.Until([&] { return come.size() >= 9; }));
  EXPECT_THAT(come, ElementsAre("disk2", "disk2s1", "disk4", "disk4s1", "disk4s2", "disk5",
                                "disk5s1", "disk5s2", "disk5s3"));
  Macctl("detach flash");
  ASSERT_TRUE(loop.Until([&] { return gone.size() >= 2; }));
  // The partition goes before its whole disk, which has no volume name to add.
  EXPECT_THAT(gone, ElementsAre("disk2s1STICK", "disk2"));
}

// However many events are read at once.
TEST(Disks, CallbacksTellOfAppearanceBeforeTheEnd) {
  TestMachine machine({"system"});
  Loop loop;
  std::vector<std::string> heard;
  // The returned callback outlives this call, so it holds a copy of what, but refers to the list
  // and the loop.
  auto note = [&](const char* what) {
    return
        [&heard, &loop, what](const mac::DADiskRef&) { loop.Note([&] { heard.push_back(what); }); };
  };
  mac::DASessionRef session = mac::DASessionCreate();
  // Only the volume bears this name, not the whole disk, so each round gives one appearance and
  // one end.
  const mac::Value stick = mac::Value::dictionary({{"DAVolumeName", "STICK"}});
  // The end is registered first, so that the right order cannot come from the order of
  // registration.
  mac::DARegisterDiskDisappearedCallback(session, stick, note("gone"));
  mac::DARegisterDiskAppearedCallback(session, stick, note("there"));
  mac::DASessionScheduleWithRunLoop(session, loop.Ref());
  // One Change encloses both rounds, so that the session can meet all their events in a single
  // reading.
  mac::machine::Change([](mac::machine::Database&) {
    for (int i = 0; i < 2; ++i) {
      Macctl("attach flash");
      Macctl("detach flash");
    }
  });
  ASSERT_TRUE(loop.Until([&] { return heard.size() >= 4; }));
  EXPECT_THAT(heard, ElementsAre("there", "gone", "there", "gone"));
}

TEST(Mounts, FilesStayWithTheirVolume) {
  TestMachine machine({"usb-sata"});
  const std::string mount = MountPoint("disk2s1");
  std::ofstream(mount + "/photo") << "light";
  Macctl("detach usb-sata");
  EXPECT_FALSE(fs::exists(mount));
  // With its old folder occupied, the volume is mounted beside it under the same name with " 1"
  // added; its files come along.
  fs::create_directory(mount);  // somebody takes the place
  Macctl("attach usb-sata");
  EXPECT_EQ(MountPoint("disk2s1"), mount + " 1");
  EXPECT_TRUE(fs::exists(mount + " 1/photo"));
  // The place is free again, so the last check could find a folder only if the blank drive had
  // brought one.
  fs::remove(mount);

  Macctl("detach usb-sata");
  mac::disks::Blank("usb-sata");
  Macctl("attach usb-sata");
  EXPECT_FALSE(Disk("disk2s1"));
  EXPECT_TRUE(Disk("disk2"));
  EXPECT_FALSE(fs::exists(mount)) << "and neither is its folder";
}

TEST(Mounts, EveryPathLiesOnOneVolume) {
  TestMachine machine;
  const std::string extra = MountPoint("disk1s6"), work = MountPoint("disk5s1");
  const std::string link = mac::machine::Folder() + "/link";
  fs::create_directory(work + "/below");
  fs::create_directory_symlink(work + "/below", link);
  mac::StatFs volume;
  // The last case is a link in the machine's folder: the path is resolved first, and the volume of
  // its target counts.
  const std::pair<std::string, std::string> cases[] = {{"/", "/dev/disk1s5s1"},
                                                       {"/tmp", "/dev/disk1s1"},
                                                       {extra, "/dev/disk1s6"},
                                                       {link, "/dev/disk5s1"}};
  for (const auto& [path, device] : cases) {
    ASSERT_TRUE(mac::statfs(path, volume)) << path;
    EXPECT_EQ(volume.f_mntfromname, device) << path;
  }
  EXPECT_FALSE(mac::statfs(work + "/nothing", volume));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(mac::getmntinfo()[0].f_mntonname, "/");
  EXPECT_TRUE(mac::getmntinfo()[1].hidden);

  Macctl("volume disk5s1 readonly=1 free=12288");
  // volume holds the values of the last call, so it must be read again after each change.
  mac::statfs(work, volume);
  EXPECT_EQ(volume.free, 12288u);
  EXPECT_TRUE(volume.readOnly);
  EXPECT_EQ(mac::access(work + "/below", R_OK), 0);
  // Reading is still allowed; only the wish to write fails, and with the error of a read-only
  // volume, not of missing rights.
  EXPECT_EQ(mac::access(work + "/below", W_OK), -1);
  EXPECT_EQ(errno, EROFS);

  EXPECT_FALSE(volume.ignoresOwnership);
  Macctl("volume disk5s1 noowners=1");
  mac::statfs(work, volume);
  EXPECT_TRUE(volume.ignoresOwnership);

  Macctl("hide " + work + "/below");
  EXPECT_TRUE(mac::IsHidden(work + "/below"));
  // A slash at the end must not make it another path.
  EXPECT_TRUE(mac::IsHidden(work + "/below/"));
  EXPECT_FALSE(mac::IsHidden(work));
}

TEST(Mounts, AVolumeInUseStaysMounted) {
  TestMachine machine({"usb-nvme"});
  const std::string work = MountPoint("disk3s1");
  // The open file keeps disk3s1 in use for the first unmount.
  auto open = std::make_unique<std::ofstream>(work + "/file");
  mac::DADiskUnmount(Disk("disk2"), true);
  // Waiting for the neighbour volume shows that the request was carried out, so that disk3s1 still
  // being mounted means refusal and not delay.
  ASSERT_TRUE(Eventually([] { return MountPoint("disk3s2").empty(); }));
  EXPECT_EQ(MountPoint("disk3s1"), work);
  // Closes the file, after which the same volume can be unmounted.
  open = nullptr;
  mac::DADiskUnmount(Disk("disk3s1"), false);
  EXPECT_TRUE(Eventually([] { return MountPoint("disk3s1").empty(); }));

  mac::DADiskUnmount(Disk("disk0"), true);
  EXPECT_TRUE(Eventually([] { return MountPoint("disk1s6").empty(); }));
  EXPECT_EQ(mac::getmntinfo().size(), 2u) << "the Mac runs from these";
}

// Its mount points have plain names, by which nobody can tell whose they are.
TEST(Mounts, TheDefaultMachineLeavesNoFolders) {
  const std::string home = "/tmp/home-" + std::to_string(getpid());
  // With MAC_MACHINE unset, the machine is looked for in the home folder, so HOME must point to a
  // folder of this test.
  setenv("HOME", home.c_str(), 1);
  unsetenv("MAC_MACHINE");
  // Made with a slash at the end and refused below without one: both spellings mean the same
  // machine.
  Macctl("new " + home + "/.mac-machine/ system");
  EXPECT_THROW(Macctl("new " + home + "/.mac-machine"), std::runtime_error) << "there is one";
  // The mount point lies directly in /Volumes, so the process number keeps the name apart from
  // that of another test run.
  mac::disks::Rename("disk1s6", "Own" + std::to_string(getpid()));
  const std::string mount = MountPoint("disk1s6");
  EXPECT_EQ(mount, "/Volumes/Own" + std::to_string(getpid()));
  EXPECT_TRUE(fs::exists(mount));
  Macctl("end " + home + "/.mac-machine");
  EXPECT_FALSE(fs::exists(mount));
  // Ending the machine takes its folder away as well, not just the mounts.
  EXPECT_TRUE(fs::is_empty(home));
  fs::remove_all(home);
}

TEST(Arrivals, ALockedDriveShowsItsSecureArea) {
  TestMachine machine({"usb-sata"});
  const std::string user = MountPoint("disk2s1");
  std::ofstream(user + "/secret") << "mine";
  Macctl("detach usb-sata");
  Macctl("attach usb-sata mode=4 password=pass area=1");
  const mac::Value shown = Described("disk2s1");
  // The locked drive shows another volume under the same disk2s1, and the user's mount point is
  // gone.
  EXPECT_EQ(shown["DAVolumeName"].asString(), "ORVENDA");
  EXPECT_NE(shown["DAVolumePath"].asString(), user);
  EXPECT_FALSE(fs::exists(user));

  Macctl("detach usb-sata");
  Macctl("attach usb-sata area=0");
  EXPECT_TRUE(Disk("disk2"));
  EXPECT_FALSE(Disk("disk2s1")) << "no valid image: an empty disk";

  Macctl("detach usb-sata");
  Macctl("attach usb-sata mode=2");
  EXPECT_EQ(MountPoint("disk2s1"), user);
  // The stays in which the user's volume was not shown have left its files as they were.
  EXPECT_TRUE(fs::exists(user + "/secret"));
}

TEST(Arrivals, DiskAndVolumesMayComeLate) {
  TestMachine machine({"sata"});
  Macctl("fault arrival.disk usb-sata seconds=15");
  Macctl("fault arrival.mount usb-sata seconds=3");
  Macctl("attach usb-sata");
  // The USB device is there at once; only its disk is late.
  EXPECT_TRUE(mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice")));
  EXPECT_FALSE(Disk("disk3"));
  mac::control::AdvanceClock(std::chrono::seconds(15));
  EXPECT_TRUE(Disk("disk3s1"));
  EXPECT_EQ(MountPoint("disk3s1"), "");
  // The mount's delay counts from the disk's arrival: the disk comes after 15 seconds, the mount
  // point after 18.
  mac::control::AdvanceClock(std::chrono::seconds(3));
  EXPECT_NE(MountPoint("disk3s1"), "");

  // What was due for a former stay is not done to a later one.
  Macctl("detach usb-sata");
  Macctl("fault arrival.disk usb-sata seconds=10");
  Macctl("attach usb-sata");
  Macctl("detach usb-sata");
  Macctl("fault arrival.disk usb-sata seconds=never");
  Macctl("attach usb-sata");
  // 20 seconds pass the 10 that were due for the former stay, so a disk left over from it would
  // show up now.
  mac::control::AdvanceClock(std::chrono::seconds(20));
  EXPECT_FALSE(Disk("disk3"));
}

TEST(Arrivals, ACardLeavesItsReader) {
  TestMachine machine({"sd-card"});
  auto reader = mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice"));
  EXPECT_THROW(Macctl("eject system"), std::runtime_error);
  Macctl("eject sd-card");
  EXPECT_FALSE(Disk("disk2"));
  // Ejecting takes the medium away but not the device, so the reader's entry stays valid, also
  // after a card is put in again.
  EXPECT_TRUE(mac::IORegistryEntryInPlane(reader));
  Macctl("insert sd-card");
  EXPECT_NE(MountPoint("disk2s6"), "");
  EXPECT_TRUE(mac::IORegistryEntryInPlane(reader));
}

TEST(Arrivals, RareDrivesHaveTheirShape) {
  TestMachine machine({"sata"});
  Macctl("attach image rom-board fusion corestorage optical");
  // like gives the new drive the shape of flash under a name of its own.
  Macctl("attach flash2 like=flash");
  // The rom-board brings no disk at all, while fusion takes three numbers and corestorage two.
  EXPECT_THAT(WholeDisks(),
              ElementsAre("disk0 system", "disk1 system", "disk2 sata", "disk3 image",
                          "disk4 fusion", "disk5 fusion", "disk6 fusion", "disk7 corestorage",
                          "disk8 corestorage", "disk9 optical", "disk10 flash2"));
  // disk8 is mounted as a whole disk, without a partition, unlike the others here.
  for (const char* volume : {"disk3s1", "disk6s1", "disk8", "disk9s1", "disk10s1"}) {
    EXPECT_NE(MountPoint(volume), "") << volume;
  }
  mac::io_iterator_t found;
  mac::IOServiceGetMatchingServices(mac::IOBSDNameMatching("disk6"), found);
  // disk6 is spread over two stores, so the same name is found twice.
  EXPECT_TRUE(mac::IOIteratorNext(found));
  EXPECT_TRUE(mac::IOIteratorNext(found)) << "one entry below each store";
  auto board = mac::IOServiceGetMatchingService(
      mac::Value::dictionary({{"IOProviderClass", "IOUSBHostDevice"}, {"idProduct", 0x2362}}));
  ASSERT_TRUE(board);
  // Without a child entry the board has no disk below it, in keeping with the list above.
  EXPECT_FALSE(mac::IORegistryEntryGetChildEntry(board));
}

TEST(RawNodes, AreReadByTheirOwnerOnly) {
  TestMachine machine({"usb-sata"});
  EXPECT_EQ(mac::raw::open("/dev/rdisk9"), -1);
  EXPECT_EQ(errno, ENOENT);
  // A node that exists but belongs to somebody else fails with EACCES, a missing one with ENOENT.
  EXPECT_EQ(mac::raw::open("/dev/rdisk2"), -1);
  EXPECT_EQ(errno, EACCES);

  mac::disks::SetNodeOwner("/dev/rdisk2", "first");
  const int node = mac::raw::open("/dev/rdisk2");
  ASSERT_GT(node, 0);
  std::array<unsigned char, 512> sector{};
  ASSERT_EQ(mac::raw::read(node, sector.data(), sector.size()), 512);
  // The first sector is a master boot record: its signature begins at 510 and its first partition
  // entry at 446.
  EXPECT_EQ(sector[510], 0x55);
  EXPECT_EQ(sector[446 + 4], 0x07) << "exFAT";
  // The entry's start is a little-endian number at offset 8. Its second byte 0x08 stands for
  // 0x0800, which is 2048.
  EXPECT_EQ(sector[446 + 8 + 1], 0x08) << "from sector 2048 on";
  // 2048 sectors of 512 bytes are 1 << 20, the place where that partition begins.
  EXPECT_EQ(mac::raw::lseek(node, 1 << 20), 1 << 20);
  Macctl("detach usb-sata");
  Macctl("attach usb-sata");
  // A descriptor belongs to the disk it was opened on. After the replug it can no longer read, but
  // it must still be closed.
  EXPECT_EQ(mac::raw::read(node, sector.data(), 512), -1);
  EXPECT_EQ(errno, ENXIO) << "another disk under the old number";
  EXPECT_EQ(mac::raw::close(node), 0);
  // The refused opens do not count as open nodes.
  EXPECT_EQ(mac::raw::OpenCount(), 0);
  EXPECT_GT(mac::raw::open("/dev/disk2"), 0) << "the owner outlives a replug";
}
