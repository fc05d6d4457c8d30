// What the objects send, and what they make of answers that no modelled drive gives.

#include <gmock/gmock.h>

#include <cstdlib>
#include <cstring>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "Dev/ZOR/DeviceObjects/cards.h"
#include "Dev/ZOR/DeviceObjects/nvme_firmware_update.h"
#include "Dev/ZOR/DeviceObjects/nvme_identity.h"
#include "Dev/ZOR/DeviceObjects/nvme_smart_info.h"
#include "Dev/ZOR/ZORCommands/inbox_nvme.h"
#include "mac/control/control.h"
#include "tests/storage/commands/expect.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr wchar_t kModule[] = L"TEST";
Owned<INVMeXfer> Native(FakeDrive& drive) { return Owned<INVMeXfer>(drive.Nvme()); }
Owned<ISNTXfer> Translated(FakeDrive& drive) { return Owned<ISNTXfer>(drive.Snt()); }

enum Opcode { IDENTIFY = 0x06, COMMIT = 0x10, DOWNLOAD = 0x11, VENDOR = 0xC0 };

void Put(Bytes& data, size_t at, const std::string& text) {
  std::copy(text.begin(), text.end(), data.begin() + static_cast<long>(at));
}

// ---- Identity ----

// The data phases of the maker's commands when the drive refuses some of them, by their place.
std::vector<std::string> VendorCommands(const std::vector<int>& refused, int result,
                                        const char* text) {
  std::vector<std::string> sent;
  FakeDrive drive;
  drive.respond = [&](const FakeCommand& command) {
    if (command.block[0] != VENDOR) return FakeAnswer{};
    sent.push_back(command.operation.substr(13));
    const bool isRefused = std::count(refused.begin(), refused.end(), sent.size()) != 0;
    return FakeAnswer{.data = {0, 1, 2, 0x3A},
                      .completion = isRefused ? Refusal(0, 2) : INVMeXfer::NVMeCQE()};
  };
  ZORDevInfoNVMe info(kModule, Native(drive));
  EXPECT_EQ(info.Execute(), result);
  EXPECT_STREQ(info.GetRB(), text);
  return sent;
}

TEST(NvmeIdentity, VendorModeIsClosedAgain) {
  const auto whole = ElementsAre("DataOut", "DataIn", "DataOut");
  EXPECT_THAT(VendorCommands({}, DEV_OK, "023100001"), whole);
  EXPECT_THAT(VendorCommands({2}, DEV_FAILED, nullptr), whole);
  EXPECT_THAT(VendorCommands({2, 3}, DEV_FAILED, nullptr), whole);
  EXPECT_THAT(VendorCommands({1}, DEV_FAILED, nullptr), ElementsAre("DataOut"));
  setenv("MAC_EXECUTABLE", "/usr/bin/true", 1);  // an installation without keys
  EXPECT_THAT(VendorCommands({}, DEV_FAILED, nullptr), IsEmpty());
}

TEST(NvmeIdentity, ImpossibleSectorSizeIsNone) {
  FakeDrive drive;
  drive.respond = [](const FakeCommand&) {
    FakeAnswer answer{.data = Bytes(4096)};
    answer.data[130] = 64;  // as a power of two
    return answer;
  };
  SILUDevInfoNVMe card(kModule, Native(drive));
  ZORUsbNVMeDevInfoSNTVU portable(kModule, Owned<IScsiXfer>(drive.Scsi()));
  for (ISILDevInfo* info :
       {static_cast<ISILDevInfo*>(&card), static_cast<ISILDevInfo*>(&portable)}) {
    EXPECT_EQ(info->Execute(), DEV_OK);
    EXPECT_EQ(info->GetSectorSize(), 0);
  }
}

// A drive for which the system has no service. It answers SCSI.
FakeAnswer ScsiDisk(const FakeCommand& command, int activeSlot, int slots) {
  FakeAnswer answer{.data = Bytes(command.length)};
  if (command.operation == "InboxGetFWInfo") {
    answer.data[0] = static_cast<unsigned char>(activeSlot);
    answer.data[1] = static_cast<unsigned char>(slots);
    Put(answer.data, 2, "REV00001REV00002REV00003");
  } else if (command.block[0] == 0x25) {  // capacity
    Put(answer.data, 0, std::string("\xFF\xFF\xFF\xFF\0\0\x02\0", 8));
  } else if (command.block[1] == 1) {  // serial number
    Put(answer.data, 0, std::string("\0\x80\0\x04SN42", 8));
  } else {
    Put(answer.data, 16, "Model           REV0");
  }
  return answer;
}

