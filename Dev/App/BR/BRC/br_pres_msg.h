// A command for the backup feature: {"BR_CMD_TYPE":3,"SERIAL_NUM":"S1"}. The number says which one
// it is; what else it needs stands beside it. The user interface sends them, and the service one or
// two.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/App/BR/BRC/file_change.h"

class BRPresMsg : public BRCommon {
 public:
  enum Command : uint32_t {
    BR_CMD_DISK_INFO = 1,
    BR_CMD_FOLDER_INFO = 2,
    BR_CMD_NO_BACKUP = 3,
    BR_CMD_BACKUP = 4,
    BR_CMD_BACKUP_SCHEDULE = 5,
    BR_CMD_AUTO_BACKUP = 6,
    BR_CMD_SETTINGS = 7,
    BR_CMD_AUTO_BACKUP_CANCEL = 8,
    BR_CMD_STOP = 9,
    BR_CMD_RESTORE_LIST = 10,
    BR_CMD_RESTORE = 11,
    BR_CMD_VOL_BOOKMARK = 12,
    BR_CMD_BACKUP_PREF = 13,
  };

  // Which drives and volumes command 1 asks about, and how much of them.
  enum Operation : uint8_t {
    kHome = 0,        // the drive, and what its next backup would copy; so is any other number
    kNewTarget = 3,   // the selected volume becomes the target
    kAllVolumes = 4,  // what the drive's automatic backup would copy to each of its volumes
    kSources = 5,     // the drive, and the others whose folders could be backed up to it
    kDriveAlone = 6,
  };

  // Once, on a new message. False: the text is no JSON, or a member that the command needs doesn't
  // fit; this is logged. What the command needs and doesn't have reads as 0 or empty, everything
  // else keeps its default. An unknown command has nothing but its number.
  bool Parse(const std::string& text);

  uint32_t cmdType = 0;
  uint8_t oprType = 7;
  uint8_t diskIndex = 255;  // 255: no drive
  uint8_t phyDriveNumber = 255;
  std::string uiServerName;  // who asked the service
  uint8_t restoreDiskIndex = 255;
  std::string selVolDriveLetter;  // a volume's device
  std::string selVolDriveBookmark;
  std::string srcFolderPath;
  std::string srcFolderBookmark;
  std::string serialNum;
  BACKUP_PREF backupPref;
  std::vector<RESTORE_INFO> restoreInfoList;
  FileChangesBySource restoreModFileInfo;  // the files that may replace newer ones

 private:
  bool Read(const Json::Value& json);
  bool ReadRestore(const Json::Value& json);
};
