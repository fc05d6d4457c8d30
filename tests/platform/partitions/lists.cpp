// What the platform layer lists of the machine's disks, entry by entry.

#include <gmock/gmock.h>

#include "Dev/Foun/texts.h"
#include "mac/drives/model.h"
#include "tests/platform/host/objects.h"
#include "tests/support/programs.h"

using mac::control::TestMachine;
using testing::ElementsAre;
using testing::IsEmpty;
using tp_strutils::WideToUTF8;

namespace {

using Lines = std::vector<std::string>;

// "disk2s1 exfat Store, 805306368 of 1073741824, place 1 at 1048576 of disk2, internal"
std::string Shown(const CPLVolumeInfo& volume) {
  // The line is built from left to right and every optional part is left out when its field isn't
  // set. An empty name still leaves its space, so a volume without file system and name reads
  // "disk1s1  , place 2".
  std::ostringstream line;
  line << WideToUTF8(volume.bsdName) << " " << WideToUTF8(volume.fileSystem) << " "
       << WideToUTF8(volume.volumeName) << ", ";
  // Sizes count only with a status of 1. For any other status the numbers are dropped, so a test
  // can't mistake leftover values for a measured volume.
  if (volume.sizeStatus == 1) line << volume.freeSpace << " of " << volume.totalSpace << ", ";
  line << "place " << volume.partitionNumber << " at " << volume.partitionOffset << " of disk"
       << volume.diskNumber;
  // A drive type other than these three adds no word, which is how an expected line can end right
  // after the disk number.
  if (volume.driveType == 2) line << ", removable";
  if (volume.driveType == 3) line << ", internal";
  if (volume.driveType == 7) line << ", external";
  if (volume.isFusion) line << ", fusion";
  // A volume that is neither unlocked nor locked gets no word. The word "unlocked" contains
  // "locked", so a substring match on the latter catches both.
  if (volume.encryptionStatus == CPLVOL_UNLOCKED) line << ", unlocked";
  if (volume.encryptionStatus == CPLVOL_LOCKED) line << ", locked";
  return line.str();
}

// The volumes of a container stand behind it, after a ">".
Lines Volumes(int disk = -1, bool oneDisk = false) {
  std::vector<CPLVolumeInfo> volumes;
  // A failed call is reported but doesn't stop the helper, and the lines of whatever was filled in
  // are still returned. The defaults ask for all disks.
  EXPECT_TRUE(DiskObject()->GetDiskVolumeList(volumes, disk, oneDisk, false));
  Lines lines;
  for (const CPLVolumeInfo& volume : volumes) {
    lines.push_back(Shown(volume));
    // Only one level is followed: what stands inside these inner volumes would not be shown.
    for (const CPLVolumeInfo& inside : volume.apfsVolumes) lines.push_back("> " + Shown(inside));
  }
  return lines;
}

// An empty field leaves its spaces here too: an entry without BSD name reads "0  Extended
// Partition", one without a type "disk2s5 , 67108864".
std::string Shown(const CPLPartitionInfo& partition) {
  std::ostringstream line;
  line << partition.partitionNumber << " " << WideToUTF8(partition.bsdName) << " "
       << WideToUTF8(partition.partitionType) << ", " << partition.partitionSize << " at "
       << partition.partitionOffset << ", scheme " << partition.partitionScheme;
  if (partition.isBootable) line << ", bootable";
  if (partition.isComplexContainer) line << ", complex";
  return line.str();
}

// With readMBR the list may also hold an entry for the extended partition, which has the number 0
// and no BSD name.
Lines Partitions(int disk, bool readMBR = false) {
  std::vector<CPLPartitionInfo> partitions;
  EXPECT_TRUE(DiskObject()->GetDiskPartitionList(partitions, disk, readMBR));
  Lines lines;
  for (const CPLPartitionInfo& partition : partitions) lines.push_back(Shown(partition));
  return lines;
}

}  // namespace

