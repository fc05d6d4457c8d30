// The feature policy: which features may work beside each other.
//
// A feature asks before it starts a long job, and says when the job begins and ends. Asking and
// saying are two calls, so another feature may come in between. There is one policy in a process,
// and any thread may call it.
//
//   if (!policy->CheckToFeatureBehavior(kId)) return 2;
//   policy->SetFeatureStatus(kId, true);

#pragma once

// Features are named by their identifiers (ProductData/features.h), letter by letter.
class IFEATPOLICY {
 public:
  virtual ~IFEATPOLICY() = default;

  // A job begins (true) or ends. Each beginning counts, so a feature runs until the last of its
  // jobs has ended.
  virtual void SetFeatureStatus(const char* featureId, bool running) = 0;

  // False while a feature runs that this one must not disturb. Its own jobs don't hold it back.
  virtual bool CheckToFeatureBehavior(const char* featureId) = 0;

  // Always true.
  virtual bool SendDecisionToFeat() = 0;

  // Ends the process's policy, for whoever made it, when no feature is left. What runs is
  // remembered: the next policy knows it.
  virtual void Release() = 0;
};

// The export of the library FEATPOLICY: 1 and the process's policy, which its receiver doesn't own;
// 2 and `out` untouched when it can't be made. Call it before there are features.
extern "C" int GetFeatBehaviorManager(IFEATPOLICY** out);
using GetFeaturePolicyFunction = int (*)(IFEATPOLICY**);
