// NVMe drives behind SCSI bridges: the tunnel, the bridge's own commands, and plain questions.

#include <gmock/gmock.h>

#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/bridge_log_page.h"
#include "Dev/ZOR/ZORCommands/scsi_inquiry.h"
#include "Dev/ZOR/ZORCommands/translated_inquiry.h"
#include "expect.h"

namespace {

// Checks the command classes for NVMe drives behind SCSI bridges without a drive or a service. A
// test queues replies on a FakeDrive with Answer, or computes them with respond, then calls the
// class under test. It compares both what came back and the command blocks and data the fake
// recorded. Replies are used up in the order they were queued, so the order of Answer calls must
// match the commands an operation sends. These two constants are fixed-format sense data, whose
// third byte holds the sense key: 2 for not ready, 5 for illegal request.
const Bytes kNotReady = {0x70, 0, 2};
const Bytes kIllegalRequest = {0x70, 0, 5};

// One log page takes three commands: the first carries the NVMe command to the bridge, the second
// fetches the page, the third fetches the completion. Bytes 12 and 13 of each block give the
// transfer length, high byte first: 0x0040 is 64, 0x1000 is 4096 and 0x0010 is 16.
TEST(BridgeLogPage, ThreePhases) {
  Bytes log(4096);
  log[3] = 100;
  FakeDrive drive;
  drive.Answer({});
  drive.Answer({.data = log, .sense = {0x72, 1}});  // recovered: an answer all the same
  drive.Answer({});
  EXPECT_EQ(SNTGetLogPage(drive.Scsi()).GetSmartAndHealthInfo(true).at(2).raw, Bytes{100});
  ASSERT_EQ(drive.commands.size(), 3u);
  EXPECT_EQ(Hex(drive.commands[0].block, 99), "EA5A8000010000000000000000400000");
  EXPECT_EQ(Hex(drive.commands[1].block, 99), "EB5A8100010000000000000010000000");
  EXPECT_EQ(Hex(drive.commands[2].block, 99), "EB5A8200010000000000000000100000");
  EXPECT_EQ(Hex(drive.commands[0].data, 8), "02000000FFFFFFFF");
  // Bytes 40 to 43 are dword 10 of the tunnelled command, low byte first, so they read 0x03FF0002.
  // The page is 2 and the dword count is 0x3FF, which is zero-based: 1024 dwords, or 4096 bytes.
  EXPECT_EQ(Hex({&drive.commands[0].data[40], &drive.commands[0].data[44]}, 4), "0200FF03");
}

TEST(BridgeLogPage, FailedPhaseIsNoPage) {
  const FakeAnswer failures[] = {{.result = 13}, {.sense = kIllegalRequest}, {.sense = kNotReady}};
  for (size_t phase : {1, 2, 3}) {
    for (const FakeAnswer& failure : failures) {
      FakeDrive drive;
      // Phases before the failing one succeed, so the count of commands shows where the exchange
      // stopped.
      for (size_t i = 1; i < phase; ++i) drive.Answer({});
      drive.Answer(failure);
      EXPECT_TRUE(SNTGetLogPage(drive.Scsi()).GetSmartAndHealthInfo(false).empty()) << phase;
      EXPECT_EQ(drive.commands.size(), phase) << "none after a failed one";
    }
  }
  FakeDrive drive;
  for (int i = 0; i < 2; ++i) drive.Answer({});
  // Here all three commands succeed and the refusal lies in the completion itself. The last four
  // bytes read 0x00040000, and shifting that right by 17 leaves status code 2.
  drive.Answer({.data = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0}});  // 0/02h
  const auto commands = SNTGetLogPage(drive.Scsi()).GetSupportedCMDs();
  EXPECT_EQ(commands.versionText, "");
}

TEST(BridgeLogPage, CommandStatus) {
  FakeDrive drive;
  drive.Answer({});
  // The fields are little-endian and start at offsets 0, 4 and 6.
  drive.Answer({.data = {1, 0, 0, 0, 2, 0, 3, 0}});
  drive.Answer({});
  const CMDStatusData status = SNTGetLogPage(drive.Scsi()).GetCMDStatus();
  EXPECT_EQ(status.word0, 1u);
  EXPECT_EQ(status.word4, 2);
  EXPECT_EQ(status.word6, 3);
}

TEST(BridgeIdentify, Answers) {
  Bytes controller(4096);
  // Only the outer bytes of the field at 3076 are set, which fixes the byte order: 0x12 comes
  // first and ends up highest, giving 0x12000078.
  controller[3076] = 0x12;
  controller[3079] = 0x78;
  FakeDrive drive;
  SNTIdentify identify(drive.Scsi());
  uint32_t rbuf = 0;
  std::string version;
  drive.Answer({.data = controller});
  // The version is made of bytes 3 to 5 in lower-case hexadecimal, with leading zeros kept.
  drive.Answer({.data = {0, 0, 0, 0x01, 0x0A, 0xFF}});
  EXPECT_TRUE(identify.GetRBuf(rbuf));
  EXPECT_EQ(rbuf, 0x12000078u);
  identify.GetBBVersion(version);
  EXPECT_EQ(version, "010aff");
  EXPECT_EQ(Hex(drive.commands[0].block, 99), "E6060001000000000000000000000000");
  EXPECT_EQ(Hex(drive.commands[1].block, 99), "E4070007F000");
}

