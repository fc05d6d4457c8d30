// The disk-partition manager finds the disk that is meant, and says what became of it. What the
// changes themselves do on each version of macOS is shown in tests/platform/partitions.

#include "Dev/BL/PARTLOGIC/manager.h"

#include <gmock/gmock.h>

#include <functional>
#include <future>

#include "Dev/Foun/texts.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/drives.h"
#include "tests/support/played_drives.h"
#include "tests/support/programs.h"

namespace {

constexpr uint64_t kMiB = 1 << 20;

class Manager : public testing::Test {
 protected:
  Manager() {
    control::SetClockSpeed(1000);
    manager->SetHOSTOPS(platform.get());
    manager->SetDIM(&*drives);
  }

  Drives drives{{"usb-sata", "sata"}};
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  const Owned<IPARTLOGIC> manager{CreateNew_PARTLOGIC()};
  const unsigned index = drives.IndexOf("usb-sata");
  const unsigned char number =
      static_cast<unsigned char>(drives.Common("usb-sata")->GetPhysicalDriveNumber());
  bool sizeSet = false;
};

std::string Name(const std::wstring& text) { return tp_strutils::WideToUTF8(text); }

}  // namespace

// A disk is told by its drive's index, or by its number beside the index 255.
TEST_F(Manager, ChangesTheDiskThatItIsTold) {
  const auto others = AllBut("usb-sata");
  EXPECT_EQ(manager->InitializeAndCreatePartitions(
                index, 0, L"GPT", true,
                {{L"Films", L"ExFAT", 1024 * kMiB, L"64"}, {L"Work", L"APFS", 4096 * kMiB, L""}},
                sizeSet),
            ePARTLOGIC_OK);
  EXPECT_TRUE(sizeSet);
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, exfat Films/64K 1024, apfs{Work} 4096");

  const std::string films = "disk" + std::to_string(number) + "s2";
  EXPECT_EQ(manager->FormatPartition(255, number, ePARTLOGIC_ExFAT, 2, films, L"Музыка",
                                     ePARTLOGIC_ExFAT, "32", false, 0, 0, sizeSet),
            ePARTLOGIC_OK);
  DISK_INFO disk;
  EXPECT_TRUE(manager->GetDiskPartitionInformation(index, 0, true, disk));
  std::string container;
  for (const CPLVolumeInfo& volume : disk.volumes) {
    if (!volume.apfsVolumes.empty()) container = Name(volume.bsdName);
  }
  uint64_t least = 0, most = 0;
  EXPECT_EQ(manager->GetPartSupportShrinkSize(index, 0, 3, container, least, most), ePARTLOGIC_OK);
  EXPECT_LT(least, 2048 * kMiB);
  EXPECT_EQ(manager->ReSizeAndCreatePartitions(255, number, 3, container, 0, 2048 * kMiB,
                                               {{L"New", L"ExFAT", 1024 * kMiB, L"32"}}, sizeSet),
            ePARTLOGIC_OK);
  EXPECT_EQ(LayoutOf("usb-sata"),
            "msdos EFI 200, exfat Музыка/32K 1024, apfs{Work} 2048, exfat New/32K 1024");
  EXPECT_EQ(AllBut("usb-sata"), others);
}

// While a user looks at the disk, another one divides it anew: the names stay, and mean others.
TEST_F(Manager, ChangesOnlyWhatTheUserHasSeen) {
  const auto divide = [&](uint64_t first) {
    EXPECT_EQ(manager->InitializeAndCreatePartitions(
                  index, 0, L"GPT", true,
                  {{L"Films", L"ExFAT", first * kMiB, L""}, {L"Work", L"APFS", 4096 * kMiB, L""}},
                  sizeSet),
              ePARTLOGIC_OK);
    DISK_INFO disk;
    EXPECT_TRUE(manager->GetDiskPartitionInformation(index, 0, false, disk));
    return disk;
  };
  const auto format = [&](const CPLPartitionInfo& seen, uint64_t offset, uint64_t size) {
    return manager->FormatPartition(index, 0, ePARTLOGIC_ExFAT, 2, Name(seen.bsdName), L"New",
                                    ePARTLOGIC_ExFAT, "", false, offset, size, sizeSet);
  };
  const auto shrink = [&](const DISK_INFO& seen) {
    const auto container = std::find_if(seen.volumes.begin(), seen.volumes.end(),
                                        [](auto& volume) { return !volume.apfsVolumes.empty(); });
    return manager->ReSizeAndCreatePartitions(index, 0, 3, Name(container->bsdName),
                                              seen.partitions[2].partitionOffset, 2048 * kMiB, {},
                                              sizeSet);
  };
  const DISK_INFO seen = divide(1024), now = divide(512);
  const CPLPartitionInfo &films = seen.partitions[1], &others = now.partitions[1];
  const std::string layout = LayoutOf("usb-sata");
  EXPECT_EQ(format(films, films.partitionOffset, films.partitionSize), ePARTLOGIC_FormatFailed);
  EXPECT_EQ(format(films, 0, films.partitionSize), ePARTLOGIC_FormatFailed);
  EXPECT_EQ(format(films, films.partitionOffset + kMiB, 0), ePARTLOGIC_FormatFailed);
  EXPECT_EQ(shrink(seen), ePARTLOGIC_ResizeFailed);
  EXPECT_EQ(LayoutOf("usb-sata"), layout);

  EXPECT_EQ(format(others, others.partitionOffset, others.partitionSize), ePARTLOGIC_OK);
  EXPECT_EQ(shrink(now), ePARTLOGIC_OK);
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, exfat New 512, apfs{Work} 2048");

  // He does it while the manager looks, and makes the same places.
  control::SetClockSpeed(1);
  Macctl("fault program diskutil list seconds=50");
  auto late =
      std::async(std::launch::async, format, others, others.partitionOffset, others.partitionSize);
  while (Macctl("show faults").size() > 0) std::this_thread::yield();
  ASSERT_EQ(Diskutil({"partitionDisk", DiskOf("usb-sata"), "GPT", "exfat", "Theirs",
                      std::to_string(others.partitionSize) + "b"})
                .status,
            0);
  control::SetClockSpeed(1000);
  EXPECT_EQ(late.get(), ePARTLOGIC_FormatFailed);
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, exfat Theirs 512");
}

