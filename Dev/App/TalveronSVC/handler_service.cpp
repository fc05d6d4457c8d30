/*
 * Stops the file fetcher, sends data of one kind to the server, and closes the system notice. The
 * last two also store the current time as the moment of closing, and answer even if it can't be
 * stored.
 */
#include "Dev/App/TalveronSVC/handler_service.h"

#include <chrono>
#include <string>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/ui_manager.h"
#include "mac/clock.h"

namespace {

// In nanoseconds since 1970, as the home dashboard reads it.
bool NoteNoticeClosed() {
  const std::chrono::nanoseconds now = mac::Now().time_since_epoch();
  return OSAL::SystemUtilsImplMac::SetRegistryAppDataValue<unsigned long long>(
      kSettingsPath, L"SysNoticeClosedTime", now.count());
}

}  // namespace

void HandlerService::Handle_CMD_stopFileFetcher(Request& request, IUIManager& uiManager) {
  uiManager.StopFilefetcherIfRunning();
  Json::Value answer;
  answer["result"] = 1;
  request.Answer(answer);
}

void HandlerService::Handle_CMD_sendDataToServer(Request& request, IUIManager& uiManager) {
  // Throws when the text doesn't begin with a number, before anything is sent or noted.
  const int kind = std::stoi(request.message["param"].asString());
  uiManager.SendDataToServer(kind);
  NoteNoticeClosed();
  request.Answer();
}

void HandlerService::Handle_CMD_closeSystemNotification(Request& request) {
  // A failure is only logged; the answer is the same.
  if (!NoteNoticeClosed()) {
    TP_LOG(L"TalSVC", Failure, "Failed to set time, error code:" << GetTalErrorCode(115));
  }
  request.Answer();
}