TEST(NvmeIdentity, AskedByScsiWithoutTheSystemsService) {
  const struct {
    int activeSlot, slots;
    const char* revision;
  } cases[] = {{2, 2, "REV00002"}, {0, 2, "REV0"}, {3, 2, "REV0"}, {9, 255, "REV0"}};
  for (const auto& c : cases) {
    FakeDrive drive;
    drive.path = "entry_id:1,smart_if_id:0,";
    drive.respond = [&](const FakeCommand& command) {
      return ScsiDisk(command, c.activeSlot, c.slots);
    };
    ZORDevInfoSNTMac info(kModule, Translated(drive));
    EXPECT_EQ(info.Execute(), DEV_OK);
    EXPECT_STREQ(info.GetMN(), "Model");
    EXPECT_STREQ(info.GetSN(), "SN42");
    EXPECT_STREQ(info.GetFR(), c.revision);
    EXPECT_EQ(info.GetMaxLba(), 0xFFFFFFFF);
    EXPECT_EQ(info.GetSectorSize(), 512);
  }
}

TEST(NvmeIdentity, UnreadablePathIsNotAskedByScsi) {
  FakeDrive drive;
  drive.path = "smart_if_id:none";
  EXPECT_EQ(ZORDevInfoSNTMac(kModule, Translated(drive)).Execute(), DEV_STD_EXCEPTION);
  EXPECT_THAT(drive.commands, IsEmpty());
}

// ---- Health ----

TEST(NvmeHealth, RowsByVersionAndFamily) {
  for (const unsigned char minorVersion : {1, 2}) {
    FakeDrive drive;
    drive.respond = [&](const FakeCommand& command) {
      if (command.block[0] != IDENTIFY) return FakeAnswer{.data = Bytes(512, 99)};
      FakeAnswer answer{.data = Bytes(4096)};
      answer.data[82] = 1;
      answer.data[81] = minorVersion;
      return answer;
    };
    ZORDevSmartNVMe internal(kModule, Native(drive));
    SILUDevSmartNVMe card(kModule, Native(drive));
    EXPECT_EQ(internal.Execute(), DEV_OK);
    EXPECT_EQ(card.Execute(), DEV_OK);
    EXPECT_EQ(internal.GetSmartCount(), minorVersion == 1 ? 15 : 25);
    EXPECT_EQ(card.GetSmartCount(), internal.GetSmartCount());
    EXPECT_THAT(internal.GetSmartDataBuf(), testing::HasSubstr("Average EC"));
    EXPECT_THAT(card.GetSmartDataBuf(), testing::Not(testing::HasSubstr("Average EC")));
  }
}

TEST(NvmeHealth, ScsiTellsTheTemperatureWithoutTheSystemsService) {
  for (const bool hasPage : {true, false}) {
    FakeDrive drive;
    drive.path = "smart_if_id:0";
    drive.respond = [&](const FakeCommand& command) {
      if (command.block[0] != 0x4D) return ScsiDisk(command, 1, 1);
      FakeAnswer answer{.data = Bytes(command.length)};
      answer.data[5] = hasPage ? 0x0D : 0;
      answer.data[9] = 44;
      return answer;
    };
    ZORDevSmartSNTMac smart(kModule, Translated(drive));
    EXPECT_EQ(smart.Execute(), DEV_OK);
    EXPECT_EQ(smart.GetTemperatureCelsius(), hasPage ? 44 : 0);
    EXPECT_EQ(smart.GetSmartCount(), 0);
    EXPECT_STREQ(smart.GetSmartDataBuf(), "");
  }
}

// ---- Proof of being genuine ----

