// Identity, SMART sectors and simple orders of ATA drives.

#include <gmock/gmock.h>

#include <cstring>

#include "Dev/ZOR/ZORCommands/ata_identify.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"
#include "Dev/ZOR/ZORCommands/ata_smart.h"
#include "Dev/ZOR/ZORCommands/ata_standby.h"
#include "Dev/ZOR/ZORCommands/ata_vendor_mode.h"
#include "expect.h"
#include "tests/support/log_records.h"
#include "tests/support/transfers.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using Smart = IATASmartDevice::ATA_SMART_READ_DATA_SEC;
using Thresholds = IATASmartDevice::ATA_SMART_THRESHOLD_SEC;

// Tests ATA commands from the registers up to whole drives. A FakeDrive first takes the place of
// the transfer: it records the task file of each command and answers with the data and registers
// that a test has set, often made by Registers. KindOf turns an exception into its number, so that
// success and failure compare alike. The identify parser is then fed with blocks built word by
// word. At the end, devices from the real factory talk to the drives of a test machine, by
// commands or through the system's SMART service.
AtaOutput_D2H Registers(int status, int error) {
  AtaOutput_D2H out;
  out.status = static_cast<uint8_t>(status);
  out.error = static_cast<uint8_t>(error);
  return out;
}

// 1 when the command succeeds.
template <class Command>
int KindOf(Command command) {
  return KindThrown(command).value_or(SILC_OK);
}

// ---- What the registers say ----

TEST(AtaCommand, RegistersDecide) {
  // Bit 0 of the status is the error flag. Without it the error register is ignored, so 0x50 with
  // 0xFF succeeds. With it, the abort bit 0x04 wins over the uncorrectable bit 0x40: 0x44 gives
  // 10, 0x40 alone 15, and neither 11. The flag also comes before busy: 0x81 has both and gives
  // 10, while 0xD0 is merely busy and gives 12.
  const struct {
    int status, error, kind;
  } cases[] = {{0x50, 0xFF, 1},  {0x00, 0, 14},    {0xD0, 0, 12},   {0x81, 0x04, 10},
               {0x51, 0x44, 10}, {0x51, 0x40, 15}, {0x51, 0x00, 11}};
  for (const auto& c : cases) {
    const auto check = [&] { ATACommandBase::_CheckFisAndThrow(Registers(c.status, c.error)); };
    EXPECT_EQ(KindOf(check), c.kind) << std::hex << c.status << " " << c.error;
  }
}

// A drive may refuse a read and fill the buffer all the same. Zeros are no answer.
TEST(AtaCommand, RefusedReadsCountOnlyWithData) {
  const struct {
    int status, error, identify, smart;
  } cases[] = {{0x51, 0x04, 10, 10}, {0x00, 0, 14, 14}, {0xD0, 0, 12, 12}, {0x51, 0, 11, 11}};
  for (const auto& c : cases) {
    for (const bool filled : {false, true}) {
      FakeDrive drive;
      FakeAnswer answer;
      answer.registers = Registers(c.status, c.error);
      if (filled) answer.data = Bytes(512, 1);
      drive.respond = [&](const FakeCommand&) { return answer; };
      IATAIdentifyDevice::IdentifyData identity;
      Smart data;
      Thresholds thresholds;
      const int identify =
          KindOf([&] { ATAIdentifyDevice(drive.Ata()).GetIdentifyData(identity); });
      const int smart = KindOf([&] { ATASmartDevice(drive.Ata()).GetSmartData(data, thresholds); });
      EXPECT_EQ(smart, filled ? 1 : c.smart) << c.status;
      // SMART data that has arrived counts whatever these registers say. Identify is stricter: its
      // data counts after an abort, 0x51 with 0x04, but 0x00, 0xD0 and 0x51 with 0 keep their 14,
      // 12 and 11.
      EXPECT_EQ(identify, filled && c.identify == 10 ? 1 : c.identify) << c.status;
      EXPECT_EQ(data.bytes[511], filled);
    }
  }
}

