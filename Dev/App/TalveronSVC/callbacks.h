// The plain functions that the UI manager calls on its own threads. They reach the one service
// object, and let nothing out that it throws.

#pragma once

#include "Dev/Pres/UIMGR/ui_manager.h"

class TalSVC;

class UIMgrCallbackHelper {
 public:
  static TalSVC* g_TalSVC;  // the service object made last

  // All of the operations' callbacks. The other two go to Init and to the subscriptions.
  static void RegisterAll(IUIManager& uiManager);
  static void scanCallbackFuncImp() {
  }  // user interfaces hear of a scan's end as of any operation's
  static void f2pCallbackFunc(const char* featureId, const char* message, bool visible);

 private:
  static void notifyViewCallbackFunc(eUIM_NOTICE kind, const char* text);
  static void notifyBlockOperStartedFunc(unsigned featureNumber);
  static void notifyBlockOperCompletedFunc(unsigned featureNumber);
  static void notifyTalveronUpdateCbFunc(unsigned status);
  static void notifyFeatureUpdateCbFunc(bool done, const std::string& feature);
  static void notifyFirmwareUpdateCbFunc(std::list<unsigned>& results);
  static void notifyOprStageProgressCbFunc(const std::string& operation, const std::string& stage);

  // Nothing to do on this platform.
  static void notifyUpdateBalloonCbFunc();
  static bool notifyPrepareExit();  // true: the service may end
  static void notifyNetworkStateCbFunc();
  static void notifyDisplayInitFailErrorCbFunc();
  static void notifyLanguageUpdateCbFunc();
};
