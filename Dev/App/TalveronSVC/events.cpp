// What the UI manager and the features report, as the user interfaces hear of it.

#include <utility>

#include "Dev/App/TalveronSVC/service_message.h"
#include "Dev/App/TalveronSVC/talsvc.h"

namespace {

Json::Value BlockingStatus(const char* status, unsigned featureNumber) {
  Json::Value members;
  members["param"]["status"] = status;
  members["param"]["featID"] = featureNumber;
  return members;
}

Json::Value Result(int result) {
  Json::Value members;
  members["result"] = result;
  return members;
}

}  // namespace

void TalSVC::Broadcast(const char* to, const char* name, Json::Value members) {
  NotifyUIs(ServiceMessage(to, name, std::move(members)));
}

void TalSVC::OnBlockingOperationStarted(unsigned featureNumber) {
  if (uiManager_) uiManager_->SetBlockingOperation(true);
  Broadcast("all", "status", BlockingStatus("blockingOpStarted", featureNumber));
}

void TalSVC::OnBlockingOperationCompleted(unsigned featureNumber) {
  if (uiManager_) uiManager_->SetBlockingOperation(false);
  if (featureNumber != 0) {
    Broadcast("all", "status", BlockingStatus("blockingOpCompleted", featureNumber));
  }
  if (!uiManager_) return;
  RepeatHeldDepartures(*uiManager_);
  AnnounceHeldArrivals(*uiManager_);
}

void TalSVC::OnOprStageProgress(const std::string& operation, const std::string& stage) {
  if (uiManager_) uiManager_->SetStageUpdateStatus(stage, operation);
  Json::Value members;
  members["param"]["oprName"] = operation;
  members["param"]["oprStage"] = stage;
  Broadcast("all", "OprStageProgress", members);
}

void TalSVC::OnFeatureUpdateCompleted(bool done, const std::string&) {
  Broadcast("talUI", "doUpdate_Feat_Result", Result(done ? 1 : 2));
}

void TalSVC::OnFirmwareUpdateCompleted(std::list<unsigned>& results) {
  Json::Value members;
  Json::Value& list = members["result"] = Json::arrayValue;
  for (; !results.empty(); results.pop_front()) list.append(results.front());
  Broadcast("talUI", "doUpdate_FW_Result", members);
}

void TalSVC::OnTalveronUpdateCompleted(unsigned status) {
  Broadcast("talUI", "doUpdate_App_Result", Result(status == 1 ? 1 : status == 10 ? 3 : 2));
}

void TalSVC::OnVARDENUpdateCompleted(bool done, unsigned error) {
  Json::Value members = Result(done ? 1 : 2);
  members["error"] = error;
  Broadcast("talUI", "doUpdate_VARDEN_Result", members);
}

void TalSVC::VardenUpdate() {
  if (!vardenUpdates_.Ask()) return;
  // In the line of the answer with which it goes on.
  RunInLine("vardenUpdateDisableResp", [this] { vardenUpdates_.VardenUpdateThread(*uiManager_); });
}
