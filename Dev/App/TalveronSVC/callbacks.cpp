/*
 * Receives the UI manager's callbacks and passes them to the one service in `g_TalSVC`. The
 * callbacks are static and carry no object of their own, so that pointer is their only way to it.
 * Those with work to do go through `Tell`, which runs the call inside `AtBoundary` under the
 * callback's name; the others only leave a line in the log.
 */
#include "Dev/App/TalveronSVC/callbacks.h"

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/Foun/boundary.h"

// Must point to the service before a callback uses `Tell`, which dereferences it.
TalSVC* UIMgrCallbackHelper::g_TalSVC = nullptr;

namespace {

constexpr wchar_t kModule[] = L"TalSVC";

template <class Report>
void Tell(const char* callback, Report report) {
  AtBoundary(kModule, callback, [&] { report(*UIMgrCallbackHelper::g_TalSVC); });
}

// Every scan comes here, and nothing has failed.
void NothingToDo(const char* callback) {
  TP_LOG_AS(callback, kModule, Notice, "not implemented, error code:" << GetTalErrorCode(131));
}

}  // namespace

// `f2pCallbackFunc` is not among those registered here.
void UIMgrCallbackHelper::RegisterAll(IUIManager& uiManager) {
  uiManager.RegisterNotifyViewCallbackFunc(notifyViewCallbackFunc);
  uiManager.RegNotiBlkStartCbFunc(notifyBlockOperStartedFunc);
  uiManager.RegNotiBlkCompCbFunc(notifyBlockOperCompletedFunc);
  uiManager.RegisterUpdateBalloonAlarm(notifyUpdateBalloonCbFunc);
  uiManager.RegisterPrepareExit(notifyPrepareExit);
  uiManager.RegisterTalveronUpdateCbFunc(notifyTalveronUpdateCbFunc);
  uiManager.RegisterFeatureUpdateCbFunc(notifyFeatureUpdateCbFunc);
  uiManager.RegisterFirmwareUpdateCbFunc(notifyFirmwareUpdateCbFunc);
  uiManager.RegisterNetworkStateCbFunc(notifyNetworkStateCbFunc);
  uiManager.RegisterDisplayInitFailErrorCbFunc(notifyDisplayInitFailErrorCbFunc);
  uiManager.RegisterLanguageUpdateCbFunc(notifyLanguageUpdateCbFunc);
  uiManager.RegisterOprStageProgressCbFunc(notifyOprStageProgressCbFunc);
}

void UIMgrCallbackHelper::f2pCallbackFunc(const char* featureId, const char* message,
                                          bool visible) {
  // `__func__` is taken outside the lambda, where it still names this callback; inside, it would
  // name the lambda's call operator.
  Tell(__func__, [&](TalSVC& service) { service.OnF2PCallBack(featureId, message, visible); });
}

void UIMgrCallbackHelper::notifyViewCallbackFunc(eUIM_NOTICE kind, const char* text) {
  // Only system notices reach the service. For other kinds the text is ignored and the call is
  // logged.
  if (kind != kSystemNotices) return NothingToDo(__func__);
  Tell(__func__, [&](TalSVC& service) { service.OnSystemNotices(text); });
}

void UIMgrCallbackHelper::notifyBlockOperStartedFunc(unsigned featureNumber) {
  Tell(__func__, [&](TalSVC& service) { service.OnBlockingOperationStarted(featureNumber); });
}

void UIMgrCallbackHelper::notifyBlockOperCompletedFunc(unsigned featureNumber) {
  Tell(__func__, [&](TalSVC& service) { service.OnBlockingOperationCompleted(featureNumber); });
}

void UIMgrCallbackHelper::notifyTalveronUpdateCbFunc(unsigned status) {
  Tell(__func__, [&](TalSVC& service) { service.OnTalveronUpdateCompleted(status); });
}

void UIMgrCallbackHelper::notifyFeatureUpdateCbFunc(bool done, const std::string& feature) {
  Tell(__func__, [&](TalSVC& service) { service.OnFeatureUpdateCompleted(done, feature); });
}

void UIMgrCallbackHelper::notifyFirmwareUpdateCbFunc(std::list<unsigned>& results) {
  Tell(__func__, [&](TalSVC& service) { service.OnFirmwareUpdateCompleted(results); });
}

void UIMgrCallbackHelper::notifyOprStageProgressCbFunc(const std::string& operation,
                                                       const std::string& stage) {
  Tell(__func__, [&](TalSVC& service) { service.OnOprStageProgress(operation, stage); });
}

// These are registered although they do nothing, so that the log shows when the UI manager calls
// them.
void UIMgrCallbackHelper::notifyUpdateBalloonCbFunc() { NothingToDo(__func__); }
void UIMgrCallbackHelper::notifyNetworkStateCbFunc() { NothingToDo(__func__); }
void UIMgrCallbackHelper::notifyDisplayInitFailErrorCbFunc() { NothingToDo(__func__); }
void UIMgrCallbackHelper::notifyLanguageUpdateCbFunc() { NothingToDo(__func__); }

bool UIMgrCallbackHelper::notifyPrepareExit() {
  NothingToDo(__func__);
  // The answer is the same whatever the service is doing, as it isn't asked.
  return true;
}
