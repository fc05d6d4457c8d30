// What updates bring: it shows after a relink, byte for byte, or nothing has changed.

#include <fstream>

#include "mac/drives/medium.h"
#include "owner.h"
#include "tests/support/firmware_image.h"

namespace {

std::wstring AreaFile(const Bytes& bytes) {
  const std::string path = std::getenv("MAC_MACHINE") + std::string("/area.img");
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()),
             static_cast<std::streamsize>(bytes.size()));
  return tp_strutils::UTF8ToWide(path);
}

// An image in which no two chunks are alike, with its version and, on demand, further information.
Bytes Area(size_t information = 258) {
  Bytes bytes(kImageSize);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<unsigned char>(i ^ i >> 15);
  for (const unsigned char byte : {'V', '\0', '\1', '\2', '\3', '\0', '\0', 'V'}) {
    bytes.push_back(byte);
  }
  bytes.resize(bytes.size() + information, 0xAA);
  return bytes;
}

Bytes ReceivedArea(const std::string& drive) {
  Bytes bytes(kImageSize);
  mac::drives::ReadSecureImage(mac::drives::Drive(drive), 0, bytes.data(), bytes.size());
  return bytes;
}

class Images : public testing::TestWithParam<std::string> {
 protected:
  void Relink() {
    EXPECT_EQ(owner_->Relink(owner_.disk), 1);
    owner_.AwaitReturn();
  }
  std::string Revision() const {
    const auto info = owner_.service().Make<ISILDevInfo>(drive_);
    EXPECT_EQ(info->Execute(), 1);
    return info->GetFR();
  }

  const std::string drive_ = GetParam();
  Owner owner_{drive_};
};

TEST_P(Images, FirmwareIsInUseAfterTheRelink) {
  const Bytes image = FirmwareImage("NEW00102", 200000);
  const std::string old = Revision();
  const auto update = [&] { return owner_->Update_FW(owner_.disk, image.data(), image.size()); };
  ASSERT_EQ(update(), 1);
  Relink();
  EXPECT_EQ(Revision(), "NEW00102");
  Bytes received = ReceivedFirmware(drive_);
  ASSERT_GE(received.size(), image.size());
  received.resize(image.size());
  EXPECT_TRUE(received == image);
}

TEST_P(Images, BridgeFirmwareIsInUseAfterTheRelink) {
  const bool hasBridge = drive_ != "thunderbolt";
  const Bytes image = FirmwareImage("234", 4096);
  EXPECT_EQ(owner_->Update_BB(owner_.disk, image.data(), image.size()), hasBridge ? 1 : 27);
  Relink();
  const mac::Value options = Macctl("drive " + drive_)["options"];
  EXPECT_EQ(options["bridge"].asString(), hasBridge ? "323334" : "010000");
}

TEST_P(Images, SecureAreaDiffersInItsSignatureAlone) {
  const Bytes file = Area();
  ASSERT_EQ(owner_->Update_SArea(owner_.disk, AreaFile(file)), 1);
  EXPECT_TRUE(owner_.State().shadowImageValid);
  EXPECT_EQ(owner_.State().secureAreaVersion, kImageVersion);

  const Bytes first = ReceivedArea(drive_);
  ASSERT_EQ(owner_->Update_SArea(owner_.disk, AreaFile(file)), 1);
  Bytes second = ReceivedArea(drive_);
  constexpr size_t kSignature = 440;
  EXPECT_FALSE(std::equal(&first[kSignature], &first[kSignature + 4], &second[kSignature]));
  std::copy_n(&file[kSignature], 4, &second[kSignature]);
  EXPECT_TRUE(std::equal(second.begin(), second.end(), file.begin()));
}

INSTANTIATE_TEST_SUITE_P(Of, Images,
                         testing::Values("usb-nvme", "usb-sata", "usb-sata-legacy", "morvel",
                                         "thunderbolt"),
                         DriveName);

// Each of them would leave a drive with an empty area, or none.
TEST(SecureArea, IsLeftAsItIsByWhatHoldsNone) {
  Owner owner("usb-nvme");
  owner.Set({"area=7"});
  const std::wstring folder = tp_strutils::UTF8ToWide(std::getenv("MAC_MACHINE"));
  Bytes cut = Area(0);
  cut.pop_back();
  EXPECT_EQ(owner->Update_SArea(owner.disk, folder), 24);
  EXPECT_EQ(owner->Update_SArea(owner.disk, folder + L"/missing"), 24);
  EXPECT_EQ(owner->Update_SArea(owner.disk, AreaFile(cut)), 24);
  EXPECT_EQ(owner->Update_SArea(owner.disk, AreaFile(Bytes(kImageSize))), 24);
  EXPECT_EQ(owner.State().secureAreaVersion, 7u);
  EXPECT_TRUE(owner.State().shadowImageValid);
  EXPECT_EQ(owner->Update_SArea(owner.disk, AreaFile(Area(0))), 1);
}

// The drive refuses to say what it has, twice after it has got the image.
TEST(SecureArea, CountsAsWrittenWhenALaterLookShowsIt) {
  Owner owner("usb-sata");
  Macctl("fault drive.ata usb-sata error=4 match=B0D5C8 skip=1 times=2");
  EXPECT_EQ(owner->Update_SArea(owner.disk, AreaFile(Area())), 1);
  EXPECT_EQ(Macctl("show faults").size(), 0u);
}

struct Refusal {
  std::string drive, fault;
  int result;
};
void PrintTo(const Refusal& refusal, std::ostream* out) { *out << refusal.drive; }
class RefusedPart : public testing::TestWithParam<Refusal> {};

TEST_P(RefusedPart, LeavesNoSecureArea) {
  const auto& [drive, fault, result] = GetParam();
  Owner owner(drive);
  owner.Set({"area=7"});
  Macctl("fault " + fault + " skip=50");
  EXPECT_EQ(owner->Update_SArea(owner.disk, AreaFile(Area())), result);
  EXPECT_FALSE(owner.State().shadowImageValid);
}

INSTANTIATE_TEST_SUITE_P(
    Of, RefusedPart,
    testing::Values(Refusal{"usb-nvme", "drive.scsi usb-nvme key=5 asc=0x24 match=B5FD0004", 31},
                    Refusal{"morvel", "drive.ata morvel error=4 match=F704", 34}),  // hides it
    [](const auto& refusal) { return refusal.param.drive == "morvel" ? "morvel" : "usbnvme"; });

// At whichever chunk, and at the commit.
TEST(Firmware, StaysWhenTheDriveRefusesAPart) {
  const std::string drive = "usb-nvme";
  Owner owner(drive);
  const Bytes image = FirmwareImage("NEW00102", 200000);
  for (int at = 0; at < 5; ++at) {
    SCOPED_TRACE(at);
    const bool commit = at == 4;
    Fault({"drive.nvme", drive, "type=0", "code=2", commit ? "match=10" : "match=11",
           "skip=" + std::to_string(commit ? 0 : at)});
    EXPECT_EQ(owner->Update_FW(owner.disk, image.data(), image.size()), commit ? 26 : 25);
    EXPECT_EQ(Macctl("show faults").size(), 0u);
    EXPECT_EQ(owner->Relink(owner.disk), 1);
    owner.AwaitReturn();
    EXPECT_NE(Macctl("drive " + drive)["options"]["firmware"].asString(), "NEW00102");
  }
}

}  // namespace
