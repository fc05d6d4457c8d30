/*
 * Reports which updates are on offer and starts them. For the report the drives are fetched once;
 * from them come one firmware entry for each drive and the entries for the modules, and the
 * application's own offer is added. Where there is nothing to offer, empty texts or null stand in
 * its place. A start reads its parameter, gives an empty receipt and then makes the call that
 * begins the work.
 */
#include "Dev/App/TalveronSVC/handler_update.h"

#include <cstdio>
#include <list>
#include <string>
#include <vector>

#include "Dev/App/TalveronSVC/application_update.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/notify_uim.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::WideToUTF8;

std::string EightDigits(uint32_t version) {
  // Eight digits and the closing zero, enough for any 32-bit value: 0x1A2B becomes "00001a2b".
  char text[9];
  std::snprintf(text, sizeof text, "%08x", version);
  return text;
}

Json::Value Step(const std::string& from, const std::string& to) {
  Json::Value step;
  step["from"] = from;
  step["to"] = to;
  return step;
}

// An offer is "from_to". One for any version counts from the drive's own.
Json::Value BridgeBoardStep(const Drive& drive, IUIManager& uiManager) {
  std::string offer;
  if (!uiManager.CheckRIRAUpdatable_BB(drive, offer)) return Step("", "");
  const std::vector<std::string> versions = tp_strutils::Split(offer, '_');
  // Only the drive's own version is put in upper case, so the offer has to be written that way to
  // match. Own "0a1b00" with the offer "0A1B00_0A1B2C" gives a step from "0A1B00" to "0A1B2C".
  const std::string own = tp_strutils::UpperCase(drive.bbVersion);
  // The size is tested first, as it guards both accesses. An offer with no "_" or with several
  // gives no step.
  const bool fits = versions.size() == 2 && (versions[0] == own || versions[0] == "000000");
  return fits ? Step(own, versions[1]) : Step("", "");
}

Json::Value SecureAreaStep(const Drive& drive, IUIManager& uiManager) {
  std::string offer;
  if (!uiManager.CheckRIRAUpdatable_SArea(drive, offer)) return Step("", "");
  const std::vector<std::string> versions = tp_strutils::Split(offer, '_');
  // The drive holds this version as a number, so the offered one is parsed before comparing. The
  // mark for any version is compared as text and must be exactly eight zeros.
  const bool fits =
      versions.size() == 2 && (tp_strutils::HexStringToUint(versions[0]) == drive.sAreaVersion ||
                               versions[0] == "00000000");
  // The target is passed on as the offer spells it: 0x12AB with "000012AB_000012AC" gives
  // "000012ab" to "000012AC".
  return fits ? Step(EightDigits(drive.sAreaVersion), versions[1]) : Step("", "");
}

Json::Value FirmwareOf(const Drive& drive, IUIManager& uiManager) {
  const std::string current = WideToUTF8(drive.fr);
  Json::Value entry;
  entry["diskIndex"] = drive.index;
  entry["mn"] = WideToUTF8(drive.mn);
  entry["sn"] = WideToUTF8(drive.sn);
  entry["cur"] = current;
  entry["next"] = drive.newFwName == current ? "" : drive.newFwName;
  entry["bbVer"] = drive.bbVersion;
  // Zero is shown as an empty text, since eight zeros mean any version in an offer.
  entry["sarea"] = drive.sAreaVersion == 0 ? "" : EightDigits(drive.sAreaVersion);
  for (const UIM_FuncInfo& feature : drive.funcList) {
    // A drive without this feature gets an entry with neither "note" nor "alarm".
    if (feature.info.name != "FWUP") continue;
    entry["note"] = WideToUTF8(feature.info.notice);
    entry["alarm"] = feature.info.isAlarmOn;
  }
  entry["BridgeBoard"] = BridgeBoardStep(drive, uiManager);
  entry["SArea"] = SecureAreaStep(drive, uiManager);
  return entry;
}

// The drive acceleration is offered only where it is active, and has no plug-in that is shown.
bool IsOffered(const FuncInfo& module, bool isAccelerated) {
  if (module.name == "VARDEN") return module.updateAvail && isAccelerated;
  return module.updateAvail && !module.isBLOnly;
}

