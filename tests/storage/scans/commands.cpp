// What travels to a drive that is scanned, and what its answers mean. The drive here answers from
// a script.

#include <gmock/gmock.h>

#include "Dev/ZOR/DeviceObjects/ata_scan.h"
#include "Dev/ZOR/DeviceObjects/usb_nvme_scan.h"
#include "mac/control/control.h"
#include "tests/support/fake_transfer.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::SizeIs;

namespace control = mac::control;

constexpr wchar_t kModule[] = L"TEST";

// The last byte of a command block in these tests: READ DMA and WRITE DMA with 28-bit addresses,
// and their EXT forms with 48-bit ones.
enum AtaCode { READ = 0xC8, READ_EXT = 0x25, WRITE = 0xCA, WRITE_EXT = 0x35 };

// Says who it is and answers all else with `answer`.
struct AtaDrive : FakeDrive {
  explicit AtaDrive(bool lba48) {
    // The function holds this and reads answer at each command, so a test can change answer after
    // the drive is built, but the drive must stay where it is in memory.
    respond = [this, lba48](const FakeCommand& command) {
      // 0xEC is IDENTIFY DEVICE. It gets a good answer whatever fault a test has set, so the
      // objects always learn what the drive can do.
      if (command.block.back() != 0xEC) return answer;
      // Takes the identify command out of the record again, so that tests count and index only
      // reads and writes.
      commands.pop_back();
      Bytes identity(512);
      // The high byte of word 83. 0x40 sets bit 14, which marks the word as valid; 0x44 also sets
      // bit 10, support for 48-bit addresses.
      identity[2 * 83 + 1] = lba48 ? 0x44 : 0x40;
      return FakeAnswer{.data = identity};
    };
  }
  // Gives a reader that has already identified the drive and so knows its address width. Each call
  // makes a new object that the caller owns.
  Owned<ISILDevDMARead> Reader() {
    Owned<ISILDevDMARead> reader(new ZORDevDMAReadATA(kModule, Owned<IAtaXfer>(Ata())));
    EXPECT_EQ(reader->ExecIdentifyDisk(0), SCAN_OK);
    return reader;
  }
  // Nothing is identified from here, yet the writer's command code is expected to follow lba48, so
  // it has to find that out by itself.
  Owned<ISILDevDMAWrite> Writer() {
    return Owned<ISILDevDMAWrite>(new ZORDevDMAWriteATA(kModule, Owned<IAtaXfer>(Ata())));
  }
  FakeAnswer answer;
};

// Of a single sector nothing else is told: it would count as bad.
TEST(AtaScan, TheDrivesOwnAnswerCounts) {
  const control::TestMachine machine;
  control::SetClockSpeed(1000);  // a busy drive is asked again for a while
  // In a read of one sector, a failure other than the drive's own "uncorrectable" becomes
  // SCAN_UNREACHABLE. Status 0x51 with error 0x04, for example, is SCAN_FAILED for two sectors but
  // SCAN_UNREACHABLE for one. Status 0xD0 has the busy bit 0x80 set. ENODEV means that the drive
  // is gone whatever was asked, while EIO is an ordinary failure.
  const struct {
    int result, lastError;
    uint8_t status, error;
    int readOne, readMany, write;
  } cases[] = {
      {SILC_OK, 0, 0x50, 0, SCAN_OK, SCAN_OK, SCAN_OK},
      {SILC_OK, 0, 0x51, 0x40, SCAN_UNCORRECTABLE, SCAN_UNCORRECTABLE, SCAN_FAILED},
      {SILC_OK, 0, 0x51, 0x04, SCAN_UNREACHABLE, SCAN_FAILED, SCAN_FAILED},
      {SILC_OK, 0, 0xD0, 0, SCAN_UNREACHABLE, SCAN_BUSY, SCAN_BUSY},
      {SILC_OPEN_FAILED, 0, 0, 0, SCAN_UNREACHABLE, SCAN_UNREACHABLE, SCAN_UNREACHABLE},
      {SILC_NOT_SENT, ENODEV, 0, 0, SCAN_UNREACHABLE, SCAN_UNREACHABLE, SCAN_UNREACHABLE},
      {SILC_NOT_SENT, EIO, 0, 0, SCAN_UNREACHABLE, SCAN_FAILED, SCAN_FAILED},
  };
  for (const bool lba48 : {false, true}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << lba48 << " " << c.result << " " << +c.status);
      AtaDrive drive(lba48);
      drive.answer.result = c.result;
      drive.answer.lastError = c.lastError;
      drive.answer.registers.status = c.status;
      drive.answer.registers.error = c.error;
      EXPECT_EQ(drive.Reader()->ExecDMARead(5, 1, 512), c.readOne);
      EXPECT_EQ(drive.Reader()->ExecDMARead(5, 2, 512), c.readMany);
      // Drops what the reads sent, repeats to a busy drive included. The write that follows must
      // be a single command in every case: it is not repeated, even when the drive is busy.
      drive.commands.clear();
      EXPECT_EQ(drive.Writer()->ExecDMAWrite(5, 1, 512), c.write);
      EXPECT_THAT(drive.commands, SizeIs(1)) << "what is there may have changed";
    }
  }
}

