// Removable disks: the maker's cards and flash drives among others.

#include <dlfcn.h>

#include "Dev/ZOR/ZORCommon/transfer_factories.h"
#include "mac/disks.h"
#include "tests/storage/scanners/scan.h"
#include "tests/support/log_records.h"

using testing::Contains;
using testing::ElementsAre;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

// Builds the full text that a scan gives for a removable disk. Card(6, 12, "SDC_GENERIC", 4, 176)
// begins with "6 12 /dev/rdisk12 {" and repeats the node as DEV_PATH. PHY_DRV_NUM is -1 inside the
// detail, although the disk number stands in front.
std::string Card(int type, int unit, const char* kind, int passThrough, int controller) {
  const std::string disk = std::to_string(unit), path = "/dev/rdisk" + disk;
  return std::to_string(type) + " " + disk + " " + path + " {\"DEV_PATH\":\"" + path +
         "\",\"DEV_TYPE\":\"" + kind +
         "\",\"PHY_DRV_NUM\":-1,\"PT_TYPE\":" + std::to_string(passThrough) +
         ",\"SDC_UFD_CTRL_TYPE\":" + std::to_string(controller) + ",\"VER\":1}\n";
}

// In this mode a card hides its owner's files.
bool InHealthMode(const std::string& drive) { return Macctl("drive " + drive)["health"].asBool(); }

// Each test gets a machine with only the system drive and attaches its own disks, so unit numbers
// from 2 on are free to choose.
class Cards : public testing::Test {
 protected:
  // The member machine is built before this body runs, so the application and the clock speed are
  // set on a machine that exists.
  Cards() {
    StartDesktopApplication();
    control::SetClockSpeed(10);
  }
  const control::TestMachine machine{{"system"}};  // disk0 and its container, disk1
};

TEST_F(Cards, EachRemovableDiskIsReportedForWhatItIs) {
  // 260 is 256 + 4, so a unit number cut to eight bits would become 4, which the next card really
  // has.
  Macctl("attach sd-card unit=260");  // not to be taken for disk4
  Macctl("attach older like=sd-card unit=4 controller=0x50");
  Macctl("attach sd-slot unit=5");
  Macctl("attach flash unit=6");
  // The controller decides here: 0x50 above is passed on as 80 with type 6, while 0x11 leaves the
  // disk as OTHER with type 0 and controller 0.
  Macctl("attach strange like=sd-card unit=7 controller=0x11");
  Macctl("attach oem like=sd-card unit=8 vendor=PIVRA product=Drive");
  Macctl("attach foreign-flash unit=9");
  Macctl("attach image unit=10");

  // The match is exact, so the attached image, unit 10, must not appear in any form. Disks of
  // other makers do appear, but as OTHER.
  const auto drives = Scan(*ReadyManager());
  EXPECT_THAT(drives,
              UnorderedElementsAre(
                  StartsWith("2 0 "),  // the system's own
                  Card(6, 260, "SDC_GENERIC", 4, 176), Card(6, 4, "SDC_GENERIC", 4, 80),
                  Card(8, 5, "SDC_GENERIC", 4, 176), Card(7, 6, "UFD_GENERIC", 4, 179),
                  Card(0, 7, "OTHER", 0, 0), Card(0, 8, "OTHER", 0, 0), Card(0, 9, "OTHER", 0, 0)));
  // The scan must leave these cards out of health mode, including the one reported as OTHER, or
  // their owner would miss the files.
  for (const char* card : {"sd-card", "older", "sd-slot", "flash", "strange"}) {
    EXPECT_FALSE(InHealthMode(card)) << card;
  }
  // Each raw disk node that the scan opened must be closed again by now.
  EXPECT_EQ(mac::raw::OpenCount(), 0);
}

// By the volume watcher's text, which anybody may post. Whoever gets a disk's node reads and writes
// everybody's files on it.
TEST_F(Cards, OneIsFoundByItsDiskNumberAndNoOtherDisk) {
  Macctl("attach sd-card unit=12");
  Macctl("attach sata unit=5");
  Macctl("attach image unit=6");
  const auto manager = ReadyManager();
  // The text names no parent or entry, so the disk number is all that the scan has to go by.
  const auto found = [&](const std::string& number) {
    return ScanWithPath(*manager, "disk_num:" + number + ",product_name:usbstor#disk&ruz_idi");
  };
  EXPECT_THAT(found("12"), ElementsAre(Card(6, 12, "SDC_GENERIC", 4, 176)));
  // Finding the card costs one prompt. The count is kept to show below that a refused number
  // causes none.
  const size_t asked = Macctl("show prompts").size();
  EXPECT_EQ(asked, 1u);
  // In turn: the system disk, its container, the SATA drive and the image.
  for (const char* number : {"0", "1", "5", "6"}) {
    EXPECT_THAT(found(number), testing::IsEmpty()) << number;
  }
  EXPECT_EQ(Macctl("show prompts").size(), asked);
}

TEST_F(Cards, PulledCardHidesNoOther) {
  Macctl("attach sd-card unit=4");
  Macctl("attach flash unit=5");
  // The card stays attached, but each attempt to make a disk object for disk4 fails. The flash
  // drive after it must still be reported, and the failure goes to the log.
  Macctl("fault da.disk disk4 times=always");
  EXPECT_THAT(Scan(*ReadyManager()),
              UnorderedElementsAre(StartsWith("2 0 "), Card(7, 5, "UFD_GENERIC", 4, 179)));
  EXPECT_THAT(LogRecords(), Contains("4 SILUX _GetDeviceBSDNumbers: Failed to create disk from bsd "
                                     "name, volume: disk4"));
}

// What is thrown while one disk is examined must not end the process.
TEST_F(Cards, ExceptionCostsOnlyItsDisk) {
  // Stands in for the receiver of the results, so that the exception rises out of a callback in
  // the middle of the scan. Disk 4 throws before its path is stored.
  struct Result : ISILCScanResult {
    void AddDevIndex(ISILCDevIndex* index) override {
      if (index->PhyDrvNo() == 4) throw std::runtime_error("no memory");
      paths.push_back(index->DevPath());
    }
    bool CheckIsDevExist(const char*) override { return false; }
    std::vector<std::string> paths;
  } result;
  Macctl("attach sd-card unit=4");
  Macctl("attach flash unit=5");

  // The library is opened directly and not through a manager, because the test has to pass its own
  // result object to the scanner.
  void* layer = dlopen(LibraryFile("SILUX").c_str(), RTLD_LAZY);
  ASSERT_NE(layer, nullptr) << dlerror();
  const auto create = reinterpret_cast<int (*)(IUsbLibCtrl**)>(dlsym(layer, "SILUX_CreateCtrl"));
  const auto usb = HandedOut<IUsbLibCtrl>(create);
  // The scanner is a temporary that lives until the end of this statement, so it lasts for the
  // whole Scan call, and usb outlives it.
  HandedOut<ISILCScanner>([&](auto** scanner) {
    return usb->CreateScanner(scanner);
  })->Scan(&result);
  EXPECT_THAT(result.paths, ElementsAre("/dev/rdisk5"));
  EXPECT_THAT(LogRecords(), Contains("4 SILUX _ScanImpImp: std::exception [no memory]"));
}

}  // namespace
