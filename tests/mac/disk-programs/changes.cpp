// What diskutil changes, command after command, and that it changes all or nothing.
#include <gmock/gmock.h>
#include <signal.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "mac/disks/layout.h"
#include "tests/support/programs.h"

using namespace testing;
using mac::control::TestMachine;

namespace {

using Arguments = std::vector<std::string>;

// Gives "disk2s1 exfat A" for a mounted volume. A part without a volume, such as a container's
// store, is only its name. Whether a volume is mounted is judged by its mount point being there.
std::string Shown(const mac::disks::Disk& disk) {
  std::string text = disk.name;
  if (disk.volume) {
    text += " " + disk.volume->kind + " " + disk.volume->name;
    if (!std::filesystem::exists(disk.volume->mountPoint)) text += " (not mounted)";
  }
  return text;
}

// The partitions of a disk, each store followed by what its container holds.
std::string Layout(const std::string& whole) {
  std::string text;
  for (const mac::disks::Disk& part : mac::disks::PartsOf(whole)) {
    text += (text.empty() ? "" : ", ") + Shown(part);
    // A store is followed by each volume of its container: if disk2s3 holds disk4 with one volume,
    // the text is "disk2s3 > disk4s1 apfs My Disk". Other parts end here.
    if (part.container.empty()) continue;
    for (const mac::disks::Disk& volume : mac::disks::PartsOf(part.container)) {
      text += " > " + Shown(volume);
    }
  }
  return text;
}

// A command and the text that Layout must give after it. A leading plus sign stands for the EFI
// partition in front.
struct Step {
  Arguments arguments;
  const char* layout;
};

}  // namespace

TEST(DiskutilChanges, CommandsLeaveWhatCallersLookFor) {
  TestMachine machine({"usb-sata", "flash"});  // a new container takes disk4
  const char* kEfi = "disk2s1 msdos EFI (not mounted), ";
  // Each step starts from what the one before left, so their order matters. A size of 0 takes the
  // room that remains. On GPT the EFI partition is s1 and the caller's begin at s2; on MBR they
  // begin at s1. The number disk4 is free again once its container is gone, so the next container
  // gets it. Mounting or unmounting twice succeeds and changes nothing.
  const Step kSteps[] = {
      {{"partitionDisk", "disk2", "MBR", "ExFAT", "NewVolume", "0b"}, "disk2s1 exfat NewVolume"},
      {{"partitionDisk", "disk2", "GPT", "exfat", "ORV123456", "1000000000b", "apfs", "My Disk",
        "0b"},
       "+disk2s2 exfat ORV123456, disk2s3 > disk4s1 apfs My Disk"},
      {{"partitionDisk", "disk2", "GPT"}, ""},
      {{"partitionDisk", "disk2", "MBR", "jhfs+", "ORV1", "3000000000b", "exfat", "B", "0"},
       "disk2s1 hfs ORV1, disk2s2 exfat B"},
      {{"rename", "disk2s1", "Mine"}, "disk2s1 hfs Mine, disk2s2 exfat B"},
      {{"apfs", "convert", "disk2s1"}, "disk2s1 > disk4s1 apfs Mine, disk2s2 exfat B"},
      {{"eraseVolume", "free", "ORV2", "disk2s2"}, "disk2s1 > disk4s1 apfs Mine"},
      {{"APFS", "resizeContainer", "disk2s1", "0"}, "disk2s1 > disk4s1 apfs Mine"},
      {{"APFS", "resizeContainer", "disk4", "4000000000b", "exfat", "C", "1000000000b", "apfs", "D",
        "2000000000b"},
       "disk2s1 > disk4s1 apfs Mine, disk2s2 exfat C, disk2s3 > disk5s1 apfs D"},
      {{"apfs", "deleteContainer", "disk5"}, "disk2s1 > disk4s1 apfs Mine, disk2s2 exfat C"},
      {{"apfs", "deleteContainer", "disk2s1", "apfs", "E", "0"},
       "disk2s1 > disk4s1 apfs E, disk2s2 exfat C"},
      {{"apfs", "deleteContainer", "disk4", "ORV3"}, "disk2s1 hfs ORV3, disk2s2 exfat C"},
      {{"eraseVolume", "exfat", "F", "/dev/disk2s1"}, "disk2s1 exfat F, disk2s2 exfat C"},
      {{"eraseVolume", "apfs", "G", "disk2s2"}, "disk2s1 exfat F, disk2s2 > disk4s1 apfs G"},
      {{"apfs", "deleteContainer", "disk2s2", "exfat", "H", "0"},
       "disk2s1 exfat F, disk2s2 exfat H"},
      {{"unmount", "disk2s1"}, "disk2s1 exfat F (not mounted), disk2s2 exfat H"},
      {{"unmount", "disk2s1"}, "disk2s1 exfat F (not mounted), disk2s2 exfat H"},
      {{"mount", "disk2s1"}, "disk2s1 exfat F, disk2s2 exfat H"},
      {{"mount", "disk2s1"}, "disk2s1 exfat F, disk2s2 exfat H"},
  };
  for (const Step& step : kSteps) {
    // For "+disk2s2 exfat A" the plus sign is cut off and kEfi put before the rest, which gives
    // "disk2s1 msdos EFI (not mounted), disk2s2 exfat A".
    const std::string expected =
        step.layout[0] == '+' ? kEfi + std::string(step.layout + 1) : step.layout;
    EXPECT_EQ(Diskutil(step.arguments).status, 0) << PrintToString(step.arguments);
    EXPECT_EQ(Layout("disk2"), expected) << PrintToString(step.arguments);
  }
}

