// The newer version of the application that is on offer, if there is one.

#pragma once

#include <string>

#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

struct ApplicationUpdate {
  explicit ApplicationUpdate(IUIManager& uiManager) {
    std::wstring text;
    uiManager.GetTalveronUpdateInfo(available, next, text, alarm, current);
    notice = tp_strutils::WideToUTF8(text);
  }

  bool available = false;
  bool alarm = false;  // announce it with a balloon
  std::string next, current;
  std::string notice;
};
