// What packages bring shows after the relink, byte for byte.

#include "mac/drives/medium.h"
#include "mac/registry.h"
#include "tests/logic/portupdate/updates.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/firmware_image.h"
#include "tests/support/users.h"

namespace {

class Portables : public testing::TestWithParam<std::string> {
 protected:
  void ExpectReceived(const std::string& revision, size_t size) {
    updates_.Relink();
    EXPECT_EQ(updates_.Option("firmware"), revision);
    Bytes received = ReceivedFirmware(GetParam());
    received.resize(size);  // the last chunk is filled up
    EXPECT_TRUE(received == FirmwareImage(revision, size));
  }

  PortableUpdates updates_{GetParam()};
};

TEST_P(Portables, TakeFirmware) {
  const UpdatePackage package = updates_.Package("FWUP", {{"size", "100000"}});
  ASSERT_NE(updates_.Option("firmware"), package.version);
  ASSERT_EQ(updates_.Run(&IPORTUPDATE::DownloadFirmware, package), 1);
  ExpectReceived(package.version, 100000);
}

TEST_P(Portables, TakeTheFirmwareOfTheirVariant) {
  updates_.owner.Set({"rbuf=10345678"});
  const UpdatePackage package = updates_.Package("FWUP", {{"variants", "00,10,16"}});
  ASSERT_EQ(updates_.Run(&IPORTUPDATE::DownloadFirmware, package), 1);
  ExpectReceived(package.version, 65536 + 4096);
}

TEST_P(Portables, TakeFirmwareForTheirBridge) {
  const bool hasBridge = GetParam() != "thunderbolt";
  const UpdatePackage package = updates_.Package("BB", {{"version", "020304"}, {"size", "4096"}});
  EXPECT_EQ(updates_.Run(&IPORTUPDATE::DownloadBridgeFirmware, package), hasBridge ? 1 : 12);
  updates_.Relink();
  EXPECT_EQ(updates_.Option("bridge"), hasBridge ? "020304" : "010000");
}

TEST_P(Portables, TakeASecureArea) {
  const UpdatePackage package = updates_.Package("SAREA", {{"version", "00010203"}});
  ASSERT_EQ(updates_.Run(&IPORTUPDATE::DownloadSArea, package), 1);
  updates_.Relink();
  EXPECT_TRUE(updates_.owner.State().shadowImageValid);
  EXPECT_EQ(updates_.owner.State().secureAreaVersion, 0x00010203u);

  std::wstring image;
  const UpdatePackage again = updates_.Package("SAREA", {{"version", "00010203"}});
  ASSERT_EQ(updates_.Updater()->UnzipAndDecryptImage(image, again.folder, again.file, again.key),
            1);
  Bytes wanted = FileBytes(tp_strutils::WideToUTF8(image)), received(kImageSize);
  ASSERT_EQ(wanted.size(), kImageSize + 8 + 258);
  wanted.resize(kImageSize);
  mac::drives::ReadSecureImage(mac::drives::Drive(GetParam()), 0, received.data(), received.size());
  constexpr size_t kSignature = 440;
  std::copy_n(&wanted[kSignature], 4, &received[kSignature]);
  EXPECT_TRUE(received == wanted);
}

INSTANTIATE_TEST_SUITE_P(Of, Portables,
                         testing::Values("usb-nvme", "usb-sata", "usb-sata-legacy", "morvel",
                                         "thunderbolt"),
                         DriveName);

// It has no password, so somebody may have worked with it all the time.
TEST(UpdatedDrive, StaysWhileAFileIsOpen) {
  PortableUpdates updates("usb-nvme");
  const auto drive = [] {
    return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(DiskOf("usb-nvme")));
  };
  const mac::io_service_t before = drive();
  const std::string layout = LayoutOf("usb-nvme");
  Macctl("fault volume.unmount " + DeviceOfVolume("Vault") + " times=always");
  EXPECT_EQ(updates.Updater()->Relink(updates.owner.disk), 1);
  EXPECT_EQ(drive(), before);
  EXPECT_EQ(LayoutOf("usb-nvme"), layout) << "all volumes are mounted again";
}

TEST(UpdatedDrive, StaysMountedWhileItsUserWorksFromIt) {
  PortableUpdates updates("usb-nvme");
  const AnyUser user("Work");
  Macctl("fault volume.unmount");
  EXPECT_EQ(updates.Updater()->Relink(updates.owner.disk), 1);
  EXPECT_EQ(Macctl("show faults").size(), 1) << "nobody has tried";
}

}  // namespace
