/*
 * Turns an answer of the backup feature into its line of JSON. ToStr writes the three members
 * common to all answers, then WritePayload picks by respType which of the other fields travel, so
 * a field set for a type that doesn't carry it is silently left out. The nested records write
 * themselves, adding by hand what their key lists don't hold. FILE_SIZE_INFO is also the tally
 * that threads fill before the answer is written.
 */
#include "Dev/App/BR/BRC/br_feat_msg.h"

#include <algorithm>

#include "Dev/Foun/json_utility.h"

namespace {

constexpr uint8_t kAllVolumes = 4, kSources = 5;  // operations of command 1

// One object for each entry: its key and its list.
template <class Map>
Json::Value Entries(const Map& map, const char* keyName, const char* valueName,
                    Json::ValueType whenEmpty) {
  // Starts as null and becomes an array with the first append, so an empty map yields null, not
  // []. A caller that needs a list must see to that itself.
  Json::Value json;
  for (const auto& [key, value] : map) {
    Json::Value entry;
    entry[keyName] = key;
    entry[valueName] = ToJson(value, whenEmpty);
    json.append(entry);
  }
  return json;
}

// A preference still unset travels as {}, so its default values don't look like a choice of the
// user.
Json::Value KnownPref(const BRCommon::BACKUP_PREF& pref) {
  return pref.method == BACKUP_METHOD_UNSET ? Json::Value(Json::objectValue) : pref.MakeJson();
}

void WriteDiskInfo(const BRFeatMsg& answer, Json::Value& json) {
  json["DISK_INFO"] = ToJson(answer.diskInfoList);
  // Operation 5 sends {} even when a preference is known.
  json["BACKUP_PREF"] =
      answer.oprType == kSources ? Json::Value(Json::objectValue) : KnownPref(answer.backupPref);
  json["FOLDER_INFO_FOR_HOME"] = ToJson(answer.folderInfoForHome);
  if (answer.oprType != kAllVolumes) return;
  json["FOLDER_INFO_ALL_VOLUMES"] = Entries(answer.folderInfoAllVolumes, "VOL_DRIVE_LETTER",
                                            "FOLDER_INFO_FOR_HOME", Json::nullValue);
  json["MIME_TYPES_INFO_ALL_VOLUMES"] =
      Entries(answer.mimeTypesAllVolumes, "VOL_DRIVE_LETTER", "MIME_TYPE", Json::arrayValue);
}

void WriteRestoreList(const BRFeatMsg& answer, Json::Value& json) {
  json["RESTORE_INFO"] = ToJson(answer.restoreInfoList, Json::arrayValue);
  // Stands when there are no changes, as Entries would give null for the empty map.
  json["RESTORE_MOD_FILE_INFO"] = Json::arrayValue;
  if (answer.restoreModFileInfo.empty()) return;
  json["RESTORE_MOD_FILE_INFO"] =
      Entries(answer.restoreModFileInfo, "MOD_FILE_PATH", "MOD_FILE_INFO", Json::nullValue);
}

void WritePayload(const BRFeatMsg& answer, Json::Value& json) {
  switch (answer.respType) {
    case BRFeatMsg::BR_RESP_DISK_INFO:
      return WriteDiskInfo(answer, json);
    case BRFeatMsg::BR_RESP_FOLDER_INFO:
      json["FOLDER_INFO"] = ToJson(answer.folderInfo);
      return;
    case BRFeatMsg::BR_RESP_BACKUP:
    case BRFeatMsg::BR_RESP_BACKUP_SCHEDULE:
    case BRFeatMsg::BR_RESP_AUTO_BACKUP:
    case BRFeatMsg::BR_RESP_STOPPED:
      // Written in full even when the method is unset, unlike in answers 1 and 19. The case below
      // adds the drive, which answer 17 carries alone.
      json["BACKUP_PREF"] = ToJson(answer.backupPref);
      [[fallthrough]];
    case BRFeatMsg::BR_RESP_RESTORE_RESULT:
      json["TARGET_VOL_INFO_LIST"] = ToJson(answer.targetDiskInfo);
      return;
    case BRFeatMsg::BR_RESP_PROGRESS:
      json["BR_PROGRESS"] = answer.progress;
      json["BR_COPIED_FILES_COUNT"] = Json::UInt64(answer.copiedFilesCount);
      json["BR_TOTAL_FILES_COUNT"] = Json::UInt64(answer.totalFilesCount);
      return;
    case BRFeatMsg::BR_RESP_RESTORE_LIST:
      return WriteRestoreList(answer, json);
    case BRFeatMsg::BR_RESP_VOL_BOOKMARK:
      json["BOOKMARK"] = answer.bookmark;
      return;
    case BRFeatMsg::BR_RESP_BACKUP_PREF:
      json["BACKUP_PREF"] = KnownPref(answer.backupPref);
      return;
    // Answers such as 3, 4 and 20 consist of the three common members.
    default:
      return;
  }
}

}  // namespace

