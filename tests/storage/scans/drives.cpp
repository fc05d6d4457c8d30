// Whole scans and recoveries of the modelled drives, as the service runs them.

#include <algorithm>

#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "tests/support/service.h"

namespace {

using testing::ElementsAre;
using Sectors = std::vector<unsigned long long>;

// The drive must be identified first: sector size, sector count and longest transfer, which Bad()
// works with, come from that.
Owned<ISILDevDMARead> Reader(const Service& service, const std::string& drive) {
  auto reader = service.Make<ISILDevDMARead>(drive);
  EXPECT_EQ(reader->ExecIdentifyDisk(0), SCAN_OK);
  return reader;
}

// In the longest reads that the object takes, and sector by sector where one fails.
Sectors Bad(ISILDevDMARead& reader) {
  // GetMaxLBA gives the number of sectors, not the last address, so end itself is not read.
  const auto size = reader.GetSectorSize(), end = reader.GetMaxLBA();
  // The transfer must hold at least one sector. A 0 here would keep the loop below from ever
  // moving on.
  const auto atOnce = reader.GetMaxXferLen() / size;
  Sectors bad;
  for (unsigned long long first = 0; first < end; first += atOnce) {
    const auto count = std::min(atOnce, end - first);
    // With mdts=5 and sectors of 512 bytes a read covers 256 sectors, so a bad sector 700 fails
    // the read from 512 to 767, and those 256 are then read singly. Any result but SCAN_OK counts
    // as bad, so a drive that has left would show up as entirely bad.
    if (reader.ExecDMARead(first, count, size) == SCAN_OK) continue;
    for (auto sector = first; sector < first + count; ++sector) {
      if (reader.ExecDMARead(sector, 1, size) != SCAN_OK) bad.push_back(sector);
    }
  }
  return bad;
}

// One setup of a modelled drive; options go into the drive command as they stand.
struct Case {
  std::string drive, options;
};
const std::vector<Case> kDrives = {{"sata", "lba48=1"},
                                   {"sata", "lba48=0"},
                                   {"sata", "sectorSize=4096"},
                                   {"usb-sata", "lba48=1"},
                                   {"usb-sata", "lba48=0"},
                                   {"usb-nvme", "mdts=5"},
                                   {"usb-nvme", "sectorSize=4096"}};

TEST(Scan, FindsAndMendsExactlyTheBadSectors) {
  const Service service({"sata", "usb-sata", "usb-nvme"});
  for (const Case& c : kDrives) {
    SCOPED_TRACE(c.drive + " " + c.options);
    // Puts the drive back to a common state first, so that a sectorSize=4096 or lba48=0 from an
    // earlier case does not last into this one.
    control::Run(
        {"drive", c.drive, "sectors=40960", "sectorSize=512", "lba48=1", "bad=", "badKept="});
    Macctl("drive " + c.drive + " " + c.options);
    // Made only after the options are set, because the reader learns size and address width when
    // it identifies the drive.
    const auto reader = Reader(service, c.drive);
    const auto size = reader->GetSectorSize(), last = reader->GetMaxLBA() - 1;
    // The capacity in bytes stays the same whatever the sector size: 40960 sectors of 512 bytes
    // are 5120 sectors of 4096.
    EXPECT_EQ((last + 1) * size, 40960 * 512);
    EXPECT_THAT(Bad(*reader), ElementsAre());

    // The first and the last sector, a run of three in between, and one of those, 701, that also
    // refuses to be written.
    Macctl("drive " + c.drive + " bad=0,700-702," + std::to_string(last) + " badWrite=701");
    EXPECT_EQ(reader->ExecDMARead(0, 8, size), SCAN_UNCORRECTABLE);
    const Sectors bad = Bad(*reader);
    EXPECT_THAT(bad, ElementsAre(0, 700, 701, 702, last));

    const auto writer = service.Make<ISILDevDMAWrite>(c.drive);
    for (const auto sector : bad) {
      EXPECT_EQ(writer->ExecDMAWrite(sector, 1, size), sector == 701 ? SCAN_FAILED : SCAN_OK);
    }
    EXPECT_THAT(Bad(*reader), ElementsAre(701));
    // The common state set at the top of the loop does not include badWrite, so it is cleared
    // here.
    Macctl("drive " + c.drive + " badWrite=");
  }
}

TEST(Scan, ADriveThatHasLeftEndsIt) {
  const Service service({"sata", "usb-sata", "usb-nvme"});
  for (const std::string drive : {"sata", "usb-sata", "usb-nvme"}) {
    SCOPED_TRACE(drive);
    const auto reader = Reader(service, drive);
    const auto writer = service.Make<ISILDevDMAWrite>(drive);
    // The disk number is kept to compare it after the drive has returned.
    const std::string disk = DiskOf(drive);
    EXPECT_EQ(reader->ExecDMARead(0, 8, 512), SCAN_OK);
    Macctl("detach " + drive);
    EXPECT_EQ(reader->ExecDMARead(0, 8, 512), SCAN_UNREACHABLE);

    // Also when it is back, as another device with the same disk number.
    Macctl("attach " + drive);
    // If the number had changed, the rest would prove little: the danger is an object that opens
    // the same disk number again and reads or overwrites another device.
    ASSERT_EQ(DiskOf(drive), disk);
    EXPECT_EQ(reader->ExecDMARead(0, 8, 512), SCAN_UNREACHABLE);
    EXPECT_EQ(reader->ExecDMARead(0, 1, 512), SCAN_UNREACHABLE);
    // The writer has written nothing until now, and still it must belong to the device that was
    // there when it was made.
    EXPECT_EQ(writer->ExecDMAWrite(0, 1, 512), SCAN_UNREACHABLE);
  }
}

// A sector that counts as bad is overwritten.
TEST(Scan, OnlyTheDrivesVerdictOnItsMediumMakesASectorBad) {
  const Service service({"usb-sata", "usb-nvme"});
  // The first two faults, busy status and the notice of a reset, pass after two times, so the
  // command has to be repeated until it succeeds. A drive that stays not ready is busy for many
  // sectors but unreachable for one. Only key 3, a medium error, may be called uncorrectable.
  const struct {
    std::vector<std::string> fault;
    int one, many;
  } cases[] = {
      {{"status=8", "times=2"}, SCAN_OK, SCAN_OK},
      {{"key=6", "asc=0x29", "times=2"}, SCAN_OK, SCAN_OK},
      {{"key=2", "asc=4", "times=always"}, SCAN_UNREACHABLE, SCAN_BUSY},
      {{"key=3", "asc=0x11"}, SCAN_UNCORRECTABLE, SCAN_UNCORRECTABLE},
      {{"key=5", "asc=0x24"}, SCAN_UNREACHABLE, SCAN_FAILED},
  };
  control::SetClockSpeed(100);
  for (const std::string drive : {"usb-sata", "usb-nvme"}) {
    const auto reader = Reader(service, drive);
    for (const auto& c : cases) {
      SCOPED_TRACE(drive + " " + c.fault.front());
      Fault({"drive.scsi", drive}, c.fault);
      EXPECT_EQ(reader->ExecDMARead(0, 1, 512), c.one);
      // The fault is ended and set again so that the second read meets it from the start; one
      // limited to two times would already be used up.
      Macctl("fault off");
      Fault({"drive.scsi", drive}, c.fault);
      EXPECT_EQ(reader->ExecDMARead(0, 8, 512), c.many);
      Macctl("fault off");
    }
    // Without power the drive is unreachable, not just busy, although it is still attached.
    Macctl("power " + drive + " 0");
    EXPECT_EQ(reader->ExecDMARead(0, 8, 512), SCAN_UNREACHABLE) << drive;
    Macctl("power " + drive + " 2");
  }
}

// A bridge that tells nothing of a write hasn't said that the sector is mended.
TEST(Scan, AWriteThatNobodyConfirmsMendsNothing) {
  const Service service({"usb-sata"});
  for (const std::string lba48 : {"lba48=0", "lba48=1"}) {
    Macctl("drive usb-sata " + lba48 + " bad=700");
    const auto reader = Reader(service, "usb-sata");
    const auto writer = service.Make<ISILDevDMAWrite>("usb-sata");
    // The bridge returns no sense data for the write itself, since skip=1 lets the identify pass.
    Macctl("fault drive.scsi usb-sata sense=none skip=1");  // the first command identifies
    EXPECT_EQ(writer->ExecDMAWrite(700, 1, 512), SCAN_FAILED) << lba48;
    // The sector must still be bad here, which shows that the write truly did nothing and success
    // would have been a false report.
    EXPECT_NE(reader->ExecDMARead(700, 1, 512), SCAN_OK) << lba48;
    // The fault applied only once, so the same writer now gets its confirmation and the sector can
    // be read again.
    EXPECT_EQ(writer->ExecDMAWrite(700, 1, 512), SCAN_OK) << lba48;
    EXPECT_EQ(reader->ExecDMARead(700, 1, 512), SCAN_OK) << lba48;
  }
}

}  // namespace
