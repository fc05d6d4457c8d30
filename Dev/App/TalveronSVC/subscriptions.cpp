/*
 * Keeps the set of listening ports for each feature, and registers the features with the UI
 * manager under one callback. Add only stores; Announce registers, and Connect catches up on what
 * was stored before it. One mutex guards the map, the manager and the callback.
 */
#include "Dev/App/TalveronSVC/subscriptions.h"

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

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
  // Only the port is erased. The feature keeps its entry when its last port goes, so Connect still
  // registers it.
  for (auto& feature : features_) {
    if (feature.second.ports.erase(port) != 0) continue;
    TP_LOG(L"TalSVC", Failure,
           "There is no ui module registered for, name: "
               << port << ", first: " << feature.first << ", error code:" << GetTalErrorCode(144));
  }
}

std::set<std::string> F2PMsgCallbackList::GetUIs(const std::string& featureId) {
  std::lock_guard lock(mutex_);
  return features_[featureId].ports;
}

void F2PMsgCallbackList::Announce(const std::vector<std::string>& featureIds) const {
  // Both pointers are copied under the lock and used after it, so a callback that comes during the
  // registration can enter this class.
  std::unique_lock lock(mutex_);
  IUIManager* const uiManager = uiManager_;
  const FeatureMessageCallback callback = callback_;
  lock.unlock();
  if (uiManager == nullptr) return;
  for (const std::string& featureId : featureIds) {
    uiManager->RegisterMessageCallbackFunc(featureId.c_str(), callback);
  }
}

void F2PMsgCallbackList::Connect(IUIManager& uiManager, FeatureMessageCallback callback) {
  std::vector<std::string> featureIds{product::kServiceFeature};
  {
    std::lock_guard lock(mutex_);
    // Set under the same lock that reads the features: one added earlier is in the list, and one
    // added later finds the manager in Announce. A feature added before and announced after is
    // registered twice.
    uiManager_ = &uiManager;
    callback_ = callback;
    for (const auto& feature : features_) featureIds.push_back(feature.first);
  }
  Announce(featureIds);
}
