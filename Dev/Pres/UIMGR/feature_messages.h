// Messages between the service and the features: the relay with the service's subscriptions, and
// commands to plug-ins.

#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "Dev/Pres/UIMGR/msg_handler.h"
#include "Dev/Pres/UIMGR/state.h"

class FeatureMessages {
 public:
  explicit FeatureMessages(UIMgrState& state) : state_(state) {}

  // Makes the relay, as soon as there is a feature module manager. Subscriptions from before hold.
  void StartRelay();
  // Waits for the handler that runs; no message comes afterwards.
  void EndRelay() { msgHandler_.End(); }
  MsgHandler* relay() const { return msgHandler_.get(); }

  void RegisterMessageCallbackFunc(const char* featureId, FeatureMessageCallback callback);
  int SendP2FMessage(const char* featureId, const char* json);

 private:
  void HandleF2PResponseMessage(const char* featureId, const char* json, bool visible);

  UIMgrState& state_;
  std::atomic<FeatureMessageCallback> messageCb_{nullptr};
  std::mutex subscribing_;
  std::set<std::string> waiting_;  // subscriptions from before the relay
  Lasting<std::unique_ptr<MsgHandler>> msgHandler_;
};
