/*
 * Turns system notices into JSON text and back, with one helper for each direction. Item and state
 * are wide texts in memory and UTF-8 in the message, so they are converted on the way. Parse
 * gathers the notices in a list of its own and swaps it in last, so a failure halfway leaves the
 * old ones whole.
 */
#include "Dev/Pres/UIMGR/notice_message.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/json_utility.h"

namespace {

// isSSDCompatiNotice isn't part of the message, so it doesn't reach the receiver.
Json::Value ToJson(const SystemNoticeInfo& notice) {
  Json::Value json;
  json["COMMON"] = notice.common;
  json["FEEDBACK"] = JsonUtility::MakeJsonFromByteVector(notice.feedback);
  json["ITEM"] = tp_strutils::WideToUTF8(notice.item);
  json["LEVEL"] = notice.level;
  json["MODEL"] = notice.model;
  json["NOTIFICATION_ALARM"] = notice.notificationAlarm;
  json["SERIAL"] = notice.serial;
  json["STATE"] = tp_strutils::WideToUTF8(notice.state);
  return json;
}

std::wstring WideText(const Json::Value& value) {
  return value.isString() ? tp_strutils::UTF8ToWide(value.asString()) : L"";
}

// A missing key reads as null and gives false or an empty text, so notices with few members are
// accepted.
SystemNoticeInfo FromJson(const Json::Value& json) {
  SystemNoticeInfo notice;
  notice.common = json["COMMON"].asBool();
  tp_strutils::StrToUChVec(notice.feedback, json["FEEDBACK"].asString());
  notice.item = WideText(json["ITEM"]);
  // A negative level, or one that is no number, leaves the default 0 instead of making asUInt
  // throw.
  if (json["LEVEL"].isUInt()) notice.level = json["LEVEL"].asUInt();
  notice.model = json["MODEL"].asString();
  notice.serial = json["SERIAL"].asString();
  notice.state = WideText(json["STATE"]);
  return notice;
}

}  // namespace

std::string UIMNotiMsgSysNotice::ToStr() const {
  return AtBoundary(L"UIMGR", __func__, "", [&] {
    Json::Value message;
    Json::Value& list = message["SYS_NOTICE"];
    for (const SystemNoticeInfo& notice : notices_) list.append(ToJson(notice));
    return JsonText(message);
  });
}

bool UIMNotiMsgSysNotice::Parse(const std::string& text) {
  return AtBoundary(L"UIMGR", __func__, false, [&] {
    const std::optional<Json::Value> message = ParseJson(text);
    // The order counts: the key may be asked for only once there is a value and it is an object.
    if (!message || !message->isObject() || !(*message)["SYS_NOTICE"].isArray()) return false;
    std::vector<SystemNoticeInfo> notices;
    for (const Json::Value& notice : (*message)["SYS_NOTICE"]) notices.push_back(FromJson(notice));
    notices_.swap(notices);
    return true;
  });
}
