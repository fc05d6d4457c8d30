// An image for the secure area: 3 MiB in chunks, and what becomes of it when one is refused.

#include "portable.h"

namespace {

class SecureArea : public testing::TestWithParam<std::string> {};

TEST_P(SecureArea, ImageIsValidOnlyWhenTheDriveTookEveryPart) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  const bool hidesRefusals = drive == "morvel";
  // The commands that carry the first page, the first chunk and the last one.
  const std::map<std::string, std::array<std::string, 2>> carriers = {
      {"usb-sata", {"B0D6C2", "B0D6CB"}},
      {"usb-sata-legacy", {"8EC2", "8ECB"}},
      {"morvel", {"F703", "F704"}}};
  const auto& [control, data] = carriers.at(drive);
  const std::string last = "skip=" + std::to_string(kImageSize / Opened(drive)->GetChunkSize() - 1);
  const std::vector<std::string> refused[] = {{control}, {data}, {data, last}, {control, "skip=1"}};

  for (const auto& fault : refused) {
    std::vector<std::string> words = {"fault", "drive.ata", drive, "error=4", "match=" + fault[0]};
    words.insert(words.end(), fault.begin() + 1, fault.end());
    Macctl("drive " + drive + " area=0");
    control::Run(words);
    EXPECT_EQ(WriteImage(*Opened(drive)), hidesRefusals ? 1 : 2) << words.back();
    EXPECT_FALSE(Opened(drive)->IsShadowImageValid()) << words.back();
  }
  EXPECT_EQ(WriteImage(*Opened(drive)), 1);
  EXPECT_TRUE(Opened(drive)->IsShadowImageValid());
  EXPECT_EQ(Opened(drive)->GetSAreaVersion(), kImageVersion);
}

INSTANTIATE_TEST_SUITE_P(Of, SecureArea, kFamilies, DriveName);

}  // namespace