// What a command cannot address is not sent: it would reach another sector.
TEST(AtaScan, NoAddressIsCutOff) {
  // The first sector numbers beyond the reach of 28-bit and 48-bit commands.
  constexpr unsigned long long kEnd28 = 1 << 28, kEnd48 = 1ull << 48;
  // A range may end exactly at the limit: kEnd28 - 256 plus 256 sectors is sent, one sector
  // further and nothing is sent, not even the part that would fit. A 28-bit command takes 256
  // sectors, so a read of 2048 becomes 8 commands and one of 257 becomes 2, whereas a write that
  // needs more than one command is refused. With 48 bits, 65536 sectors are one command and 65537
  // are refused for both. A count of 0 must not go out, because the register would take it for the
  // largest count.
  const struct {
    bool lba48;
    unsigned long long first, count;
    size_t reads, writes;  // commands
  } cases[] = {
      {false, kEnd28 - 256, 256, 1, 1},
      {false, kEnd28 - 255, 256, 0, 0},
      {false, kEnd28 + 1000, 1, 0, 0},
      {false, 0, 2048, 8, 0},
      {false, 0, 257, 2, 0},
      {false, 0, 0, 0, 0},
      {true, kEnd28 + 1000, 1, 1, 1},
      {true, 0, 65536, 1, 1},
      {true, 0, 65537, 0, 0},
      {true, kEnd48, 1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.lba48 << " " << c.first << " " << c.count);
    AtaDrive drive(c.lba48);
    // For a read only success or failure is checked here; a refused write must be exactly
    // SCAN_FAILED.
    EXPECT_EQ(drive.Reader()->ExecDMARead(c.first, c.count, 512) == SCAN_OK, c.reads != 0);
    EXPECT_THAT(drive.commands, SizeIs(c.reads));
    drive.commands.clear();
    EXPECT_EQ(drive.Writer()->ExecDMAWrite(c.first, c.count, 512),
              c.writes ? SCAN_OK : SCAN_FAILED);
    EXPECT_THAT(drive.commands, SizeIs(c.writes));
  }
}

