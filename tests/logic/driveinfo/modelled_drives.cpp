// The default machine's drives, over the whole storage layer.

#include <sstream>

#include "Dev/Foun/ProductData/usb_ids.h"
#include "Dev/Foun/texts.h"
#include "tests/support/drives.h"

using testing::EndsWith;

namespace {

// One row for each drive, with volumes as NamesOf writes them and the link as LinkOf does. The
// place in the table also sets the temperature.
const struct Expected {
  std::string drive;
  eDIM_IntfType kind;
  const char* volumes;
  unsigned partitions;
  const char* link;
} kDrives[] = {
    {"system", DIM_NVME, "disk1(disk1s1 disk1s6)", 2, "Example, 8 x 4"},
    {"sata", DIM_SATA, "disk2s1 disk2s3", 5, "ATA8-ACS, mode 3"},
    {"usb-sata", DIM_USB_SATA, "disk3s1", 1, "USB 4"},
    {"usb-nvme", DIM_USB_NVME, "disk5(disk5s1 disk5s2 disk5s3)", 2, "USB 5"},
    {"thunderbolt", DIM_NVME, "disk6s2", 2, "Orvenda, 8 x 4"},
    {"sd-card", DIM_SD_CARD_USB_READER, "disk7s1 disk7s2 disk7s5 disk7s6", 4, "fast USB 4"},
    {"flash", DIM_USB_FLASH_DRIVE, "disk8s1", 1, "USB 4"},
    {"sd-express", DIM_USB_NVME_SD_CARD, "disk9s1", 1, "fast USB 5"},
};

// Writes a container with its volumes in brackets, calling itself for them: disk1 with two volumes
// becomes "disk1(disk1s1 disk1s6)". A space stands only between names of the same level.
std::string NamesOf(const std::vector<IDIComm::VOLUME_INFO>& volumes) {
  std::string names;
  for (const auto& volume : volumes) {
    names += (names.empty() ? "" : " ") + tp_strutils::WideToUTF8(volume.volumeLetter);
    if (!volume.containedVolumes.empty()) names += "(" + NamesOf(volume.containedVolumes) + ")";
  }
  return names;
}

// How the record of its kind describes the link.
std::string LinkOf(const IDIM& drives, unsigned drive) {
  // The kind decides which of the extended records is asked for, and each has its own way to tell
  // the speed.
  std::ostringstream text;
  const eDIM_IntfType kind = drives.GetIntfTypeOfDev(drive);
  if (kind == DIM_SATA) {
    const Owned<IDISata> sata(drives.GetNewDiskInfo_ExtSata(drive));
    text << sata->GetAtaStandard() << ", mode " << sata->GetCurSataMode();
  } else if (kind == DIM_NVME) {
    const Owned<IDINVMe> nvme(drives.GetNewDiskInfo_ExtNVMe(drive));
    text << nvme->GetDriverProvider() << ", " << nvme->GetPCICurLinkSpeed() << " x "
         << nvme->GetPCICurLinkWidth();
  } else if (kind <= DIM_USB_NVME) {
    const Owned<IDIUsb> usb(drives.GetNewDiskInfo_ExtUSB(drive));
    text << "USB " << usb->GetUsbSpeed();
  } else {
    const Owned<IDIMM_UFD_SDC> card(drives.GetNewDiskInfo_ExtSDC_UFD(drive));
    text << (card->GetIsOrvendaHighPerformanceCardReader() ? "fast " : "") << "USB "
         << card->GetUfdSdcSpeed();
  }
  return text.str();
}

// 41 for the first row, 42 for the second, and so on, so that a record of the wrong drive is
// noticed. The argument has to be an element of kDrives itself; with a copy the subtraction of
// addresses would be undefined.
int TemperatureOf(const Expected& drive) { return 41 + static_cast<int>(&drive - kDrives); }

void ExpectRecords(const Drives& drives, const Expected& expected) {
  SCOPED_TRACE(expected.drive);
  const unsigned index = drives.IndexOf(expected.drive);
  // Looked up by the disk number each time, because the position in the list may change when
  // drives come and go.
  const auto record = drives.Common(expected.drive);
  ASSERT_TRUE(record);
  const mac::Value given = Macctl("drive " + expected.drive)["options"];
  const bool isCard = expected.kind >= DIM_SD_CARD_USB_READER;

  EXPECT_EQ(drives->GetIntfTypeOfDev(index), expected.kind);
  EXPECT_STRNE(record->GetModelName(), "");
  // The recorded name may lack the beginning of the model given to the machine, but not its end,
  // and the check above excludes an empty name, which would fit any.
  EXPECT_THAT(given["model"].asString(), EndsWith(record->GetModelName()));
  EXPECT_EQ(record->GetCapacity(), std::stoull(given["sectors"].asString()) * 512);
  EXPECT_EQ(record->IsOsDisk(), expected.drive == std::string("system"));
  EXPECT_EQ(NamesOf(record->GetVolumeInfoList()), expected.volumes);
  EXPECT_EQ(record->GetPartitionCnt(), expected.partitions);
  EXPECT_EQ(LinkOf(*drives, index), expected.link);
  if (!isCard) {  // these have other texts in their place
    EXPECT_EQ(record->GetSerialNo(), given["serial"].asString());
    EXPECT_EQ(record->GetFWRevision(), given["firmware"].asString());
  }
  const Owned<ISICommon> health(drives->GetNewSmartInfo_Common(index));
  // Among the cards only the one that speaks NVMe tells its health. For the others the manager has
  // to return null rather than an empty record.
  const bool hasHealth = !isCard || expected.kind == DIM_USB_NVME_SD_CARD;
  ASSERT_EQ(health != nullptr, hasHealth);
  if (!hasHealth) return;
  EXPECT_EQ(health->GetTemperatureCelsius(), TemperatureOf(expected));
}

}  // namespace

