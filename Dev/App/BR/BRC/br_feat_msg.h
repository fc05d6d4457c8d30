// What the backup feature says. Every answer has three members, {"ERR_TYPE":0,"OPR_TYPE":7,
// "RESP_TYPE":4}, and those that its type carries.
//
//   BRFeatMsg answer(BRFeatMsg::BR_RESP_NO_BACKUP);
//   answer.errType = BRFeatMsg::kFailed;
//   Push(answer.ToStr());

#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/App/BR/BRC/file_change.h"

class BRFeatMsg : public BRCommon {
 public:
  enum eVOZ2PResp_Type : uint32_t {
    BR_RESP_DISK_INFO = 1,
    BR_RESP_FOLDER_INFO = 2,
    BR_RESP_BACKUP_STARTED = 3,
    BR_RESP_NO_BACKUP = 4,
    BR_RESP_BACKUP = 5,           // how a backup of command 4 ended,
    BR_RESP_BACKUP_SCHEDULE = 6,  // one of command 5,
    BR_RESP_AUTO_BACKUP = 7,      // and an automatic one
    BR_RESP_PROGRESS = 8,
    BR_RESP_STOPPED = 9,  // `errType` says why
    BR_RESP_STOP_REQUESTED = 10,
    BR_RESP_SETTINGS_APPLIED = 11,
    BR_RESP_AUTO_BACKUP_CANCELLED = 12,
    BR_RESP_AUTO_BACKUP_STARTED = 13,    // it copies now
    BR_RESP_AUTO_BACKUP_REQUESTED = 14,  // the command was heard
    BR_RESP_RESTORE_LIST = 15,
    BR_RESP_RESTORE_STARTED = 16,
    BR_RESP_RESTORE_RESULT = 17,
    BR_RESP_VOL_BOOKMARK = 18,
    BR_RESP_BACKUP_PREF = 19,
    BR_RESP_NONE = 20,  // the command was refused
  };

  enum Error : uint32_t {
    kDone = 0,
    kEntryNotChanged = 1,  // that of the drive, in one of the stored files
    kFailed = 2,
    kBackupOffline = 3,  // the drive of command 4 isn't there; then those of 5, 6 and 11
    kScheduleOffline = 4,
    kAutoBackupOffline = 5,
    kStopped = 6,  // on request
    kSettingsNotStored = 7,
    kRestoreOffline = 8,
    kScheduleNotStored = 9,
    kInaccessible = 10,  // a drive or a chosen folder has gone
    kNoSpaceLeft = 11,
    kVolumeLocked = 12,
    kTooManyFiles = 13,
  };

  // Several threads may count at once. Copied by its value.
  struct Counter : std::atomic<uint64_t> {
    Counter(uint64_t value = 0) : atomic(value) {}
    Counter(const Counter& other) : atomic(other.load()) {}
    Counter& operator=(const Counter& other) {
      store(other);
      return *this;
    }
    Json::Value MakeJson() const { return Json::UInt64(load()); }
  };

  // What would be copied of one folder, in bytes and files.
  struct FILE_SIZE_INFO {
    // Counts one file. Any number of threads at once.
    void Add(eMIME_TYPE type, uint64_t size);

    std::string selFolderPath;  // empty: the media library
    Counter totalFolderSize, totalImageFilesSize, totalVideoFilesSize, totalAudioFilesSize,
        totalDocFilesSize, totalEtcFilesSize;
    Counter totalBackupFilesCount, totalImageFilesCount, totalVideoFilesCount, totalAudioFilesCount,
        totalDocFilesCount, totalEtcFilesCount;
    Counter totalLocalMediaAssetCount, totalCloudMediaAssetCount;  // of the media library alone