// Each file counts twice, in the total and in one kind: an image of 500 bytes adds 500 to
// totalFolderSize and totalImageFilesSize, and 1 to both file counts. Types without counters of
// their own go to the "Etc" pair, so the kinds add up to the total. Each counter is atomic by
// itself, but they don't change together; read them when the counting is over.
void BRFeatMsg::FILE_SIZE_INFO::Add(eMIME_TYPE type, uint64_t size) {
  const auto count = [size](Counter& bytes, Counter& files) {
    bytes += size;
    ++files;
  };
  count(totalFolderSize, totalBackupFilesCount);
  switch (type) {
    case MIME_IMAGE:
      return count(totalImageFilesSize, totalImageFilesCount);
    case MIME_VIDEO:
      return count(totalVideoFilesSize, totalVideoFilesCount);
    case MIME_AUDIO:
      return count(totalAudioFilesSize, totalAudioFilesCount);
    case MIME_DOCUMENT:
      return count(totalDocFilesSize, totalDocFilesCount);
    default:
      return count(totalEtcFilesSize, totalEtcFilesCount);
  }
}

Json::Value BRFeatMsg::FILE_SIZE_INFO::MakeJson() const {
  Json::Value json = MembersToJson(*this);
  // For a chosen folder both keys are absent, not 0.
  if (selFolderPath.empty()) {
    json["TOTAL_LOCAL_MEDIA_ASSET_COUNT"] = ToJson(totalLocalMediaAssetCount);
    json["TOTAL_CLOUD_MEDIA_ASSET_COUNT"] = ToJson(totalCloudMediaAssetCount);
  }
  return json;
}

Json::Value BRFeatMsg::VOLUME_INFO::MakeJson() const {
  Json::Value json = MembersToJson(*this);
  json["DRIVE_LETTER"] = JsonUtility::MakeJsonFromByteVector(driveLetter);
  json["VOLUME_NAME"] = JsonUtility::MakeJsonFromByteVector(volumeName);
  // Volumes inside a container are written by this same method. For a plain volume the key is
  // absent.
  if (!apfsVolList.empty()) json["APFS_VOL_LIST"] = ToJson(apfsVolList);
  return json;
}

// Looks one level deep and keeps the order of the lists. A plain disk4s1 and a container with
// disk5s1 and disk5s2 give these three, without the container's own device.
std::vector<std::string> BRFeatMsg::BASIC_DEVICE_INFO::Devices() const {
  std::vector<std::string> devices;
  const auto add = [&](const VOLUME_INFO& volume) {
    const std::string device(volume.driveLetter.begin(), volume.driveLetter.end());
    if (std::find(devices.begin(), devices.end(), device) == devices.end()) {
      devices.push_back(device);
    }
  };
  for (const VOLUME_INFO& volume : volInfoList) {
    if (volume.apfsVolList.empty()) add(volume);
    for (const VOLUME_INFO& inner : volume.apfsVolList) add(inner);
  }
  return devices;
}

std::string BRFeatMsg::ToStr() const {
  return MessageText(L"BRC", [this](Json::Value& json) {
    json["RESP_TYPE"] = respType;
    json["ERR_TYPE"] = errType;
    json["OPR_TYPE"] = oprType;
    WritePayload(*this, json);
  });
}
