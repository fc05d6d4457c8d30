// What the user is to notice: updates, the server's words, and the state of computer and drives.

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "Dev/App/TalveronSVC/application_update.h"
#include "Dev/App/TalveronSVC/handler_policy.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::WideToUTF8;

// The notices that the user has switched off, by their identifiers.
class Disabled {
 public:
  // Reads the setting once, so that all notices of one answer go by the same state. "a;b" stands
  // for the two identifiers a and b.
  explicit Disabled(ISvcCommon& service) {
    std::wstring ids;
    service.ReadStringData(kSettingsPath, L"DisabledNotices", ids);
    ids_ = tp_strutils::Split(WideToUTF8(ids), ';');
  }

  // A notice begins with its identifier, and with the word whether it is switched off.
  Json::Value Notice(const std::string& id) const {
    Json::Value notice;
    notice["id"] = id;
    // Whole identifiers are compared: "TAL_1" in the setting doesn't switch off "TAL_10".
    notice["disabled"] = std::find(ids_.begin(), ids_.end(), id) != ids_.end();
    return notice;
  }

 private:
  std::vector<std::string> ids_;
};

// Compares no versions: that the drive has the feature is enough for a notice, and both versions
// go along.
Json::Value FirmwareNotice(const Drive& drive, const FuncInfo& update, const Disabled& disabled) {
  const std::string serialNumber = WideToUTF8(drive.sn);
  // Serial number and new version together, such as "S1_2B" for drive S1 and version 2B. Switching
  // it off holds for this drive and this version; a later version gives a new identifier and shows
  // again.
  Json::Value notice = disabled.Notice(serialNumber + "_" + drive.newFwName);
  notice["sn"] = serialNumber;
  notice["currFW"] = WideToUTF8(drive.fr);
  notice["latestFW"] = drive.newFwName;
  notice["isAlarmOn"] = update.isAlarmOn;
  return notice;
}

// Of a portable drive's bridge board; null when there is no newer one.
Json::Value BridgeNotice(const Drive& drive, const FuncInfo& update, const Disabled& disabled,
                         IUIManager& uiManager) {
  std::string offer;
  if (!uiManager.CheckRIRAUpdatable_BB(drive, offer)) return {};
  const std::vector<std::string> versions = tp_strutils::Split(offer, '_');
  // The offer must have exactly two parts, of which the second is the version. "A_B" offers B,
  // while "A" and "A_B_C" give no notice.
  if (versions.size() != 2) return {};
  const std::string serialNumber = WideToUTF8(drive.sn);
  Json::Value notice = disabled.Notice(serialNumber + "_" + versions[1]);
  notice["sn"] = serialNumber;
  notice["currBB"] = drive.bbVersion;
  notice["latestBBFW"] = versions[1];
  notice["isAlarmOn"] = update.isAlarmOn;
  return notice;
}

// Null when there is no newer one.
Json::Value ApplicationNotice(const ApplicationUpdate& update, const Disabled& disabled) {
  if (!update.available) return {};
  // The version is part of the identifier, so a notice that was switched off for one version comes
  // back with the next.
  Json::Value notice = disabled.Notice("TAL_" + update.next);
  notice["current"] = update.current;
  notice["latest"] = update.next;
  notice["isAlarmOn"] = update.alarm;
  return notice;
}

// From "{identifier}message". Null for any other text.
Json::Value TextNotice(const std::string& text, const Disabled& disabled) {
  const size_t begin = text.find('{');
  const size_t end = text.find('}');
  // The first brace of each sort counts. "{n7}Hello" gives the identifier n7 and the message
  // Hello; "}n7{" has them in the wrong order and gives null. Text before the opening brace is
  // dropped.
  if (begin == std::string::npos || end == std::string::npos || end < begin) return {};
  Json::Value notice = disabled.Notice(text.substr(begin + 1, end - begin - 1));
  notice["message"] = text.substr(end + 1);
  return notice;
}

// Of the first drive of this model, which has a notice about its compatibility; -1 for none.
Json::Value IndexOf(const std::string& model, const std::vector<Drive>& drives) {
  for (const Drive& drive : drives) {
    // The whole model name must match; of several drives of one model, the first in the list is
    // taken.
    if (WideToUTF8(drive.mn) == model) return drive.index;
  }
  return -1;
}

// Rests on TextNotice, so feedback without an identifier in braces gives no notice at all,
// whatever else the info holds.
Json::Value SystemNotice(const SystemNoticeInfo& info, const Disabled& disabled,
                         const std::vector<Drive>& drives) {
  Json::Value notice = TextNotice({info.feedback.begin(), info.feedback.end()}, disabled);
  if (notice.isNull()) return {};
  notice["model"] = info.model;
  notice["isSSDCompatiNotice"] = info.isSSDCompatiNotice;
  // Other kinds of notice get -1 too, so only the flag above tells them from a drive that wasn't
  // found.
  notice["diskIndex"] = info.isSSDCompatiNotice ? IndexOf(info.model, drives) : -1;
  notice["level"] = info.level;
  return notice;
}

// The functions above return null when there is nothing to tell. Leaving that out here keeps null
// entries out of the lists.
void Append(Json::Value& list, const Json::Value& notice) {
  if (!notice.isNull()) list.append(notice);
}

}  // namespace

// Lists without an entry are null.
void HandlerPolicy::Handle_CMD_getNotices(Request& request, IUIManager& uiManager) {
  const Disabled disabled(request.service);
  std::vector<Drive> drives;
  uiManager.GetAdditionalFeatureList(drives);
  std::vector<std::wstring> texts;
  uiManager.GetNotices(texts);
  std::vector<SystemNoticeInfo> system;
  uiManager.GetSysCompNotices(system);

  Json::Value answer;
  // Naming a member is enough to create it as null, so the user interface finds all four even when
  // nothing is appended. The first append turns null into an array.
  for (const char* list : {"notice_FW", "notice_BBFW", "notice", "sysNotice"}) answer[list];
  for (const Drive& drive : drives) {
    // The names stand for the members of UIM_FuncInfo in their order; only the second is used. A
    // drive with both features can have an entry in each of the two lists.
    for (const auto& [number, update, plugIn, presentation] : drive.funcList) {
      if (update.name == "FWUP") {
        Append(answer["notice_FW"], FirmwareNotice(drive, update, disabled));
      } else if (update.name == "BB") {
        Append(answer["notice_BBFW"], BridgeNotice(drive, update, disabled, uiManager));
      }
    }
  }
  // One object or null, not a list, since there is only one application.
  answer["notice_SW"] = ApplicationNotice(ApplicationUpdate(uiManager), disabled);
  for (const std::wstring& text : texts) {
    Append(answer["notice"], TextNotice(WideToUTF8(text), disabled));
  }
  for (const SystemNoticeInfo& info : system) {
    // Without its alarm, an info is passed over before its text is looked at.
    if (info.notificationAlarm) Append(answer["sysNotice"], SystemNotice(info, disabled, drives));
  }
  request.Answer(answer);
}

void HandlerPolicy::Handle_CMD_getSysNotices(Request& request) {
  Json::Value answer;
  // Passed on as the service gives it, without the mark for notices that are switched off.
  answer["notices"] = request.service.GetSysNotice();
  request.Answer(answer);
}
