/*
 * Passes a feature's messages to the registered callback and its questions to the host's policy,
 * whose yes or no becomes the 1 or 2 that callers compare with.
 */
#include "Dev/App/FeatCommon/feat_common.h"

#include "Dev/Feat/FEATPOLICY/feature_policy.h"

void FeatCommonBaseObj::PushMessageToFEATMODULES(const char* featureId, const char* json,
                                                 bool visible) {
  if (callback_ != nullptr) callback_(featureId, json, visible);
}

int FeatCommonBaseObj::AskToFEATPOLICY() {
  IFEATPOLICY* policy = host_->GetFeatPolicy();
  if (!policy->CheckToFeatureBehavior(GetRespGUID())) return 2;
  // Marked only after permission, so a refused command has no mark to take away.
  policy->SetFeatureStatus(GetRespGUID(), true);
  return 1;
}

int FeatCommonBaseObj::RequestToCompleteJobToFEATPOLICY() {
  return host_->GetFeatPolicy()->SendDecisionToFeat() ? 1 : 2;
}

int FeatCommonBaseObj::SendResponseToFEATMODULES() {
  host_->GetFeatPolicy()->SetFeatureStatus(GetRespGUID(), false);
  return 1;
}
