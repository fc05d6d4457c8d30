// The process's feature policy.

#include <algorithm>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

namespace {

// A feature that no version of the product has brought yet.
constexpr char kFutureFeature[] = "{2DB977C4-F3B1-4856-8E76-46DB1AC8E244}";

// A feature, and those that hold it back while they run. It doesn't hold them back in turn.
struct Relation {
  std::string feature;
  std::vector<std::string> related;
};
const std::vector<Relation> RelatedFeatList = {
    {product::FeatureId("FIT"), {product::FeatureId("DD"), kFutureFeature}},
    {kFutureFeature, {product::FeatureId("FIT")}},
};

// One entry for each running job. It outlives the policy object.
std::list<std::string> CurRunnigFeatList;

class FEATPOLICY : public IFEATPOLICY {
 public:
  static FEATPOLICY* GetInst() {
    if (!instance_) instance_ = std::make_unique<FEATPOLICY>();
    return instance_.get();
  }

  void SetFeatureStatus(const char* featureId, bool running) override {
    const std::lock_guard lock(mutex_);
    auto& jobs = CurRunnigFeatList;
    if (running) {
      jobs.push_back(featureId);
      return;
    }
    const auto last = std::find(jobs.rbegin(), jobs.rend(), featureId);
    if (last != jobs.rend()) jobs.erase(std::prev(last.base()));
  }

  bool CheckToFeatureBehavior(const char* featureId) override {
    const std::lock_guard lock(mutex_);
    std::vector<std::string> related;
    GetRelatedFeatList(related, featureId);
    return std::find_first_of(related.begin(), related.end(), CurRunnigFeatList.begin(),
                              CurRunnigFeatList.end()) == related.end();
  }

  bool SendDecisionToFeat() override { return true; }

  void Release() override { instance_.reset(); }

 private:
  // Adds to the list. An identifier with more text behind it is related like the identifier alone.
  static void GetRelatedFeatList(std::vector<std::string>& list, const std::string& featureId) {
    for (const Relation& relation : RelatedFeatList) {
      if (featureId.rfind(relation.feature, 0) != 0) continue;
      list.insert(list.end(), relation.related.begin(), relation.related.end());
    }
  }

  static std::unique_ptr<FEATPOLICY> instance_;

  std::mutex mutex_;  // guards the list of jobs
};

std::unique_ptr<FEATPOLICY> FEATPOLICY::instance_;

}  // namespace

extern "C" EXPORTED int GetFeatBehaviorManager(IFEATPOLICY** out) try {
  *out = FEATPOLICY::GetInst();
  return 1;
} catch (const std::exception& e) {
  TP_LOG(L"FEATPOLICY", Caught, L"std::exception[" << e.what() << L"]");
  return 2;
}
