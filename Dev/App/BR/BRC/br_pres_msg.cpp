/*
 * Reads a command for the backup feature into a flat message. Parse hands the JSON to Read, which
 * takes the number first and then only the members that this command uses. Nothing is cleared
 * beforehand, and the lists of a restore are appended to, so each text needs a new message.
 */
#include "Dev/App/BR/BRC/br_pres_msg.h"

bool BRPresMsg::Parse(const std::string& text) {
  // Kept apart because the text may be good JSON while one of its records doesn't fit; Parse needs
  // both to succeed.
  bool isRead = false;
  return ParseMessage(L"BRC", text, [&](const Json::Value& json) { isRead = Read(json); }) &&
         isRead;
}

bool BRPresMsg::Read(const Json::Value& json) {
  ReadJson(json["BR_CMD_TYPE"], cmdType);
  switch (cmdType) {
    case BR_CMD_DISK_INFO:
      ReadJson(json["BR_DISK_INDEX"], diskIndex);
      ReadJson(json["BR_OPR_TYPE"], oprType);
      // Only operations 1 to 3 name a volume. With 4, say, selVolDriveLetter stays empty even if
      // the command has one.
      if (oprType < 1 || oprType > kNewTarget) return true;
      ReadJson(json["SEL_VOL_DRIVE_LETTER"], selVolDriveLetter);
      ReadJson(json["SEL_VOL_DRIVE_BOOKMARK"], selVolDriveBookmark);
      return true;
    case BR_CMD_FOLDER_INFO:
      ReadJson(json["SRC_FOLDER_PATH"], srcFolderPath);
      ReadJson(json["SRC_FOLDER_BOOKMARK"], srcFolderBookmark);
      return true;
    case BR_CMD_NO_BACKUP:
      ReadJson(json["SERIAL_NUM"], serialNum);
      return true;
    case BR_CMD_BACKUP:
    case BR_CMD_BACKUP_SCHEDULE:
    case BR_CMD_AUTO_BACKUP:
    case BR_CMD_SETTINGS:
      ReadJson(json["BR_DISK_INDEX"], diskIndex);
      ReadJson(json["PHYSICAL_DRIVE_NUMBER"], phyDriveNumber);
      // The preference's members stand directly in the command, beside the disk index. Command 6
      // carries none.
      return cmdType == BR_CMD_AUTO_BACKUP || backupPref.SetJson(json);
    case BR_CMD_AUTO_BACKUP_CANCEL:
      ReadJson(json["uiServerName"], uiServerName);
      ReadJson(json["SERIAL_NUM"], serialNum);
      return true;
    case BR_CMD_RESTORE_LIST:
      ReadJson(json["BR_DISK_INDEX"], diskIndex);
      ReadJson(json["RESTORE_DISK_INDEX"], restoreDiskIndex);
      return true;
    case BR_CMD_RESTORE:
      return ReadRestore(json);
    case BR_CMD_VOL_BOOKMARK:
      ReadJson(json["SEL_VOL_DRIVE_LETTER"], selVolDriveLetter);
      return true;
    default:
      return true;
  }
}

bool BRPresMsg::ReadRestore(const Json::Value& json) {
  ReadJson(json["PHYSICAL_DRIVE_NUMBER"], phyDriveNumber);
  ReadJson(json["RESTORE_DISK_INDEX"], restoreDiskIndex);
  for (const Json::Value& entry : json["RESTORE_INFO"]) {
    // The entry is in the list before it is read, so after a failure a half-filled one remains at
    // its end.
    if (!restoreInfoList.emplace_back().SetJson(entry)) return false;
  }
  for (const Json::Value& source : json["RESTORE_MOD_FILE_INFO"]) {
    const std::string path = source["MOD_FILE_PATH"].asString();
    for (const Json::Value& file : source["MOD_FILE_INFO"]) {
      // Sources with the same path share one list, and one without files gets no entry.
      if (!restoreModFileInfo[path].emplace_back().SetJson(file)) return false;
    }
  }
  return true;
}
