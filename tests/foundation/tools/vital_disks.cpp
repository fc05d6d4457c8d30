// What nobody may empty or send away: the system, and its user's home.

#include "Dev/Foun/vital_disks.h"

#include <gtest/gtest.h>

#include "tests/support/users.h"

namespace {

// Of all disks and partitions.
std::set<std::string> VitalOnes() {
  std::set<std::string> vital;
  for (const mac::Value& disk : Macctl("show disks").items()) {
    const std::string name = disk["name"].asString();
    if (IsVital(mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(name)))) vital.insert(name);
  }
  return vital;
}

}  // namespace

TEST(VitalDisks, HoldTheSystemAndItsUsersHome) {
  const mac::control::TestMachine machine({"usb-nvme", "sata", "fusion"});
  const std::set<std::string> systems = {"disk0", "disk0s2", "disk1"};
  EXPECT_EQ(VitalOnes(), systems);
  const std::pair<const char*, std::set<std::string>> kHomes[] = {
      {"Work", {"disk2", "disk2s2", "disk3"}},
      {"Store", {"disk4", "disk4s1"}},
      {"Fusion", {"disk5", "disk5s1", "disk6", "disk6s1", "disk7"}},  // on two drives
  };
  for (auto [volume, expected] : kHomes) {
    const AnyUser user(volume);
    expected.insert(systems.begin(), systems.end());
    EXPECT_EQ(VitalOnes(), expected) << "home on " << volume;
  }
}

// Each question in turn finds nothing: the disk itself, the system's, and the home's.
TEST(VitalDisks, AreAllThatTheRegistryDoesntFind) {
  const mac::control::TestMachine machine({"usb-nvme"});
  ASSERT_FALSE(IsVitalDisk(2));
  for (int question = 0; question < 5; ++question) {
    Macctl("fault registry.match skip=" + std::to_string(question));
    EXPECT_TRUE(IsVitalDisk(2)) << question;
    Macctl("fault off");
  }
}
