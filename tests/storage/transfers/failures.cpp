// Each road to a drive, with a drive that refuses, sleeps, is too slow or leaves.

#include "tests/support/transfers.h"

namespace {

constexpr unsigned kTimeout = 2;  // seconds of a clock that runs faster

// Reads `data` from the drive behind `path`, and answers the transfer's result.
using Read = int (*)(const std::string& path, Bytes& data);

int ReadAta(const std::string& path, Bytes& data) {
  AtaOutput_D2H out;
  AtaInput_H2D identify{.size = AtaInput_H2D::SHORT_COMMAND, .count = 1, .command = 0xEC};
  return Ata(path)->PIO_DataIn(out, identify, data.data(), data.size(), kTimeout);
}
int ReadScsi(AtaDevIndexDetail::ePT kind, const std::string& path, Bytes& data) {
  unsigned char inquiry[6] = {0x12, 0, 0, 0, 96};
  const auto transfer = Scsi(kind, path);
  return transfer->DataIn(inquiry, sizeof inquiry, data, kTimeout);
}
int ReadSat(const std::string& path, Bytes& data) {
  return ReadScsi(AtaDevIndexDetail::PT_SAT, path, data);
}
int ReadSnt(const std::string& path, Bytes& data) {
  return ReadScsi(AtaDevIndexDetail::PT_SNT, path, data);
}
int ReadTranslated(const std::string& path, Bytes& data) {
  // The state of the Thunderbolt drive; the average erase count of an internal one.
  const bool internal = path.find("entry_id:0,") == 0;
  const unsigned char cdb[12] = {0xA2, internal ? uint8_t{0xFE} : uint8_t{0xFD},
                                 0,    internal ? uint8_t{0x09} : uint8_t{0x0A},
                                 0,    0,
                                 0,    0,
                                 2,    0};
  SNTOutput_D2H out;
  return Translated(path)->DataIn(out, {cdb, sizeof cdb}, data.data(), data.size(), kTimeout);
}
int ReadTunnel(const std::string& path, Bytes& data) {
  INVMeXfer::NVMeSQE health{{0x02}};
  health.bytes[40] = 0x02;
  health.bytes[42] = 127;
  INVMeXfer::NVMeCQE completion;
  return Tunnel(path)->SendAdminCmd_DataIn(&completion, &health, data.data(),
                                           static_cast<unsigned>(data.size()), kTimeout);
}

struct Road {
  const char* name;
  std::string drive, driver;
  Read read;
  std::vector<std::string> refusal;  // a fault
  int refused;
  int failed;  // the driver could not finish the command
  int gone;    // the disk is not there
};
void PrintTo(const Road& road, std::ostream* out) { *out << road.name; }

const std::vector<std::string> kBridgeRefuses = {"drive.scsi", "key=5", "asc=0x20"};
const std::vector<std::string> kDriveRefuses = {"drive.nvme", "type=0", "code=2"};
const Road kRoads[] = {
    {"AtaOverUsb", "usb-sata", kUsbDriver, ReadAta, kBridgeRefuses, 3, 3, 3},
    {"ScsiToSata", "usb-sata", kUsbDriver, ReadSat, kBridgeRefuses, 13, 6, 7},
    {"ScsiToNvme", "usb-nvme", kUsbDriver, ReadSnt, kBridgeRefuses, 1, 13, 7},
    {"CardReader", "sd-express", kUsbDriver, ReadTunnel, kBridgeRefuses, 13, 2, 2},
    {"Thunderbolt", "thunderbolt", kThunderboltDriver, ReadTranslated, kDriveRefuses, 13, 3, 3},
    {"InternalAta", "sata", "", ReadAta, {}, 0, 3, 3},
    {"InternalNvme", "system2", "", ReadTranslated, kDriveRefuses, 13, 3, 3},
};

class Failures : public testing::TestWithParam<Road> {};

TEST_P(Failures, AreNoSuccess) {
  const Road& road = GetParam();
  const ServiceOn mac({road.drive});
  const std::string path = PathOf(road.drive, road.driver);
  Bytes data(512);
  ASSERT_EQ(road.read(path, data), 1);
  EXPECT_THAT(data, testing::Contains(testing::Ne(0)));

  const auto read = [&] { return road.read(path, data); };
  if (!road.refusal.empty()) {
    Fault({road.refusal[0], road.drive}, {road.refusal.begin() + 1, road.refusal.end()});
    EXPECT_EQ(read(), road.refused) << "refused";
  }
  if (!road.driver.empty()) {
    Macctl("power " + road.drive + " 0");
    EXPECT_EQ(read(), road.failed) << "no power";
    Macctl("power " + road.drive + " 2");
  }
  control::SetClockSpeed(20);
  Macctl("fault drive.slow " + road.drive + " seconds=1000");
  EXPECT_EQ(read(), road.failed) << "too slow";
  control::SetClockSpeed(1);

  Macctl("fault drive.gone " + road.drive);
  EXPECT_EQ(read(), road.failed) << "leaves meanwhile";
  EXPECT_EQ(read(), road.gone) << "has left";
}

INSTANTIATE_TEST_SUITE_P(Road, Failures, testing::ValuesIn(kRoads),
                         [](const auto& road) { return std::string(road.param.name); });

}  // namespace
