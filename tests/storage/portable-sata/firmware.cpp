// New firmware for a drive and for its bridge.

#include "Dev/ZOR/ZORCommands/ata_identify.h"
#include "portable.h"
#include "tests/support/firmware_image.h"

namespace {

class Firmware : public testing::TestWithParam<std::string> {};

std::string RevisionOf(const std::string& drive) {
  IATAIdentifyDevice::IdentifyData identity;
  ATAIdentifyDevice(Ata(PathOf(drive, kUsbDriver)).release()).GetIdentifyData(identity);
  return identity.FirmwareRevision;
}

TEST_P(Firmware, TakesFirmwareInPieces) {
  constexpr size_t kPiece = 65536;
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  const Bytes image = FirmwareImage("NEWFIRM1", 4 * kPiece);
  const auto update = [&] {
    const Portable portable = Opened(drive);
    for (size_t at = 0; at < image.size(); at += kPiece) {
      Bytes piece(&image[at], &image[at] + kPiece);
      if (const int result = portable->FirmwareImageDownload(piece, at); result != 1) return result;
    }
    return portable->FirmwareImageCommit();
  };
  Macctl("fault drive.ata " + drive + " error=4 match=9203 skip=2");
  EXPECT_EQ(update(), 2);
  EXPECT_NE(RevisionOf(drive), "NEWFIRM1");
  EXPECT_EQ(update(), 1);
  EXPECT_EQ(RevisionOf(drive), "NEWFIRM1");
}

// As the portable-drive manager does it: the configuration is read, written back, then the image.
TEST_P(Firmware, TakesBridgeFirmware) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " bridgeType=0x1234 rbuf=12345678");
  const Portable portable = Opened(drive);
  unsigned short type = 0;
  EXPECT_EQ(portable->GetBridgeASICType(type), 1);
  EXPECT_EQ(type, 0x1234);
  unsigned int rbuf = 0;
  EXPECT_EQ(portable->GetRbuf(rbuf), 1);
  EXPECT_EQ(rbuf, 0x12345678u);

  ISIL_PortableSSD::BridgeConfig_ASMedia config, kept;
  config.bytes[127] = 7;
  EXPECT_EQ(portable->WriteBridgeConfig(config), 1);
  Macctl("fault drive.scsi " + drive + " key=5 asc=0x24 match=E0");
  kept.bytes[0] = 0xFF;
  EXPECT_EQ(portable->ReadBridgeConfig(kept), 2);
  EXPECT_EQ(kept.bytes[0], 0xFF) << "nothing that could be written back";
  EXPECT_EQ(portable->ReadBridgeConfig(kept), 1);
  EXPECT_TRUE(std::equal(std::begin(kept.bytes), std::end(kept.bytes), config.bytes));

  Bytes image = FirmwareImage("234", 4096);
  EXPECT_EQ(portable->WriteBridgeFirmware(image), 1);
  image[100] ^= 1;
  EXPECT_EQ(portable->WriteBridgeFirmware(image), 2);
}

INSTANTIATE_TEST_SUITE_P(Of, Firmware, kFamilies, DriveName);

}  // namespace
