// Which disk a path lies on.

#include <gtest/gtest.h>

#include "Dev/Foun/host.h"
#include "mac/control/control.h"
#include "mac/disks.h"
#include "mac/disks/layout.h"
#include "tests/support/programs.h"

namespace fs = ghc::filesystem;

namespace {

std::string DiskIdentifier(const std::string &path) {
  std::string identifier = "old";
  OSAL::SystemUtilsImplMac::GetDiskIdentifier(identifier, path);
  return identifier;
}

}  // namespace

TEST(HostQueries, DiskIdentifierTakesAnyPathAsItIs) {
  const mac::control::TestMachine machine({"flash"});
  const mac::StatFs mounted = mac::getmntinfo().back();
  const fs::path volume = mounted.f_mntonname;
  const std::string device = fs::path(mounted.f_mntfromname).filename();
  const fs::path trap = volume / "it's; touch trapped $(touch trapped) \"`touch trapped`";
  fs::create_directory(trap);
  EXPECT_EQ(DiskIdentifier(trap), device);
  EXPECT_FALSE(fs::exists("trapped"));

  // A path is never an option.
  fs::current_path(volume);
  fs::create_directory("-h");
  EXPECT_EQ(DiskIdentifier("-h"), device);
  EXPECT_EQ(DiskIdentifier(volume / "missing"), "");
}

TEST(HostQueries, DiskIdentifierIsNotTakenFromAVolumesName) {
  const mac::control::TestMachine machine({"flash", "usb-sata"});
  ASSERT_EQ(Diskutil({"rename", "disk2s1", "Mine\ndisk3s1"}).status, 0);
  EXPECT_EQ(DiskIdentifier(mac::disks::Find("disk2s1")->volume->mountPoint), "disk2s1");
}