TEST(BridgeIdentify, Failures) {
  const struct {
    FakeAnswer answer;
    // An empty optional means that nothing is thrown. Not ready with data still counts as an
    // answer for the two throwing calls but not for GetRBuf, while sense key 1 passes everywhere
    // even without data.
    std::optional<int> identify, version;
    bool rbuf;
  } cases[] = {
      {{.result = 13}, 3, -1, false},
      {{.sense = kIllegalRequest}, 1, 1, false},
      {{.sense = kNotReady}, 1, 1, false},
      {{.data = {1}, .sense = kNotReady}, std::nullopt, std::nullopt, false},
      {{.sense = {0x70, 0, 1}}, std::nullopt, std::nullopt, true},
  };
  for (const auto& c : cases) {
    FakeDrive drive;
    drive.respond = [&](const FakeCommand&) { return c.answer; };
    SNTIdentify identify(drive.Scsi());
    NVMeIdentifyCtrlData controller;
    std::string version;
    uint32_t rbuf = 0;
    EXPECT_EQ(KindThrown([&] { identify.GetCtrlData(controller); }), c.identify);
    EXPECT_EQ(KindThrown([&] { identify.GetBBVersion(version); }), c.version);
    EXPECT_EQ(identify.GetRBuf(rbuf), c.rbuf);
  }
}

TEST(TranslatedInquiry, Answers) {
  Bytes inquiry(96, ' ');
  const std::string product = "ABC";
  std::copy(product.begin(), product.end(), &inquiry[16]);
  FakeDrive drive;
  SNTInquiryDevice device(drive.Snt());
  drive.Answer({.data = inquiry});
  device.Inquiry();
  EXPECT_EQ(device.productIdentification, "ABC");
  // Padding is cut from the product name but kept in the vendor name.
  EXPECT_EQ(device.vendorIdentification, std::string(8, ' '));

  drive.Answer({.data = {0, 0x80, 0, 2, 'S', '1', 'x'}});
  EXPECT_EQ(device.GetUnitSerialNo(), "S1");
  // The page claims 65535 characters. The result is held to 92, which is 96 bytes less the
  // four-byte header.
  drive.Answer({.data = {0, 0x80, 0xFF, 0xFF}});
  EXPECT_EQ(device.GetUnitSerialNo().size(), 92u);
  // A reply for page 0x83 is rejected, because page 0x80 was asked for.
  drive.Answer({.data = {0, 0x83}});
  EXPECT_EQ(KindThrown([&] { device.GetUnitSerialNo(); }), 4);
  drive.Answer({.result = 13});
  EXPECT_EQ(KindThrown([&] { device.GetUnitSerialNo(); }), 1);
  drive.Answer({.result = 13});
  EXPECT_EQ(KindThrown([&] { device.Inquiry(); }), -1);

  SNTReadCapacity capacity(drive.Snt());
  drive.Answer({.data = {0, 0, 0xFF, 0xFF, 0, 0, 2, 0}});
  capacity.ReadCapacity();
  EXPECT_EQ(capacity.lastLogicalBlockAddress, 0xFFFFu);
  EXPECT_EQ(capacity.blockLength, 512u);
}

// The first list has 0x0D in fourth place, so the answer is no. The second has 0x4D in third
// place, whose low six bits are 0x0D, and this counts as the temperature page. The reading is byte
// 9 of that page.
TEST(TranslatedInquiry, TemperatureOnlyWhenListedAmongTheFirstThree) {
  FakeDrive drive;
  SNTLogSense sense(drive.Snt());
  unsigned char celsius = 0;
  drive.Answer({.data = {0, 0, 0, 4, 0, 2, 3, 0x0D}});
  EXPECT_FALSE(sense.GetTemeperature(celsius));
  drive.Answer({.data = {0, 0, 0, 3, 0, 2, 0x4D}});
  drive.Answer({.data = {0x0D, 0, 0, 12, 0, 0, 3, 2, 0, 41}});
  EXPECT_TRUE(sense.GetTemeperature(celsius));
  EXPECT_EQ(celsius, 41);
  EXPECT_EQ(Hex(drive.commands.back().block, 99), "4D004D00000000020000");
}

// The parsers are called directly with bytes, so no drive is needed behind the entry id.
TEST(PlainScsi, Pages) {
  SCSIInquiryDevice device("entry_id:1");
  Bytes pages(96, 0x80);
  pages[3] = 200;
  device._CheckSupportedVPD(pages);
  EXPECT_EQ(device.supportedVPDPages, Bytes(92, 0x80)) << "as many as were received";
  device._ParseUnitSerialNumber({0, 0x80, 0, 8, 'S', 'E', 'R', 'I', 'A', 'L', ' ', ' ', 'x'});
  EXPECT_EQ(device.unitSerialNumber, "SERIAL  ");
  EXPECT_EQ(device._ParseBlockDeviceCharacteristics({0, 0xB1, 0, 60, 0x1C, 0x20}), 7200);

  SCSIReadCapacity capacity("entry_id:1");
  // The top bit of the address is set, so the value must be assembled as unsigned, high byte
  // first.
  capacity._Parse({0xFF, 0, 0xFF, 0xFF, 0, 0, 0x10, 0});
  EXPECT_EQ(capacity.lastLogicalBlockAddress, 0xFF00FFFFu);
  EXPECT_EQ(capacity.blockLength, 4096u);
}

}  // namespace
