#include "Dev/App/TalveronSVC/handler_command_control.h"

#include <string>
#include <vector>

#include "Dev/App/PR/PRC/pr_messages.h"
#include "Dev/App/TalveronSVC/blocking_mark.h"
#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/registrations.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/App/TalveronSVC/subscriptions.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/wipe.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";

std::string PortOf(const Request& request) { return request.params["uiMsgServerName"].asString(); }

// "ALL" means everybody.
bool IsOnePort(const std::string& port) { return !port.empty() && port != "ALL"; }

void AnswerRegistration(Request& request, const std::string& port, bool done) {
  Json::Value answer;
  answer["param"]["result"] = done ? "Ok" : "Not Ok";
  request.Answer(answer, port);
}

void AnswerResult(Request& request, bool done) {
  Json::Value answer;
  answer["result"] = done ? 1 : 2;
  request.Answer(answer);
}

// The image for a drive's secure area, from which every computer starts a program that asks for the
// password. The PSID reset gets it from the update worker alone.
bool IsImage(const std::string& feature, const std::string& command) {
  if (feature != product::FeatureId("PR")) return false;
  PRPresMsg message;
  const WipeAtEnd wipe(message.psid);
  return message.Parse(command) && message.cmdType == PRPresMsg::kImage;
}

}  // namespace

void HandlerCommandControl::Handle_CMD_registerName(Request& request) {
  const std::string port = PortOf(request);
  if (!IsOnePort(port)) return AnswerRegistration(request, request.sender, false);
  const bool added = request.service.GetRegistrations().Register(port, request.processId);
  if (added) {
    TP_LOG(kModule, Info, "New UI instance");
  } else {
    TP_LOG(kModule, Failure, "Same instance, error code:" << GetTalErrorCode(112));
  }
  AnswerRegistration(request, port, added);
}

void HandlerCommandControl::Handle_CMD_unregisterName(Request& request) {
  const std::string port = PortOf(request);
  const bool removed = request.service.GetRegistrations().Unregister(port);
  if (removed) {
    TP_LOG(kModule, Info, "UI shutting down");
  } else {
    TP_LOG(kModule, Failure, "No Orvenda Talveron UI, error code:" << GetTalErrorCode(113));
  }
  AnswerRegistration(request, port, removed);
}

void HandlerCommandControl::Handle_CMD_registerFeatCB(Request& request) {
  const std::string port = PortOf(request);
  std::vector<std::string> features;
  for (const Json::Value& feature : request.params["featMsgCallbacks"]) {
    features.push_back(feature.asString());
  }
  const auto fresh = request.service.GetRegistrations().Subscribe(port, features);
  if (fresh) {
    request.service.GetF2pMsgSubscribers().Announce(*fresh);
  } else {
    TP_LOG(kModule, Info, "No such UI instance");
  }
  AnswerRegistration(request, port, fresh.has_value());
}

void HandlerCommandControl::Handle_CMD_featCMD(Request& request) {
  request.Answer();
  // As the feature module manager reads them: up to a zero byte.
  const std::string command = request.params["msg"].asString().c_str();
  const std::string feature = request.params["GUID"].asString().c_str();
  if (IsImage(feature, command)) {
    return TP_LOG(kModule, Failure, "An image for a secure area comes from a stranger");
  }
  if (request.uiManager) request.uiManager->SendP2FMessage(feature.c_str(), command.c_str());
}

void HandlerCommandControl::Handle_CMD_queryState(Request& request, IUIManager& uiManager) {
  const bool busy = uiManager.CheckOperationInprogress();
  Json::Value answer;
  answer["param"]["status"] = busy ? "blockingOpInProgress" : "idle";
  request.Answer(answer);
}

void HandlerCommandControl::Handle_CMD_setUIBlocking(Request& request, IUIManager& uiManager) {
  AnswerResult(request, request.service.GetBlockingMark().Set(uiManager, request.sender));
}

void HandlerCommandControl::Handle_CMD_clearUIBlocking(Request& request, IUIManager& uiManager) {
  AnswerResult(request, request.service.GetBlockingMark().Clear(uiManager));
}

void HandlerCommandControl::Handle_CMD_getUIBlocking(Request& request, IUIManager& uiManager) {
  AnswerResult(request, uiManager.GetUIBlockingOperation());
}