// What is sent of a challenge of this size; the answer is checked.
template <class Proof, class Transfer>
size_t SentOf(size_t challenge, Transfer transferTo) {
  FakeDrive drive;
  drive.respond = [](const FakeCommand&) { return FakeAnswer{.data = Bytes(512, 9)}; };
  Proof proof(kModule, transferTo(drive));
  proof.SetPayload(Bytes(challenge, 7));
  const bool done = proof.Execute() == DEV_OK;
  EXPECT_EQ(proof.GetPayload(), done ? Bytes(512, 9) : Bytes(challenge, 7));
  return drive.commands.empty() ? 0 : drive.commands[0].data.size();
}

TEST(NvmeAuthentication, ShortChallengesAreNotFilledWithStrayBytes) {
  EXPECT_EQ(SentOf<ZORDevSSDAuthNVMe>(0, Translated), 0);
  EXPECT_EQ(SentOf<ZORDevSSDAuthNVMe>(511, Translated), 0);
  EXPECT_EQ(SentOf<ZORDevSSDAuthNVMe>(600, Translated), 512);
  EXPECT_EQ(SentOf<ZORDevSSDAuthNVMeIOCTL>(36, Native), 36);
}

TEST(NvmeAuthentication, RefusedAnswerIsNone) {
  FakeDrive drive;
  drive.Answer({});
  drive.Answer({.data = Bytes(512, 9), .completion = Refusal(0, 2)});
  SILUDevSSDAuthNVMe proof(kModule, Native(drive));
  proof.SetPayload(Bytes(512, 7));
  EXPECT_EQ(proof.Execute(), DEV_FAILED);
  EXPECT_EQ(proof.GetPayload(), Bytes(512));
}

// ---- Firmware ----

// A drive that takes firmware, and what it was sent: "4096@0 1808@4096 use 9".
struct FirmwareDrive : FakeDrive {
  explicit FirmwareDrive(int minorVersion, int granularity = 0) {
    respond = [=](const FakeCommand& command) {
      FakeAnswer answer;
      const ByteView block(command.block);
      if (command.operation == "InboxDownloadFW") {
        Piece(command, block.Little64(0));
      } else if (command.operation == "InboxActivateFW") {
        sent += "use " + std::to_string(block[0]);
      } else if (command.length == 4096 && command.data.empty()) {
        answer.data.resize(4096);
        answer.data[82] = 1;
        answer.data[81] = static_cast<unsigned char>(minorVersion);
        answer.data[319] = static_cast<unsigned char>(granularity);
      } else if (block[0] == DOWNLOAD) {
        EXPECT_EQ(block.Little32(40), command.length / 4 - 1);
        Piece(command, 4 * block.Little32(44));
      } else if (block[0] == COMMIT) {
        sent += "use " + std::to_string(block.Little32(40));
        answer.completion = committed;
      }
      return answer;
    };
  }
  void Piece(const FakeCommand& command, uint64_t offset) {
    sent += std::to_string(command.length) + "@" + std::to_string(offset) + " ";
    received.insert(received.end(), command.data.begin(), command.data.end());
  }

  INVMeXfer::NVMeCQE committed;
  std::string sent;
  Bytes received;
};

using MakeUpdate = ISILDevFWUpdate* (*)(FakeDrive&);
constexpr MakeUpdate kNative = [](FakeDrive& drive) -> ISILDevFWUpdate* {
  return new ZORDevFWUpdateNVMe(kModule, Native(drive));
};
constexpr MakeUpdate kInbox = [](FakeDrive& drive) -> ISILDevFWUpdate* {
  return new ZORDevFWUpdateInbox(kModule, Translated(drive));
};
constexpr MakeUpdate kCard = [](FakeDrive& drive) -> ISILDevFWUpdate* {
  return new SILUDevFWUpdateNVMe(kModule, Native(drive));
};