TEST(AtaCommand, FailedExchangeTellsTheTransfersResult) {
  FakeDrive drive;
  drive.openResult = 7;
  EXPECT_EQ(KindOf([&] { ATAStandByImmediateDevice(drive.Ata()).StandByImm(); }), 7);
  EXPECT_THAT(drive.commands, IsEmpty());

  drive.openResult = 1;
  ATASmartExeOffLineDevice tests(drive.Ata());
  drive.Answer({.result = 3, .lastError = 5});
  try {
    tests.SmartExeOffLine(true);
    FAIL();
  } catch (const ZORCommandsLExcept& e) {
    EXPECT_EQ(e.kind, 3);
    EXPECT_EQ(e.code, 5u);
  }
  // The device still lives here, so the command itself must have closed the drive after its
  // failure.
  EXPECT_EQ(drive.open, 0);
}

// ---- What travels ----

TEST(AtaCommand, TaskFiles) {
  FakeDrive drive;
  Bytes answer = {0x78, 0x56, 0x34, 0x12, 0xFF};
  drive.respond = [&](const FakeCommand&) { return FakeAnswer{.data = answer}; };

  ATASmartExeOffLineDevice tests(drive.Ata());
  tests.SmartExeOffLine(true);
  tests.SmartExeOffLine(false);
  tests.AbortOffLineSelfTest();
  ATASmartDisableOffLine(drive.Ata()).SmartDisableOffLine();
  ATAStandByImmediateDevice(drive.Ata()).StandByImm();

  ATADevSFRRead read(drive.Ata());
  unsigned long long value = 0;
  // Addresses are cut to 28 bits: of 0xFF12345678 the bytes 0x78, 0x56 and 0x34 go into the LBA
  // and the 2 into the device byte. The value read is the first four bytes of the answer, lowest
  // first; the fifth, 0xFF, is left out.
  read.SetTCMAddr(0xFF12345678);
  read.ReadSFRegister(value);
  EXPECT_EQ(value, 0x12345678u);
  ATADevSFRWrite write(drive.Ata());
  // The value is cut to 32 bits and goes out lowest byte first at the start of a whole sector. The
  // 0 after 0xA1 shows that its 0xFF is gone.
  write.SetBufAddr(0xFF12345678, 0xFFA1B2C3D4);
  write.WriteSFRegister();
  EXPECT_EQ(drive.commands.back().length, 512u);
  EXPECT_EQ(Bytes(drive.commands.back().data.begin(), drive.commands.back().data.begin() + 5),
            (Bytes{0xD4, 0xC3, 0xB2, 0xA1, 0}));

  Smart data;
  Thresholds thresholds;
  ATASmartDevice(drive.Ata()).GetSmartData(data, thresholds);

  // Size, features, count, LBA low to high, five extended ones, device, command.
  const std::pair<const char*, Bytes> expected[] = {
      {"Non_Data", {1, 0xD4, 0, 0x01, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
      {"Non_Data", {1, 0xD4, 0, 0x02, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
      {"Non_Data", {1, 0xD4, 0, 0x7F, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
      {"Non_Data", {1, 0xDB, 0, 0x00, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
      {"Non_Data", {1, 0x00, 0, 0x00, 0x00, 0x00, 0, 0, 0, 0, 0, 0, 0xE0}},
      {"PIO_DataIn", {1, 0x05, 1, 0x78, 0x56, 0x34, 0, 0, 0, 0, 0, 2, 0x88}},
      {"PIO_DataOut", {1, 0x04, 1, 0x78, 0x56, 0x34, 0, 0, 0, 0, 0, 2, 0x88}},
      {"PIO_DataIn", {1, 0xD0, 1, 0x00, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
      {"PIO_DataIn", {1, 0xD1, 1, 0x00, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}},
  };
  ASSERT_EQ(drive.commands.size(), std::size(expected));
  for (size_t i = 0; i < std::size(expected); ++i) {
    EXPECT_EQ(drive.commands[i].operation, expected[i].first) << i;
    EXPECT_EQ(drive.commands[i].block, expected[i].second) << i;
    EXPECT_EQ(drive.commands[i].timeout, 15u) << i;
  }
}

TEST(AtaLogs, StatusCountsAtSomeAddressesOnly) {
  FakeDrive drive;
  // Every command is aborted. Reading overlooks that at 0xC8 and writing at 0xA1, while 0xDE and
  // 0xC1 give the usual 10. The 1024 bytes are two sectors, hence the count of 2 in the blocks.
  drive.respond = [](const FakeCommand&) { return FakeAnswer{.registers = Registers(0x51, 4)}; };
  std::vector<uint8_t> pages(1024);
  const auto Read = [&](uint8_t log) {
    return KindOf([&] { ATASmartReadLogSector(drive.Ata()).DoSmartReadLogSector(pages, log); });
  };
  const auto Write = [&](uint8_t log) {
    return KindOf([&] { ATASmartWriteLogSector(drive.Ata()).DoSmartWriteLogSector(pages, log); });
  };
  EXPECT_EQ(Read(0xC8), 1);
  EXPECT_EQ(drive.commands.back().block,
            (Bytes{1, 0xD5, 2, 0xC8, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}));
  EXPECT_EQ(Read(0xDE), 10);
  EXPECT_EQ(Write(0xA1), 1);
  EXPECT_EQ(drive.commands.back().block,
            (Bytes{1, 0xD6, 2, 0xA1, 0x4F, 0xC2, 0, 0, 0, 0, 0, 0, 0xB0}));
  EXPECT_EQ(Write(0xC1), 10);
  ATASMBRAccess(drive.Ata()).DoSMBRAccess(pages, 3);
  EXPECT_EQ(drive.commands.back().block, (Bytes{1, 3, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xF7}));
}

TEST(AtaLogs, ReadBufferAsDigits) {
  FakeDrive drive;
  Bytes page(512);
  // Each half of the bytes 8 to 11 is printed as a decimal number: 0x1A gives 1 and 10, the two
  // empty bytes give 0000, and 0x78 gives 7 and 8. That makes nine digits, 110000078.
  page[8] = 0x1A;
  page[11] = 0x78;
  ATAReadBuffer::ReadBufferData data;
  drive.Answer({.data = page, .registers = Registers(0x51, 4)});
  ATAReadBuffer(drive.Ata()).GetReadBufferData(data);
  EXPECT_EQ(data.rbufText, "110000078");
  // The drive has aborted this command too, but an abort is overlooked when data came with it.
  drive.Answer({.registers = Registers(0x51, 4)});
  EXPECT_EQ(KindOf([&] { ATAReadBuffer(drive.Ata()).GetReadBufferData(data); }), 10);
}

// ---- The identify block ----

struct Block {
  Block() : bytes(512) {}
  Block& Set(size_t word, unsigned value) {
    bytes[2 * word] = static_cast<uint8_t>(value);
    bytes[2 * word + 1] = static_cast<uint8_t>(value >> 8);
    return *this;
  }
  Block& Model(const std::string& text) {
    // The model starts at word 27, which is byte 54. ATA text has the two characters of a word
    // swapped, hence i ^ 1: the first one goes to byte 55, the second to 54. Short names are
    // filled up with spaces to 40.
    for (size_t i = 0; i < 40; ++i) bytes[54 + (i ^ 1)] = i < text.size() ? text[i] : ' ';
    return *this;
  }
  // Parsing starts from the given data, so a test can see which fields the parser leaves
  // untouched.
  IATAIdentifyDevice::IdentifyData Read(IATAIdentifyDevice::IdentifyData data = {}) const {
    ATAIdentifyDeviceParser::Parse(data, bytes);
    return data;
  }
  std::vector<uint8_t> bytes;
};

TEST(IdentifyBlock, Model) {
  // The prefix ends before the first space or digit: OV101 X gives OV. If the name has neither, or
  // starts with one, the old prefix stays. The last name needs its length because of the zero
  // inside it; that byte and 0x80 both become spaces.
  const struct {
    std::string text, model, prefix;
  } cases[] = {{"", "UNKNOWN DRIVE", "UNKNOWN"},
               {"Orvenda SSD 101", "Orvenda SSD 101", "Orvenda"},
               {"OV101 X", "OV101 X", "OV"},
               {"101 Orvenda", "101 Orvenda", "as before"},
               {"Orvenda", "Orvenda", "as before"},
               {std::string("A\0B\x80"
                            "C",
                            5),
                "A B C", "A"}};
  IATAIdentifyDevice::IdentifyData before;
  before.ModelPrefix = "as before";
  for (const auto& c : cases) {
    const auto data = Block().Model(c.text).Read(before);
    EXPECT_EQ(data.ModelNumber, c.model);
    EXPECT_EQ(data.ModelPrefix, c.prefix) << c.text;
  }
}

TEST(IdentifyBlock, Numbers) {
  EXPECT_EQ(Block().Set(76, 0x000E).Read().SataGeneration, 3u);
  EXPECT_EQ(Block().Set(77, 0x0006).Read().NegotiatedSpeed, 3u);
  // Bits 9 and 10 do not count: 0x07F0 has bits 4 to 10 and gives 8, while 0x0670 has 4, 5, 6, 9
  // and 10 and gives 6.
  EXPECT_EQ(Block().Set(80, 0x07F0).Read().AtaMajorVersion, 8u);
  EXPECT_EQ(Block().Set(80, 0x0670).Read().AtaMajorVersion, 6u);
  EXPECT_EQ(Block().Read().LogicalSectorSize, 512u);
  // Bit 12 of word 106 says that word 117 holds the size, counted in words of two bytes: 2048 * 2
  // = 4096.
  EXPECT_EQ(Block().Set(106, 1 << 12).Set(117, 2048).Read().LogicalSectorSize, 4096u);
  // Words 60 and 61 make 0x10005. Bit 10 of word 83 switches to the 48-bit count that starts at
  // word 100, where the 1 in word 103 stands at bit 48.
  const Block sectors = Block().Set(60, 5).Set(61, 1).Set(100, 7).Set(103, 1);
  EXPECT_EQ(sectors.Read().UserAddressableSectors, 0x10005u);
  EXPECT_EQ(Block(sectors).Set(83, 1 << 10).Read().UserAddressableSectors, 0x0001000000000007u);
  Block name = Block().Set(108, 0x5001).Set(109, 0x2345).Set(110, 0x6000).Set(111, 0x1234);
  // Without bit 8 of word 84 the name is not taken, although its four words are filled.
  EXPECT_EQ(name.Read().WorldWideName, 0u);
  EXPECT_EQ(name.Set(84, 1 << 8).Read().WorldWideName, 0x5001234560001234u);
  const auto flags = Block().Set(217, 1).Set(128, 4).Set(169, 1).Read();
  EXPECT_TRUE(flags.IsNonRotating && flags.IsSecurityLocked && flags.IsTrimSupported);
}

// ---- Drives ----

AtaDevIndexDetail::ePT constexpr kSat = AtaDevIndexDetail::PT_SAT;

// What the layer's factory makes for a drive: by commands, or from the system's service.
template <class Device>
Owned<Device> DeviceOf(int (IAtaLibCtrl::*create)(Device**, IAtaXfer*, const ISILCDevIndex*),
                       const std::string& path, DevIndex::eIntfType type) {
  const auto factory = HandedOut<IAtaLibCtrl>(SILUX_CreateAtaCtrl);
  DevIndex index;
  index.devicePath = path;
  index.detail = AtaDetail(kSat);
  index.interfaceType = type;
  // The transfer is released into the hands of the new device. The factory and the index end with
  // this function, so the device must not need them later.
  return HandedOut<Device>(
      [&](Device** out) { return (factory.get()->*create)(out, Ata(path).release(), &index); });
}

TEST(SataDrive, IdentityAndSmartByBothRoads) {
  const ServiceOn mac({"sata", "usb-sata"});
  const struct {
    std::string drive, driver;
    int type;
  } roads[] = {{"sata", "", 1}, {"usb-sata", kUsbDriver, 3}};
  for (const auto& road : roads) {
    const std::string path = PathOf(road.drive, road.driver);
    const auto type = static_cast<DevIndex::eIntfType>(road.type);
    const auto told = Macctl("drive " + road.drive)["options"];

    const auto identify = DeviceOf(&IAtaLibCtrl::CreateIdentifyDevice, path, type);
    EXPECT_EQ(identify->IsInternalSSDMac(), road.type == 1);
    IATAIdentifyDevice::IdentifyData identity;
    identify->GetIdentifyData(identity);
    EXPECT_EQ(identity.SerialNumber, told["serial"].asString());
    EXPECT_EQ(identity.ModelNumber, told["model"].asString());
    EXPECT_EQ(identity.UserAddressableSectors, SectorsOf(road.drive));

    Smart data;
    Thresholds thresholds;
    DeviceOf(&IAtaLibCtrl::CreateSmartDevice, path, type)->GetSmartData(data, thresholds);
    for (const auto* sector : {data.bytes, thresholds.bytes}) {
      uint8_t sum = 0;
      // The bytes of a sector add up to 0 modulo 256, as the last one is a checksum. An empty
      // sector would pass that as well, so an attribute is asked for too.
      for (int i = 0; i < 512; ++i) sum += sector[i];
      EXPECT_EQ(sum, 0) << "checksum";
      EXPECT_NE(sector[2], 0) << "first attribute";
    }
    Macctl("detach " + road.drive);
    EXPECT_NE(
        KindOf([&] {
          DeviceOf(&IAtaLibCtrl::CreateSmartDevice, path, type)->GetSmartData(data, thresholds);
        }),
        1);
  }
}

TEST(SataDrive, RunsASelfTest) {
  const ServiceOn mac({"usb-sata"});
  const std::string path = PathOf("usb-sata", kUsbDriver);
  const auto Status = [&] {
    Smart data;
    Thresholds thresholds;
    ATASmartDevice(Ata(path).release()).GetSmartData(data, thresholds);
    // The upper half of byte 363 is the state of the self-test. The lower half tells how much of
    // it remains and is shifted out.
    return data.bytes[363] >> 4;
  };
  ATASmartExeOffLineDevice test(Ata(path).release());
  test.SmartExeOffLine(false);
  EXPECT_EQ(Status(), 0xF) << "running";
  test.AbortOffLineSelfTest();
  EXPECT_EQ(Status(), 1) << "aborted by the host";
}

TEST(PlatformSmart, MissingService) {
  const control::TestMachine machine({"sata"});
  // With either path GetIdentifyData returns without an exception and leaves the identity as it
  // was. The failure shows only in the log, with two records for each path.
  for (const std::string path : {"entry_id:0,disk_num:1,smart_if_id:0,", "entry_id:5,disk_num:1"}) {
    IATAIdentifyDevice::IdentifyData identity;
    identity.ModelNumber = "as before";
    DeviceOf(&IAtaLibCtrl::CreateIdentifyDevice, path, DevIndex::eIntfType{1})
        ->GetIdentifyData(identity);
    EXPECT_EQ(identity.ModelNumber, "as before");
  }
  const std::string missing =
      "4 ZORCommands _DoIdentifyDevice: Failed to get SMART plugin interface";
  const std::string failed =
      "4 ZORCommands GetIdentifyData: Failed to get identify data using IOATASMARTInterface";
  EXPECT_THAT(LogRecords(), ElementsAre(missing, failed, missing, failed));
}

}  // namespace
