// Which drives count as the maker's without a server.

#include <gtest/gtest.h>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Pres/UIMGR/Updates/DrivePolicy/drive_policy.h"

TEST(DrivePolicy, ByModelAndRevision) {
  const product::DriveIdentity sata = product::IdentityOf("sata");
  const std::string flash = product::IdentityOf("flash").model;
  const struct {
    std::string model, revision;
    bool isMakers;
    int policy;
  } cases[] = {
      {sata.model, sata.firmware, true, 1},
      {sata.model, "SSD10102", true, 1},   // after its update
      {sata.model, "SSD90101", false, 0},  // another model's revision
      {sata.model + std::string(" "), sata.firmware, false, 0},
      {"orvenda SSD 101 2GB", sata.firmware, false, 0},
      {"ORVENDA SSD 151 2GB", "15101SSD", true, 2},
      {"Orvenda Portable SSD V3", "POR00301", true, 0},  // withdrawn
      {"Orvenda Portable SSD V3", "POR00302", true, 1},
      {flash, product::kFlashRevision, true, 1},
      {flash, "N/A", false, 0},
      {"", "", false, 0},
  };
  const AuthMgr tables;
  for (const auto& c : cases) {
    EXPECT_EQ(tables.IsOrvendaSSD(c.model, c.revision), c.isMakers) << c.model << c.revision;
    EXPECT_EQ(tables.GetAuthenticationPolicy(c.model, c.revision), c.policy) << c.model;
  }
}
