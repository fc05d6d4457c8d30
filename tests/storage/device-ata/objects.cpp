// What travels to an ATA drive, and what its answers mean. The drive here answers from a script.

#include <gmock/gmock.h>

#include "Dev/Foun/installation.h"
#include "Dev/ZOR/DeviceObjects/ata_firmware_update.h"
#include "Dev/ZOR/DeviceObjects/ata_orders.h"
#include "Dev/ZOR/DeviceObjects/ata_self_test.h"
#include "Dev/ZOR/DeviceObjects/ata_smart_info.h"
#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "tests/support/fake_transfer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr wchar_t kModule[] = L"TEST";
Owned<IAtaXfer> Transfer(FakeDrive& drive) { return Owned<IAtaXfer>(drive.Ata()); }

FakeAnswer Aborted() {
  FakeAnswer answer;
  answer.registers.status = 0x51;
  answer.registers.error = AtaOutput_D2H::ABRT;
  return answer;
}

// ---- SMART ----

struct Attribute {
  int id, threshold, current;
  uint64_t raw;
};

// A drive with these attributes; a row of zeros is an unused entry.
class SmartDrive : public IATASmartDevice {
 public:
  explicit SmartDrive(std::vector<Attribute> attributes) : attributes_(std::move(attributes)) {}
  void Release() override { delete this; }
  void GetSmartData(ATA_SMART_READ_DATA_SEC& data, ATA_SMART_THRESHOLD_SEC& limits) override {
    uint8_t* entry = data.bytes + 2;
    uint8_t* limit = limits.bytes + 2;
    for (const Attribute& a : attributes_) {
      limit[0] = entry[0] = static_cast<uint8_t>(a.id);
      limit[1] = static_cast<uint8_t>(a.threshold);
      entry[3] = entry[4] = static_cast<uint8_t>(a.current);
      for (int i = 0; i < 6; ++i) entry[5 + i] = static_cast<uint8_t>(a.raw >> 8 * i);
      entry += 12;
      limit += 12;
    }
    uint8_t sum = 0;
    for (const uint8_t byte : data.bytes) sum = static_cast<uint8_t>(sum + byte);
    data.bytes[511] = static_cast<uint8_t>(-sum);
  }

 private:
  std::vector<Attribute> attributes_;
};

std::string Cell(ISILDevSMARTInfo& info, int row, int column, unsigned char size = 100) {
  char text[100] = "untouched";
  info.GetSmartStr(static_cast<char>(row), static_cast<char>(column), text, size);
  return text;
}

TEST(AtaSmartInfo, Grades) {
  const struct {
    Attribute attribute;
    const char* status;
    int health, wear;
  } cases[] = {
      {{179, 0, 4, 0}, "CRITICAL", 1, 0},   {{179, 0, 5, 0}, "FAIR", 2, 0},
      {{179, 0, 19, 0}, "FAIR", 2, 0},      {{179, 99, 20, 0}, "OK", 3, 0},
      {{241, 0, 23, 0}, "CRITICAL", 0, 1},  {{241, 0, 24, 0}, "FAIR", 0, 2},
      {{241, 0, 33, 0}, "FAIR", 0, 2},      {{241, 0, 34, 0}, "OK", 0, 3},
      {{187, 0, 100, 1}, "CRITICAL", 0, 0}, {{195, 99, 1, 0}, "OK", 0, 0},
      {{5, 10, 10, 9}, "OK", 0, 0},         {{5, 11, 10, 0}, "CRITICAL", 0, 0},
  };
  for (const auto& c : cases) {
    ZORDevSmartInfoAta info(kModule, Owned<IATASmartDevice>(new SmartDrive({c.attribute})));
    ASSERT_EQ(info.Execute(), DEV_OK);
    EXPECT_EQ(Cell(info, 0, 6), c.status) << c.attribute.id << " " << c.attribute.current;
    EXPECT_EQ(info.GetHealthStatus(), c.health) << c.attribute.current;
    EXPECT_EQ(info.GetTBWStatus(), c.wear) << c.attribute.current;
    EXPECT_EQ(info.GetTemperatureCelsius(), 65535);
  }
}

