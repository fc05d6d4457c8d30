/*
 * Carries out the service's side of a Varden update, in two ways. For a user's request, `Ask`
 * marks it as under way, `VardenUpdateThread` downloads and tells the optimisation to switch off,
 * and `OnDisabled` installs once the answer has come; the result goes out through `Tell`.
 * `CheckAndUpdate` does it in one go for the optimisation and reports to nobody but it. Both share
 * `underWay_`, guarded by the mutex, while the serial number and the previous version pass from
 * the download to the installation.
 */
#include "Dev/App/TalveronSVC/varden_updates.h"

#include <algorithm>
#include <optional>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/versions.h"
#include "Dev/Pres/UIMGR/notify_uim.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr char kCode[] = "VARDEN";
// Past this limit a request without a result no longer counts, so `Ask` accepts the next one even
// if the optimisation never answered.
constexpr std::chrono::hours kLongest{2};  // a download may take an hour

// `kNone` doesn't mean success: it goes with `done` false when an update was given up or failed
// unexpectedly. Success is `done` true with `kInstalled`.
enum Error : unsigned { kNone = 0, kNotDownloaded = 1, kInstalled = 2, kNotInstalled = 3 };

// What the performance optimisation is told, and answers.
constexpr int kSwitchOff = 11, kGoOn = 17, kSwitchedOff = 6;
constexpr int kIsOff = 3;

// False: it isn't loaded, and nobody will answer.
bool TellOptimisation(IUIManager& uiManager, int command) {
  constexpr int kNoPlugIn = 2;
  Json::Value message;
  message["PO_CMD_TYPE"] = command;
  return uiManager.SendP2FMessage(product::FeatureId("PO"), JsonText(message).c_str()) != kNoPlugIn;
}

// False also for an answer that can't be read.
bool IsOff(const std::string& answer) {
  const std::optional<Json::Value> parsed = ParseJson(answer);
  // Members may only be looked up in an object, so text that parses to a number or an array is
  // turned away here.
  if (!parsed || !parsed->isObject()) {
    TP_LOG_AS("vardenUpdateDisableResp", kModule, Failure,
              "Varden update failed due to json pasre error, error code:" << GetTalErrorCode(110));
    return false;
  }
  // Only an answer such as {"RESP_TYPE": 6, "VARDEN_RES_INFO": {"VARDEN_RES_VAL": 3}} passes. A
  // missing member reads as null, which fails the comparisons; `state` is checked before it is
  // looked into.
  const Json::Value& state = (*parsed)["VARDEN_RES_INFO"];
  return (*parsed)["RESP_TYPE"] == kSwitchedOff && state.isObject() &&
         state["VARDEN_RES_VAL"] == kIsOff;
}

}  // namespace

bool VardenUpdates::IsUnderWay() const { return underWay_ && underWay_->Left().count() > 0; }

// Check and mark happen under one lock, so of two simultaneous requests just one gets true. It
// starts nothing itself.
bool VardenUpdates::Ask() {
  const std::lock_guard lock(mutex_);
  if (IsUnderWay()) return false;
  underWay_.emplace(kLongest);
  return true;
}

void VardenUpdates::Tell(bool done, unsigned error) {
  {
    const std::lock_guard lock(mutex_);
    underWay_.reset();  // whoever asks from now on wants another one
  }
  // Called with the mutex free, since the receiver may call `Ask` straight away, which locks it
  // again.
  report_(done, error);
}

void VardenUpdates::VardenUpdateThread(IUIManager& uiManager) {
  // Without this report after a failure, the request would stay under way until its deadline and
  // block new ones.
  if (!AtBoundary(kModule, __func__, [&] { Download(uiManager); })) Tell(false, kNone);
}