TEST(VolumeList, HoldsTheMountedVolumesOfAllDisks) {
  TestMachine machine;
  // Of the three volumes on disk5 this locks Notes, so one container shows a volume without
  // encryption, an unlocked one and a locked one.
  Macctl("volume disk5s3 encrypted=1 locked=1");
  const std::string system = ", place 2 at 210763776 of disk0, internal";
  // Container and volumes share the place of the partition that holds them. Their free space
  // differs: each volume counts only its own use, 8378122240 - 7679945387 = 698176853, while the
  // container loses that three times and has 6283591681 left.
  const std::string portable = ", place 2 at 210763776 of disk4, external";
  EXPECT_THAT(
      Volumes(),
      ElementsAre(
          // The System volume under the Data volume's name, and no hidden or unmounted one.
          "disk1 apfs Container disk1, 191886526466 of 255848701952" + system,
          "> disk1s1 apfs Mac HD, 245188339371 of 255848701952" + system,
          "> disk1s6 apfs Extra, 245188339371 of 255848701952" + system,
          "disk2s1 exfat Store, 805306368 of 1073741824, place 1 at 1048576 of disk2, internal",
          "disk2s3 hfs Photos, 402653184 of 536870912, place 3 at 1091567616 of disk2, internal",
          "disk3s1 exfat Portable, 6440878080 of 8587837440, place 1 at 1048576 of disk3, external",
          "disk5 apfs Container disk5, 6283591681 of 8378122240" + portable,
          "> disk5s1 apfs Work, 7679945387 of 8378122240" + portable,
          "> disk5s2 apfs Vault, 7679945387 of 8378122240" + portable + ", unlocked",
          "> disk5s3 apfs Notes, 7679945387 of 8378122240" + portable + ", locked",
          "disk6s2 exfat Bolt, 6283591680 of 8378122240, place 2 at 210763776 of disk6, external",
          "disk7s1 msdos CARD, 12884901888 of 17179869184, place 1 at 1048576 of disk7, external",
          "disk7s2 exfat FILM, 12884901888 of 17179869184, place 2 at 17180917760 of disk7, "
          "external",
          "disk7s5 msdos LOG, 6442450944 of 8589934592, place 5 at 34361835520 of disk7, external",
          "disk7s6 exfat MORE, 15800991744 of 21067988992, place 6 at 42952818688 of disk7, "
          "external",
          "disk8s1 msdos STICK, 24011212800 of 32014950400, place 1 at 1048576 of disk8, external",
          "disk9s1 exfat EXPRESS, 96025184256 of 128033579008, place 1 at 1048576 of disk9, "
          "external"));
}

// No system mounts them, and their user has to see what he should unlock.
TEST(VolumeList, HoldsLockedVolumes) {
  TestMachine machine({"usb-nvme"});
  const std::string place = ", place 2 at 210763776 of disk2, external";
  Lines expected = {"disk3 apfs Container disk3, 6283591681 of 8378122240" + place,
                    "> disk3s1 apfs Work, 7679945387 of 8378122240" + place,
                    "> disk3s3 apfs Notes, 7679945387 of 8378122240" + place + ", locked"};
  // Lock first, then unmount: disk3s2 and disk3s3 are both unmounted afterwards, and only the lock
  // on disk3s3 keeps it in the list.
  Macctl("volume disk3s3 encrypted=1 locked=1");
  for (const char* volume : {"disk3s2", "disk3s3"}) Diskutil({"unmount", volume});
  EXPECT_EQ(Volumes(2, true), expected) << "one that is merely unmounted is none";

  Diskutil({"unmount", "disk3s1"});
  // Index 0 is the container, so this takes out Work. With no mounted volume left, the container
  // itself is expected to be shown as locked.
  expected.erase(expected.begin() + 1);
  expected[0] += ", locked";
  EXPECT_EQ(Volumes(2, true), expected);

  // Notes is now unlocked but still unmounted, so it leaves the list. The container stays as the
  // single line, and the match also rules out "unlocked".
  Macctl("volume disk3s3 locked=0");
  EXPECT_THAT(Volumes(2, true), ElementsAre(testing::Not(testing::HasSubstr("locked"))));

  Macctl("volume disk1s1 encrypted=1 locked=1");
  // Index 1 is the first volume behind the container. The lock was set on disk1s1, yet the line
  // keeps the name Mac HD of its group.
  EXPECT_THAT(Volumes(0, true)[1], testing::HasSubstr("apfs Mac HD")) << "a volume group";
  EXPECT_THAT(Volumes(0, true)[1], testing::EndsWith(", locked"));
  // Once disk1s5s1 has no mount path, disk1s1 stands under its own name, Mac HD - Data.
  Macctl("describe disk1s5s1 DAVolumePath none");
  EXPECT_THAT(Volumes(0, true)[1], testing::HasSubstr("disk1s1 apfs Mac HD - Data, "));
}