TEST(AtaSmartInfo, Table) {
  ZORDevSmartInfoAta info(
      kModule,
      Owned<IATASmartDevice>(new SmartDrive({{9, 1, 98, 0xA98765432100}, {}, {179, 10, 100, 0}})));
  ASSERT_EQ(info.Execute(), DEV_OK);
  ASSERT_EQ(info.GetSmartCount(), 2u);
  std::vector<std::string> cells;
  for (int column = 0; column < info.GetSmartTypeCount(); ++column) {
    cells.push_back(std::string(info.GetHeader(static_cast<char>(column))) + ": " +
                    Cell(info, 0, column));
  }
  EXPECT_THAT(cells,
              ElementsAre("ID: 9", "Description: Power-on Hours", "Threshold: 1",
                          "Current Value: 98", "Worst Value: 98", "Raw Data: 186398984577280",
                          "Status: OK", "Critical Param: false"));
  EXPECT_EQ(Cell(info, 1, 7), "true");
  EXPECT_EQ(std::string(info.GetSmartDataBuf()).substr(0, 46),
            R"({"":{"Critical Param":"false","Current Value":)");
  EXPECT_THAT(info.GetSmartDataBuf(), testing::HasSubstr("\"}\n,\"\":{"));

  EXPECT_EQ(Cell(info, 0, 1, 6), "Power");
  EXPECT_EQ(Cell(info, 0, 1, 1), "");
  for (const auto& [row, column, size] :
       {std::tuple(2, 0, 9), {-1, 0, 9}, {0, 8, 9}, {0, -1, 9}, {0, 0, 0}}) {
    EXPECT_EQ(Cell(info, row, column, static_cast<unsigned char>(size)), "untouched");
  }
  EXPECT_EQ(info.GetHeader(8), nullptr);
}

// ---- Self-test log ----

TEST(AtaSelfTest, LogIsReadBackwards) {
  Bytes log(512);
  const auto entry = [&](int n) { return &log[2 + 24 * static_cast<size_t>(n)]; };
  for (int n = 0; n < 21; ++n) {
    entry(n)[0] = 0x01;
    entry(n)[2] = static_cast<uint8_t>(n);
  }
  entry(20)[0] = 0x81;  // of another kind, never run
  entry(19)[0] = 0x81;
  entry(19)[1] = 0x79;
  entry(19)[8] = 0x80;
  const struct {
    int newest;
    std::vector<int> order;
  } cases[] = {{0, {}}, {2, {1, 0, 19, 18}}, {21, {19, 18, 17, 16}}, {200, {19, 18, 17, 16}}};
  for (const auto& c : cases) {
    FakeDrive drive;
    log[508] = static_cast<uint8_t>(c.newest);
    drive.Answer({.data = log});
    SILATADevSmartExeOffLine tests(kModule, Transfer(drive));
    std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> entries;
    EXPECT_EQ(tests.GetLogList(entries), DEV_OK);
    ASSERT_THAT(entries, SizeIs(c.order.empty() ? 0 : 20)) << c.newest;
    for (size_t i = 0; i < c.order.size(); ++i) {
      EXPECT_EQ(entries[i].lifeTimestamp, static_cast<uint64_t>(c.order[i])) << c.newest;
      if (c.order[i] != 19) continue;
      EXPECT_EQ(entries[i].testType, ISILDevSmartSelfTest::TYPE_OTHER);
      EXPECT_EQ(entries[i].status, 7);
      EXPECT_EQ(entries[i].failingLBA, 0x80000000u);
    }
  }
}

// ---- Nothing is sent that could do harm ----

TEST(AtaFirmwareUpdate, OnlyWholeImagesAreSent) {
  const Bytes image(65537 * 512u);
  for (const unsigned size : {0u, 300u, 1000u, 65537u * 512}) {
    FakeDrive drive;
    ZORDevFWUpdateAta update(kModule, Transfer(drive));
    update.SetFWFileBuffer(image.data());
    update.SetFWFileSize(size);
    EXPECT_EQ(update.Execute(), DEV_FAILED) << size;
    EXPECT_THAT(drive.commands, IsEmpty()) << size;
  }
}

