#include "Dev/Pres/UIMGR/Updates/DrivePolicy/drive_policy.h"

#include <map>
#include <utility>

#include "Dev/Foun/ProductData/models.h"

namespace {

struct Tables {
  Tables() {
    uint8_t number = 0;
    for (const product::ModelFamily& family : product::ModelFamilies()) {
      const auto type = AuthMgr::eAUTH_MODEL_TYPE(number++);
      for (const std::string& model : family.models) AUTH_MODEL_TYPE_MAP.emplace(model, type);
      for (const std::string& revision : family.revisions) {
        AUTH_TYPE_FWPOLICY_MAP.emplace(
            std::pair(type, revision),
            AuthMgr::eAUTH_TRIAL_TYPE(product::PolicyOf(family, revision)));
      }
    }
  }

  // Null: the model or this revision of it isn't known.
  const AuthMgr::eAUTH_TRIAL_TYPE* Find(const std::string& model,
                                        const std::string& revision) const {
    const auto type = AUTH_MODEL_TYPE_MAP.find(model);
    if (type == AUTH_MODEL_TYPE_MAP.end()) return nullptr;
    const auto policy = AUTH_TYPE_FWPOLICY_MAP.find({type->second, revision});
    return policy == AUTH_TYPE_FWPOLICY_MAP.end() ? nullptr : &policy->second;
  }

  std::map<std::string, AuthMgr::eAUTH_MODEL_TYPE> AUTH_MODEL_TYPE_MAP;
  std::map<std::pair<AuthMgr::eAUTH_MODEL_TYPE, std::string>, AuthMgr::eAUTH_TRIAL_TYPE>
      AUTH_TYPE_FWPOLICY_MAP;
};

const Tables kTables;

}  // namespace

bool AuthMgr::IsOrvendaSSD(const std::string& model, const std::string& revision) const {
  return kTables.Find(model, revision) != nullptr;
}

AuthMgr::eAUTH_TRIAL_TYPE AuthMgr::GetAuthenticationPolicy(const std::string& model,
                                                           const std::string& revision) const {
  const auto* policy = kTables.Find(model, revision);
  return policy == nullptr ? eAUTH_NotGenuine : *policy;
}