TEST(NvmeFirmwareUpdate, PiecesAndActivation) {
  constexpr bool kNeedsReset = true;
  const struct {
    MakeUpdate make;
    int minorVersion, granularity;
    bool answer;
    size_t size;
    int result;
    const char* sent;
  } cases[] = {
      {kNative, 2, 2, kNeedsReset, 10000, DEV_OK, "4096@0 4096@4096 1808@8192 use 9"},
      {kNative, 2, 2, !kNeedsReset, 4096, DEV_STATUS_NOT_GOOD, "4096@0 use 9"},
      {kNative, 3, 2, !kNeedsReset, 10000, DEV_OK, "8192@0 1808@8192 use 9"},
      {kNative, 3, 2, kNeedsReset, 0, DEV_STATUS_NOT_GOOD, "use 9"},
      {kInbox, 3, 0, false, 40000, DEV_OK, "16384@0 16384@16384 7232@32768 use 1"},
      {kInbox, 3, 1, false, 8192, DEV_OK, "4096@0 4096@4096 use 1"},
      {kCard, 2, 0, !kNeedsReset, 10000, DEV_OK, "4096@0 4096@4096 4096@8192 use 25"},
      {kCard, 4, 0, kNeedsReset, 4096, DEV_FAILED, "4096@0 use 25"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.sent);
    FirmwareDrive drive(c.minorVersion, c.granularity);
    if (c.answer == kNeedsReset) drive.committed = Refusal(1, 0x0B);
    Bytes image(c.size, 7);
    const Owned<ISILDevFWUpdate> update(c.make(drive));
    update->SetFWFileBuffer(image.data());
    update->SetFWFileSize(static_cast<unsigned>(c.size));
    EXPECT_EQ(update->Execute(), c.result);
    EXPECT_EQ(drive.sent, c.sent);
    image.resize(drive.received.size());
    EXPECT_EQ(drive.received, image) << "zeros behind the image";
  }
}

// What a transfer answers to the first piece, and what the update then says.
TEST(NvmeFirmwareUpdate, Results) {
  const Bytes image(4096);
  const struct {
    int transfer, native, inbox;
  } cases[] = {{4, 5, 5}, {5, 6, 6}, {6, 13, 13}, {7, 12, 12}, {13, 11, 6}, {16, 14, 14}};
  for (const auto& c : cases) {
    for (const auto& [make, result] :
         {std::pair(kNative, c.native), {kInbox, c.inbox}, {kCard, 6}}) {
      FakeDrive drive;
      drive.Answer({});
      drive.Answer({.result = c.transfer});
      const Owned<ISILDevFWUpdate> update(make(drive));
      update->SetFWFileBuffer(image.data());
      update->SetFWFileSize(4096);
      EXPECT_EQ(update->Execute(), result) << c.transfer;
    }
  }
}

TEST(NvmeFirmwareUpdate, OnlyWholeImagesAreSent) {
  const Bytes image(4098);
  for (const MakeUpdate make : {kNative, kInbox, kCard}) {
    FakeDrive drive;
    const Owned<ISILDevFWUpdate> update(make(drive));
    update->SetFWFileSize(4096);
    EXPECT_EQ(update->Execute(), DEV_FAILED) << "no image";
    update->SetFWFileBuffer(image.data());
    update->SetFWFileSize(4098);
    EXPECT_EQ(update->Execute(), DEV_FAILED);
    EXPECT_THAT(drive.commands, IsEmpty());
  }
}

// ---- Questions to the system's driver ----

TEST(InboxQuestions, HostMemoryBufferAndFailures) {
  FakeDrive drive;
  NVMeInboxQueryProperty inbox(drive.Snt());
  for (const size_t set : {15, 16}) {
    Bytes feature(4096);
    feature[set] = 1;
    drive.Answer({.data = feature});
    EXPECT_EQ(inbox.GetFeatureHMB().isEnabled, set == 15);
  }
  drive.Answer({});
  EXPECT_EQ(inbox.GetSmartHealthInfo(true).size(), 25);
  drive.Answer({.result = SILC_STATUS_NOT_GOOD});
  EXPECT_EQ(KindThrown([&] { inbox.GetIdentifyNamespace(5); }), NVMeCmdException::OTHER);
  EXPECT_EQ(drive.commands.back().timeout, 5) << "the namespace";
}

// ---- Cards ----