TEST(DiskutilChanges, ARefusedCommandChangesNothing) {
  TestMachine machine({"usb-sata", "usb-nvme", "sata"});
  // Unmounted first and then locked, so that the attempt to mount it below has to fail.
  ASSERT_EQ(Diskutil({"unmount", "disk4s3"}).status, 0);
  Macctl("volume disk4s3 locked=1");
  // Stays open to the end of the test. The file in use is what makes unmounting, erasing and
  // partitioning disk5 fail.
  std::ofstream open(mac::disks::Find("disk5s1")->volume->mountPoint + "/open");
  // The volumes of disk4 are covered too, since Layout lists them behind their store on disk3.
  const std::string before = Layout("disk2") + Layout("disk3") + Layout("disk5");
  // Some commands fail by their words, such as an unknown scheme or a missing size. Others fail
  // only by room: the row of nines is far beyond the disk, and a first size of 0b leaves nothing
  // for a second partition. The last ones meet the locked volume and the open file.
  for (const Arguments& arguments : std::vector<Arguments>{
           {"partitionDisk", "disk2", "", "exfat", "A", "0b"},
           {"partitionDisk", "disk2", "APM", "exfat", "A", "0b"},
           {"partitionDisk", "disk2", "GPT", "", "A", "0b"},
           {"partitionDisk", "disk2", "GPT", "exfat", "A"},
           {"partitionDisk", "disk2", "GPT", "exfat", "A", "10"},
           {"partitionDisk", "disk2", "GPT", "exfat", "A", "99999999999999999999b"},
           {"partitionDisk", "disk2", "GPT", "exfat", "A", "0b", "exfat", "B", "0b"},
           {"partitionDisk", "disk0", "GPT", "exfat", "A", "0b"},
           {"partitionDisk", "disk5", "GPT", "exfat", "A", "0b"},
           {"eraseVolume"},
           {"eraseVolume", "ntfs", "A", "disk2s1"},
           {"eraseVolume", "free", "A", "disk5s1"},
           {"apfs", "deleteContainer", "disk2s1"},
           {"apfs", "deleteContainer", "disk4", "exfat", "A", "1"},
           {"apfs", "convert", "disk2s1"},
           {"apfs", "resizeContainer", "disk3s2", "4096b"},
           {"apfs", "resizeContainer", "disk3s2", "4000000000b", "", "", "0b"},
           {"mount", "disk4s3"},
           {"unmount", "disk5s1"}}) {
    EXPECT_EQ(Diskutil(arguments).status, 1) << PrintToString(arguments);
    // Compared with the state before the first command, so a trace left by any of them shows.
    EXPECT_EQ(Layout("disk2") + Layout("disk3") + Layout("disk5"), before)
        << PrintToString(arguments);
  }
}

TEST(DiskutilChanges, AVolumeIsReadOnlyAsLongAsItIsMountedSo) {
  TestMachine machine({"usb-sata"});
  // First read-only, then plain: the second pass proves that unmounting ends the restriction. The
  // argument count, 3 or 2, tells below which of the two was run.
  for (const Arguments& mount : {Arguments{"mount", "readOnly", "disk2s1"}, {"mount", "disk2s1"}}) {
    ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
    EXPECT_EQ(Diskutil(mount).status, 0);
    EXPECT_EQ(mac::disks::Find("disk2s1")->volume->readOnly, mount.size() == 3);
  }
}

TEST(DiskutilChanges, AKilledCommandLeavesAllOrNothing) {
  TestMachine machine({"usb-sata"});
  const struct {
    Arguments arguments;
    std::string layout;
  } kSides[] = {{{"partitionDisk", "disk2", "MBR", "exfat", "A", "3000000000b", "jhfs+", "B", "0b"},
                 "disk2s1 exfat A, disk2s2 hfs B"},
                {{"partitionDisk", "disk2", "GPT", "apfs", "C", "0b"},
                 "disk2s1 msdos EFI (not mounted), disk2s2 > disk3s1 apfs C"}};
  const auto start = std::chrono::steady_clock::now();
  // Timed as the measure for the kills. It also leaves the second layout on the disk, so the
  // loop's first command, which asks for the other one, has something to change.
  ASSERT_EQ(Diskutil(kSides[1].arguments).status, 0);
  const std::chrono::duration<double> whole = std::chrono::steady_clock::now() - start;
  // The fixed seed repeats the same fractions in every run, though the moment that a kill hits
  // still depends on the machine.
  std::mt19937 random(7);
  // Fractions of a whole run: if that takes 50 ms, the kill comes after 10 to 60 ms, so it can hit
  // early, late or after the end.
  std::uniform_real_distribution<double> part(0.2, 1.2);
  for (int i = 0; i < 20; ++i) {
    mac::NSTask task;
    task.launchPath = "/usr/sbin/diskutil";
    // The sides alternate, so that a command normally finds the other layout and a half-done
    // change would be visible.
    task.arguments = kSides[i % 2].arguments;
    ASSERT_TRUE(task.launch());
    std::this_thread::sleep_for(whole * part(random));
    kill(task.processIdentifier(), SIGKILL);
    // The layout is read only once the process is gone and can change nothing more.
    task.waitUntilExit();
    // Either side is right, since a kill may come before or after the change takes hold. A disk
    // with A but without B would match neither.
    EXPECT_THAT(Layout("disk2"), AnyOf(kSides[0].layout, kSides[1].layout));
  }
}
