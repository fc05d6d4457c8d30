// Which of the server's offers is for a portable drive.

#include "tests/service/updates/workshop.h"

namespace {

// Each offer becomes an entry of its own under the same function name, in the order given, as the
// choice can depend on that order.
AdditionalFeatureForOneDrive Drive(const std::string& bridge, uint32_t area,
                                   const std::string& function,
                                   const std::vector<std::string>& offers) {
  AdditionalFeatureForOneDrive drive;
  drive.bbVersion = bridge;
  drive.sAreaVersion = area;
  for (const std::string& version : offers) {
    drive.funcList.emplace_back();
    drive.funcList.back().info.name = function;
    drive.funcList.back().info.seVersion = version;
  }
  return drive;
}

}  // namespace

TEST(Offers, ForABridge) {
  // An offer reads "from_to". One made for the drive's own version beats a general one from six
  // zeros, even if that leads higher: AB12 takes AB12_AB15, not 000000_AB20. Among general ones
  // the highest wins, if it is newer than the drive's. "ab12" doesn't match "AB12", and five or
  // seven zeros don't count as general.
  const struct {
    const char* bridge;
    std::vector<std::string> offers;
    const char* chosen;
  } cases[] = {
      {"AB12", {"000000_AB20", "AB12_AB15", "AB12_AB16"}, "AB12_AB15"},
      {"ab12", {"000000_AB13"}, "000000_AB13"},
      {"ab12", {"AB12_AB13"}, ""},
      {"AB10", {"000000_AB13", "000000_AB19", "000000_AB17"}, "000000_AB19"},
      {"AB19", {"000000_AB19", "00000_AB20", "0000000_AB20"}, ""},
      {"AB12", {"", "AB12", "AB12_", "AB12__AB15", "AB12_AB15_AB16"}, ""},
      {"AB12", {"AB12_AB15_"}, "AB12_AB15_"},
  };
  for (const auto& [bridge, offers, chosen] : cases) {
    std::string offer;
    EXPECT_EQ(RIRAUpdate::CheckRIRAUpdatable_BB(Drive(bridge, 0, "BB", offers), offer),
              *chosen != 0);
    EXPECT_EQ(offer, chosen) << bridge;
    // The same versions under another function's name must not be taken for a bridge.
    EXPECT_FALSE(RIRAUpdate::CheckRIRAUpdatable_BB(Drive(bridge, 0, "SAREA", offers), offer));
  }
}

TEST(Offers, ForASecureArea) {
  // The drive has 0x102, written 00000102 or 102 in an offer. A step made for it goes before a
  // general one, so 105 wins over 200. 00000000_00000101 is older and no update, but after a
  // revert it may be installed. A general offer needs all eight zeros.
  const struct {
    std::vector<std::string> offers;
    const char *chosen, *afterRevert;
  } cases[] = {
      {{"00000000_00000200", "00000102_00000105"}, "00000102_00000105", "00000102_00000105"},
      {{"102_00000105"}, "102_00000105", "102_00000105"},
      {{"00000000_00000101", "00000000_00000104"}, "00000000_00000104", "00000000_00000104"},
      {{"00000000_00000101"}, "", "00000000_00000101"},
      {{"0_00000104", "00000102", "00000102__00000104"}, "", ""},
  };
  for (const auto& [offers, chosen, afterRevert] : cases) {
    const auto drive = Drive("", 0x102, "SAREA", offers);
    std::string offer, reverted;
    EXPECT_EQ(RIRAUpdate::CheckRIRAUpdatable_SArea(drive, offer), *chosen != 0);
    EXPECT_EQ(offer, chosen) << offers[0];
    EXPECT_EQ(RIRAUpdate::CheckRIRAUpdatable_SArea_PSID(drive, reverted), *afterRevert != 0);
    EXPECT_EQ(reverted, afterRevert) << offers[0];
  }
}
