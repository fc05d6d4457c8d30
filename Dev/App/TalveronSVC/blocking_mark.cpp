/*
 * Pairs the UI manager's mark with the port that set it, so that a port that leaves takes only its
 * own mark along.
 */
#include "Dev/App/TalveronSVC/blocking_mark.h"

#include "Dev/Pres/UIMGR/ui_manager.h"

bool BlockingMark::Set(IUIManager& uiManager, const std::string& port) {
  if (uiManager.GetUIBlockingOperation()) return false;
  {
    std::lock_guard lock(mutex_);
    owner_ = port;
  }
  uiManager.SetUIBlockingOperation();
  return true;
}

bool BlockingMark::Clear(IUIManager& uiManager) {
  if (!uiManager.GetUIBlockingOperation()) return false;
  uiManager.ClearUIBlockingOperation();
  return true;
}

void BlockingMark::Left(IUIManager& uiManager, const std::string& port) {
  {
    std::lock_guard lock(mutex_);
    // Another port's mark stays, and so does its owner.
    if (owner_ != port) return;
    owner_.clear();
  }
  uiManager.ClearUIBlockingOperation();
}
