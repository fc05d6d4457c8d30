// What the modelled drives don't do: odd status pages, and commands that must never be sent.

#include "portable.h"
#include "tests/support/fake_transfer.h"
#include "tests/support/log_records.h"

namespace {

constexpr uint8_t kReadBuffer = 0xE4, kIdentify = 0xEC, kSmart = 0xB0;

// A drive that answers the questions of `CheckStatus` with these pages, and takes all else.
struct Scripted {
  explicit Scripted(uint32_t revision, uint8_t mode = ISIL_PortableSSD::eMode_SecurityOff) {
    status[0] = mode;
    for (int i = 0; i < 4; ++i) status[36 + i] = static_cast<uint8_t>(revision >> 8 * i);
    drive.respond = [this](const FakeCommand& command) {
      const auto& in = reinterpret_cast<const AtaInput_H2D&>(command.block[0]);
      FakeAnswer answer;
      if (command.operation != "PIO_DataIn") return answer;
      if (in.command == kReadBuffer) answer.data = buffer;
      if (in.command == kIdentify) answer.data = Bytes(512, ' ');
      if (in.command == kSmart && in.lbaLow == 0xC8) answer.data = status;
      if (in.command == kSmart && in.lbaLow == 0xC0) answer.data = master;
      return answer;
    };
    portable.reset(new ZOR_UsbAtaWithSAT(drive.Ata(), drive.Scsi()));
  }

  FakeDrive drive;
  Bytes status = Bytes(512), master = Bytes(512), buffer = Bytes(512);
  Portable portable;
};

TEST(Status, RevisionTellsTheProtocol) {
  const struct {
    uint32_t revision;
    unsigned long long chunk;
  } cases[] = {{0x00010100, 65536}, {0x00010101, 32768}, {0x000FFFFF, 32768}, {0x00100000, 65536}};
  for (const auto& c : cases) {
    Scripted scripted(c.revision);
    EXPECT_EQ(scripted.portable->CheckStatus(), 1);
    EXPECT_EQ(scripted.portable->GetChunkSize(), c.chunk) << std::hex << c.revision;
  }
}

TEST(Status, TextsAndNumbersEndWithTheirFields) {
  Scripted scripted(0);
  scripted.master = Bytes(512, 'x');
  scripted.status[16] = 'V';
  scripted.status[20] = 5;
  EXPECT_EQ(scripted.portable->CheckStatus(), 1);
  EXPECT_EQ(scripted.portable->GetMasterUserName(), std::string(512 - 16, 'x'));
  EXPECT_EQ(scripted.portable->GetSAreaVersion(), 0u) << "a record has two marks";

  scripted.buffer[8] = 0xA0;  // "100000000"
  scripted.status[0] = ISIL_PortableSSD::eMode_Unlocked;
  EXPECT_EQ(scripted.portable->CheckStatus(), 2);
  EXPECT_EQ(scripted.portable->GetMode(), ISIL_PortableSSD::eMode_Unlocked);
}

TEST(Refused, WhatDoesNotFitIsNeverSent) {
  const std::string longest(32, 'p'), tooLong(33, 'p'), longName(129, 'n');
  Bytes image(65536), piece(65536), version(9), noVersion(4), trailer;
  const std::function<int(ISIL_PortableSSD&)> requests[] = {
      [&](auto& drive) { return drive.SetPassword(tooLong); },
      [&](auto& drive) { return drive.Unlock(tooLong); },
      [&](auto& drive) { return drive.DeletePassword(tooLong); },
      [&](auto& drive) { return drive.ChangePassword(tooLong, longest); },
      [&](auto& drive) { return drive.ChangePassword(longest, tooLong); },
      [&](auto& drive) { return drive.SetMasterUserName(longName, longest); },
      [&](auto& drive) { return drive.SetMasterUserNameWithoutPassword(longName); },
      [&](auto& drive) { return drive.WriteBridgeFirmware(image); },
      [&](auto& drive) { return drive.FirmwareImageDownload(piece, 32 << 20); },
      [&](auto& drive) {
        return drive.ShadowAreaFinish(drive.GetChunkSize() == 32768 ? version : noVersion, trailer);
      },
  };
  for (uint32_t revision : {0x00010100, 0x00010101}) {
    Scripted scripted(revision);
    scripted.portable->CheckStatus();
    for (const auto& request : requests) {
      scripted.drive.commands.clear();
      EXPECT_EQ(request(*scripted.portable), 2) << &request - requests;
      for (const FakeCommand& sent : scripted.drive.commands) {
        EXPECT_EQ(sent.operation, "PIO_DataIn") << &request - requests << ": salts may be read";
      }
    }
  }
}

TEST(Refused, ByTheDriveIsNoFailureToLog) {
  const ServiceOn mac({});
  Scripted scripted(0x00010101);
  scripted.portable->CheckStatus();
  const auto answer = [&](uint8_t status, uint8_t error) {
    FakeAnswer refusal;
    refusal.registers.status = status;
    refusal.registers.error = error;
    scripted.drive.Answer({.data = Bytes(512, 1)});  // the salts
    scripted.drive.Answer(refusal);
  };
  answer(0x41, AtaOutput_D2H::ABRT);
  EXPECT_EQ(scripted.portable->Unlock("wrong"), 2);
  answer(0xC0, 0);
  EXPECT_EQ(scripted.portable->Unlock("right"), 6);
  scripted.drive.Answer({.result = SILC_NOT_SENT});
  EXPECT_EQ(scripted.portable->Unlock("right"), 7);
  EXPECT_THAT(LogRecords(),
              testing::ElementsAre(
                  "4 ZORCommands _CheckFisAndThrow: Device aborted. STATUS[0x41], ERROR[0x4]",
                  "4 ZORCommands _CheckFisAndThrow: Device busy. STATUS[0xc0], ERROR[0x0]",
                  "4 SILU17 Unlock: Command exception, err: 12",
                  "4 ZORCommands DoSmartReadLogSector: PIO DataIn Failed, ZOR error[3]",
                  "4 SILU17 GetHashedPassword: Command exception, err: 3",
                  "4 SILU17 Unlock: Failed to get hash"));
}

}  // namespace
