// The portable SATA drive: passwords, secure area, bridge.

#include "drives.h"
#include "mac/drives/firmware.h"
#include "mac/drives/proof.h"

namespace mac::drives {
namespace {

const Bytes kPassword = Text("correct horse", 32), kOther = Text("battery staple", 32);

// What a request must carry as proof: on `log` drives a digest with the drive's salts.
Bytes Proof(TestDrive& drive, const Bytes& password) {
  const Bytes salts = drive.ReadLog(0xD7);
  if (salts.empty()) return password;
  return Sha256(Sha256(password + Part(salts, 48, 64)) + Part(salts, 0, 32));
}

std::uint8_t Mode(TestDrive& drive) { return drive.ReadLog(0xC8).at(0); }

class Protocol : public testing::TestWithParam<const char*> {
 protected:
  bool Legacy() const { return GetParam() == std::string("protocol=legacy"); }
  TestDrive drive_{"usb-sata", {GetParam()}};

  std::uint8_t Unlock(const Bytes& password) {
    return drive_.WriteLog(0xC6, Page({{Legacy() ? 0u : 32u, Proof(drive_, password)}}));
  }
};
INSTANTIATE_TEST_SUITE_P(, Protocol, testing::Values("protocol=legacy", "protocol=log"),
                         [](const auto& info) { return std::string(info.param).substr(9); });

// The whole security of portable drives hangs on this.
TEST_P(Protocol, OnlyLossOfPowerLocks) {
  ASSERT_EQ(drive_.WriteLog(0xC0, Page({{0, {0x02}}, {272, kPassword}})), 0);
  EXPECT_EQ(Mode(drive_), 3);
  drive_.Relink();
  EXPECT_EQ(Mode(drive_), 3);

  drive_.Unplug();
  EXPECT_EQ(Mode(drive_), 4);
  Bytes sector(512);
  EXPECT_EQ(drive_.Ata({false, 0, 1, 0, 0, 0xC8}, 2, sector), 0x04);
  EXPECT_EQ(Unlock(kOther), 0x04);
  EXPECT_EQ(Unlock(kPassword), 0);
  EXPECT_EQ(drive_.Ata({false, 0, 1, 0, 0, 0xC8}, 2, sector), 0);
  drive_.Relink();
  EXPECT_EQ(Mode(drive_), 3);
}

TEST_P(Protocol, ChangesNothingWithoutProof) {
  const std::uint8_t change = Legacy() ? 1 : 5, remove = Legacy() ? 2 : 6, name = Legacy() ? 4 : 9;
  const auto Change = [&](const Bytes& old, const Bytes& password) {
    return drive_.WriteLog(0xC1, Page({{0, {change}}, {16, Proof(drive_, old)}, {48, password}}));
  };
  EXPECT_EQ(drive_.WriteLog(0xC0, Page({{0, {0x02}}})), 0x04) << "32 zero bytes are no password";
  ASSERT_EQ(drive_.WriteLog(0xC0, Page({{0, {0x02}}, {272, kPassword}})), 0);
  EXPECT_EQ(drive_.WriteLog(0xC0, Page({{0, {0x02}}, {272, kOther}})), 0x04);
  EXPECT_EQ(Change(kOther, kOther), 0x04);
  EXPECT_EQ(Change(kPassword, Bytes(32)), 0x04);
  EXPECT_EQ(Change(kPassword, kOther), 0);
  EXPECT_EQ(drive_.WriteLog(0xC1, Page({{0, {name}}, {16, Text("Mine")}})), 0x04);
  EXPECT_EQ(
      drive_.WriteLog(0xC1, Page({{0, {name}}, {16, Text("Mine")}, {336, Proof(drive_, kOther)}})),
      0);
  EXPECT_EQ(drive_.WriteLog(0xC1, Page({{0, {remove}}, {16, Proof(drive_, kPassword)}})), 0x04);
  EXPECT_EQ(drive_.WriteLog(0xC1, Page({{0, {remove}}, {16, Proof(drive_, kOther)}})), 0);
  EXPECT_EQ(Mode(drive_), 2);
  EXPECT_EQ(Part(drive_.ReadLog(0xC0), 16, 21), Text("Mine", 5));
}

TEST(UsbSata, FactoryResetTakesItsKeyOnce) {
  TestDrive drive("usb-sata", {"mode=4", "password=secret"});
  const std::string serial = drive.Do("drive")["options"]["serial"].asString();
  const Bytes key = Page({{0, {0x02}}, {16, Text(serial)}, {64, Part(drive.ReadLog(0xD4), 0, 8)}});
  Bytes foreign = key;
  foreign[16] ^= 1;
  EXPECT_EQ(drive.WriteLog(0xC7, foreign), 0x04);
  EXPECT_EQ(drive.WriteLog(0xC7, key), 0);
  EXPECT_EQ(Mode(drive), 1);
  EXPECT_EQ(drive.WriteLog(0xC7, key), 0x04);
}

Bytes Begin(std::uint8_t megabytes, std::uint8_t write) {
  return Page({{0, {1}}, {16, {megabytes}}, {32, {write}}});
}
const Bytes kVersion = {'V', 0, 0, 0, 7, 1, 2, 'V'};

TEST(UsbSata, SecureAreaIsWrittenInOrderAndShownWhenLocked) {
  TestDrive drive("usb-sata", {"mode=2"});
  const auto Chunk = [&](std::uint8_t fill, bool fresh = true) {
    static Bytes challenge;
    if (fresh) challenge = Part(drive.ReadLog(0xDA), 0, 32);
    return drive.WriteLog(0xCB, Bytes(32768, fill) + Page({{0, AreaDigest(challenge)}}));
  };
  EXPECT_EQ(Chunk(1), 0x04) << "no write is open";
  ASSERT_EQ(drive.WriteLog(0xC2, Begin(1, 1)), 0);
  ASSERT_EQ(Chunk(9), 0);
  EXPECT_EQ(Chunk(9, false), 0x04) << "a challenge serves one chunk";
  EXPECT_EQ(drive.WriteLog(0xC2, Page({{0, {2}}})), 0x04) << "not complete";
  ASSERT_EQ(drive.WriteLog(0xC2, Begin(1, 1)), 0) << "after an abandoned write";
  for (int i = 0; i < 32; ++i) ASSERT_EQ(Chunk(i), 0);
  EXPECT_EQ(Chunk(32), 0x04) << "beyond the size";
  ASSERT_EQ(drive.WriteLog(0xC2, Page({{0, {2}}})), 0);

  EXPECT_EQ(drive.WriteLog(0xC2, Begin(2, 0)), 0x04) << "read-back of another size";
  ASSERT_EQ(drive.WriteLog(0xC2, Begin(1, 0)), 0);
  for (int i = 0; i < 32; i += 2) {
    EXPECT_EQ(drive.ReadLog(0xCB, 65536), Bytes(32768, i) + Bytes(32768, i + 1));
  }
  EXPECT_TRUE(drive.ReadLog(0xCB, 65536).empty());
  ASSERT_EQ(drive.WriteLog(0xC2, Page({{0, {2}}})), 0);

  EXPECT_EQ(drive.ReadLog(0xC8).at(4), 0);
  ASSERT_EQ(drive.WriteLog(0xC2, Page({{0, {3}}, {48, kVersion}})), 0);
  EXPECT_EQ(drive.ReadLog(0xC8).at(4), 1);
  EXPECT_EQ(Part(drive.ReadLog(0xC8), 16, 24), kVersion);

  ASSERT_EQ(drive.WriteLog(0xC0, Page({{0, {0x02}}, {272, kPassword}})), 0);
  EXPECT_EQ(drive.WriteLog(0xC2, Begin(1, 1)), 0x04) << "a password is set";
  drive.Unplug();
  EXPECT_EQ(drive.Raw(64), Bytes(512, 1));
  EXPECT_TRUE(drive.Raw(2048).empty()) << "the disk ends with the area";
}

TEST(UsbSata, LegacySecureAreaHasNoEndPage) {
  TestDrive drive("usb-sata", {"protocol=legacy"});
  const auto Send = [&](std::uint8_t features, Bytes data) {
    return drive.Ata({false, features, 1, 0, 0, 0x8E}, 1, data);
  };
  ASSERT_EQ(Send(0xC2, Page({{4, {129}}})), 0);  // 64.5 KiB
  EXPECT_EQ(Send(0xC2, Page({{12, {0, 0, 0, 7}}})), 0x04) << "not complete";
  ASSERT_EQ(Send(0xCB, Bytes(65536, 1)), 0);
  ASSERT_EQ(Send(0xCB, Bytes(65536, 2)), 0);
  ASSERT_EQ(Send(0xC2, Page({{12, {0, 0, 0, 7}}})), 0);
  EXPECT_EQ(Part(drive.ReadLog(0xC8), 16, 21), (Bytes{'V', 0, 0, 0, 7}));

  ASSERT_EQ(Send(0xC2, Page({})), 0) << "begins an empty image";
  EXPECT_EQ(drive.ReadLog(0xC8).at(4), 0);
  ASSERT_EQ(Send(0xC2, Page({})), 0);
  EXPECT_EQ(drive.ReadLog(0xC8).at(4), 1);
}

TEST(UsbSata, MorvelHasItsOwnCommandForTheArea) {
  TestDrive drive("morvel");
  const auto Send = [&](std::uint8_t features, Bytes data) {
    return drive.Ata({false, features, 1, 0, 0, 0xF7}, 1, data);
  };
  EXPECT_EQ(drive.WriteLog(0xC2, Begin(0, 1)), 0x04);
  ASSERT_EQ(Send(0x03, Begin(1, 1)), 0);
  for (int i = 0; i < 32; ++i) ASSERT_EQ(Send(0x04, Bytes(32768, i)), 0);
  ASSERT_EQ(Send(0x03, Page({{0, {2}}})), 0);
  ASSERT_EQ(Send(0x03, Page({{0, {3}}, {48, kVersion}})), 0);
  EXPECT_EQ(drive.ReadLog(0xC8).at(4), 1);
}

TEST(Bridge, NewFirmwareShowsAfterTheNextLink) {
  TestDrive drive("usb-sata");
  const auto Version = [&] {
    Bytes data(512);
    drive.Scsi({0xE4, 7, 0, 7, 0xF0, 0}, 2, data);
    return Part(data, 3, 6);
  };
  const Bytes image = MakeFirmware({2, 3, 4}, 4096);
  Bytes block = Bytes{0x00, 0x10} + image + Bytes{0x3C, static_cast<std::uint8_t>(Sum(image))};
  EXPECT_EQ(drive.Scsi({0xE3, 0, 0, 0, 0, 0}, 1, block).sense.at(12), 0x26) << "a legacy bridge's";
  block[2 + 4096] = 0x1E;
  EXPECT_EQ(drive.Scsi({0xE3, 0, 0, 0, 0, 0}, 1, block).status, 0);
  EXPECT_EQ(Version(), (Bytes{1, 0, 0}));
  Bytes none;
  EXPECT_EQ(drive.Scsi({0xE8, 0, 0, 0, 0, 0}, 0, none).status, 0) << "answers, then relinks";
  control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_EQ(Version(), (Bytes{2, 3, 4}));
}

TEST(Bridge, TellsWhatItIsAndRefusesTheRest) {
  TestDrive drive("usb-sata", {"bridgeType=0x1234"});
  for (std::size_t length : {6, 16}) {
    std::vector<std::uint8_t> block(length);
    block[0] = 0x12;
    block[4] = 96;
    Bytes data(96);
    EXPECT_EQ(drive.Scsi(block, 2, data).status, 0);
    EXPECT_EQ(Part(data, 8, 19), Text("Orvenda Por"));
    EXPECT_EQ(Little(&data[36], 2), 0x1234u);
  }
  Bytes data(512);
  EXPECT_EQ(drive.Scsi({0x25, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 2, data).sense.at(12), 0x20);
}

}  // namespace
}  // namespace mac::drives