    Json::Value MakeJson() const;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"SEL_FOLDER_PATH", &FILE_SIZE_INFO::selFolderPath},
                 JsonKey{"TOTAL_FOLDER_SIZE", &FILE_SIZE_INFO::totalFolderSize},
                 JsonKey{"TOTAL_IMAGE_FILES_SIZE", &FILE_SIZE_INFO::totalImageFilesSize},
                 JsonKey{"TOTAL_VIDEO_FILES_SIZE", &FILE_SIZE_INFO::totalVideoFilesSize},
                 JsonKey{"TOTAL_AUDIO_FILES_SIZE", &FILE_SIZE_INFO::totalAudioFilesSize},
                 JsonKey{"TOTAL_DOC_FILES_SIZE", &FILE_SIZE_INFO::totalDocFilesSize},
                 JsonKey{"TOTAL_ETC_FILES_SIZE", &FILE_SIZE_INFO::totalEtcFilesSize},
                 JsonKey{"TOTAL_BACKUP_FILES_COUNT", &FILE_SIZE_INFO::totalBackupFilesCount},
                 JsonKey{"TOTAL_IMAGE_FILES_COUNT", &FILE_SIZE_INFO::totalImageFilesCount},
                 JsonKey{"TOTAL_VIDEO_FILES_COUNT", &FILE_SIZE_INFO::totalVideoFilesCount},
                 JsonKey{"TOTAL_AUDIO_FILES_COUNT", &FILE_SIZE_INFO::totalAudioFilesCount},
                 JsonKey{"TOTAL_DOC_FILES_COUNT", &FILE_SIZE_INFO::totalDocFilesCount},
                 JsonKey{"TOTAL_ETC_FILES_COUNT", &FILE_SIZE_INFO::totalEtcFilesCount});
  };

  struct FOLDER_INFO {
    bool isSelFolderVolLocked = false;
    FILE_SIZE_INFO fileSizeInfo;

    static constexpr auto kKeys =
        JsonKeys(JsonKey{"IS_SEL_FOLDER_VOL_LOCKED", &FOLDER_INFO::isSelFolderVolLocked},
                 JsonKey{"FILE_SIZE_INFO", &FOLDER_INFO::fileSizeInfo});
  };

  using Bytes = std::vector<unsigned char>;  // a UTF-8 text that travels as numbers

  struct VOLUME_INFO {
    uint64_t freeSpace = 0;
    uint64_t totalSpace = 0;
    uint8_t errType = 0;  // what the platform layer found, 1 to 4
    int32_t partitionNum = 0;
    bool isVolFusion = false;
    bool isVolEncrypted = false;
    Bytes driveLetter;  // its device, such as "disk4s1"
    Bytes volumeName;
    std::vector<VOLUME_INFO> apfsVolList;  // of a container

    Json::Value MakeJson() const;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"FREE_SPACE", &VOLUME_INFO::freeSpace},
                 JsonKey{"TOTAL_SPACE", &VOLUME_INFO::totalSpace},
                 JsonKey{"ERR_TYPE", &VOLUME_INFO::errType},
                 JsonKey{"PARTITION_NUM", &VOLUME_INFO::partitionNum},
                 JsonKey{"IS_VOL_FUSION", &VOLUME_INFO::isVolFusion},
                 JsonKey{"IS_VOL_ENCRYPTED", &VOLUME_INFO::isVolEncrypted});
  };

  // 255: no drive.
  struct BASIC_DEVICE_INFO {
    std::string modelName;
    std::string serialNum;
    uint32_t diskIndex = 255;
    uint32_t phyDriveNumber = 255;
    uint64_t capacity = 0;
    uint32_t volCnt = 0;
    bool isDriveEncrypted = false;
    bool isDiskOnline = true;
    bool isDiskLocked = false;
    std::vector<VOLUME_INFO> volInfoList;
    bool areVolumesRead = true;  // else there may be others. Doesn't travel

    // The devices of its volumes, each once; not those of containers.
    std::vector<std::string> Devices() const;

    static constexpr auto kKeys =
        JsonKeys(JsonKey{"MODEL_NAME", &BASIC_DEVICE_INFO::modelName},
                 JsonKey{"SERIAL_NUM", &BASIC_DEVICE_INFO::serialNum},
                 JsonKey{"DISK_INDEX", &BASIC_DEVICE_INFO::diskIndex},
                 JsonKey{"PHY_DRIVE_NUMBER", &BASIC_DEVICE_INFO::phyDriveNumber},
                 JsonKey{"CAPACITY", &BASIC_DEVICE_INFO::capacity},
                 JsonKey{"VOL_CNT", &BASIC_DEVICE_INFO::volCnt},
                 JsonKey{"IS_DRIVE_ENCRYPTED", &BASIC_DEVICE_INFO::isDriveEncrypted},
                 JsonKey{"IS_DISK_ONLINE", &BASIC_DEVICE_INFO::isDiskOnline},
                 JsonKey{"IS_DISK_LOCKED", &BASIC_DEVICE_INFO::isDiskLocked},
                 JsonKey{"VOL_INFO_LIST", &BASIC_DEVICE_INFO::volInfoList, Json::arrayValue});
  };

  struct BASIC_DEVICE_INFO_LIST {
    std::vector<BASIC_DEVICE_INFO> srcDriveList;
    BASIC_DEVICE_INFO targetDrive;

    static constexpr auto kKeys =
        JsonKeys(JsonKey{"SRC_DRIVE_LIST", &BASIC_DEVICE_INFO_LIST::srcDriveList, Json::arrayValue},
                 JsonKey{"TARGET_VOL_INFO_LIST", &BASIC_DEVICE_INFO_LIST::targetDrive});
  };

  explicit BRFeatMsg(eVOZ2PResp_Type respType, uint32_t errType = kDone)
      : respType(respType), errType(errType) {}

  // UTF-8, on one line that ends with a line feed. Never throws: empty after a failure.
  std::string ToStr() const;

  eVOZ2PResp_Type respType;
  uint32_t errType;
  uint8_t oprType = 7;  // that of command 1; 7 in all other answers

  BASIC_DEVICE_INFO_LIST diskInfoList;  // answer 1, with the three lists of folders
  std::vector<FOLDER_INFO> folderInfoForHome;
  std::map<std::string, std::vector<FOLDER_INFO>> folderInfoAllVolumes;  // both by device, and
  std::map<std::string, std::vector<eMIME_TYPE>> mimeTypesAllVolumes;    // for operation 4 alone
  BACKUP_PREF backupPref;                                                // 1, 5, 6, 7, 9 and 19
  FOLDER_INFO folderInfo;                                                // 2
  BASIC_DEVICE_INFO targetDiskInfo;                                      // 5, 6, 7, 9 and 17
  int32_t progress = 0;                                                  // 8, in percent
  uint64_t copiedFilesCount = 0;
  uint64_t totalFilesCount = 0;
  std::vector<RESTORE_INFO> restoreInfoList;  // 15
  FileChangesBySource restoreModFileInfo;
  std::string bookmark;  // 18
};
