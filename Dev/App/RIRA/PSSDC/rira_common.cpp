/*
 * Copies a drive's record to JSON and back under three fixed keys.
 */
#include "Dev/App/RIRA/PSSDC/rira_common.h"

Json::Value RIRACommon::DevInfo::ToJson() const {
  Json::Value json;
  Attempt(__func__, [&] {
    json["mn"] = mn;
    json["sn"] = sn;
    json["path"] = path;
  });
  return json;
}

void RIRACommon::DevInfo::FromJson(const Json::Value& json) {
  Attempt(__func__, [&] {
    // Members read before a failing one keep their new values.
    mn = json["mn"].asString();
    sn = json["sn"].asString();
    path = json["path"].asString();
  });
}
