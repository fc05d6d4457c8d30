// What the platform layer makes of a disk, on versions of macOS whose commands differ. After each
// step the disk is as it was asked for, and all others are as before.

#include <gmock/gmock.h>

#include <functional>

#include "tests/platform/partitions/quick_machine.h"

namespace {

// The parameter is the macOS version that the machine pretends to run.
class EachVersion : public testing::TestWithParam<const char*> {};

}  // namespace

// Up to 10.14 APFS volumes begin as HFS+; up to 10.15 a deleted container leaves a volume behind.
INSTANTIATE_TEST_SUITE_P(MacOS, EachVersion, testing::Values("10.14.6", "10.15.7", "14.5.0"),
                         [](const auto& version) {
                           // Test names may not contain dots, so "10.14.6" becomes "10_14_6".
                           std::string name = version.param;
                           std::replace(name.begin(), name.end(), '.', '_');
                           return name;
                         });

TEST_P(EachVersion, DividesADiskAndChangesItsPartitions) {
  QuickMachine machine(GetParam());
  // What the other drives look like before the first step. It is compared again after each one, so
  // a command that hits the wrong disk shows at once.
  const auto others = AllBut("usb-sata");
  const auto disk = DiskObject();
  bool sizesSet = false;
  // Sizes are in MiB. The container is looked up by name on each call, because earlier steps may
  // have changed the identifiers. An empty list of volumes makes this a mere change of size.
  auto resize = [&](uint64_t size, std::vector<CPLNewVolume> volumes) {
    std::string container = Picked("My Work");
    return disk->ResizeAndCreatePartitions(kDisk, 0, container, 0, size * kMiB, volumes, sizesSet);
  };
  // Without a name nothing is deleted and the last argument becomes true: "My Work" just grows
  // into the free space behind it, as in the last step.
  auto deleteAndGrow = [&](const char* name, std::wstring fileSystem) {
    std::string grown = Picked("My Work"), deleted = name ? Picked(name) : "";
    return disk->DeleteAndReSizePartition(kDisk, 0, grown, 0, 0, deleted, fileSystem, !name);
  };

  // Each step starts from the layout that the one before has left, so their order can't be
  // changed. When "Notes" goes, "My Work" takes its 512 MiB and the free rest of the disk: 8190 -
  // 200 - 1024 - 512 = 6454.
  const struct {
    std::function<bool()> run;
    const char* layout;
  } kSteps[] = {
      {[&] { return disk->InitializeAndFormatDisk(kDisk, kWhole); }, "exfat NewVolume 8190"},
      {[&] { return disk->SetAllocationSizeForDisk(kDisk, kWhole); }, "exfat NewVolume/128K 8190"},
      {[&] {
         // One name begins like an option and holds a shell substitution. It has to end up on the
         // volume letter by letter.
         return disk->CreatePartitions(kDisk, L"GPT",
                                       {{L"Films", L"ExFAT", 1024 * kMiB, L"32"},
                                        {L"-R $(x)", L"ExFAT", 512 * kMiB, L"4"},
                                        {L"My Work", L"APFS", 4096 * kMiB, L""}},
                                       sizesSet);
       },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 4096"},
      {[&] {
         // The container shrinks from 4096 to 2048 MiB, and the new volumes of 1024 and 512 fit
         // into the gap behind it.
         return resize(2048, {{L"Музыка", L"ExFAT", 1024 * kMiB, L"1024"},
                              {L"Notes", L"APFS", 512 * kMiB, L""}});
       },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 2048, "
       "exfat Музыка/1024K 1024, apfs{Notes} 512"},
      {[&] { return deleteAndGrow("Музыка", L"ExFAT"); },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 3072, "
       "apfs{Notes} 512"},
      {[&] { return deleteAndGrow("Notes", L"APFS"); },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 6454"},
      {[&] { return resize(1024, {}); },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 1024"},
      {[&] { return deleteAndGrow(nullptr, L""); },
       "msdos EFI 200, exfat Films/32K 1024, exfat -R $(x)/4K 512, apfs{My Work} 6454"},
  };
  for (const auto& step : kSteps) {
    // Steps that don't take the flag leave it true, so the check below tells something only about
    // those that do.
    sizesSet = true;
    EXPECT_TRUE(step.run()) << step.layout;
    EXPECT_TRUE(sizesSet) << step.layout;
    EXPECT_EQ(LayoutOf("usb-sata"), step.layout);
    EXPECT_EQ(AllBut("usb-sata"), others) << step.layout;
  }
}

// Three file systems to begin with and two wanted ones make six rounds, and each starts with a
// newly partitioned disk.
TEST_P(EachVersion, FormatsEachFileSystemIntoEachOther) {
  QuickMachine machine(GetParam(), {"usb-sata"});
  const auto others = AllBut("usb-sata");
  for (auto [made, current] :
       {std::pair("exfat", L"ExFAT"), {"jhfs+", L"HFS"}, {"apfs", L"APFS"}}) {
    for (auto [wanted, layout] :
         {std::pair(L"ExFAT", "exfat My Films/64K 8190"), {L"APFS", "apfs{My Films} 8190"}}) {
      SCOPED_TRACE(std::string(made) + " to " + layout);
      ASSERT_EQ(Diskutil({"partitionDisk", "disk2", "MBR", made, "Old", "0b"}).status, 0);
      const size_t prompts = PromptCount();
      bool sizeSet = false;
      EXPECT_TRUE(DiskObject()->FormatPartition(kDisk, current, 0, Picked("Old"), L"My Films",
                                                wanted, L"64", sizeSet));
      EXPECT_TRUE(sizeSet);
      EXPECT_EQ(LayoutOf("usb-sata"), layout);
      // Setting the unit size of an ExFAT volume needs an administrator's consent once. APFS takes
      // no unit size, so nobody is asked, and the flag is still true.
      EXPECT_EQ(PromptCount() - prompts, std::wstring(wanted) == L"ExFAT" ? 1 : 0);
      EXPECT_EQ(AllBut("usb-sata"), others);
    }
  }
}

TEST_P(EachVersion, FormatsAContainerThatIsNamedByItsPartition) {
  QuickMachine machine(GetParam());
  bool sizeSet = false;
  for (auto [wanted, layout] :
       {std::pair(L"APFS", "apfs{New} 8190"), {L"ExFAT", "exfat New/64K 8190"}}) {
    ASSERT_EQ(Diskutil({"partitionDisk", "disk2", "MBR", "apfs", "Old", "0b"}).status, 0);
    // The caller gives disk2s1, the partition that holds the container, and not the container's
    // own disk. Both wanted file systems must cope with that.
    EXPECT_TRUE(DiskObject()->FormatPartition(kDisk, L"APFS", 0, "disk2s1", L"New", wanted, L"64",
                                              sizeSet));
    EXPECT_EQ(LayoutOf("usb-sata"), layout);
  }
}

// Its table begins with a partition of the system's own, which nothing else may touch.
TEST(LargeDisk, GetsItsUnitSizeOnTheUsersPartition) {
  QuickMachine machine;
  // 4'000'000'000 sectors of 512 bytes are 1'953'125 MiB. The EFI partition takes 200 and the
  // user's 1'952'923, which leaves 2.
  constexpr uint64_t kSectors = 4'000'000'000, kSize = kSectors * 512;
  Macctl("detach usb-sata");
  Macctl("attach usb-sata sectors=" + std::to_string(kSectors));
  ASSERT_TRUE(DiskObject()->InitializeAndFormatDisk(kDisk, kSize));
  // On this disk the user's volume is the second partition, so the first one found must not be
  // taken for it.
  EXPECT_TRUE(DiskObject()->SetAllocationSizeForDisk(kDisk, kSize));
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, exfat NewVolume/128K 1952923");
}
