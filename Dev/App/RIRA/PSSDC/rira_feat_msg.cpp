/*
 * Gathers the members of an answer or order in `root_` and turns them into text. `ToStr` adds the
 * type, error and detail last, so these may be set before or after `SetParam`, except that some
 * overloads set the type themselves.
 */
#include "Dev/App/RIRA/PSSDC/rira_feat_msg.h"

#include "Dev/Foun/json.h"

void RIRAFeatMsg::SetParam(const GetState_Resp& state) {
  Attempt(__func__, [&] {
    Json::Value& result = root_["Result"];
    result["Mode"] = state.mode;
    result["IsImageValid"] = state.isImageValid;
    result["ImageVersion"] = state.imageVersion;
    result["MasterUserName"] = state.masterUserName;
    // Without fingerprints this is false and the "Fingerprints" key is missing, not an empty
    // array.
    result["FPSupport"] = !state.fingerprints.empty();
    for (const FPStatus& fingerprint : state.fingerprints) {
      Json::Value entry;
      entry["Enabled"] = fingerprint.enabled;
      entry["Name"] = fingerprint.name;
      result["Fingerprints"].append(entry);
    }
  });
}

void RIRAFeatMsg::SetParam(const GetFpState_Resp& state) {
  Attempt(__func__, [&] {
    respType = state.kRespType;
    root_["fpState"] = state.fpState;
  });
}

void RIRAFeatMsg::SetOrder(const char* command, const std::string& serialNumber) {
  Attempt("SetParam", [&] {
    root_["sn"] = serialNumber;
    root_["to"] = SVC_GUID;
    root_["cmd"] = command;
  });
}

std::string RIRAFeatMsg::ToStr() {
  std::string text;
  Attempt(__func__, [&] {
    root_["RESP_TYPE"] = respType;
    root_["ERROR"] = error;
    root_["DETAIL"] = detail;
    // Assigned last, so that a failure in any step leaves the text empty.
    text = JsonText(root_);
  });
  return text;
}
