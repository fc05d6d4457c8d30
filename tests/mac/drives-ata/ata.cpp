// What every SATA drive answers, and the faults that can be switched on.

#include <algorithm>

#include "drives.h"
#include "mac/drives/firmware.h"
#include "mac/internal_drive.h"
#include "mac/registry.h"
#include "tests/support/macctl.h"

namespace mac::drives {
namespace {

using std::chrono::seconds;

// SMART READ DATA. The fields are ext, features, count, address, device and command, and 0xC24F00
// puts the signature that SMART commands need into the upper address registers.
Bytes SmartData(TestDrive& drive) {
  Bytes data(512);
  EXPECT_EQ(drive.Ata({false, 0xD0, 1, 0xC24F00, 0, 0xB0}, 2, data), 0);
  return data;
}

// Byte 363 is the self-test status: the result in the upper half, the tenths still to do in the
// lower.
std::uint8_t TestStatus(TestDrive& drive) { return SmartData(drive)[363]; }

// The kind goes into the lowest address byte: 1 is the short test, 2 the extended one.
void StartTest(TestDrive& drive, std::uint8_t kind) {
  Bytes none;
  ASSERT_EQ(drive.Ata({false, 0xD4, 0, 0xC24F00u | kind, 0, 0xB0}, 0, none), 0);
}

TEST(Ata, IdentityNamesTheDrive) {
  TestDrive drive("usb-sata", {"serial=S1234567890123456789", "sectorSize=4096"});
  Bytes data(512);
  ASSERT_EQ(drive.Ata({false, 0, 0, 0, 0, 0xEC}, 2, data), 0);
  // ATA strings have the bytes of each word swapped, so "S12345" reads "1S3254".
  EXPECT_EQ(Part(data, 20, 26), Text("1S3254"));
  // Word 100 counts logical sectors. With 4096 bytes each there are an eighth as many as with 512.
  EXPECT_EQ(Little(&data[200], 8), 16777216u / 8);
  // Word 117 gives the sector size in words of two bytes: 2048 words are 4096 bytes.
  EXPECT_EQ(Little(&data[234], 4), 2048u);
  EXPECT_EQ(data[217] >> 4, 3) << "a locally assigned name";
  EXPECT_EQ(Sum(data), 0);
}

TEST(Ata, DamagedSectorIsNamedAndWritingCuresIt) {
  TestDrive drive("usb-sata", {"bad=1002-1003", "badKept=2000,0x1000005", "sectors=0x1000010"});
  Bytes data(4 * 512, 7);
  // Writes sectors 1000 and 1001, the two in front of the damage. The sevens tell later what was
  // really read.
  ASSERT_EQ(drive.Ata({true, 0, 2, 1000, 0, 0x35}, 1, data), 0);
  std::fill(data.begin(), data.end(), 0);
  EXPECT_EQ(drive.Ata({true, 0, 4, 1000, 0, 0x25}, 2, data), 0x40);
  // The sense names the first bad sector and not the start of the command: 1002 is 0x3EA, with
  // 0xEA in byte 15 and 3 in byte 17.
  EXPECT_EQ(drive.sense[15] | drive.sense[17] << 8, 1002);
  EXPECT_EQ(Part(data, 0, 1024), Bytes(1024, 7));
  EXPECT_EQ(drive.Raw(1000, 2048).size(), 1024u);
  // Both writes succeed, but only 1002 can be read afterwards. 2000 is one of the sectors that
  // stay damaged, and 1003 was never written.
  for (std::uint64_t sector : {1002, 2000}) {
    ASSERT_EQ(drive.Ata({true, 0, 1, sector, 0, 0x35}, 1, data), 0);
  }
  EXPECT_EQ(drive.Ata({true, 0, 1, 1002, 0, 0x25}, 2, data), 0);
  EXPECT_EQ(drive.Ata({true, 0, 1, 1003, 0, 0x25}, 2, data), 0x40);
  EXPECT_EQ(drive.Ata({true, 0, 1, 2000, 0, 0x25}, 2, data), 0x40);
  // The drive has 0x1000010 sectors, so this address is the first behind the end. 0x10 says that
  // it wasn't found, 0x40 that it couldn't be read.
  EXPECT_EQ(drive.Ata({true, 0, 1, 0x1000010, 0, 0x25}, 2, data), 0x10);
  // A short command has address bits 24 to 27 in the device register. Device 1 and address 4 make
  // 0x1000004, and the second sector read is the bad 0x1000005.
  EXPECT_EQ(drive.Ata({false, 0, 2, 4, 1, 0xC8}, 2, data), 0x40);
  EXPECT_EQ(drive.sense[15], 5) << "the short command's address, as it was sent";
  EXPECT_EQ(drive.sense[14] << 8 | drive.sense[20], 1);
}

TEST(Ata, SelfTestCountsDownAndIsEntered) {
  TestDrive drive("usb-sata");
  StartTest(drive, 1);
  // F means running and 9 that nine tenths are left. Eight seconds later one tenth is left, and
  // after the ninth the test is over.
  EXPECT_EQ(TestStatus(drive), 0xF9);
  // The test goes on, because a new link is no loss of power. Unplug, further down, interrupts it.
  drive.Relink();
  control::AdvanceClock(seconds(8));
  EXPECT_EQ(TestStatus(drive), 0xF1);
  control::AdvanceClock(seconds(1));
  EXPECT_EQ(TestStatus(drive), 0x00);

  drive.Fault("drive.selftest", {"at=4", "status=7", "lba=0x1234"});
  StartTest(drive, 2);
  control::AdvanceClock(seconds(60));
  // Result 7 with five tenths left: the test stopped at the failure and didn't run to its end.
  EXPECT_EQ(TestStatus(drive), 0x75);
  StartTest(drive, 2);
  drive.Unplug();
  EXPECT_EQ(TestStatus(drive) >> 4, 2) << "interrupted";

  const Bytes log = drive.ReadLog(0x06);
  // Byte 508 is the number of the latest entry. Entries have 24 bytes and start at byte 2, so the
  // second one is at 26, with its kind, its status and, 5 bytes in, the failing address.
  EXPECT_EQ(log[508], 3);
  EXPECT_EQ(log[2 + 1], 0x00);
  EXPECT_EQ(Part(log, 2 + 24, 2 + 26), (Bytes{2, 0x75}));
  EXPECT_EQ(Little(&log[2 + 24 + 5], 4), 0x1234u);
  EXPECT_EQ(Sum(log), 0);
  EXPECT_EQ(Sum(SmartData(drive)), 0);
}

TEST(Ata, TimeOfADriveGoesOnOverAReboot) {
  TestDrive drive("usb-sata");
  StartTest(drive, 1);
  control::AdvanceClock(std::chrono::hours(30));
  control::Reboot();
  EXPECT_EQ(TestStatus(drive), 0x00) << "it had ended";
  // Attributes have 12 bytes and start at byte 2, with the raw value 5 bytes in. Of the 130 hours
  // in the second one, 30 passed in this test, and the reboot lost none.
  EXPECT_EQ(Little(&SmartData(drive)[2 + 12 + 5], 6), 130u) << "power-on hours";
}

TEST(Ata, FirmwareIsJudgedAndShownWithItsLastBlock) {
  TestDrive drive("usb-sata");
  const auto Revision = [&] {
    Bytes data(512);
    drive.Ata({false, 0, 0, 0, 0, 0xEC}, 2, data);
    return Part(data, 46, 54);
  };
  const auto Send = [&](const Bytes& image, std::uint64_t block) {
    // Sends two blocks at a time. Of an image of 2500 bytes, block 4 starts at 2048 and has 452
    // bytes left, hence the minimum.
    Bytes chunk = Part(image, block * 512, std::min(image.size(), block * 512 + 1024));
    chunk.resize(1024, 0xFF);  // callers fill the last one up
    // DOWNLOAD MICROCODE with offsets. The offset in blocks sits above the lowest address byte,
    // which belongs to the block count.
    return drive.Ata({false, 3, 2, block << 8, 0, 0x92}, 1, chunk);
  };
  const Bytes old = Revision();
  Bytes image = MakeFirmware(Text("NEW12345"), 2500);
  ASSERT_EQ(Send(image, 0), 0);
  // Block 2 is due. The refusal doesn't throw away block 0, since block 2 is accepted right after
  // it.
  EXPECT_EQ(Send(image, 4), 0x04) << "a gap";
  ASSERT_EQ(Send(image, 2), 0);
  // Changes the last byte, which is in the last chunk, so the blocks already sent remain good and
  // the sum fails at the end.
  ++image.back();
  EXPECT_EQ(Send(image, 4), 0x04) << "a wrong sum";
  EXPECT_EQ(Revision(), old);
  --image.back();
  // After a failed sum the whole image is sent again from block 0.
  for (int block : {0, 2, 4}) ASSERT_EQ(Send(image, block), 0);
  EXPECT_EQ(Revision(), Text("EN1W3254"));
}

TEST(InternalDrive, RawCommandsReachItWhereTheMacAllows) {
  TestDrive drive("sata");
  const std::uint64_t service = IORegistryEntryGetRegistryEntryID(
      IOServiceGetMatchingService(IOServiceMatching("IOAHCIBlockStorageDevice")));
  AtaCommand identify;
  identify.command = 0xEC;
  Bytes data(512);
  EXPECT_EQ(SendAtaCommand(service, identify, data.data(), 512, 2, 10), 0u);
  // Ready and without the error bit.
  EXPECT_EQ(identify.status, 0x50);
  EXPECT_EQ(Sum(data), 0);
  NvmeCommand foreign;
  EXPECT_EQ(SendNvmeCommand(service, foreign, data.data(), 512, 2, 10), kIOReturnUnsupported);
  Macctl("set rawInternal false");
  EXPECT_EQ(SendAtaCommand(service, identify, data.data(), 512, 2, 10), kIOReturnUnsupported);
}

TEST(Faults, HitOnlyTheCommandThatTheyMatch) {
  TestDrive drive("usb-sata");
  Bytes sector(512);
  // The match is on the command code, 0x25. The read with 0xC8 passes and doesn't use the fault
  // up.
  drive.Fault("drive.ata", {"match=25", "error=0x40"});
  EXPECT_EQ(drive.Ata({false, 0, 1, 0, 0, 0xC8}, 2, sector), 0);
  EXPECT_EQ(drive.Ata({true, 0, 1, 0, 0, 0x25}, 2, sector), 0x40);
  EXPECT_EQ(drive.Ata({true, 0, 1, 0, 0, 0x25}, 2, sector), 0) << "once";

  drive.Fault("drive.limit", {"sectors=1", "times=always"});
  Bytes two(1024);
  EXPECT_EQ(drive.Ata({true, 0, 2, 0, 0, 0x25}, 2, two), 0x40);
  EXPECT_EQ(drive.Ata({true, 0, 1, 0, 0, 0x25}, 2, sector), 0);
}

TEST(Faults, SlowAndVanishingDrivesDontAnswer) {
  TestDrive drive("sata");
  AtaCommand identify;
  identify.command = 0xEC;
  Bytes data(512);
  // The last argument is the time limit. At 1 it is shorter than the 5 seconds of the fault.
  const auto Send = [&] { return drives::Ata(drive.name, identify, data.data(), 512, 2, 1); };
  control::SetClockSpeed(1000);
  drive.Fault("drive.slow", {"seconds=5"});
  EXPECT_EQ(Send(), kIOReturnTimeout);
  EXPECT_EQ(Send(), 0u);
  drive.Fault("drive.gone", {});
  EXPECT_EQ(Send(), kIOReturnNoDevice);
  EXPECT_EQ(Send(), kIOReturnNoDevice);

  const Value trace = drive.Do("trace");
  // Four commands were sent but three are in the trace. The last one found no drive to hear it.
  ASSERT_EQ(trace.size(), 3u);
  EXPECT_EQ(trace[0]["outcome"].asString(), "late");
  EXPECT_EQ(trace[1]["command"].asString().substr(0, 2), "EC");
  EXPECT_EQ(trace[2]["outcome"].asString(), "gone");
}

}  // namespace
}  // namespace mac::drives
