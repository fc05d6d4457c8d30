/*
 * Builds the answers from which a user interface draws drives, features, banners and links. For
 * the policy, the UI manager supplies the drives and the features; the overloads of Described turn
 * each into JSON and tie the two together by the feature's name. The application joins the feature
 * list as its last entry, in a similar form. Nothing is kept between requests: each answer is put
 * together anew, and it goes out even when banners or links can't be had.
 */
#include "Dev/App/TalveronSVC/handler_policy.h"

#include <algorithm>
#include <string>
#include <vector>

#include "Dev/App/TalveronSVC/application_update.h"
#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/Banner/banner.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::WideToUTF8;

// Null when the drive doesn't have it.
const FuncInfo* FindFeature(const Drive& drive, const std::string& name) {
  // The name must match exactly. The pointer leads into the drive's own list, so it holds only
  // while the drive lives and that list stays unchanged.
  const auto found =
      std::find_if(drive.funcList.begin(), drive.funcList.end(),
                   [&](const UIM_FuncInfo& feature) { return feature.info.name == name; });
  return found == drive.funcList.end() ? nullptr : &found->info;
}

Json::Value Described(const Drive& drive) {
  Json::Value device;
  device["index"] = drive.index;
  device["phyNumber"] = drive.phyNumber;
  device["newFwName"] = drive.newFwName;
  device["mn"] = WideToUTF8(drive.mn);
  device["sn"] = WideToUTF8(drive.sn);
  device["fr"] = WideToUTF8(drive.fr);
  device["pbSR"] = drive.pbSR;
  device["pbSW"] = drive.pbSW;
  device["pbRR"] = drive.pbRR;
  device["pbRW"] = drive.pbRW;
  device["isOsDisk"] = drive.isOsDisk;
  device["isOrvendaSSD"] = drive.isOrvendaSSD;
  device["isOrvendaGenuine"] = drive.isOrvendaGenuine;
  device["isOrvendaSDCOrUFD"] = drive.isOrvendaSDCOrUFD;
  device["isOrvendaSSDWithEnclosure"] = drive.isOrvendaSSDWithEnclosure;
  device["riraMode"] = drive.riraMode;
  // A drive without this feature lacks both members altogether; they aren't sent as empty texts.
  if (const FuncInfo* update = FindFeature(drive, "FWUP")) {
    device["newFwURL"] = WideToUTF8(update->url);
    device["fwNotice"] = WideToUTF8(update->notice);
  }
  return device;
}

Json::Value Described(const UIM_FuncInfo& feature, const std::vector<Drive>& drives) {
  Json::Value described;
  Json::Value& feat = described["feat"];
  feat["id"] = feature.id;
  feat["isBLOnly"] = feature.info.isBLOnly;
  feat["updateAvail"] = feature.info.updateAvail;
  feat["name"] = feature.info.name;
  feat["seVersion"] = feature.info.seVersion;
  feat["loVersion"] = feature.info.loVersion;
  feat["notice"] = WideToUTF8(feature.info.notice);
  // This creates the member as null, and only the first append makes it an array. A feature that
  // no drive has therefore carries null here.
  Json::Value& supported = described["supportedDevices"];
  for (const Drive& drive : drives) {
    // The drive's own index goes into the list, not its place in the vector: if drives 0 and 2
    // have the feature, the list is [0,2].
    if (FindFeature(drive, feature.info.name)) supported.append(drive.index);
  }
  return described;
}

// The application itself stands among the features.
Json::Value Installer(const ApplicationUpdate& update) {
  Json::Value described;
  Json::Value& feat = described["feat"];
  // This entry doesn't come from the feature map, so its number is fixed here. It has no
  // "supportedDevices" either.
  feat["id"] = 255;
  feat["updateAvail"] = update.available;
  feat["name"] = "INSTALLER";
  feat["seVersion"] = update.next;
  feat["loVersion"] = update.current;
  feat["notice"] = update.notice;
  return described;
}

}  // namespace

void HandlerPolicy::Handle_CMD_givePolicy(Request& request, IUIManager& uiManager) {
  std::vector<Drive> drives;
  uiManager.GetAdditionalFeatureList(drives);
  FeatureMap features;
  uiManager.GetFeatureList(features);

  Json::Value answer;
  Json::Value& devices = answer["param"]["deviceInfo"];
  for (const Drive& drive : drives) devices.append(Described(drive));
  Json::Value& list = answer["param"]["featList"];
  for (const auto& [number, feature] : features) list.append(Described(feature, drives));
  // Appended whether or not there is an update, so the feature list has at least this entry.
  list.append(Installer(ApplicationUpdate(uiManager)));
  request.Answer(answer);
}

// Those that are kept on disk; the UI manager fetches new ones.
void HandlerPolicy::Handle_CMD_getBanner(Request& request) {
  // Stays null when the library, its function or the object can't be had; the answer then carries
  // null.
  Json::Value banners;
  // Must outlive the banner object, whose code lies in it. The object belongs to the inner scope
  // and so is destroyed first.
  const LoadedLibrary library("Banner");
  if (const auto create = library.Find<CreateBannerFunction>("CreateBannerObject")) {
    if (const Owned<IBanner> banner{create(request.platform)}) banner->GetBanners(banners);
  }
  Json::Value answer;
  answer["param"]["banners"] = banners;
  request.Answer(answer);
}

void HandlerPolicy::Handle_CMD_getFuncLinks(Request& request, IUIManager& uiManager) {
  const std::optional<Json::Value> links = ParseJson(uiManager.GetFuncLinks());
  if (!links) {
    TP_LOG(L"TalSVC", Failure,
           "Unexpected exception, what: GetFuncLinks, error code:" << GetTalErrorCode(107));
  }
  Json::Value answer;
  // Links that can't be parsed become an empty array, so the reader still finds a list.
  answer["funclinks"] = links.value_or(Json::arrayValue);
  request.Answer(answer);
}