// What an erased system has left behind, its Data volume, takes nobody's place either.
TEST(VolumeList, HoldsTheSystemThatIsOpenOfTwoInOneContainer) {
  TestMachine machine({"usb-nvme"});
  const std::vector<std::string> question = {"apfs", "listVolumeGroups", "-plist", "disk1"};
  // The genuine group is read before any answer is faked, so that the faked ones below can carry
  // it unchanged.
  const mac::Value system = Diskutil(question).List()["Containers"][0]["VolumeGroups"][0];
  const mac::Value data =
      mac::Value::dictionary({{"Role", "Data"}, {"DeviceIdentifier", "disk1s6"}});
  // This second group has a Data volume, disk1s6, and no other member.
  const mac::Value other = mac::Value::dictionary({{"Volumes", mac::Value::array({data})}});
  // The cases are no lock at all, a lock on the lone Data volume and a lock on the one that
  // belongs to the system. Both volumes are encrypted each time, and the unlocked one is reset
  // explicitly.
  for (const std::string locked : {"none", "disk1s6", "disk1s1"}) {
    for (const std::string volume : {"disk1s6", "disk1s1"}) {
      Macctl("volume " + volume + " encrypted=1 locked=" + (volume == locked ? "1" : "0"));
    }
    // Taken anew for each case, because the lock state is part of the line that is compared.
    const std::string alone = Volumes(0, true).at(1);
    // Both orders are tried, since code that simply took the first or the last group would pass
    // with one of them.
    for (const auto& groups :
         {mac::Value::array({system, other}), mac::Value::array({other, system})}) {
      const mac::Value container = mac::Value::dictionary({{"VolumeGroups", groups}});
      const mac::Value answer =
          mac::Value::dictionary({{"Containers", mac::Value::array({container})}});
      mac::control::Run({"fault", "program", "diskutil", "listVolumeGroups",
                         "output=" + mac::CFPropertyListCreateData(answer)});
      EXPECT_EQ(Volumes(0, true).at(1), alone) << locked;
    }
  }
}

TEST(VolumeList, OfOneDiskShowsWhatCannotBeMounted) {
  TestMachine machine({"sata"});
  // Described as a network volume that isn't internal, Photos drops out of the list. Unmountable
  // on disk2s4 stays, but without sizes or a drive type.
  Macctl("describe disk2s3 DAVolumeNetwork true");
  Macctl("describe disk2s3 DADeviceInternal false");
  EXPECT_THAT(
      Volumes(2, true),
      ElementsAre(
          "disk2s1 exfat Store, 805306368 of 1073741824, place 1 at 1048576 of disk2, internal",
          "disk2s4 EBD0A0A2-B9E5-4433-87C0-68B6B72699C7 Unmountable, place 4 at 1628438528 of "
          "disk2"));
  // Minus one names no single disk: the call still succeeds, with nothing in the list.
  EXPECT_THAT(Volumes(-1, true), IsEmpty());
}

TEST(VolumeList, KeepsTheUsersDataBesideAnUnreadableSystemVolume) {
  TestMachine machine({"usb-sata"});
  Macctl("describe disk1s5s1 DAVolumeMountable false");
  // The entry survives with its BSD name and place, while file system, name, sizes and drive type
  // are all missing.
  EXPECT_EQ(Volumes().at(1), "> disk1s1  , place 2 at 210763776 of disk0");
}

TEST(VolumeList, FollowsFusionAndCoreStorage) {
  TestMachine machine({"fusion", "corestorage", "optical"});
  const Lines fusion = {
      "disk4 apfs Container disk4, 15028715520 of 17175674880, place 1 at 1048576 of disk2, "
      "internal, fusion",
      "> disk4s1 apfs Fusion, 15028715520 of 17175674880, place 1 at 1048576 of disk2, internal"};
  EXPECT_EQ(Volumes(2, true), fusion);
  // The logical volume is disk6, but its place is that of the partition on disk5, the disk that
  // was asked for.
  EXPECT_THAT(Volumes(5, true), ElementsAre("disk6 hfs Logical, 6440878080 of 8587837440, place 1 "
                                            "at 1048576 of disk5, internal, fusion"));
  Macctl("fault da.description disk6 times=always");
  EXPECT_EQ(Volumes(2, true), fusion) << "a broken CoreStorage volume takes no other away";
}

TEST(PartitionList, NamesPartitionsByTheirTable) {
  TestMachine machine({"sata", "sd-card"});
  EXPECT_THAT(Partitions(0),
              ElementsAre("1 disk0s1 System Partition, 209715200 at 1048576, scheme 1",
                          "2 disk0s2 Apple APFS Container, 255848701952 at 210763776, scheme 1, "
                          "bootable"));
  EXPECT_THAT(Partitions(2),
              ElementsAre("1 disk2s1 Primary Partition, 1073741824 at 1048576, scheme 1",
                          "2 disk2s2 MS Reserved Partition, 16777216 at 1074790400, scheme 1",
                          "3 disk2s3 HFS+ Partition, 536870912 at 1091567616, scheme 1",
                          "4 disk2s4 Primary Partition, 134217728 at 1628438528, scheme 1",
                          "5 disk2s5 , 67108864 at 1762656256, scheme 1"))
      << "also one of a type that nobody knows";
}

