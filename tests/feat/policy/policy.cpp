// Which features hold each other back.

#include <gtest/gtest.h>

#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/ProductData/features.h"

namespace {

const std::string kTelemetry = product::FeatureId("FIT"), kDetails = product::FeatureId("DD");
constexpr char kFuture[] = "{2DB977C4-F3B1-4856-8E76-46DB1AC8E244}";

// Fetched anew on each call, so the helpers share no pointer. What they set has to be remembered
// outside this function.
IFEATPOLICY* Policy() {
  IFEATPOLICY* policy = nullptr;
  EXPECT_EQ(GetFeatBehaviorManager(&policy), 1);
  return policy;
}
bool MayStart(const std::string& feature) {
  return Policy()->CheckToFeatureBehavior(feature.c_str());
}
void Begin(const std::string& feature) { Policy()->SetFeatureStatus(feature.c_str(), true); }
void End(const std::string& feature) { Policy()->SetFeatureStatus(feature.c_str(), false); }

}  // namespace

TEST(FeaturePolicy, HoldsBackWhoWouldDisturb) {
  for (const auto& feature : {kTelemetry, kDetails, std::string(kFuture)}) {
    EXPECT_TRUE(MayStart(feature)) << "nothing runs";
  }
  Begin(kDetails);
  EXPECT_FALSE(MayStart(kTelemetry));
  // An identifier followed by more text still counts as that feature, but one without its first
  // character doesn't.
  EXPECT_FALSE(MayStart(kTelemetry + " again"));
  EXPECT_TRUE(MayStart(kTelemetry.substr(1))) << "another identifier";
  EXPECT_TRUE(MayStart(kDetails)) << "its own job";
  End(kDetails);
  Begin(kTelemetry);
  EXPECT_TRUE(MayStart(kDetails)) << "the relation has one direction";
  EXPECT_FALSE(MayStart(kFuture));
}

TEST(FeaturePolicy, EachJobCountsAndOutlivesTheObject) {
  // Must not count below zero. At -1, two beginnings and one end would make 0, and telemetry could
  // start although one job still runs. From 0 they leave 1.
  End(kDetails);  // never began
  Begin(kDetails);
  Begin(kDetails);
  End(kDetails);
  EXPECT_FALSE(MayStart(kTelemetry));
  Policy()->Release();
  EXPECT_FALSE(MayStart(kTelemetry));
  End(kDetails);
  EXPECT_TRUE(MayStart(kTelemetry));
}
