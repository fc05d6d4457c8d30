/*
 * Creates the UI manager for callers outside the library and loads the version manager from its
 * own, with null as the answer when either fails.
 */
#include <cerrno>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/loaded_library.h"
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

std::shared_ptr<IVM> LoadVersionManager() {
  // This first load only tests that the library opens, so its failure is logged apart from a
  // failure to make the object.
  if (const LoadedLibrary library("VERMGR"); !library) {
    TP_LOG_AS("_VERMGRLoad", L"UIMGR", Failure, L"DLL load failed, last error[" << errno << L"]");
    return nullptr;
  }
  auto versions = LoadObject<CreateVersionManagerFunction>("VERMGR", "CreateNew_VM");
  if (!versions) TP_LOG_AS("_VERMGRLoad", L"UIMGR", Caught, L"Failed to get VERMGR");
  return Share(std::move(versions));
}
