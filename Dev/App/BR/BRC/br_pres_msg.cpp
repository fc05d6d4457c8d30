#include "Dev/App/BR/BRC/br_pres_msg.h"

#include <utility>

#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"

bool BRPresMsg::Parse(const std::string& text) try {
  const auto json = ParseJson(text);
  if (json && Read(*json)) return true;
  TP_LOG(L"BRC", Failure, "Failed to parse the message");
  return false;
} catch (const Json::Exception& e) {
  TP_LOG(L"BRC", Failure, "Unexpected JSON exception, what: " << e.what());
  return false;
}

bool BRPresMsg::Read(const Json::Value& json) {
  FromJson(json["BR_CMD_TYPE"], cmdType);
  switch (cmdType) {
    case BR_CMD_DISK_INFO:
      FromJson(json["BR_DISK_INDEX"], diskIndex);
      FromJson(json["BR_OPR_TYPE"], oprType);
      if (oprType < 1 || oprType > kNewTarget) return true;
      FromJson(json["SEL_VOL_DRIVE_LETTER"], selVolDriveLetter);
      FromJson(json["SEL_VOL_DRIVE_BOOKMARK"], selVolDriveBookmark);
      return true;
    case BR_CMD_FOLDER_INFO:
      FromJson(json["SRC_FOLDER_PATH"], srcFolderPath);
      FromJson(json["SRC_FOLDER_BOOKMARK"], srcFolderBookmark);
      return true;
    case BR_CMD_NO_BACKUP:
      FromJson(json["SERIAL_NUM"], serialNum);
      return true;
    case BR_CMD_BACKUP:
    case BR_CMD_BACKUP_SCHEDULE:
    case BR_CMD_AUTO_BACKUP:
    case BR_CMD_SETTINGS:
      FromJson(json["BR_DISK_INDEX"], diskIndex);
      FromJson(json["PHYSICAL_DRIVE_NUMBER"], phyDriveNumber);
      return cmdType == BR_CMD_AUTO_BACKUP || backupPref.SetJson(json);
    case BR_CMD_AUTO_BACKUP_CANCEL:
      FromJson(json["uiServerName"], uiServerName);
      FromJson(json["SERIAL_NUM"], serialNum);
      return true;
    case BR_CMD_RESTORE_LIST:
      FromJson(json["BR_DISK_INDEX"], diskIndex);
      FromJson(json["RESTORE_DISK_INDEX"], restoreDiskIndex);
      return true;
    case BR_CMD_RESTORE:
      return ReadRestore(json);
    case BR_CMD_VOL_BOOKMARK:
      FromJson(json["SEL_VOL_DRIVE_LETTER"], selVolDriveLetter);
      return true;
    default:
      return true;
  }
}

bool BRPresMsg::ReadRestore(const Json::Value& json) {
  FromJson(json["PHYSICAL_DRIVE_NUMBER"], phyDriveNumber);
  FromJson(json["RESTORE_DISK_INDEX"], restoreDiskIndex);
  for (const Json::Value& entry : json["RESTORE_INFO"]) {
    if (!restoreInfoList.emplace_back().SetJson(entry)) return false;
  }
  for (const Json::Value& source : json["RESTORE_MOD_FILE_INFO"]) {
    const std::string path = source["MOD_FILE_PATH"].asString();
    for (const Json::Value& file : source["MOD_FILE_INFO"]) {
      if (!restoreModFileInfo[path].emplace_back().SetJson(file)) return false;
    }
  }
  return true;
}