TEST(ModelledDrives, AreRecordedAsTheyAre) {
  const control::TestMachine machine;
  for (const Expected& drive : kDrives) {
    // Comes before the construction of Drives, which already scans and reads the records.
    Macctl("drive " + drive.drive + " temperature=" + std::to_string(TemperatureOf(drive)));
  }
  Drives drives;
  EXPECT_EQ(drives->GetDiskCount(), std::size(kDrives));
  for (const Expected& drive : kDrives) ExpectRecords(drives, drive);

  Macctl("detach usb-nvme");
  drives.Scan();
  // The drive must vanish from the list, and after the next scan all records have to be as they
  // were, including those of the drives that stayed.
  EXPECT_EQ(drives->GetDiskCount(), std::size(kDrives) - 1);
  Macctl("attach usb-nvme");
  drives.Scan();
  for (const Expected& drive : kDrives) ExpectRecords(drives, drive);
}

TEST(ModelledDrives, PortableOnesTellTheirSecurity) {
  Drives drives({"usb-sata", "usb-nvme", "thunderbolt"});
  // Drives has read its records already, so the change is seen only after the update below.
  Macctl("drive usb-nvme area=7 mode=1");
  drives->UpdateDiskInfoHome();
  const struct {
    const char* drive;
    int mode;
    unsigned area;
  } kStates[] = {{"usb-sata", 2, 0}, {"usb-nvme", 1, 7}, {"thunderbolt", 2, 0}};
  for (const auto& state : kStates) {
    const auto record = drives.Common(state.drive);
    EXPECT_TRUE(record->IsOrvendaRIRA()) << state.drive;
    EXPECT_FALSE(record->IsOrvendaRIRAPwdSet()) << state.drive;
    EXPECT_EQ(record->GetRiraMode(), state.mode) << state.drive;
    EXPECT_EQ(record->GetSAreaVersion(), state.area) << state.drive;
  }
  EXPECT_FALSE(drives.Common("usb-nvme")->IsSareaUpdateRequired());
}

