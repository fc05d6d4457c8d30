#include "Dev/App/TalveronSVC/subscriptions.h"

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/logger.h"

bool F2PMsgCallbackList::Has(const std::string& featureId) const {
  std::lock_guard lock(mutex_);
  return features_.count(featureId) != 0;
}

void F2PMsgCallbackList::Add(const std::string& port, const std::string& featureId) {
  std::lock_guard lock(mutex_);
  features_[featureId].Add(port);
}

void F2PMsgCallbackList::UIs::Add(const std::string& port) {
  if (!ports.insert(port).second) TP_LOG(L"TalSVC", Notice, "Duplicated feature attempt");
}

void F2PMsgCallbackList::Remove(const std::string& port) {
  std::lock_guard lock(mutex_);
  for (auto& [featureId, uis] : features_) {
    if (uis.ports.erase(port) != 0) continue;
    TP_LOG(L"TalSVC", Failure,
           "There is no ui module registered for, name: "
               << port << ", first: " << featureId << ", error code:" << GetTalErrorCode(144));
  }
}

std::set<std::string> F2PMsgCallbackList::GetUIs(const std::string& featureId) {
  std::lock_guard lock(mutex_);
  return features_[featureId].ports;
}