TEST(Cards, HealthRecord) {
  const mac::control::TestMachine machine;
  mac::control::SetClockSpeed(20);  // each card gets its time to settle
  const std::string maker = "Orvenda ";
  const product::CardModel dated = product::kDatedCards[0];
  const struct {
    char code, patch;
    uint32_t date, isUsed, wear;
    std::string model;
    const char* firmware;
    int mode;
  } cases[] = {
      {'J', '3', 0, 0, 7500, product::IdentityOf("sd-card").model, "Patch_03", 0},
      {'J', 'z', 0, 5, 7501, product::IdentityOf("sd-card").model, "Patch_0z", 3},
      {dated.code, '3', 0x20220315, 0, 301, maker + dated.name, "V0315A00", 2},
      {dated.code, '3', 0x20240202, 5, 300, maker + dated.name, "X0227A00", 1},
      {'?', '!', 0, 0, 0, maker + "SD Card", "N/A", 0},
  };
  for (const auto& c : cases) {
    Bytes record(512);
    const auto put = [&](size_t at, uint32_t word) { std::memcpy(&record[at], &word, 4); };
    put(12, c.date);
    put(16, c.isUsed);
    put(20, c.wear);
    record[71] = static_cast<unsigned char>(c.patch);
    record[76] = static_cast<unsigned char>(c.code);
    FakeDrive drive;
    drive.respond = [&](const FakeCommand&) { return FakeAnswer{.data = record}; };
    DevIndex index;
    index.interfaceType = DeviceInterface::SD_CARD_USB_READER;
    ZORDevInfoSDCAndUFD info(kModule, Owned<IGenericXfer>(drive.RawDisk()), index);
    ASSERT_EQ(info.Execute(), DEV_OK);
    EXPECT_EQ(info.GetMN(), c.model);
    EXPECT_STREQ(info.GetFR(), c.firmware);
    EXPECT_EQ(info.GetCurrentSataMode(), c.mode) << c.code << " " << c.wear;
  }
}

// Whatever the card answers, it is taken out of health mode and closed.
TEST(Cards, AreLeftAsTheyWere) {
  const auto operations = [](FakeDrive& drive) {
    std::vector<std::string> names;
    for (const FakeCommand& command : drive.commands) names.push_back(command.operation);
    return names;
  };
  FakeDrive drive;
  drive.respond = [](const FakeCommand& command) {
    return FakeAnswer{.result = command.operation == "ExitHealthMode" ? SILC_OK : SILC_FAILED};
  };
  ZORDevInfoSDCAndUFD info(kModule, Owned<IGenericXfer>(drive.RawDisk()), DevIndex());
  EXPECT_EQ(info.Execute(), DEV_NO_DATA);
  EXPECT_THAT(operations(drive), ElementsAre("EnterHealthModeAndCheckSign", "ExitHealthMode"));
  EXPECT_EQ(drive.open, 0);

  drive.commands.clear();
  ZORDevAuthSDCAndUFD proof(kModule, Owned<IGenericXfer>(drive.RawDisk()));
  proof.SetPayload(Bytes(63));
  EXPECT_EQ(proof.Execute(), DEV_NO_DATA);
  EXPECT_THAT(drive.commands, IsEmpty());
  proof.SetPayload(Bytes(64));
  EXPECT_EQ(proof.Execute(), DEV_NO_DATA);
  EXPECT_THAT(operations(drive), ElementsAre("EnterHealthMode", "ExitHealthMode"));
  EXPECT_EQ(drive.open, 0);
}

TEST(Cards, PulledOnTheWayIsAFailure) {
  FakeDrive drive;
  drive.respond = [](const FakeCommand& command) {
    return FakeAnswer{.result = command.operation == "ExitHealthMode" ? SILC_FAILED : SILC_OK};
  };
  ZORDevInfoSDCAndUFD info(kModule, Owned<IGenericXfer>(drive.RawDisk()), DevIndex());
  EXPECT_EQ(info.Execute(), DEV_NO_DATA);
  ZORDevAuthSDCAndUFD proof(kModule, Owned<IGenericXfer>(drive.RawDisk()));
  proof.SetPayload(Bytes(64));
  EXPECT_EQ(proof.Execute(), DEV_NO_DATA);
}

TEST(Cards, ModelOfAFlashDrive) {
  const std::pair<const char*, const char*> cases[] = {{"Flash Drive_Tovan", "Flash Drive Tovan"},
                                                       {"xx DRIVE TOVAN", "UFD"},
                                                       {"The Belaro", "Belaro&trade;"},
                                                       {"", "UFD"}};
  for (const auto& [product, model] : cases) EXPECT_EQ(Card::_getModelName(product), model);
}

}  // namespace