TEST_F(Manager, ShowsTheDiskAsItIsAfterAnAdministratorsDialog) {
  const auto divide = [&](const char* scheme, const char* size) {
    EXPECT_EQ(Diskutil({"partitionDisk", DiskOf("usb-sata"), scheme, "exfat", "A", size}).status,
              0);
  };
  for (const std::string answer : {"grant", "refuse"}) {
    divide("MBR", "1073741824b");
    Macctl("set prompt hold");
    const size_t known = Macctl("show prompts").size();
    DISK_INFO disk;
    auto shown = std::async(std::launch::async, [&] {
      return manager->GetDiskPartitionInformation(index, 0, true, disk);
    });
    while (Macctl("show prompts").size() == known) std::this_thread::yield();
    divide("GPT", "2147483648b");
    Macctl("set prompt " + answer);
    EXPECT_TRUE(shown.get());
    EXPECT_EQ(disk.style, ePARTLOGIC_GPT) << answer;
    ASSERT_EQ(disk.partitions.size(), 2) << answer;
    EXPECT_EQ(disk.partitions[1].partitionSize, 2048 * kMiB);
    EXPECT_EQ(disk.partitions[1].partitionType, L"Primary Partition");
    EXPECT_EQ(disk.volumes.at(0).totalSpace, 2048 * kMiB);
  }
}

// Each answers its own failure code, and nothing is changed anywhere.
TEST_F(Manager, RefusesWhatItCannotFindOrMake) {
  using Operation = std::function<ePARTLOGIC_Err(unsigned, unsigned char, std::wstring)>;
  const std::string partition = "disk" + std::to_string(number) + "s1";
  const std::pair<ePARTLOGIC_Err, Operation> kOperations[] = {
      {ePARTLOGIC_InitializeFailed,
       [&](unsigned i, unsigned char n, std::wstring kind) {
         return manager->InitializeAndCreatePartitions(i, n, L"GPT", true,
                                                       {{L"New", kind, 1024 * kMiB, L""}}, sizeSet);
       }},
      {ePARTLOGIC_FormatFailed,
       [&](unsigned i, unsigned char n, std::wstring kind) {
         return manager->FormatPartition(i, n, ePARTLOGIC_ExFAT, 1, partition, L"New",
                                         kind == L"HFS" ? ePARTLOGIC_HFS : ePARTLOGIC_ExFAT, "",
                                         false, 0, 0, sizeSet);
       }},
      {ePARTLOGIC_DeleteFailed,
       [&](unsigned i, unsigned char n, std::wstring) {
         return manager->DeleteAndReSizePartition(i, n, 1, partition, 0, 1, partition,
                                                  ePARTLOGIC_ExFAT, false, 0, 0);
       }},
      {ePARTLOGIC_ResizeFailed,
       [&](unsigned i, unsigned char n, std::wstring kind) {
         return manager->ReSizeAndCreatePartitions(i, n, 1, partition, 0, 1024 * kMiB,
                                                   {{L"New", kind, 1024 * kMiB, L""}}, sizeSet);
       }},
  };
  PlayedDrives far;  // "disk256" must not be taken for "disk0"
  far.drives.push_back({});
  far.drives.back().number = 256 + number;

  const auto before = AllBut("");
  for (const auto& [failure, operation] : kOperations) {
    EXPECT_EQ(operation(100, number, L"ExFAT"), failure) << "no such drive";
    EXPECT_EQ(operation(255, 255, L"ExFAT"), failure) << "no such disk";
    EXPECT_EQ(operation(index, 0, L"HFS"), failure) << "a file system that can't be made";
    manager->SetDIM(&far);
    EXPECT_EQ(operation(0, 0, L"ExFAT"), failure) << "a number that doesn't fit";
    manager->SetDIM(&*drives);
    manager->SetHOSTOPS(nullptr);
    EXPECT_EQ(operation(index, 0, L"ExFAT"), failure) << "no platform layer";
    manager->SetHOSTOPS(platform.get());
  }
  EXPECT_EQ(AllBut(""), before);
}

TEST_F(Manager, MarksTheRunningSystemAlone) {
  std::vector<std::string> marked;
  for (unsigned i = 0; i < drives->GetDiskCount(); ++i) {
    DISK_INFO disk;
    ASSERT_TRUE(manager->GetDiskPartitionInformation(i, 0, true, disk));
    for (const CPLVolumeInfo& volume : disk.volumes) {
      if (volume.isOSVolume) marked.push_back(Name(volume.volumeName));
    }
  }
  EXPECT_THAT(marked, testing::ElementsAre("Container disk1"));
}