void VardenUpdates::Download(IUIManager& uiManager) {
  INotifyUIM& module = *uiManager.GetUIMListener();
  // Kept in a member because `OnDisabled` needs it later, as it does the version noted below,
  // which has to be read before the module is replaced.
  serialNumber_ = module.GetVardenStatus().serialNumber;
  TP_LOG_AS("VardenUpdateThread", kModule, Info, "VardenUpdateThread called sn::" << serialNumber_);
  FeatureMap features;
  uiManager.GetFeatureList(features);
  for (const auto& [number, feature] : features) {
    if (feature.info.name == kCode) previousVersion_ = feature.info.loVersion;
  }
  if (!module.DownloadVardenUpdate(serialNumber_.c_str(), L"VARDEN")) {
    TP_LOG(kModule, Failure,
           "Varden update failed due to network error, error code:" << GetTalErrorCode(108));
    return Tell(false, kNotDownloaded);
  }
  // When the message gets through, nothing is reported yet: the update stays under way until
  // `OnDisabled`. Otherwise no answer will come, so it has to end here.
  if (!TellOptimisation(uiManager, kSwitchOff)) GiveUp(module);
}

// The acceleration stays on, so its module can't be replaced.
void VardenUpdates::GiveUp(INotifyUIM& module) {
  if (!module.ForceDeleteVardenUpdate()) {
    TP_LOG(kModule, Failure,
           "Varden update failed due to not able to disable, error code:" << GetTalErrorCode(109));
  }
  Tell(false, kNone);
}

void VardenUpdates::OnDisabled(IUIManager& uiManager, const std::string& answer) {
  INotifyUIM& module = *uiManager.GetUIMListener();
  // An unreadable answer counts like a refusal, because the module mustn't be replaced unless the
  // acceleration is known to be off.
  if (!IsOff(answer)) return GiveUp(module);
  const bool installed = module.ReplaceVardenUpdate();
  module.WriteVARDENT3Data(serialNumber_, previousVersion_, installed ? 0 : 3);
  if (installed) {
    TP_LOG(kModule, Info, "Varden Update Success!");
  } else {
    TP_LOG(kModule, Failure,
           "Varden update failed due to network error, error code:" << GetTalErrorCode(108));
  }
  // `done` is true even if the replacement failed; the error code tells the two apart.
  Tell(true, installed ? kInstalled : kNotInstalled);
}

void VardenUpdates::CheckAndUpdate(IUIManager& uiManager, const std::string& serialNumber) {
  constexpr char kName[] = "checkAndUpdateVarden";
  AtBoundary(kModule, kName, [&] {
    FeatureMap features;
    uiManager.GetFeatureList(features);
    const bool isOffered = std::any_of(features.begin(), features.end(), [](const auto& entry) {
      const FuncInfo& module = entry.second.info;
      return module.name == kCode && IsOlder(module.loVersion, module.seVersion);
    });
    // The early returns leave only the lambda, so the message at the end is still sent.
    if (!isOffered) return TP_LOG_AS(kName, kModule, Info, "Varden Update Not Available!");
    {
      // Held just for the check: the download below may take long, and `Ask` would wait for the
      // mutex meanwhile.
      const std::lock_guard lock(mutex_);
      if (IsUnderWay()) return TP_LOG_AS(kName, kModule, Info, "Varden update is under way");
    }

    INotifyUIM& module = *uiManager.GetUIMListener();
    if (module.GetVardenStatus().isInUse) {
      TP_LOG_AS(kName, kModule, Info, "Varden is in use");
    } else if (!module.DownloadVardenUpdate(serialNumber.c_str(), L"VARDEN", false)) {
      TP_LOG_AS(kName, kModule, Failure,
                "Varden update failed due to network error, error code:" << GetTalErrorCode(108));
    } else if (!module.ReplaceVardenUpdate(false)) {
      TP_LOG_AS(
          kName, kModule, Failure,
          "Varden update failed to replace with new version, error code:" << GetTalErrorCode(111));
    } else {
      TP_LOG_AS(kName, kModule, Info, "Varden Update Success!");
    }
  });
  // Stands outside the guarded part so that the optimisation goes on whatever the outcome: no
  // update, one under way, a failure or success.
  TellOptimisation(uiManager, kGoOn);
}
