// Which user interface hears the results of which feature.

#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Dev/Pres/UIMGR/ui_manager.h"

// Features are known by their identifiers, compared exactly; user interfaces by their ports. Any
// thread may call, and no lock is held while the UI manager is called.
//
// A subscription is stored first, and announced then, without the caller's own locks:
//
//   subscriptions.Add(port, feature);
//   subscriptions.Announce({feature});
class F2PMsgCallbackList {
 public:
  // True also for a feature to which nobody listens any more.
  bool Has(const std::string& featureId) const;
  void Add(const std::string& port, const std::string& featureId);
  void Remove(const std::string& port);
  std::set<std::string> GetUIs(const std::string& featureId);

  // Has the UI manager deliver the messages of these features. Until there is one, `Connect` makes
  // up for it.
  void Announce(const std::vector<std::string>& featureIds) const;

  // From now on this UI manager gives `callback` the messages for the service itself, those of all
  // features subscribed to so far, and of those that are announced. It outlives its use here.
  void Connect(IUIManager& uiManager, FeatureMessageCallback callback);

 private:
  class UIs {
   public:
    void Add(const std::string& port);
    std::set<std::string> ports;
  };

  mutable std::mutex mutex_;
  std::map<std::string, UIs> features_;
  IUIManager* uiManager_ = nullptr;
  FeatureMessageCallback callback_ = nullptr;
};
