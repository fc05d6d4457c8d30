// Identify, log pages, firmware and security by NVMe commands.

#include <gmock/gmock.h>

#include <cstring>

#include "Dev/ZOR/ZORCommands/nvme_firmware.h"
#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"
#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "expect.h"

namespace {

using Talveron = SecurityReader::Talveron;

// Checks how NVMe commands are encoded and how their failures are classed. The small functions
// from here on give each operation the same signature, so that tables can hold them as plain
// function pointers. One table states the dwords, transfer and data expected of each operation,
// and the other the kind of exception for each transfer result. The last two tests look at the
// data that comes back and at what a failed call leaves behind.
void IdentifyController(INVMeXfer* drive) { NVMeIdentifyDevice(drive).IdentifyController(); }
void IdentifyNamespace(INVMeXfer* drive) { NVMeIdentifyDevice(drive).IdentifyNamespace(1); }
void Smart(INVMeXfer* drive) { NVMeGetLogPage(drive).GetSmartAndHealthInfo(true); }
void SelfTest(INVMeXfer* drive) {
  NVMeSelfTestInfo info;
  NVMeGetLogPage(drive).GetDeviceSelfTestInfo(info);
}
void Download(INVMeXfer* drive) {
  const Bytes image(4096, 0x5A);
  // The length is sent as a zero-based dword count, 4096 / 4 - 1 = 0x3FF, and the offset in
  // dwords, 8192 / 4 = 0x800.
  NVMeFwDownload(drive).DownloadFWImg(4096, 8192, image.data());
}
// Dword 10 becomes 0x19: slot 1 in the lowest three bits and action 3 in the three above.
void Activate(INVMeXfer* drive) { NVMeFwActivateSDXC(drive).ActivateFW(9); }
void Challenge(INVMeXfer* drive) { NVMeSecuritySend(drive).SendAuthCommand(Bytes(512, 0x5A), 3); }
void Answer(INVMeXfer* drive) { NVMeSecurityReceive(drive).GetAuthCommandResp(3); }
void ExtendedSmart(INVMeXfer* drive) { NVMeSecurityReceive(drive).GetExtendedSMARTInfo(); }

TEST(NVMeCommands, Entries) {
  const struct {
    void (*run)(INVMeXfer*);
    uint8_t opcode;
    // In the log page rows the upper half of dword 10 is a zero-based dword count: 0x7F asks for
    // 512 bytes, although the buffer has 4096. In the security rows the top byte is protocol 0xFE,
    // the middle two are the protocol-specific value, and dword 11 is the length in bytes.
    uint32_t nsid, dword10, dword11;
    const char* transfer;
    size_t length;
  } cases[] = {
      {IdentifyController, 0x06, 0, 1, 0, "SendAdminCmd_DataIn", 4096},
      {IdentifyNamespace, 0x06, 1, 0, 0, "SendAdminCmd_DataIn", 4096},
      {Smart, 0x02, 0xFFFFFFFF, 0x007F0002, 0, "SendAdminCmd_DataIn", 4096},
      {SelfTest, 0x02, 0xFFFFFFFF, 0x03FF0006, 0, "SendAdminCmd_DataIn", 4096},
      {Download, 0x11, 0, 0x3FF, 0x800, "SendAdminCmd_DataOut", 4096},
      {Activate, 0x10, 0, 0x19, 0, "SendAdminCmd_NonData", 0},
      {Challenge, 0x81, 0, 0xFE000300, 512, "SendAdminCmd_DataOut", 512},
      {Answer, 0x82, 0, 0xFE000300, 512, "SendAdminCmd_DataIn", 512},
      {ExtendedSmart, 0x82, 0, 0xFE000900, 512, "SendAdminCmd_DataIn", 512},
  };
  for (const auto& c : cases) {
    FakeDrive drive;
    drive.Answer({});
    c.run(drive.Nvme());
    ASSERT_EQ(drive.commands.size(), 1u);
    const FakeCommand& sent = drive.commands[0];
    uint32_t dwords[16];
    // Copies the whole 64-byte command into 16 dwords.
    std::memcpy(dwords, sent.block.data(), sizeof dwords);
    // The opcode is widened to int, since a uint8_t would be printed as a character.
    SCOPED_TRACE(testing::Message() << "opcode " << int{c.opcode} << " " << c.dword10);
    EXPECT_EQ(dwords[0], c.opcode);
    EXPECT_EQ(dwords[1], c.nsid);
    EXPECT_EQ(dwords[10], c.dword10);
    EXPECT_EQ(dwords[11], c.dword11);
    EXPECT_EQ(sent.operation, c.transfer);
    EXPECT_EQ(sent.length, c.length);
    // Outgoing data must be the 0x5A pattern the functions above fill in. Other commands must
    // carry none.
    EXPECT_EQ(sent.data,
              sent.operation == "SendAdminCmd_DataOut" ? Bytes(c.length, 0x5A) : Bytes());
    EXPECT_EQ(sent.timeout, 15u);
  }
}

TEST(NVMeCommands, KindsOfFailure) {
  const struct {
    void (*run)(INVMeXfer*);
    std::vector<int> kinds;  // for the transfer results 2, 4, 6, 7, 13, 16; for a refusal
  } cases[] = {
      {IdentifyController, {-1, 6, 3, 2, 1, 5, 1}},
      {IdentifyNamespace, {-1, -1, -1, -1, -1, -1, -1}},
      {Smart, {-1, -1, -1, -1, -1, -1, 1}},
      {SelfTest, {-1, -1, -1, -1, -1, -1, 1}},
      {Download, {-1, 6, 3, 2, 1, 5, 1}},
      {Activate, {-1, -1, -1, -1, -1, -1, 1}},
      {Challenge, {-1, -1, -1, -1, -1, -1, -1}},
      {Answer, {-1, -1, -1, -1, -1, -1, -1}},
  };
  for (const auto& c : cases) {
    std::vector<int> kinds;
    // Result 1 comes last and is the one where the completion decides. For the others the kind
    // follows from the transfer result, and the exception's value is the last error, 5, instead of
    // 0.
    for (int result : {2, 4, 6, 7, 13, 16, 1}) {
      FakeDrive drive;
      drive.Answer({.result = result, .completion = Refusal(1, 0x0B), .lastError = 5});
      try {
        c.run(drive.Nvme());
      } catch (const NVMeCmdException& e) {
        // Kinds are added only when something is thrown, so a call that wrongly succeeds makes the
        // list too short.
        kinds.push_back(e.kind);
        EXPECT_EQ(e.value, result == 1 ? 0u : 5u);
      }
    }
    EXPECT_EQ(kinds, c.kinds) << "case " << &c - cases;
  }
}

// Data that came with an error is an answer; a buffer that nobody touched is none.
TEST(NVMeCommands, ControllerDataWithAnError) {
  Bytes data(4096);
  data[4] = 'S';
  FakeDrive drive;
  drive.Answer({.data = data, .completion = Refusal(0, 2)});
  drive.Answer({.completion = Refusal(0, 2)});
  NVMeIdentifyDevice device(drive.Nvme());
  device.IdentifyController();
  EXPECT_EQ(KindThrown([&] { device.IdentifyController(); }), 1);
  // The serial number starts at byte 4 and ends at the first zero. It still holds the first answer
  // after the second call has failed.
  EXPECT_EQ(device.controller.SerialNumber, "S");
}

TEST(NVMeCommands, SelfTestLog) {
  Bytes log(4096, 0xEE);
  log[0] = 1;
  log[1] = 40;
  FakeDrive drive;
  drive.Answer({.data = log});
  drive.Answer({.completion = Refusal(0, 2)});
  NVMeGetLogPage page(drive.Nvme());
  NVMeSelfTestInfo info;
  page.GetDeviceSelfTestInfo(info);
  EXPECT_EQ(info.currentCompletion, 40);
  // This is the last byte of the last result: 4 + 19 * 28 + 27 = 563.
  EXPECT_EQ(info.results[19].bytes[27], 0xEE);
  EXPECT_EQ(KindThrown([&] { page.GetDeviceSelfTestInfo(info); }), 1);
  // A refused read leaves the caller's structure as it was.
  EXPECT_EQ(info.currentCompletion, 40);
}

}  // namespace
