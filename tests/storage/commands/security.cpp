// Security protocols, on both roads.

#include <gmock/gmock.h>

#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "Dev/ZOR/ZORCommands/translated_security.h"
#include "expect.h"

namespace {

using Out = SNTSecurityProtocolOut;
using In = SNTSecurityProtocolIn;

// Covers the security protocol commands both as SCSI blocks and as NVMe commands. The first test
// checks the block, data and timeout of each request. The next two cover arguments rejected before
// anything is sent, and the kinds of exception that failed transfers cause. The last puts the same
// questions through the common SecurityReader interface to both implementations, which must read
// the same bytes alike.
TEST(SecurityProtocolOut, Requests) {
  const struct {
    void (*run)(Out&);
    // In these blocks byte 1 is the protocol, bytes 2 and 3 are its specific value, and bytes 6 to
    // 9 are the length, high byte first. B5FE0010 with 00000004 is thus protocol 0xFE, value 0x10,
    // four bytes.
    const char* block;
    size_t length;
    // Log page requests hold a zero-based dword count in their third and fourth bytes, low byte
    // first. For the self-test log 0x8C means 141 dwords, or 564 bytes: a four-byte header and 20
    // results of 28 bytes. Enabling LPM sends 0 and disabling it sends 1.
    const char* data;  // its beginning
    // Rows that leave this out expect 15. Formatting and the class 0 revert have to allow longer.
    unsigned timeout = 15;
  } cases[] = {
      {[](Out& o) { o.SetMaxPower(3); }, "B5FE00100000000000040000", 4, "03000000"},
      {[](Out& o) { o.EnableLPMRequest(); }, "B5FE00320000000000040000", 4, "00000000"},
      {[](Out& o) { o.DisableLPMRequest(); }, "B5FE00320000000000040000", 4, "01000000"},
      {[](Out& o) { o.SendAuthPayload(Bytes(512, 7).data(), 512); }, "B5FE00030000000002000000",
       512, "07070707"},
      {[](Out& o) { o.IdentifyCtrlRequest(); }, "B5FE00050000000000400000", 64, "0100000000000000"},
      {[](Out& o) { o.IdentifyNsRequest(2); }, "B5FE00050000000000400000", 64, "0000000002000000"},
      {[](Out& o) { o.GetLogPageRequest(NVMeGetLogPage::SMART_HEALTH); },
       "B5FE00060000000000400000", 64, "02007F00FFFFFFFF"},
      {[](Out& o) { o.GetLogPageRequest(NVMeGetLogPage::SELF_TEST); }, "B5FE00060000000000400000",
       64, "06008C00FFFFFFFF"},
      {[](Out& o) { o.GetLogPageRequest(NVMeGetLogPage::FIRMWARE_SLOTS); },
       "B5FE00060000000000400000", 64, "0300FF03FFFFFFFF"},
      {[](Out& o) { o.FormatNVM(1); }, "B5FE00070000000000400000", 64, "0003000001000000", 300},
      {[](Out& o) { o.DeviceSelfTest(NVMeDeviceSelfTest::ABORT); }, "B5FE00310000000000400000", 64,
       "0F000000FFFFFFFF"},
      {[](Out& o) { o.SetLEDStatus({}); }, "B5FE00330000000002000000", 512,
       "02000000030000000000FF00"},
      {[](Out& o) { o.SetDebugQLS30LogDataNVMeVU(1, 2, 3); }, "B5FC10120000000000100000", 16,
       "00000000010000000200000003000000"},
      {[](Out& o) { o.SetVUSecurityStatus(Out::Vendor::eSPSP(0x102), true); },
       "B5F101020000000002000000", 512, "0100000000"},
      {[](Out& o) { o.Class0PSIDRevert(Bytes(8, 7)); }, "B5F200000000000000080000", 8, "0707", 60},
      {[](Out& o) { o.TCGPSIDRevertSend(2, 0x1001, Bytes(8, 7)); }, "B50210010000000000080000", 8,
       "0707"},
  };
  for (const auto& c : cases) {
    FakeDrive drive;
    drive.Answer({});
    Out out(drive.Snt());
    c.run(out);
    ASSERT_EQ(drive.commands.size(), 1u);
    const FakeCommand& sent = drive.commands[0];
    EXPECT_EQ(Hex(sent.block, 99), c.block);
    EXPECT_EQ(sent.data.size(), c.length) << c.block;
    // Two digits stand for one byte, so half the length of the expected text is the number of
    // bytes to compare. The full size is checked separately.
    EXPECT_EQ(Hex(sent.data, std::string(c.data).size() / 2), c.data) << c.block;
    EXPECT_EQ(sent.timeout, c.timeout) << c.block;
  }
}

TEST(SecurityProtocols, NothingIsSentForBadArguments) {
  FakeDrive drive;
  Out out(drive.Snt());
  // The receiving class takes a reference, so the transfer needs an owner here that lasts as long
  // as the receiver.
  const Owned<ISNTXfer> transfer(drive.Snt());
  In in(*transfer);
  NVMeSecurityReceive receive(drive.Nvme());
  NVMeSecuritySend send(drive.Nvme());
  Bytes buffer(512);
  uint32_t number = 0;
  // The proof is exactly 512 bytes long, and one byte less or more is refused with kind 5.
  EXPECT_EQ(KindThrown([&] { out.SendAuthPayload(buffer.data(), 511); }), 5);
  EXPECT_EQ(KindThrown([&] { in.GetAuthResponse(buffer.data(), 513); }), 5);
  // Protocols 0 and 3 lie just outside the accepted pair, 1 and 2, and are refused on both roads
  // in both directions.
  for (uint8_t protocol : {0, 3}) {
    EXPECT_EQ(KindThrown([&] { out.TCGPSIDRevertSend(protocol, 1, buffer); }), -1);
    EXPECT_EQ(KindThrown([&] { in.PSIDRevertReceive(protocol, 1); }), -1);
    EXPECT_EQ(KindThrown([&] { send.TCGPSIDRevertSend(protocol, 1, buffer); }), -1);
    EXPECT_EQ(KindThrown([&] { receive.TCGPSIDRevertReceive(protocol, 1); }), -1);
  }
  EXPECT_EQ(KindThrown([&] { in.GetDebugQLS30LogInfoNVMeVU(number, number, 0, 509, 512); }), 4);
  EXPECT_EQ(KindThrown([&] { in.GetDebugQLS30LogInfoNVMeVU(number, number, ~0u, 0, 512); }), 4);
  EXPECT_EQ(KindThrown([&] { in.GetDebugQLS30LogInfoNVMeVU(number, number, 0, 0, 0); }), 4);
  // No answer was queued and no command recorded, so the checks run before the transfer is used.
  EXPECT_TRUE(drive.commands.empty());
}

// Only the general read and send of the maker's protocol tell the results apart.
TEST(SecurityProtocols, KindsOfFailure) {
  const Bytes page(512);
  const struct {
    // A std::function is needed because one of the lambdas uses the captured page, which a plain
    // function pointer couldn't hold.
    std::function<void(ISNTXfer&)> run;
    std::vector<int> kinds;  // for the transfer results 2, 4, 6, 7, 13, 16
  } cases[] = {
      {[](ISNTXfer& t) { In(t).GetMaxPower(); }, {-1, 6, 3, 2, 1, 5}},
      {[](ISNTXfer& t) { Out(t.Clone()).SetMaxPower(1); }, {-1, 6, 3, 2, 1, 5}},
      {[](ISNTXfer& t) {
         uint8_t out[512];
         In(t).GetAuthResponse(out, 512);
       },
       {-1, -1, -1, -1, 1, -1}},
      {[](ISNTXfer& t) { In(t).GetTCGSupport(); }, {-1, -1, -1, -1, 1, -1}},
      {[&](ISNTXfer& t) { In(t).PSIDRevertReceive(1, 1); }, {-1, -1, -1, -1, 1, -1}},
      {[&](ISNTXfer& t) { Out(t.Clone()).TCGPSIDRevertSend(1, 1, page); }, {-1, -1, -1, -1, 1, -1}},
  };
  for (const auto& c : cases) {
    std::vector<int> kinds;
    for (int result : {2, 4, 6, 7, 13, 16}) {
      FakeDrive drive;
      const Owned<ISNTXfer> transfer(drive.Snt());
      drive.Answer({.result = result, .sense = {0x70, 0, 5}});
      // A call that doesn't throw is entered as 0. None of the expected lists contains 0, and the
      // later kinds keep their places.
      kinds.push_back(KindThrown([&] { c.run(*transfer); }).value_or(0));
    }
    EXPECT_EQ(kinds, c.kinds) << "case " << &c - cases;
  }
}

// The same questions on both roads.
TEST(SecurityReader, Answers) {
  for (bool translated : {false, true}) {
    FakeDrive drive;
    const Owned<ISNTXfer> transfer(drive.Snt());
    In in(*transfer);
    NVMeSecurityReceive receive(drive.Nvme());
    // The cast gives both arms of the conditional a common type. Without it the two unrelated
    // classes wouldn't combine into one reference.
    SecurityReader& reader = translated ? static_cast<SecurityReader&>(in) : receive;
    const auto answer = [&](Bytes data) { drive.Answer({.data = std::move(data)}); };

    answer({0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 2});  // the list's length isn't looked at
    EXPECT_TRUE(reader.GetTCGSupport());
    // The entries 1 and 2 are still there but stand one place later, behind 0xEE, and the answer
    // becomes no.
    answer({0, 0, 0, 0, 0, 0, 0, 3, 0, 0xEE, 1, 2});
    EXPECT_FALSE(reader.GetTCGSupport());

    // The size is read from bytes 1 to 4, low byte first: 0x00000200 is 512.
    answer({9, 0x00, 0x02, 0, 0});
    const auto telemetry = reader.GetTelemetryQLS30OrvendaSmart();
    EXPECT_EQ(telemetry.GetSize(), 512u);
    EXPECT_EQ(telemetry.GetVersion(), "QLS3056");
    EXPECT_EQ(telemetry.GetData().size(), 512u);
    answer({});
    EXPECT_EQ(reader.GetTelemetryQLS40ClientSmart().GetVersion(), "QLS4061");
    // Each half of 0xA3 is a number of its own, 10 and 3, written with a dot between them.
    answer({0, 0xA3, 0, 2, 0, 0});
    EXPECT_EQ(reader.GetTelemetry().GetVersion(), "10.3");

    SNTLedStatus led;
    answer({1, 0, 0, 0, 2, 0, 0, 0, 3, 4, 5});
    reader.GetLedStatus(led);
    // A default status would be sent with 2 and 3 in its first two fields. Getting 1 and 2 back
    // shows that the answer replaced them, and that reading and writing use the same layout.
    EXPECT_EQ(Hex(led.GetDataForSendToLedStatus(), 12), "010000000200000003040500");
  }
}

}  // namespace
