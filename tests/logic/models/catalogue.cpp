// The catalogue of drive models, and the drives of the modelled Mac in it.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/model_names.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/ProductData/usb_speeds.h"

namespace {

using testing::Contains;

// Null: no family has a model of this name.
const product::ModelFamily* FamilyOf(const std::string& model) {
  static const auto families = product::ModelFamilies();
  for (const auto& family : families) {
    if (std::count(family.models.begin(), family.models.end(), model) != 0) return &family;
  }
  return nullptr;
}

}  // namespace

TEST(Catalogue, HasTheModelledDrives) {
  constexpr size_t kCodeLength = 8;  // in front of an NVMe card's name, which is shown without it
  for (const product::DriveIdentity& drive : product::kDriveIdentities) {
    SCOPED_TRACE(drive.drive);
    std::string model = drive.model, revision = drive.firmware;
    if (model.rfind(product::kMaker, 0) != 0) {
      model.erase(0, kCodeLength);
      revision += "00";
    }
    const auto* family = FamilyOf(model);
    ASSERT_TRUE(family) << model;
    const auto attachment = family->line->attachment;
    if (attachment == product::Attachment::Card || attachment == product::Attachment::Flash) {
      continue;  // their revision is made of other things
    }
    EXPECT_THAT(family->revisions, Contains(revision));
    EXPECT_NE(product::LatestFirmware(*family), revision) << "an update has something to bring";
  }
}

TEST(Catalogue, HasAllPortableDrives) {
  for (const product::UsbSpeed& row : product::kUsbSpeeds) {
    const std::string name = row.product;
    if (name.rfind("Portable", 0) == 0) {
      EXPECT_TRUE(FamilyOf(product::kMaker + (" " + name))) << name;
    }
  }
}

TEST(Catalogue, HasAllCardsAndFlashDrives) {
  std::vector<std::string> names = {product::kFlashLongModel,
                                    product::kFlashShortModel + std::string("&trade;"), "UFD"};
  for (const auto& card : product::kCardModels) names.push_back(card.name);
  for (const auto& card : product::kDatedCards) names.push_back(card.name);
  for (const auto& name : names) {
    EXPECT_TRUE(FamilyOf(product::kMaker + (" " + name))) << name;
  }
  EXPECT_TRUE(FamilyOf(product::kExpressName));
}