TEST(ModelledDrives, NvmeOnesFollowTheirControllerAndModel) {
  Drives drives({"system"});
  EXPECT_TRUE(drives.Common("system")->IsOrvendaNVMeCandidateWithSC());
  // The inner quotation marks are part of the value.
  control::Run({"property", "system/IONVMeController", "Vendor Name", R"("A Standard one")"});
  control::Run({"drive", "system", "model=Orvenda SSD 902"});
  // Reads the drive again without listing the drives anew; index 0 is the only one there is.
  drives->UpdateOneDiskInfo(0);
  EXPECT_FALSE(drives.Common("system")->IsOrvendaNVMeCandidateWithSC());
  const Owned<IDINVMe> link(drives->GetNewDiskInfo_ExtNVMe(0));
  EXPECT_EQ(link->GetPCIDeviceMaxSpeed(), 5);  // not in a slot of the fourth generation
  EXPECT_EQ(link->GetPCIDeviceMaxWidth(), 2);
}

// While a card is asked, its files can't be read.
TEST(ModelledDrives, ACardThatStaysIsAskedOnce) {
  Drives drives({"sd-card", "flash"});
  for (const std::string card : {"sd-card", "flash"}) {
    SCOPED_TRACE(card);
    // A record of its own, which the scan below doesn't replace, so the two can be compared.
    const auto first = drives.Common(card);
    // From here on the card can't be opened, so the values after the scan can only be those kept
    // from before.
    Fault({"raw.open", DiskOf(card)}, {"times=always"});
    drives.Scan();
    const auto again = drives.Common(card);
    ASSERT_TRUE(first && again);
    EXPECT_STREQ(again->GetSerialNo(), first->GetSerialNo());
    EXPECT_EQ(again->GetInterface(), first->GetInterface());
  }
}

// The reader's revision and the card's codes decide.
TEST(ModelledDrives, CardsRunAtFullSpeedInSomeReaders) {
  Drives drives({"sd-card"});
  const unsigned index = drives.IndexOf("sd-card");
  const auto reader = [](unsigned id, unsigned revision) {
    // The device and its interface both carry the numbers, and they are kept equal.
    for (const std::string part : {"sd-card/IOUSBHostDevice", "sd-card/IOUSBHostInterface"}) {
      Macctl("property " + part + " idProduct " + std::to_string(id));
      Macctl("property " + part + " bcdDevice " + std::to_string(revision));
    }
  };
  const auto& [first, second] = product::kCardReaders;
  // Neighbouring rows differ in little, to show what decides: with code and controller J, a reader
  // of the first group is too old at revision 5 and fast at 6, while one of the second group is
  // fast at 5 already.
  const struct {
    const char* code;
    char controller;
    unsigned reader, revision;
    bool isFast;
  } kCases[] = {
      {"J", 'K', first[0], 0x05, true},  {"J", 'J', first[1], 0x05, false},
      {"J", 'J', first[1], 0x06, true},  {"J", 'J', second[0], 0x05, true},
      {"J", 'O', first[0], 0x32, false},  // no such controller
      {"J", 'K', first[0], 0x07, false},  // no such revision
      {"J", 'K', 0x7C03, 0x32, false},    // no such reader
      {"A", 'A', first[0], 0x32, false},  // wants a newer one
      {"A", 'A', second[1], 0x32, true}, {"O", 'O', second[1], 0x32, false},
  };
  for (const auto& one : kCases) {
    // A card that stays isn't asked again, so the new code and serial number would go unnoticed.
    // Since the disk number is the same as before, the index stays valid, but the number alone
    // doesn't tell that the card is another one.
    Macctl("detach sd-card");
    Macctl("attach sd-card");  // with the same disk number
    control::Run({"drive", "sd-card", std::string("code=") + one.code,
                  std::string("serial=12345678") + one.controller + "1234567890A"});
    reader(one.reader, one.revision);
    // Only now, when card and reader are both set, is the record made that the check reads.
    drives->UpdateOneDiskInfo(index);
    const Owned<IDIMM_UFD_SDC> card(drives->GetNewDiskInfo_ExtSDC_UFD(index));
    ASSERT_TRUE(card);
    EXPECT_EQ(card->GetIsOrvendaHighPerformanceCardReader(), one.isFast)
        << one.code << one.controller << " " << std::hex << one.reader << " " << one.revision;
  }
}