// The offers for one module, from the first drive that has any.
void AppendModule(const std::string& name, const std::vector<Drive>& drives, bool isAccelerated,
                  Json::Value& list) {
  for (const Drive& drive : drives) {
    bool offered = false;
    for (const UIM_FuncInfo& feature : drive.funcList) {
      const FuncInfo& module = feature.info;
      if (module.name != name || !IsOffered(module, isAccelerated)) continue;
      Json::Value entry;
      entry["featName"] = name;
      entry["cur"] = module.loVersion;
      entry["next"] = module.seVersion;
      entry["note"] = WideToUTF8(module.notice);
      entry["alarm"] = module.isAlarmOn;
      list.append(entry);
      offered = true;
    }
    // Tested only after all features of the drive, so one that lists the module twice gives two
    // entries. If the first drive has no offer, the second two and the third one, the list gets
    // the second's two.
    if (offered) return;
  }
}

Json::Value Modules(const std::vector<Drive>& drives, IUIManager& uiManager) {
  // Read once, so that one report judges all modules by the same status.
  const bool isAccelerated =
      uiManager.GetUIMListener()->GetVardenStatus().status == VardenStatusInfo::kActive;
  FeatureMap features;
  uiManager.GetFeatureList(features);
  // Stays null, not an empty list, when no module is offered. The entries follow the order of the
  // feature map, not that of the drives.
  Json::Value list;
  for (const auto& [number, feature] : features) {
    // Firmware is left out here because FirmwareOf reports it for each drive.
    if (feature.info.name == "FWUP") continue;
    AppendModule(feature.info.name, drives, isAccelerated, list);
  }
  return list;
}

// Null when there is no newer one.
Json::Value Application(const ApplicationUpdate& update) {
  if (!update.available) return {};
  Json::Value application;
  application["cur"] = update.current;
  application["next"] = update.next;
  application["note"] = update.notice;
  application["alarm"] = update.alarm;
  return application;
}

// What is nobody's index means a drive that isn't there, and its update has a result.
unsigned DriveIndex(const Json::Value& index) {
  constexpr unsigned kNoDrive = 255;
  // 3 stays 3, while -1, a text or a missing value becomes 255.
  return index.isUInt() ? index.asUInt() : kNoDrive;
}

}  // namespace

void HandlerUpdate::Handle_CMD_giveUpdates(Request& request, IUIManager& uiManager) {
  std::vector<Drive> drives;
  uiManager.GetAdditionalFeatureList(drives);
  Json::Value answer;
  // Creates the member at once, so it is in the answer, as null, even without drives.
  Json::Value& firmware = answer["fw"];
  for (const Drive& drive : drives) firmware.append(FirmwareOf(drive, uiManager));
  answer["feat"] = Modules(drives, uiManager);
  answer["app"] = Application(ApplicationUpdate(uiManager));
  request.Answer(answer);
}

// The receipt is queued before the update starts: its result may come at once.

void HandlerUpdate::Handle_CMD_doUpdate_App(Request& request, IUIManager& uiManager) {
  request.Answer();
  uiManager.UpdateTalveron();
}

void HandlerUpdate::Handle_CMD_doUpdate_FW(Request& request, IUIManager& uiManager) {
  std::list<unsigned> disks;
  // An entry that is no index is kept, not skipped: [0, "x", 2] gives 0, 255, 2. A plain number
  // isn't a list, and leaves `disks` empty.
  for (const Json::Value& disk : request.message["param"]) disks.push_back(DriveIndex(disk));
  request.Answer();
  uiManager.UpdateFirmware(disks);
}

void HandlerUpdate::Handle_CMD_doUpdate_Feat(Request& request, IUIManager& uiManager) {
  // Read before the receipt, so a value that JsonCpp can't turn into text throws before anything
  // is acknowledged.
  const std::string module = request.message["param"].asString();
  request.Answer();
  uiManager.UpdateFeature(module);
}

void HandlerUpdate::Handle_CMD_doUpdate_RIRA(Request& request, IUIManager& uiManager) {
  const Json::Value& disk = request.message["param"];  // a number, mostly as a text
  request.Answer();
  // The text "2" is parsed to the number 2. A text that can't be parsed becomes null, and so 255.
  uiManager.UpdateRIRA(
      DriveIndex(disk.isString() ? ParseJson(disk.asString()).value_or(Json::Value()) : disk));
}

// The service starts this one itself, without the UI manager.
void HandlerUpdate::Handle_CMD_doUpdate_VARDEN(Request& request, IUIManager&) {
  request.Answer();
  request.service.VardenUpdate();
}
