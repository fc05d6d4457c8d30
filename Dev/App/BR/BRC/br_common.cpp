/*
 * Fills the backup records from JSON through the keys that each one lists, with failures turned
 * into false in one shared helper.
 */
#include "Dev/App/BR/BRC/br_common.h"

namespace {

template <class Record>
bool Read(const Json::Value& json, Record& record) {
  return Attempt(L"BRC", "SetJson", [&] { ReadMembers(json, record); });
}

}  // namespace

bool BRCommon::BACKUP_FOLDER_INFO::SetJson(const Json::Value& json) {
  *this = {};
  // The lists were emptied first, so nothing of an earlier reading remains.
  return Read(json, *this);
}

bool BRCommon::BACKUP_INFO::SetJson(const Json::Value& json) { return Read(json, *this); }

bool BRCommon::BACKUP_PREF::SetJson(const Json::Value& json) { return Read(json, *this); }

bool BRCommon::RESTORE_INFO::SetJson(const Json::Value& json) { return Read(json, *this); }

Json::Value BRCommon::RESTORE_INFO::MakeJson() const {
  Json::Value json = MembersToJson(*this);
  // Added by hand because it isn't in kKeys, which serve reading as well.
  json["RESTORE_SRC_DRIVE_LETTER"] = srcDriveLetter;
  return json;
}
