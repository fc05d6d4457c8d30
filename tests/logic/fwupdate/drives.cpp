// From a package into an internal drive, or not at all.

#include <dlfcn.h>

#include "tests/logic/fwupdate/updates.h"
#include "tests/support/firmware_image.h"

namespace {

// Updates the firmware of two simulated internal drives from complete packages and compares the
// revision each one reports after a restart. A good package must bring its version and exactly the
// image of the drive's variant. A refused part, a flawed package or a wrong place must leave the
// old revision.
class Internal : public Updates {
 protected:
  Internal() : Updates({"system", "sata"}) {}

  // Once it has restarted.
  static std::string Revision(const std::string& drive) {
    // A new revision shows only after a restart, so without this the old one would be read even
    // after a success.
    control::Reboot();
    return control::Run({"drive", drive})["options"]["firmware"].asString();
  }
};

TEST_F(Internal, DriveTakesTheImageOfItsVariant) {
  drives_.drives[service_.PlaceOf("sata")].readBuffer = "02000000";
  // Each image is 4096 bytes larger than the one before, so its size tells which was taken. Of
  // "01,00,02", "system" gets the second with 69,632 bytes and "sata" the third with 73,728.
  size_t size = 65536;  // of the first image
  for (const std::string drive : {"system", "sata"}) {
    SCOPED_TRACE(drive);
    const UpdatePackage package = Downloaded("FWUP", For(drive, {{"variants", "01,00,02"}}));
    ASSERT_NE(Revision(drive), package.version);
    ASSERT_EQ(Update(drive, package), 1);
    EXPECT_EQ(dlopen((libraries_ / "libFWFLASH.dylib").c_str(), RTLD_LAZY | RTLD_NOLOAD), nullptr)
        << "the next package may bring a new one";
    EXPECT_EQ(Revision(drive), package.version);
    EXPECT_EQ(ReceivedFirmware(drive), FirmwareImage(package.version, size += 4096));
  }
}

TEST_F(Internal, DriveKeepsItsFirmwareWhenItRefusesAPart) {
  const struct {
    const char* drive;
    std::vector<std::string> fault;
  } cases[] = {
      {"system", {"drive.nvme", "system", "type=1", "code=7", "match=11"}},
      {"system", {"drive.nvme", "system", "type=1", "code=7", "match=11", "skip=1"}},
      {"system", {"drive.nvme", "system", "type=1", "code=7", "match=10"}},
      {"sata", {"drive.ata", "sata", "match=92"}},
      {"sata", {"drive.ata", "sata", "match=92", "skip=15"}},
  };
  for (const auto& [drive, fault] : cases) {
    const std::string old = Revision(drive);
    const UpdatePackage package = Downloaded("FWUP", For(drive, {{"size", "8192"}}));
    // Set after the download, so that only the update can meet it.
    Fault(fault);
    EXPECT_EQ(Update(drive, package), 10) << drive << " " << fault.back();
    // The fault was used up, so it is what caused the 10.
    EXPECT_EQ(control::Run({"show", "faults"}).size(), 0u);
    EXPECT_EQ(Revision(drive), old) << drive << " " << fault.back();
  }
}

TEST_F(Internal, BadPackageIsRefused) {
  const std::string old = Revision("system");
  for (const char* flaw : {"key", "list", "image"})
    EXPECT_EQ(Update("system", Downloaded("FWUP", For("system", {{"bad", flaw}}))), 5) << flaw;
  EXPECT_EQ(Update("system", Downloaded("FWUP", For("system", {{"variants", "01"}}))), 5);

  const UpdatePackage package = Downloaded("FWUP", For("system"));
  EXPECT_EQ(Update(99, package, package.version), 2);
  // The attempt at place 99 reached no drive, yet it has used up the package.
  EXPECT_EQ(Update("system", package), 5) << "it is used up";
  EXPECT_EQ(Revision("system"), old);
}

}  // namespace
