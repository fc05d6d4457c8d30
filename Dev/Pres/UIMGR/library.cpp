#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/uimgr.h"

extern "C" EXPORTED IUIManager* CreateNew_UI_Manager() {
  try {
    return new UIMgr;
  } catch (...) {
    TP_LOG(L"UIMGR", Failure, L"Failed to create instance");
    return nullptr;
  }
}