TEST(AtaScan, TaskFiles) {
  for (const bool lba48 : {false, true}) {
    AtaDrive drive(lba48);
    // Each byte of the addresses is different, so a swapped register shows. The 28-bit address
    // 0xA123456 goes out as 56 34 12, with its top digit in the device register, 0x4A. The 48-bit
    // one is split into BC 9A 78 and 56 34 12, and the count 0x102 into 2 and 1. The 28-bit count
    // of 256 is written as 0.
    const uint64_t first = lba48 ? 0x123456789ABC : 0xA123456, count = lba48 ? 0x102 : 256;
    ASSERT_EQ(drive.Reader()->ExecDMARead(first, count, 512), SCAN_OK);
    ASSERT_EQ(drive.Writer()->ExecDMAWrite(first, count, 512), SCAN_OK);
    ASSERT_THAT(drive.commands, SizeIs(2));
    const Bytes registers = lba48 ? Bytes{2, 0, 2, 0xBC, 0x9A, 0x78, 0, 1, 0x56, 0x34, 0x12, 0x40}
                                  : Bytes{1, 0, 0, 0x56, 0x34, 0x12, 0, 0, 0, 0, 0, 0x4A};
    const int codes[] = {lba48 ? READ_EXT : READ, lba48 ? WRITE_EXT : WRITE};
    for (int i : {0, 1}) {
      Bytes expected = registers;
      expected.push_back(static_cast<uint8_t>(codes[i]));
      EXPECT_EQ(drive.commands[i].block, expected);
      EXPECT_EQ(drive.commands[i].length, count * 512);
    }
    // A write carries no data of the caller: the sectors are filled with zeros.
    EXPECT_THAT(drive.commands[1].data, Each(0));
  }
}

// Callers count the sectors of a transfer by it.
TEST(AtaScan, ADriveWithoutAUsableSectorSizeIsNotScanned) {
  AtaDrive drive(true);
  const auto reader = drive.Reader();
  Bytes identity(512);
  // The high byte of word 106: 0x50 sets bit 14, which marks the word as valid, and bit 12, which
  // says that a logical sector is longer than 256 words.
  identity[2 * 106 + 1] = 0x50;  // "the size stands in words 117 and 118"
  for (const unsigned char size : {0, 0x80}) {
    // The top byte of the 32-bit size, which counts words of two bytes. 0 gives a size of zero;
    // 0x80 gives 0x80000000 words, whose size in bytes is 2^32 and no longer fits 32 bits.
    identity[2 * 118 + 1] = size;
    drive.Answer({.data = identity});
    EXPECT_EQ(reader->ExecIdentifyDisk(0), SCAN_FAILED) << +size;
    // A failed identify must leave the sector size from the first, good one in place.
    EXPECT_EQ(reader->GetSectorSize(), 512);
  }
}

// Two drives that are scanned side by side.
TEST(AtaScan, EachObjectKnowsItsOwnDrive) {
  // The old drive is identified last. If the address width were shared between objects, that would
  // switch the modern drive's reader to 28 bits, and its read of sector 2^28 would fail.
  AtaDrive modern(true), old(false);
  const auto reader = modern.Reader();
  const auto other = old.Reader();
  EXPECT_EQ(reader->ExecDMARead(1 << 28, 1, 512), SCAN_OK);
  EXPECT_EQ(other->ExecDMARead(1 << 28, 1, 512), SCAN_UNREACHABLE);
}

// Unlike AtaDrive::Reader, this does not identify the drive, so a test can look at the values from
// before that.
Owned<ISILDevDMARead> Reader(FakeDrive& drive) {
  return Owned<ISILDevDMARead>(new ZORUsbNVMeDevReadSCSI(kModule, Owned<IScsiXfer>(drive.Scsi())));
}
Owned<ISILDevDMAWrite> Writer(FakeDrive& drive) {
  return Owned<ISILDevDMAWrite>(
      new ZORUsbNVMeDevWriteSCSI(kModule, Owned<IScsiXfer>(drive.Scsi())));
}

