// Tables, partitions, containers and volumes as the disk programs change them.
#include "mac/disks/layout.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "mac/machine/machine.h"
#include "mac/registry.h"
#include "tests/support/macctl.h"

using namespace testing;
using namespace mac::disks;
using mac::control::TestMachine;

namespace {

// Drives the partitioning and volume calls against a simulated machine and checks both the layout
// they report and the registry entries behind it. Each test builds a TestMachine with chosen
// drives, changes it, and looks disks up again by name, because a Disk fetched earlier is a copy
// of the old state. Registry ids tell an entry that was changed in place from one that was
// replaced under the same name. Refused calls are checked for leaving the layout as it was, also
// when several changes are grouped.
constexpr std::uint64_t kMegabyte = 1 << 20;

std::vector<std::string> Names(const std::vector<Disk>& disks) {
  std::vector<std::string> names;
  for (const Disk& disk : disks) names.push_back(disk.name);
  return names;
}

// BSD names are reused after a change, so two ids taken before and after show whether the entry
// behind a name is still the same one.
std::uint64_t IdOf(const std::string& disk) {
  return mac::IORegistryEntryGetRegistryEntryID(
      mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(disk)));
}

// Gives an empty string both for a disk that does not exist and for one without a volume, so a
// comparison with a kind fails cleanly instead of dereferencing nothing.
std::string KindOn(const std::string& disk) {
  auto found = Find(disk);
  return found && found->volume ? found->volume->kind : "";
}

}  // namespace

TEST(Layout, ANewTableHoldsItsVolumesMounted) {
  TestMachine machine({"usb-sata"});
  const std::uint64_t whole = IdOf("disk2"), part = IdOf("disk2s1");
  // The odd 5 bytes show that sizes are rounded down, here to 1000 MiB, and a size of 0 takes
  // whatever room is left.
  Divide("disk2", Scheme::Gpt,
         {{FileSystem::Hfs, "A/B", 1000 * kMegabyte + 5}, {FileSystem::Apfs, "Rest", 0}});
  EXPECT_THAT(Names(PartsOf("disk2")), ElementsAre("disk2s1", "disk2s2", "disk2s3"));
  EXPECT_EQ(IdOf("disk2"), whole);
  // The whole disk keeps its entry, but its first partition is a new entry although it has the old
  // name.
  EXPECT_NE(IdOf("disk2s1"), part);
  EXPECT_EQ(Find("disk2s2")->size, 1000 * kMegabyte);
  // The disk has 8192 MiB; less 2, 200 and 1000 MiB, the last partition gets 6990 MiB.
  EXPECT_EQ(Find("disk2s3")->size,
            16777216ull * 512 - 2 * kMegabyte - 209715200 - 1000 * kMegabyte);
  EXPECT_EQ(Find("disk2")->content, "GUID_partition_scheme");
  // A slash cannot stand in a file name, so it appears as a colon in the mount point.
  EXPECT_THAT(Find("disk2s2")->volume->mountPoint, StartsWith("/Volumes/A:B"));
  EXPECT_TRUE(std::filesystem::exists(Find("disk3s1")->volume->mountPoint));
  EXPECT_EQ(Find("disk2s3")->container, "disk3");

  // An MBR table has four primary entries, so five volumes are refused and four fit. No extra
  // partition is added here, unlike in the GPT case, which had three for two volumes.
  std::vector<NewVolume> five(5, {FileSystem::ExFat, "X", 100 * kMegabyte});
  EXPECT_THROW(Divide("disk2", Scheme::Mbr, five), Refused);
  EXPECT_EQ(KindOn("disk2s2"), "hfs") << "a refused change changes nothing";
  five.pop_back();
  Divide("disk2", Scheme::Mbr, five);
  EXPECT_EQ(PartsOf("disk2").size(), 4u);
  // The container went away with the partition that stored it.
  EXPECT_FALSE(Find("disk3"));
}

TEST(Layout, WhatMustStayCannotBeChanged) {
  TestMachine machine({"usb-sata", "usb-nvme"});
  Macctl("attach optical");
  const std::vector<NewVolume> one = {{FileSystem::ExFat, "X", 0}};
  EXPECT_THROW(Divide("disk0", Scheme::Gpt, one), Refused) << "the start-up disk";
  EXPECT_THROW(Erase("disk1s6", FileSystem::Apfs, "X"), Refused);
  EXPECT_THROW(Divide("disk5", Scheme::Gpt, one), Refused) << "read-only";
  EXPECT_THROW(Divide("disk4", Scheme::Gpt, one), Refused) << "a container";
  EXPECT_THROW(Remove("disk9"), Refused);
  // The stream is a named object and stays open to the end of the test, which keeps the volume
  // busy for all the checks below.
  std::ofstream open(Find("disk4s1")->volume->mountPoint + "/file");
  // The open file is on disk4s1, yet it also protects disk3s2, the partition that stores its
  // container.
  for (const char* disk : {"disk3s2", "disk4s1"}) {
    EXPECT_THROW(Remove(disk), Refused) << "in use";
  }
  EXPECT_THROW(Unmount("disk4s1"), Refused);
}

