// What features push: results for the user interfaces, requests to the service itself, and commands
// that one feature has for another.

#include <algorithm>
#include <iterator>

#include "Dev/App/TalveronSVC/service_message.h"
#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/notify_uim.h"

namespace {

struct Message {
  const Json::Value& json;
  TalSVC& service;
  IUIManager& uiManager;

  // What is missing is empty.
  std::string Text(const char* member) const { return json[member].asString(); }
  bool Flag(const char* member) const { return json[member].asBool(); }
};

// The result of what one user interface has asked for; only this one hears it.
void PassOnResult(const Message& message, const char* name) {
  Json::Value event;
  event["result"] = message.Text("result");
  message.service.ReplyOneUI(ServiceMessage("all", name, event), message.Text("replyTo"), false);
}

void DownloadSecureArea(const Message& message) {
  message.uiManager.OnRequest_SAreaDownload(
      static_cast<uint8_t>(message.json["PR_DISK_INDEX"].asUInt()), message.Text("PR_PSID"),
      message.Flag("PR_DISK_REFORMAT"), message.Flag("PR_RECOV_REVT_UPD_SAREA"),
      message.Text("PR_DIR_PATH"), message.Text("PR_ZIP_PATH"), message.Text("PR_HASH"),
      message.Text("PR_KEY"));
}

// Drives whose backup is due. While an operation runs its user is not disturbed.
void TellOfDueBackups(const Message& message) {
  const std::set<std::string> ports = message.service.GetRegistrations().Names();
  if (ports.empty()) return;
  Json::Value event;
  Json::Value& due = event["result"];
  for (const Json::Value& drive : message.json["result"]) {
    message.service.GetAutoBackups().AddIfConnected(drive.asString(), false, due);
  }
  for (const Json::Value& drive : due) {
    TP_LOG_AS("OnF2PCallBack", L"TalSVC", Info,
              "Auto backup frequency reached for : " << drive["serialNo"].asString());
  }
  if (due.empty() || message.uiManager.CheckOperationInprogress()) return;
  message.service.ReplyOneUI(ServiceMessage("all", "autoBackupDue", event), *ports.begin(), false);
}

struct FeatureRequest {
  const char* name;
  void (*handle)(const Message& message);
  // The next message of any feature waits for the handler of this one. So what takes long is done
  // later, and only waits for those of its name.
  bool takesLong = false;
};

constexpr FeatureRequest kForService[] = {
    {"PerfMonStopped", [](const Message& m) { m.uiManager.OnPerfMonStopped(); }},
    {"PerfMonStarted", [](const Message& m) { m.uiManager.OnPerfMonStarted(); }},
    {"updateSmartFile", [](const Message& m) { m.uiManager.GetUIMListener()->SMARTComplete(); }},
    {"AddDeviceSeq", [](const Message& m) { m.uiManager.AddDeviceSeq(m.Text("sn")); }},
    {"RemoveDeviceSeq", [](const Message& m) { m.uiManager.RemoveDeviceSeq(m.Text("sn")); }},
    {"OprStageProgress",
     [](const Message& m) { m.service.OnOprStageProgress(m.Text("oprName"), m.Text("oprStage")); }},
    {"sendBasicDiskInfoToUI",
     [](const Message& m) { PassOnResult(m, "getBasicDiskInfoRespOfAllDevices"); }},
    {"getGamerModeResult", [](const Message& m) { PassOnResult(m, "getGamerModeResult"); }},
    {"getBackupCancelResult", [](const Message& m) { PassOnResult(m, "getBackupCancelResult"); }},
    {"autoBackupDue", TellOfDueBackups},
    {"resetAutoBackupStatus",
     [](const Message& m) { m.service.GetAutoBackups().ResetAutoBackupStatus(m.Text("result")); }},
    {"RequestToDownload_SArea", DownloadSecureArea, true},
    // At once: behind a waiting request it would take that one's files.
    {"deleteSAreaFiles",
     [](const Message& m) { m.uiManager.DeleteSAreaFiles(m.Text("DIR_PATH")); }},
};

// The performance optimisation names itself as the receiver of what it asks of the service.
constexpr FeatureRequest kOfOptimisation[] = {
    {"vardenUpdateDisableResp",
     [](const Message& m) { m.service.GetVardenUpdates().OnDisabled(m.uiManager, m.Text("resp")); },
     true},
    {"checkAndUpdateVarden",
     [](const Message& m) {
       m.service.GetVardenUpdates().CheckAndUpdate(m.uiManager, m.Text("sn"));
     },
     true},
};

// Null for a name that isn't there.
template <size_t count>
const FeatureRequest* Find(const FeatureRequest (&requests)[count], const std::string& name) {
  const auto found = std::find_if(std::begin(requests), std::end(requests),
                                  [&](const auto& request) { return name == request.name; });
  return found == std::end(requests) ? nullptr : found;
}

}  // namespace

void TalSVC::OnF2PCallBack(const char* featureId, const char* message, bool visible) {
  if (featureId == std::string(product::kServiceFeature)) return OnFeatureRequest(message);
  Json::Value event;
  event["param"]["GUID"] = featureId;
  event["param"]["msg"] = message;
  for (const std::string& port : subscriptions_.GetUIs(featureId)) {
    ReplyOneUI(ServiceMessage(port, "featCMD_Result", event), port, visible);
  }
}

void TalSVC::OnFeatureRequest(const char* text) {
  const std::optional<Json::Value> message = ParseJson(text);
  if (!message || !message->isObject()) return;
  const std::string receiver = (*message)["to"].asString();
  const std::string name = (*message)["cmd"].asString();

  const FeatureRequest* request = nullptr;
  if (receiver == product::kServiceFeature) {
    request = Find(kForService, name);
  } else if (receiver == product::FeatureId("PO") && message->isMember("cmd")) {
    request = Find(kOfOptimisation, name);
  } else {
    uiManager_->SendP2FMessage(receiver.c_str(), JsonText((*message)["param"]).c_str());
  }
  if (request == nullptr) return;
  if (!request->takesLong) return request->handle({*message, *this, *uiManager_});
  RunInLine(name, [this, request, message = *message] {
    request->handle({message, *this, *uiManager_});
  });
}
