// Which drives there were before the last rescan, and which there are now.

#pragma once

#include <mutex>
#include <vector>

#include "Dev/Pres/UIMGR/ui_manager.h"

class ConnectionCheck {
 public:
  // The drives that the UI manager knows now are those before the next rescan.
  void Remember(IUIManager& uiManager) {
    std::vector<AdditionalFeatureForOneDrive> drives;
    uiManager.GetAdditionalFeatureList(drives);
    std::lock_guard lock(mutex_);
    before_.swap(drives);
  }

 private:
  std::mutex mutex_;
  std::vector<AdditionalFeatureForOneDrive> before_;
};
