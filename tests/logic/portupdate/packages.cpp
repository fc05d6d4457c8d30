// What can't be done ends with a truthful code, and leaves the drive as it was.

#include "tests/logic/portupdate/updates.h"
#include "tests/support/freed_memory.h"

namespace {

constexpr Download kFirmware = &IPORTUPDATE::DownloadFirmware;
constexpr Download kBridge = &IPORTUPDATE::DownloadBridgeFirmware;
constexpr Download kArea = &IPORTUPDATE::DownloadSArea;

using Files = std::map<std::string, std::string>;

// The list's lines, with "|" between them.
Files With(const std::string& lines, Files files = {}) {
  std::string& list = files["FW/DSRD.enc"];
  for (const char letter : lines) list += letter == '|' ? "\r\n" : std::string(1, letter);
  list += "\r\n@\r\n";
  return files;
}

class Packages : public testing::Test {
 protected:
  Packages() { updates_.owner.Set({"area=7"}); }
  ~Packages() override {
    updates_.Relink();
    EXPECT_EQ(updates_.Option("firmware"), old_);
    EXPECT_EQ(updates_.owner.State().secureAreaVersion, 7u);
  }

  PortableUpdates updates_{"usb-nvme"};
  const std::string old_ = updates_.Option("firmware");
};

TEST_F(Packages, BadOnesAreRefused) {
  const struct {
    const char* flaw;
    int result;
  } cases[] = {{"archive", 9}, {"path", 9},   {"link", 10},   {"key", 10},
               {"list", 10},   {"image", 10}, {"damaged", 12}};
  for (const auto& [flaw, result] : cases) {
    EXPECT_EQ(updates_.Run(kFirmware, updates_.Package("FWUP", {{"bad", flaw}})), result) << flaw;
    if (std::string(flaw) == "damaged") break;
    const PackageOptions area = {{"version", "00000008"}, {"bad", flaw}};
    EXPECT_EQ(updates_.Run(kArea, updates_.Package("SAREA", area)), result) << flaw;
  }
  EXPECT_EQ(updates_.Run(kFirmware, updates_.Package("FWUP", {{"variants", "01,02"}})), 10);
}

TEST_F(Packages, ListSaysWhatIsInThem) {
  const std::string bin = "<IFW>image.bin</IFW>", img = "<IFW>image.img</IFW>";
  const std::string variants = "<NEWFW>RUV00102</NEWFW>|<MFW>RUV00102_00000000.bin</MFW>";
  const struct {
    const char* what;
    Download download;
    Files files;
  } cases[] = {
      {"empty firmware", kFirmware, With(bin, {{"FW/image.enc", ""}})},
      {"empty bridge firmware", kBridge, With(bin, {{"FW/image.enc", ""}})},
      {"area below 1 MiB", kArea, With(img, {{"FW/image.enc", std::string(0xFFFFF, 'x')}})},
      {"an area is no firmware", kFirmware, With(img, {{"FW/image.enc", "x"}})},
      {"firmware is no area", kArea, With(bin, {{"FW/image.enc", std::string(1 << 21, 'x')}})},
      {"bridges have no variants", kBridge, With(variants)},
      {"no archive", kFirmware, With(variants)},
      {"not the first", kFirmware, With("<IFW>none.bin</IFW>|" + bin, {{"FW/image.enc", "x"}})},
      {"outside", kFirmware, With("<IFW>../image.bin</IFW>", {{"image.enc", "x"}})},
      {"endless line", kFirmware, With("<IFW>" + std::string(1 << 20, 'x') + ".bin</IFW>")},
  };
  for (const auto& [what, download, files] : cases)
    EXPECT_EQ(updates_.Run(download, Packed(files)), 10) << what;
}

TEST_F(Packages, DriveMayRefuseAPart) {
  Fault({"drive.nvme", "usb-nvme", "type=0", "code=2", "match=11", "skip=1"});
  EXPECT_EQ(updates_.Run(kFirmware, updates_.Package("FWUP", {{"size", "100000"}})), 12);
  Fault({"drive.nvme", "usb-nvme", "type=0", "code=2", "match=10"});
  EXPECT_EQ(updates_.Run(kFirmware, updates_.Package("FWUP", {})), 12);
  EXPECT_EQ(control::Run({"show", "faults"}).size(), 0u);
}

TEST_F(Packages, WhatTheyNeedMayBeMissing) {
  const UpdatePackage package = updates_.Package("FWUP", {{"variants", "00"}});
  Fault({"drive.scsi", "usb-nvme", "key=5", "match=E6060001", "skip=1"});
  EXPECT_EQ(updates_.Run(kFirmware, package), 11) << "the drive doesn't say its variant";
  control::Run({"fault", "program.missing", "/usr/bin/unzip"});
  EXPECT_EQ(updates_.Run(kFirmware, package), 6);
}

TEST(SecureArea, IsNoneWhenTheDriveRefusesAPart) {
  const PortableUpdates updates("usb-nvme");
  updates.owner.Set({"area=7"});
  Fault({"drive.scsi", "usb-nvme", "key=5", "asc=0x24", "match=B5FD0004", "skip=9"});
  EXPECT_EQ(updates.Run(kArea, updates.Package("SAREA", {{"version", "00000008"}})), 13);
  EXPECT_FALSE(updates.owner.State().shadowImageValid);
}

TEST(Libraries, MayBeMissing) {
  const control::TestMachine mac;
  const Owned<IPORTUPDATE> updater(CreateNew_RIRAUpdateManager());
  const fs::path program = DownloadFolder() / "a/b/c/program";
  fs::create_directories(program.parent_path());
  setenv("MAC_EXECUTABLE", program.c_str(), 1);
  EXPECT_EQ(updater->Init(), 2);
  EXPECT_EQ(updater->Relink(0), 2);
  EXPECT_EQ(updater->DownloadFirmware(0, L"", L"", ""), 4);
}

#ifdef WATCHES_FREED_MEMORY
TEST(Traces, PackageKeyIsNotKept) {
  const PortableUpdates updates("usb-nvme");
  const UpdatePackage firmware = updates.Package("FWUP", {{"variants", "00"}});
  const Bytes key = firmware.Key();
  for (const std::string& secret : {std::string(key.begin(), key.end()), firmware.key}) {
    const FreedMemory freed(secret);
    EXPECT_EQ(updates.Run(kFirmware, firmware), 1);
    EXPECT_EQ(freed.Traces(), 0);
  }
}
#endif

}  // namespace
