// How the end of a classification finds its way to the plug-in. The library takes a plain function,
// so there is one for the process, and the plug-in object that was made last hears.

#pragma once

#include <mutex>

#include "Dev/App/DD/DRIVEFEAT/drive_feat.h"

class ClassifyCallback {
 public:
  static void callback(CLASSIFY_SCAN_RESULT result) {
    // Held meanwhile, so that the object isn't destroyed: another one's scan may end here.
    const std::lock_guard lock(mutex_);
    if (listener_ != nullptr) listener_->_UpdateClassifyScanResult(result);
  }

  static void Bind(DRIVEFEAT* listener) {
    const std::lock_guard lock(mutex_);
    listener_ = listener;
  }
  static void Unbind(const DRIVEFEAT* listener) {
    const std::lock_guard lock(mutex_);
    if (listener_ == listener) listener_ = nullptr;
  }

 private:
  inline static std::mutex mutex_;
  inline static DRIVEFEAT* listener_ = nullptr;
};
