/*
 * Passes messages from plug-ins on to one callback, and commands the other way. Feature ids
 * subscribed before StartRelay wait in a set and are registered once the relay is made; later ones
 * go to it directly.
 */
#include "Dev/Pres/UIMGR/feature_messages.h"

#include "outside/include/featmodules.h"

void FeatureMessages::StartRelay() {
  auto relay = std::make_unique<MsgHandler>(state_.featModules.get());
  // Held until the relay is set, so a subscription from another thread either is in waiting_
  // before the loop or finds the relay.
  std::lock_guard lock(subscribing_);
  for (const std::string& featureId : waiting_)
    relay->RegisterMessageFunc(featureId.c_str(), this, &FeatureMessages::HandleF2PResponseMessage);
  waiting_.clear();
  msgHandler_.Set(std::move(relay));
}

void FeatureMessages::RegisterMessageCallbackFunc(const char* featureId,
                                                  FeatureMessageCallback callback) {
  messageCb_ = callback;
  std::lock_guard lock(subscribing_);
  if (MsgHandler* relay = msgHandler_.get())
    relay->RegisterMessageFunc(featureId, this, &FeatureMessages::HandleF2PResponseMessage);
  else
    waiting_.insert(featureId);
}

void FeatureMessages::HandleF2PResponseMessage(const char* featureId, const char* json,
                                               bool visible) {
  // Loaded once, so the test and the call use the same pointer even if it is replaced in between.
  if (const FeatureMessageCallback callback = messageCb_) callback(featureId, json, visible);
}

int FeatureMessages::SendP2FMessage(const char* featureId, const char* json) {
  FEATMODULES* modules = state_.featModules.get();
  return modules == nullptr ? 2 : modules->SendP2FMessage(featureId, json);
}
