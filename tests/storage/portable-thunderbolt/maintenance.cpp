// Identity, firmware and reset; and which drives the plug-in serves.

#include "portable.h"
#include "tests/support/firmware_image.h"
#include "tests/support/log_records.h"

namespace {

TEST(Drive, TellsWhoItIs) {
  ThunderboltService service;
  Set({"serial=S1234567890123456789", "model=Kestan", "firmware=KES00109", "rbuf=12345678"});
  const Portable portable = service.Opened();
  EXPECT_EQ(portable->GetSerialNumber(), "S1234567890123456789");
  EXPECT_EQ(portable->GetModelNumber(), "Kestan" + std::string(34, '\0'));
  EXPECT_EQ(portable->GetFirmware(), "KES00109");
  unsigned int rbuf = 0;
  EXPECT_EQ(portable->GetRbuf(rbuf), 1);
  EXPECT_EQ(rbuf, 0x12345678u);
}

TEST(Drive, UnreadableStateIsAFailure) {
  ThunderboltService service;
  for (const char* skip : {"skip=0", "skip=1"}) {
    Macctl("fault drive.nvme " + kDrive + " type=1 code=0x82 " + skip);
    EXPECT_EQ(service.Object()->CheckStatus(), 2) << skip;
  }
  EXPECT_THAT(
      LogRecords(),
      testing::IsSupersetOf({"4 SILN17 SendCommand_DataIn: Status is not ok, sense key: 7",
                             "4 SILN17 CheckStatus: Failed to get current information, ret: 2",
                             "4 SILN17 CheckStatus: Failed to get master information, ret: 2"}));
}

TEST(Drive, OffersNoMoreThanItHas) {
  ThunderboltService service;
  const Portable portable = service.Opened();
  const size_t sent = SentTo(kDrive).size();
  EXPECT_EQ(portable->BeginToEnrollFingerprint(0), 2);
  EXPECT_EQ(portable->Lock("a password"), 2);
  EXPECT_EQ(portable->Revert("a PSID"), 2);
  EXPECT_EQ(portable->SecureErase(), 2);
  EXPECT_EQ(SentTo(kDrive).size(), sent);
}

TEST(Firmware, IsInUseAfterARelink) {
  ThunderboltService service;
  const Bytes image = FirmwareImage("KES00102", 100000);

  const Portable portable = service.Opened();
  EXPECT_EQ(portable->FirmwareImageCommit(), 2) << "nothing sent yet";
  constexpr size_t kChunk = 32768;
  for (size_t at = 0; at < image.size(); at += kChunk) {
    Bytes chunk(image.begin() + at, image.begin() + std::min(at + kChunk, image.size()));
    ASSERT_EQ(portable->FirmwareImageDownload(chunk, at), 1);
  }
  EXPECT_EQ(portable->FirmwareImageCommit(), 1);
  EXPECT_EQ(portable->Relink(), 1);
  control::AdvanceClock(std::chrono::seconds(3));
  EXPECT_EQ(service.Opened()->GetFirmware(), "KES00102");
}

TEST(FactoryReset, WithKeyNeedsTheNewestOne) {
  ThunderboltService service;
  Set({"mode=3", "password=a password"});
  const Portable portable = service.Opened();
  unsigned long long old = 0, key = 0;
  EXPECT_EQ(portable->GetRandomKey(old), 1);
  EXPECT_EQ(portable->GetRandomKey(key), 1);
  EXPECT_EQ(portable->FactoryReset(old), 2);
  EXPECT_EQ(portable->FactoryReset(key), 1);
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_NotSetUp);
}

TEST(FactoryReset, WithoutKey) {
  ThunderboltService service;
  Set({"mode=4", "password=a password"});
  EXPECT_EQ(service.Opened()->FactoryReset(0), 1);
  EXPECT_EQ(service.Mode(), ISIL_PortableSSD::eMode_NotSetUp);
}

}  // namespace