// The registry lists neither the extended partition nor which ones lie in it.
TEST(PartitionList, TellsLogicalPartitionsByTheFirstSector) {
  TestMachine machine({"sd-card"});
  const std::string first = "1 disk2s1 Primary Partition, 17179869184 at 1048576, scheme 0";
  const std::string second = "2 disk2s2 Primary Partition, 17179869184 at 17180917760, scheme 0";
  auto inside = [](const std::string& type) {
    return Lines{"5 disk2s5 " + type + ", 8589934592 at 34361835520, scheme 0",
                 "6 disk2s6 " + type + ", 21067988992 at 42952818688, scheme 0"};
  };
  // The same two partitions with the same numbers, sizes and offsets: only the type tells whether
  // the sector could be used.
  const Lines logical = inside("Logical Partition"), unknown = inside("Extended Partition");

  // The extended partition starts 1048576 bytes before the first logical one and ends with the
  // second: 34360786944 + 29660020736 = 42952818688 + 21067988992.
  EXPECT_THAT(
      Partitions(2, true),
      ElementsAre(first, second, "0  Extended Partition, 29660020736 at 34360786944, scheme 0",
                  logical[0], logical[1]));
  // Without readMBR only the extended partition's own entry is gone.
  EXPECT_THAT(Partitions(2, false), ElementsAre(first, second, logical[0], logical[1]));
  Macctl("set prompt refuse");
  EXPECT_THAT(Partitions(2, true), ElementsAre(first, second, unknown[0], unknown[1]));
  // The two come from the calls with readMBR, one granted and one refused. The call between them
  // added none.
  EXPECT_EQ(Macctl("show prompts").size(), 2) << "who doesn't ask for the sector never prompts";

  // Permission is given back first, so that the result below can't be due to the refusal.
  Macctl("set prompt grant");
  mac::drives::Drive card("sd-card");
  card.Change([&] { card.Set("power.mode", true); });
  EXPECT_THAT(Partitions(2, true), ElementsAre(first, second, unknown[0], unknown[1]))
      << "it answers with its health record";
}

TEST(PartitionList, MeasuresFusionAndCoreStorage) {
  TestMachine machine({"fusion", "corestorage"});
  EXPECT_THAT(
      Partitions(2),
      ElementsAre("1 disk2s1 Apple APFS Container, 17175674880 at 1048576, scheme 1, complex"));
  EXPECT_THAT(Partitions(5), ElementsAre("1 disk5s1 Apple APFS Core Storage Partition, 8587837440 "
                                         "at 1048576, scheme 1, complex"));
}

// Else its place would be shown as free.
TEST(PartitionList, HoldsWhatCannotBeMeasured) {
  TestMachine machine({"usb-nvme", "corestorage"});
  const Lines container = Partitions(2), coreStorage = Partitions(4);
  // Two empty lists would compare equal below, so the sizes are settled before anything is broken.
  ASSERT_EQ(container.size(), 2);
  ASSERT_EQ(coreStorage.size(), 1);
  Macctl("fault program diskutil apfs list status=1 times=always");
  EXPECT_EQ(Partitions(2), container);
  // The first description isn't taken back, so the second round runs with both values gone.
  for (const char* word : {"DAVolumePath", "DAVolumeKind"}) {
    Macctl(std::string("describe disk5 ") + word + " none");
    EXPECT_EQ(Partitions(4), coreStorage) << word;
  }
}

TEST(Disk, HasASizeAndAScheme) {
  TestMachine machine({"usb-sata", "sata"});
  const auto disk = DiskObject();
  long long size = 0;
  // Starts at a value that neither disk has, so a call that returns true without writing the
  // scheme is caught.
  unsigned scheme = 9;
  EXPECT_TRUE(disk->GetDiskSize(2, &size));
  // The LL keeps the product, 8589934592, from overflowing a 32-bit int.
  EXPECT_EQ(size, 16777216LL * 512);
  EXPECT_TRUE(disk->GetDiskPartitionType(2, &scheme));
  EXPECT_EQ(scheme, 0u);
  EXPECT_TRUE(disk->GetDiskPartitionType(3, &scheme));
  EXPECT_EQ(scheme, 1u);
  // This machine has no disk 9, and both questions about it must fail.
  EXPECT_FALSE(disk->GetDiskPartitionType(9, &scheme));
  EXPECT_FALSE(disk->GetDiskSize(9, &size));
}