TEST(UsbNvmeScan, ARefusedCommandIsNoSuccess) {
  // Sense key 1, a recovered error, still counts as success. Key 3, a medium error, makes a read
  // uncorrectable but a write merely failed.
  const struct {
    int result, senseKey, read, write;
  } cases[] = {
      {SILC_OK, 0, SCAN_OK, SCAN_OK},
      {SILC_OK, 1, SCAN_OK, SCAN_OK},
      {SILC_OK, 3, SCAN_UNCORRECTABLE, SCAN_FAILED},
      {SILC_OK, 5, SCAN_FAILED, SCAN_FAILED},
      {SILC_OPEN_FAILED, 0, SCAN_UNREACHABLE, SCAN_UNREACHABLE},
      {SILC_STATUS_NOT_GOOD, 0, SCAN_FAILED, SCAN_FAILED},
  };
  for (const auto& c : cases) {
    FakeDrive drive;
    const auto key = static_cast<unsigned char>(c.senseKey);
    drive.respond = [&](const FakeCommand&) {
      // Sense data in fixed format, 0x70, with the sense key in its third byte.
      return FakeAnswer{.result = c.result, .sense = {0x70, 0, key}};
    };
    EXPECT_EQ(Reader(drive)->ExecDMARead(0x123456789A, 3, 512), c.read) << c.result << c.senseKey;
    EXPECT_EQ(Writer(drive)->ExecDMAWrite(0x123456789A, 3, 512), c.write) << c.result << c.senseKey;
    // READ (16): the address fills eight bytes from byte 2, highest first, and the count four
    // bytes from byte 10. The write is expected as the very next command, so a refused read is not
    // repeated here.
    EXPECT_EQ(drive.commands[0].block,
              (Bytes{0x88, 0, 0, 0, 0, 0x12, 0x34, 0x56, 0x78, 0x9A, 0, 0, 0, 3, 0, 0}));
    EXPECT_EQ(drive.commands[1].block[0], 0x8A);
    EXPECT_EQ(drive.commands[1].data, Bytes(3 * 512));
  }
}

TEST(UsbNvmeScan, WhatTheDriveSaysOfItself) {
  // Both numbers are powers of two. The longest transfer counts in units of 4096 bytes: 5 gives
  // 4096 << 5, or 128 KiB. 0 means no limit and gives 1 MiB, 13 is held at 16 MiB, and 20, whose 4
  // GiB does not fit 32 bits, is treated like 0. A sector of 1 << 13 just fits a transfer of 8192
  // bytes; one of 1 << 14 does not, so identifying fails.
  const struct {
    unsigned char longest, sector;
    int result;
    unsigned transfer, size;
  } cases[] = {
      {5, 9, SCAN_OK, 128 << 10, 512}, {0, 12, SCAN_OK, 1 << 20, 4096},
      {12, 9, SCAN_OK, 16 << 20, 512}, {13, 9, SCAN_OK, 16 << 20, 512},
      {20, 9, SCAN_OK, 1 << 20, 512},  {0, 0, SCAN_FAILED, 1 << 20, 512},  // not ready
      {1, 13, SCAN_OK, 8192, 8192},    {1, 14, SCAN_FAILED, 8192, 512},
  };
  for (const auto& c : cases) {
    FakeDrive drive;
    Bytes controller(4096), space(4096);
    controller[77] = c.longest;
    space[8] = 200;
    space[130] = c.sector;
    // The order counts: the controller's data is asked for first, then that of the namespace.
    drive.Answer({.data = controller});
    drive.Answer({.data = space});
    const auto reader = Reader(drive);
    // Until the drive has been identified, only a small transfer is offered.
    EXPECT_EQ(reader->GetMaxXferLen(), 4096);
    EXPECT_EQ(reader->ExecIdentifyDisk(0), c.result) << +c.longest << " " << +c.sector;
    EXPECT_EQ(reader->GetMaxXferLen(), c.transfer) << +c.longest;
    EXPECT_EQ(reader->GetSectorSize(), c.size) << +c.sector;
    // After a failed identify the sector count stays 0, so a loop up to it reads nothing.
    EXPECT_EQ(reader->GetMaxLBA(), c.result == SCAN_OK ? 200 : 0);
  }
}

}  // namespace