TEST(Layout, APartitionKeepsItsPlace) {
  TestMachine machine({"sata"});
  const Disk before = *Find("disk2s3");
  // The temporary stream is closed at the end of this statement, so the file does not hold the
  // volume when it is converted.
  std::ofstream(before.volume->mountPoint + "/photo") << "light";
  // The partition stays disk2s3 with its size and becomes a store. The volume moves to the new
  // container disk3 but keeps its files and mount point.
  ConvertToContainer("disk2s3");
  ASSERT_TRUE(Find("disk3s1"));
  EXPECT_EQ(KindOn("disk3s1"), "apfs");
  EXPECT_EQ(Find("disk3s1")->volume->mountPoint, before.volume->mountPoint);
  EXPECT_TRUE(std::filesystem::exists(before.volume->mountPoint + "/photo"));
  EXPECT_EQ(Find("disk2s3")->size, before.size);

  // Erasing the store takes the container with it, while the partition keeps its number.
  Erase("disk2s3", FileSystem::ExFat, "New");
  EXPECT_FALSE(Find("disk3"));
  EXPECT_EQ(KindOn("disk2s3"), "exfat");
  EXPECT_FALSE(std::filesystem::exists(before.volume->mountPoint));
  Remove("disk2s3");
  // Removing a partition leaves a gap in the numbers: disk2s4 and disk2s5 are not renumbered.
  EXPECT_THAT(Names(PartsOf("disk2")), ElementsAre("disk2s1", "disk2s2", "disk2s4", "disk2s5"));
}

TEST(Layout, ContainersGrowShrinkAndAreReplaced) {
  TestMachine machine({"sata", "usb-nvme"});
  const Container before = *ContainerOf("disk3s2");
  EXPECT_EQ(before.disk, "disk4");
  EXPECT_EQ(before.ceiling, before.stores[0].size);
  std::uint64_t used = 0;
  for (const Disk& volume : before.volumes) used += volume.volume->used;
  // The volumes share the room of their container, so free space is counted once for all of them,
  // and the container cannot shrink below the sum of what they use.
  EXPECT_EQ(before.free, before.ceiling - used);
  EXPECT_EQ(before.smallest, used);

  EXPECT_THROW(ResizeContainer("disk4", used - kMegabyte), Refused);
  const std::uint64_t entry = IdOf("disk4");
  // The room given up by the container goes to the new partitions in order: 100 MiB to disk3s3,
  // and the rest to disk3s4.
  ResizeContainer("disk4", 4000 * kMegabyte,
                  {{FileSystem::ExFat, "B", 100 * kMegabyte}, {FileSystem::Hfs, "C", 0}});
  EXPECT_EQ(IdOf("disk4"), entry) << "changed in place";
  EXPECT_EQ(Find("disk4")->size, 4000 * kMegabyte);
  EXPECT_EQ(KindOn("disk3s3"), "exfat");
  EXPECT_EQ(KindOn("disk3s4"), "hfs");
  Remove("disk3s3");
  // A size of 0 means as large as possible. The 100 MiB of the removed disk3s3 are free again, but
  // disk3s4 stops the growth at 4100 MiB.
  ResizeContainer("disk4", 0);
  EXPECT_EQ(Find("disk4")->size, 4100 * kMegabyte) << "up to the next partition";

  Macctl("attach flash");  // takes disk5
  ReplaceContainer("disk4", FileSystem::Apfs, "Again");
  EXPECT_EQ(Find("disk3s2")->container, "disk4") << "keeps its number";
  EXPECT_NE(IdOf("disk4"), entry);
  // Takes the name of the store, and removes both the container and that partition.
  DeleteContainer("disk3s2");
  EXPECT_FALSE(Find("disk4"));
  EXPECT_FALSE(Find("disk3s2"));
}

TEST(Layout, VolumesAreRenamedFormattedAndFound) {
  TestMachine machine({"usb-sata"});
  const Volume before = *Find("disk2s1")->volume;
  Rename("disk2s1", "Other");
  // Find takes a volume's id or mount point as well as a disk name. The id survives a rename, but
  // the mount point follows the new name.
  const Volume after = *Find(before.uuid)->volume;
  EXPECT_THAT(after.mountPoint, StartsWith("/Volumes/Other"));
  EXPECT_FALSE(Find(before.mountPoint));
  EXPECT_EQ(Find(after.mountPoint)->name, "disk2s1");

  EXPECT_THROW(Format("/dev/rdisk2s1", "Fresh", 4096), Refused) << "mounted";
  Unmount("disk2s1");
  // Works on the raw device path and leaves the volume unmounted with a new id, so Mount has to
  // follow.
  Format("/dev/rdisk2s1", "Fresh", 4096);
  EXPECT_EQ(Find("disk2s1")->volume->mountPoint, "");
  EXPECT_NE(Find("disk2s1")->volume->uuid, before.uuid);
  Mount("disk2s1");
  EXPECT_TRUE(std::filesystem::exists(Find("disk2s1")->volume->mountPoint));

  Unmount("disk2s1");
  Macctl("volume disk2s1 locked=1");
  EXPECT_THROW(Mount("disk2s1"), Refused);
  EXPECT_EQ(VolumeGroupsOf("disk1")[0].size(), 2u);
  EXPECT_EQ(Find("D15C0000-0000-4000-8000-000000010005")->name, "disk1s5s1")
      << "what is mounted has the volume's id";
}

TEST(Layout, SeveralChangesAreUndoneTogether) {
  TestMachine machine({"usb-sata", "sata"});
  // The second removal of disk3s1 is refused because the first has already taken it away. The
  // exception leaves Change and undoes the rename and the first removal too, including the mount
  // folder.
  EXPECT_THROW(mac::machine::Change([](mac::machine::Database&) {
                 Rename("disk2s1", "First");
                 Remove("disk3s1");
                 Remove("disk3s1");
               }),
               Refused);
  EXPECT_EQ(Find("disk2s1")->volume->name, "Portable");
  EXPECT_TRUE(std::filesystem::exists(Find("disk3s1")->volume->mountPoint));
}
