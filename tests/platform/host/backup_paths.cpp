// What a backup asks: names of volumes that last, and paths that survive a move to another volume.

#include <gmock/gmock.h>

#include <fstream>

#include "Dev/Foun/texts.h"
#include "tests/platform/host/objects.h"
#include "tests/support/programs.h"

using ghc::filesystem::path;
using mac::control::TestMachine;

TEST(BackupVolume, IsFoundAgainByItsUuid) {
  TestMachine machine;
  // A name may look like a part of the disk utility's answer.
  ASSERT_EQ(Diskutil({"rename", "disk2s3", "Mine: \n   Volume UUID: forged"}).status, 0);
  const auto disk = DiskObject();
  std::string uuid, mountPoint, name;
  ASSERT_TRUE(disk->GetVolumeGUIDFromDriveLetter("disk2s3", uuid));
  EXPECT_EQ(uuid, "D15C0000-0000-4000-8000-000000020003");
  ASSERT_TRUE(disk->GetDriveLetterFromVolumeGUID(mountPoint, uuid));
  EXPECT_EQ(mountPoint, disk->GetMountPointFromVolString("disk2s3"));
  disk->GetBSDName(mountPoint, name);
  EXPECT_EQ(name, "disk2s3");

  EXPECT_FALSE(disk->GetDriveLetterFromVolumeGUID(mountPoint, "disk1s2")) << "not mounted";
  for (const char* none : {"", "-plist", "disk99"})
    EXPECT_FALSE(disk->GetVolumeGUIDFromDriveLetter(none, uuid)) << none;
  EXPECT_EQ(uuid, "D15C0000-0000-4000-8000-000000020003");
}

TEST(BackupVolume, IsLockedWhenItCannotBeRead) {
  TestMachine machine;
  const auto disk = DiskObject();
  for (const wchar_t* readable : {L"disk5s1", L"disk5s2", L"disk2s1", L"disk99", L""})
    EXPECT_FALSE(disk->IsVolumeLocked(readable));
  Macctl("volume disk5s2 locked=1");
  EXPECT_TRUE(disk->IsVolumeLocked(L"disk5s2"));
}

TEST(BackupPath, IsKeptBelowItsVolume) {
  const char* cases[][2] = {
      {"/Volumes/Data/a/b.txt", "a/b.txt"},       {"/Volumes/Data/a/", "a/"},
      {"/Volumes/Data/two\nlines", "two\nlines"}, {"/Volumes/Data", "/Volumes/Data"},
      {"/Volumes/Data/", "/Volumes/Data/"},       {"/Users/x/a.txt", "/Users/x/a.txt"},
      {"/Volumes/Data//a/b.txt", "a/b.txt"}};
  for (const auto& [whole, below] : cases)
    EXPECT_EQ(DiskObject()->GetRelativePathFromMountPoint(whole, true).native(), below);
}

TEST(BackupPath, MovesToAnotherVolumeAndStaysThere) {
  TestMachine machine;
  // A link on the old volume that leads out of it.
  const path link = path(DiskObject()->GetMountPointFromVolString("disk2s1")) / "link";
  create_symlink("/usr", link);
  const std::string moved = DiskObject()->ReplaceMountPoint(link / "bin", "/Volumes/New").native();
  EXPECT_EQ(moved, "/Volumes/New/link/bin");

  const char* cases[][2] = {{"/Volumes/Data/a/b", "/Volumes/New/a/b"},
                            {"/Volumes/Data/a/../../Data/b", "/Volumes/New/b"},
                            {"/Volumes/Data/../../etc", "/Volumes/New"},
                            {"/Volumes/Data", "/Volumes/New"},
                            {"/Volumes", "/Volumes"}};
  for (const auto& [whole, expected] : cases)
    EXPECT_EQ(DiskObject()->ReplaceMountPoint(whole, "/Volumes/New").native(), expected);
}

TEST(BackupPath, LeavesOutWhatIsHidden) {
  TestMachine machine;
  const auto disk = DiskObject();
  const std::string folder = disk->GetMountPointFromVolString("disk2s1");
  std::ofstream(folder + "/seen"), std::ofstream(folder + "/hidden");
  Macctl("hide " + folder + "/hidden");
  const std::pair<const char*, bool> cases[] = {
      {"/seen", true}, {"/hidden", false}, {"/.git", false}, {"/.git/x", true}, {"/gone", true}};
  for (const auto& [name, eligible] : cases)
    EXPECT_EQ(disk->IsPathEligible(tp_strutils::UTF8ToWide(folder + name)), eligible) << name;
}

TEST(CopyError, SetsTheFlagThatFits) {
  const std::pair<int, std::string> cases[] = {{2, "d--"},  {5, "d--"},  {6, "d--"},
                                               {13, "d--"}, {19, "d--"}, {28, "-f-"},
                                               {16, "--l"}, {30, "--l"}, {22, "---"}};
  const auto disk = DiskObject();
  for (const auto& [number, expected] : cases) {
    bool inaccessible = false, full = false, locked = false;
    errno = number;
    disk->HandleCopyErrors(inaccessible, full, locked);
    EXPECT_EQ(std::string(inaccessible ? "d" : "-") + (full ? "f" : "-") + (locked ? "l" : "-"),
              expected)
        << number;
  }
}
