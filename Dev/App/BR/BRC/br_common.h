// The records of the backup feature. They travel in its commands and answers, and stand in the
// preference file, so their keys and numbers stay as they are.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/mime_types.h"

// A folder, or the volume that holds backups.
struct PATH_INFO {
  std::string path;      // of a folder; of a volume its device, such as "disk4s1"
  std::string bookmark;  // the user interface's own, carried unchanged
  std::string volGuid;   // of the volume that this is, or on which it lies

  bool operator==(const PATH_INFO& other) const {
    return path == other.path && volGuid == other.volGuid;
  }

  static constexpr auto kKeys =
      JsonKeys(JsonKey{"PATH", &PATH_INFO::path}, JsonKey{"BOOKMARK", &PATH_INFO::bookmark},
               JsonKey{"VOL_GUID", &PATH_INFO::volGuid});
};

enum eBACKUP_METHOD : uint8_t {
  BACKUP_METHOD_AUTO = 1,
  BACKUP_METHOD_NONE = 2,   // the user wants no backup
  BACKUP_METHOD_UNSET = 3,  // the user hasn't said yet
};

enum eBACKUP_FREQUENCY : uint8_t {
  BACKUP_FREQUENCY_NONE = 0,
  BACKUP_FREQUENCY_WEEKLY = 1,
  BACKUP_FREQUENCY_MONTHLY = 2,  // every 30 days
};

// When a drive was backed up to, and how often that is to happen by itself.
struct DeviceBackupInfo {
  uint64_t recentBkpTime = 0;  // in seconds since 1970
  eBACKUP_FREQUENCY frequency = BACKUP_FREQUENCY_NONE;
};

// Why a folder can't be restored; 0: it can.
enum eRESTORE_VOLUME_STATUS : uint8_t {
  RESTORE_POSSIBLE = 0,
  RESTORE_OTHER_TARGET = 1,    // its backup lies on another drive than the chosen one
  RESTORE_NO_COPY = 2,         // or on a locked volume
  RESTORE_OTHER_SOURCE = 3,    // it doesn't belong to the chosen drive, or to a locked volume
  RESTORE_NOT_COMPARABLE = 5,  // it has too many files, say
};

// Each record is a value of its own. MakeJson never throws and writes all members. SetJson is false
// when a member doesn't fit, which is logged; those before it have changed then. Inner records that
// don't fit are logged, too, and stay as far as they were read.
class BRCommon {
 public:
  virtual ~BRCommon() = default;

  static const char* GetGUID() { return product::FeatureId("BR"); }

  // What is backed up.
  struct BACKUP_FOLDER_INFO {
    std::vector<eMIME_TYPE> mimeTypes;  // with MIME_ALL: every file
    std::vector<PATH_INFO> srcFolderList;

    Json::Value MakeJson() const { return MembersToJson(*this); }
    bool SetJson(const Json::Value& json);
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"MIME_TYPE", &BACKUP_FOLDER_INFO::mimeTypes, Json::arrayValue},
                 JsonKey{"SRC_FOLDER_LIST", &BACKUP_FOLDER_INFO::srcFolderList, Json::arrayValue});
  };

  // And where to.
  struct BACKUP_INFO {
    BACKUP_FOLDER_INFO backupFolderInfo;
    PATH_INFO targetVolInfo;

    Json::Value MakeJson() const { return MembersToJson(*this); }
    bool SetJson(const Json::Value& json);
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"BACKUP_FOLDER_INFO", &BACKUP_INFO::backupFolderInfo},
                 JsonKey{"TARGET_VOL_INFO", &BACKUP_INFO::targetVolInfo});
  };

  // What is known of the backups to one volume. A method that is missing in JSON reads as 0.
  struct BACKUP_PREF {
    uint64_t recentBkpTime = 0;  // of the last backup, in seconds since 1970
    eBACKUP_METHOD method = BACKUP_METHOD_UNSET;
    eBACKUP_FREQUENCY frequency = BACKUP_FREQUENCY_NONE;
    BACKUP_INFO backupInfo;

    Json::Value MakeJson() const { return MembersToJson(*this); }
    bool SetJson(const Json::Value& json);
    static constexpr auto kKeys = JsonKeys(JsonKey{"RECENT_BKP_TIME", &BACKUP_PREF::recentBkpTime},
                                           JsonKey{"METHOD", &BACKUP_PREF::method},
                                           JsonKey{"FREQUENCY", &BACKUP_PREF::frequency},
                                           JsonKey{"BACKUP_INFO", &BACKUP_PREF::backupInfo});
  };

  // A folder that can come back.
  struct RESTORE_INFO {
    PATH_INFO targetPathInfo;  // the volume with its backup; once validated, the copy of the folder
    PATH_INFO srcPathInfo;     // the folder
    uint64_t restoreSize = 0;  // in bytes, of the files that would come back
    uint64_t restoreFileCount = 0;
    eRESTORE_VOLUME_STATUS restoreVolumeStatus = RESTORE_POSSIBLE;
    std::string srcDriveLetter;  // the device of the folder's volume. Written, but never read

    Json::Value MakeJson() const;
    bool SetJson(const Json::Value& json);
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"RESTORE_SIZE", &RESTORE_INFO::restoreSize},
                 JsonKey{"RESTORE_FILE_COUNT", &RESTORE_INFO::restoreFileCount},
                 JsonKey{"RESTORE_VOLUME_STATUS", &RESTORE_INFO::restoreVolumeStatus},
                 JsonKey{"RESTORE_TARGET_PATH_INFO", &RESTORE_INFO::targetPathInfo},
                 JsonKey{"RESTORE_SRC_PATH_INFO", &RESTORE_INFO::srcPathInfo});
  };
};