TEST(AtaFirmwareUpdate, BlocksAndResults) {
  Bytes image(257 * 512);
  image[256 * 512] = 0xFE;
  FakeDrive drive;
  drive.respond = [](const FakeCommand&) { return FakeAnswer(); };
  ZORDevFWUpdateAta update(kModule, Transfer(drive));
  update.SetFWFileBuffer(image.data());
  update.SetFWFileSize(static_cast<unsigned>(image.size()));
  ASSERT_EQ(update.Execute(), DEV_OK);
  ASSERT_THAT(drive.commands, SizeIs(257));
  EXPECT_EQ(drive.commands[256].block, (Bytes{1, 3, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0x92}));
  EXPECT_EQ(drive.commands[256].data, Bytes(image.end() - 512, image.end()));
  EXPECT_EQ(drive.commands[256].timeout, 180u);

  // What a transfer answers, and what the update then says.
  for (const auto& [kind, result] : std::vector<std::pair<int, int>>{{3, 6},
                                                                     {4, 5},
                                                                     {5, 6},
                                                                     {6, 13},
                                                                     {7, 12},
                                                                     {11, 6},
                                                                     {12, 7},
                                                                     {13, 6},
                                                                     {16, 14},
                                                                     {22, 20},
                                                                     {23, 6}}) {
    drive.Answer({.result = kind});
    EXPECT_EQ(update.Execute(), result) << kind;
  }
}

TEST(AtaAuthentication, ChallengesFillSectors) {
  FakeDrive drive;
  ZORDevSSDAuthAta proof(kModule, Transfer(drive));
  proof.SetPayload(Bytes(513));
  EXPECT_EQ(proof.Execute(), DEV_FAILED);
  EXPECT_THAT(drive.commands, IsEmpty());

  drive.Answer({});
  drive.Answer({.data = {5, 6}});
  proof.SetPayload(Bytes(512, 9));
  EXPECT_EQ(proof.Execute(), DEV_OK);
  EXPECT_EQ(drive.commands[0].data, Bytes(512, 9));
  EXPECT_THAT(proof.GetPayload(), SizeIs(512));
  EXPECT_EQ(proof.GetPayload()[1], 6);
}

// ---- Vendor mode and registers ----

TEST(AtaOrders, VendorModeStopsAtTheFirstRefusal) {
  const auto keys = InstallationKey("AtaVendorEnable", 3);
  ASSERT_TRUE(keys);
  for (const size_t refused : {0u, 1u, 2u, 3u}) {
    FakeDrive drive;
    for (size_t step = 0; step <= std::min<size_t>(refused, 2); ++step) {
      drive.Answer(step == refused ? Aborted() : FakeAnswer());
    }
    ZORDevVUEnableAta order(kModule, Transfer(drive));
    EXPECT_EQ(order.Execute(), refused < 3 ? DEV_FAILED : DEV_OK);
    for (size_t step = 0; step < drive.commands.size(); ++step) {
      const uint8_t sectors = step == 2;
      EXPECT_EQ(drive.commands[step].block,
                (Bytes{1, (*keys)[step], sectors, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x85}));
    }
    if (refused < 2) continue;
    Bytes sector(496);
    const auto key = InstallationKey("AtaVendorSector", 16);
    sector.insert(sector.end(), key->begin(), key->end());
    EXPECT_EQ(drive.commands[2].data, sector);
  }
}

TEST(AtaOrders, WithoutKeysNothingIsSent) {
  setenv("MAC_EXECUTABLE", "/usr/bin/true", 1);
  FakeDrive drive;
  EXPECT_EQ(ZORDevVUEnableAta(kModule, Transfer(drive)).Execute(), DEV_FAILED);
  EXPECT_EQ(ZORDevVUDisableAta(kModule, Transfer(drive)).Execute(), DEV_FAILED);
  EXPECT_THAT(drive.commands, IsEmpty());
}

TEST(AtaOrders, RegisterKeepsItsLastValue) {
  FakeDrive drive;
  ZORDevSFRReadAta read(kModule, Transfer(drive));
  drive.Answer({.data = {0x78, 0x56, 0x34, 0x12}});
  EXPECT_EQ(read.Execute(), DEV_OK);
  drive.Answer(Aborted());
  EXPECT_EQ(read.Execute(), DEV_FAILED);
  EXPECT_EQ(read.GetBufAddr(), 0x12345678u);
}

}  // namespace
