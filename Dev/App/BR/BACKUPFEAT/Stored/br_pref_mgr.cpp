/*
 * Keeps backup settings in one JSON file that is read and parsed anew for each call, so nothing is
 * cached between calls. Readers take no lock: they look up one drive through OfDrive, or go over
 * all of them in AutomaticBackups. Writers hand a callback to Change, which locks, reads, lets the
 * callback edit a copy of one drive's entry, and replaces the file only if that copy came out
 * different. A callback thus says "nothing to do" by leaving the entry as it was. Method and
 * frequency belong to the whole drive, while chosen folders and restore lists belong to its
 * volumes.
 */
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// Makes the folder, which also holds "BKPInfo".
fs::path GetPrefFilePath() {
  const fs::path folder = UserDataFolder() / "BR";
  std::error_code error;
  fs::create_directories(folder, error);
  // Only logged: the path is returned all the same, and a later write reports its own failure.
  if (error) TP_LOG(kModule, Failure, "Failed to create the directory");
  return folder / "TalBRPref";
}

// None: it can't be read. A missing file is as good as one with an empty object.
std::optional<std::string> ReadPrefFile(const fs::path& file) {
  constexpr char kEmpty[] = "e30=";
  const std::optional<std::string> text = ReadWholeFile(file);
  if (text) return text;
  TP_LOG(kModule, Failure, "Failed to open preference file");
  std::error_code error;
  // A file that is there, or of which this can't be told, must not pass for a missing one: Change
  // would then replace settings that were merely unreadable for the moment.
  if (fs::exists(file, error) || error) return std::nullopt;
  return kEmpty;
}

// None: it is damaged.
std::optional<Json::Value> Parsed(const std::string& text) {
  std::vector<unsigned char> json;
  tp_encoder::Base64Decode(json, text);
  // A file of no bytes ends here too, so it counts as damaged and not as one with an empty object.
  if (json.empty()) {
    TP_LOG(kModule, Failure, "Failed to decode backup preference info");
    return std::nullopt;
  }
  std::optional<Json::Value> root = ParseJson(std::string(json.begin(), json.end()));
  // Valid JSON of another kind, such as an array, counts as damaged too, because the callers look
  // up members by name.
  if (root && root->isObject()) return root;
  TP_LOG(kModule, Failure, "Failed to Parse backup preference info to Json");
  return std::nullopt;
}

bool WritePrefFile(const fs::path& file, const Json::Value& root) {
  const std::string json = JsonText(root);
  std::string text;
  tp_encoder::Base64Encode(text, {json.begin(), json.end()});
  return ReplaceFile(file, text);
}

void LogUnreadable(const char* operation) {
  TP_LOG_AS(operation, kModule, Failure, "Failed to read backup preference file");
}

// Gives `read` what is stored for the drive, if anything is. What it answers comes back, or
// `nothing`, or `unreadable`.
template <class Result, class Read>
Result OfDrive(const char* operation, const std::string& serialNumber, Result unreadable,
               Result nothing, Read read) {
  return AtBoundary(kModule, operation, nothing, [&]() -> Result {
    const std::optional<std::string> text = ReadPrefFile(GetPrefFilePath());
    const std::optional<Json::Value> root = text ? Parsed(*text) : std::nullopt;
    if (!root) {
      LogUnreadable(operation);
      return unreadable;
    }
    if (root->empty()) {
      TP_LOG_AS(operation, kModule, Failure, "Backup preference file does not exist");
    }
    // On a const value the lookup adds nothing and gives null for an unknown drive. The reference
    // points into `root`, which ends with this call, so `read` has to copy what it returns.
    const Json::Value& drive = (*root)[serialNumber];
    return drive.isNull() ? nothing : read(drive);
  });
}

// Lets `change` work on what is stored for the drive, and replaces the file.
bool Change(const char* operation, const std::string& serialNumber,
            const std::function<void(Json::Value& drive)>& change) {
  return AtBoundary(kModule, operation, false, [&] {
    const fs::path file = GetPrefFilePath();
    // Taken before reading and held until the file is replaced. Otherwise two changes could start
    // from the same content, and the later one would undo the earlier.
    const FileLock lock(file.string() + ".lock");
    const std::optional<std::string> text = ReadPrefFile(file);
    if (!text) {
      LogUnreadable(operation);
      return false;
    }
    std::optional<Json::Value> root = Parsed(*text);
    const bool isDamaged = !root;
    if (isDamaged) root = Json::Value(Json::objectValue);
    // A copy, null for a drive that isn't listed yet. Without as_const the lookup itself would add
    // a null member to `root`.
    Json::Value drive = std::as_const(*root)[serialNumber];
    const Json::Value before = drive;
    change(drive);
    // Success without writing, so a damaged file also stays where it is until something really
    // changes.
    if (drive == before) return true;
    (*root)[serialNumber] = drive;
    // The order matters: without the lock nothing is touched, and the damaged file has to be out
    // of the way before a new one takes its name. If it can't be put aside, nothing is written.
    if (lock && (!isDamaged || PutDamagedAside(file)) && WritePrefFile(file, *root)) return true;
    TP_LOG_AS(operation, kModule, Failure, "Failed to create backup preference file");
    return false;
  });
}

// The same for the folders that can be restored from one of its volumes.
bool ChangeRestoreList(const char* operation, const std::string& serialNumber,
                       const std::string& volume,
                       const std::function<void(std::vector<PATH_INFO>&)>& change) {
  return Change(operation, serialNumber, [&](Json::Value& drive) {
    std::vector<PATH_INFO> folders;
    ReadJson(std::as_const(drive)["VOLUMES"][volume]["RESTORE_LIST"], folders);
    const std::vector<PATH_INFO> before = folders;
    change(folders);
    // Returns before the assignment below, which would create the entries for an unknown drive or
    // volume and so cause a write.
    if (folders == before) return;
    drive["VOLUMES"][volume]["RESTORE_LIST"] = ToJson(folders, Json::arrayValue);
  });
}

uint64_t Now() {
  return std::chrono::duration_cast<std::chrono::seconds>(mac::Now().time_since_epoch()).count();
}

// The frequency stays stored when the user wants no automatic backup any more.
DeviceBackupInfo ScheduleOf(const Json::Value& drive) {
  const int method = drive["METHOD"].asInt();
  // Methods other than these two keep their frequency here, so a frequency alone doesn't mean
  // automatic backups; AutomaticBackups checks METHOD as well. For a null `drive` the time is 0.
  const bool isWanted = method != BACKUP_METHOD_NONE && method != BACKUP_METHOD_UNSET;
  const int frequency = isWanted ? drive["FREQUENCY"].asInt() : BACKUP_FREQUENCY_NONE;
  return {drive["RECENT_BKP_TIME"].asUInt64(), static_cast<eBACKUP_FREQUENCY>(frequency)};
}

}  // namespace

BRPrefMgr::Found BRPrefMgr::GetBackupPref(const std::string& serialNumber,
                                          const std::string& volume,
                                          BRCommon::BACKUP_PREF& pref) const {
  const auto read = [&](const Json::Value& drive) {
    const std::string key = volume.empty() ? drive["CURRENT_TARGET"].asString() : volume;
    const Json::Value& stored = drive["VOLUMES"][key]["BACKUP_INFO"];
    // Leaves before `pref` is touched.
    if (stored.isNull()) return kNothing;
    Json::Value json = drive;
    // The settings lie at the drive's level and the choice at the volume's. SetJson gets both in
    // one object, made from a copy of the drive's entry.
    json["BACKUP_INFO"] = stored;
    pref.SetJson(json);
    if (pref.method == BACKUP_METHOD_NONE) pref.backupInfo.targetVolInfo = {};
    return kPref;
  };
  return OfDrive(__func__, serialNumber, kUnreadable, kNothing, read);
}

std::optional<DeviceBackupInfo> BRPrefMgr::UpdatePrefFile(const BRCommon::BACKUP_PREF& pref,
                                                          const std::string& volume,
                                                          const std::string& serialNumber,
                                                          unsigned parts) const {
  DeviceBackupInfo schedule;
  const bool isStored = Change(__func__, serialNumber, [&](Json::Value& drive) {
    // Example: a drive has METHOD automatic with a frequency, and an order comes with kByHand and
    // another method. `schedules` is false and ScheduleOf finds a frequency, so both values stay.
    // On a drive without a schedule the order's method is stored, with no frequency.
    const bool schedules = pref.method == BACKUP_METHOD_AUTO || !(parts & kByHand);
    if (schedules || ScheduleOf(drive).frequency == BACKUP_FREQUENCY_NONE) {
      drive["METHOD"] = pref.method;
      drive["FREQUENCY"] = schedules ? pref.frequency : BACKUP_FREQUENCY_NONE;
    }
    if (parts & kCurrentTarget) drive["CURRENT_TARGET"] = volume;
    drive["VOLUMES"][volume]["BACKUP_INFO"] = pref.backupInfo.MakeJson();
    // Has to follow the changes above, to return the schedule as it is now stored. It is also
    // filled when nothing differs and the file isn't written.
    schedule = ScheduleOf(drive);
    // Only in the answer; RECENT_BKP_TIME in the file stays.
    if (parts & kBackupTime) schedule.recentBkpTime = Now();
  });
  if (!isStored) return std::nullopt;
  return schedule;
}

bool BRPrefMgr::UpdateCurrentTarget(const std::string& volume,
                                    const std::string& serialNumber) const {
  // Doesn't check that anything is stored for the volume. If nothing is, GetBackupPref finds
  // nothing for the drive's current target.
  return Change(__func__, serialNumber,
                [&](Json::Value& drive) { drive["CURRENT_TARGET"] = volume; });
}

std::optional<DeviceBackupInfo> BRPrefMgr::UpdateRecentBkpTime(const std::string& serialNumber,
                                                               bool isBackedUp) const {
  DeviceBackupInfo schedule;
  const bool isStored = Change(__func__, serialNumber, [&](Json::Value& drive) {
    if (isBackedUp) drive["RECENT_BKP_TIME"] = Json::UInt64(Now());
    schedule = ScheduleOf(drive);
    // Without a schedule the answer keeps the stored time. If no backup was made, `drive` is
    // unchanged here and the file isn't rewritten.
    if (schedule.frequency != BACKUP_FREQUENCY_NONE) schedule.recentBkpTime = Now();
  });
  if (!isStored) return std::nullopt;
  return schedule;
}

bool BRPrefMgr::RemoveCurrentTargetFolderInfo(const std::string& serialNumber,
                                              eBACKUP_METHOD method) const {
  return Change(__func__, serialNumber, [&](Json::Value& drive) {
    // Otherwise the next line would create an entry for an unknown drive.
    if (drive.isNull()) return;
    drive["METHOD"] = method;
    for (Json::Value& volume : drive["VOLUMES"]) {
      // A volume may have only a restore list. The lookup below would give it a BACKUP_INFO, and
      // GetValidTargetVol would then report it as chosen.
      if (!volume.isMember("BACKUP_INFO")) continue;
      Json::Value& folders = volume["BACKUP_INFO"]["BACKUP_FOLDER_INFO"];
      // Replaces just this part, through the reference: all media, no folders. The volume's target
      // information stays, and so does the drive's FREQUENCY.
      folders = BRCommon::BACKUP_FOLDER_INFO{{MIME_ALL}, {}}.MakeJson();
    }
  });
}

std::map<std::string, DeviceBackupInfo> BRPrefMgr::AutomaticBackups() const {
  std::map<std::string, DeviceBackupInfo> drives;
  AtBoundary(kModule, __func__, [&] {
    const fs::path file = GetPrefFilePath();
    // Asking first keeps a missing file, normal before the first backup, from being logged as a
    // failure.
    const std::optional<std::string> text = fs::exists(file) ? ReadPrefFile(file) : std::nullopt;
    const std::optional<Json::Value> root = text ? Parsed(*text) : std::nullopt;
    if (!root) return;
    for (const std::string& serialNumber : root->getMemberNames()) {
      const Json::Value& drive = (*root)[serialNumber];
      const DeviceBackupInfo schedule = ScheduleOf(drive);
      const bool isAutomatic = drive["METHOD"].asInt() == BACKUP_METHOD_AUTO;
      if (isAutomatic && schedule.frequency != BACKUP_FREQUENCY_NONE) {
        drives[serialNumber] = schedule;
      }
    }
  });
  return drives;
}

std::vector<std::string> BRPrefMgr::GetValidTargetVol(const std::string& serialNumber) const {
  using Volumes = std::vector<std::string>;
  // An unreadable file and an unknown drive both give an empty list; only the log tells them
  // apart.
  return OfDrive<Volumes>(__func__, serialNumber, {}, {}, [](const Json::Value& drive) {
    Volumes volumes;
    for (const std::string& volume : drive["VOLUMES"].getMemberNames()) {
      if (drive["VOLUMES"][volume].isMember("BACKUP_INFO")) volumes.push_back(volume);
    }
    return volumes;
  });
}

std::vector<BRCommon::RESTORE_INFO> BRPrefMgr::GetRestoreListForCurrentVolume(
    const std::string& serialNumber, const std::string& volume) const {
  using List = std::vector<BRCommon::RESTORE_INFO>;
  return OfDrive<List>(__func__, serialNumber, {}, {}, [&](const Json::Value& drive) {
    const Json::Value& stored = drive["VOLUMES"][volume];
    BRCommon::RESTORE_INFO entry;
    ReadJson(stored["BACKUP_INFO"]["TARGET_VOL_INFO"], entry.targetPathInfo);
    // Set after ReadJson, so that the key under which the volume is stored wins over what was
    // read, and is there even if the volume has no BACKUP_INFO.
    entry.targetPathInfo.volGuid = volume;
    List list;
    for (const Json::Value& folder : stored["RESTORE_LIST"]) {
      ReadJson(folder, entry.srcPathInfo);
      list.push_back(entry);
    }
    return list;
  });
}

bool BRPrefMgr::AddToRestoreList(const std::string& serialNumber, const std::string& volume,
                                 const std::vector<PATH_INFO>& added) const {
  return ChangeRestoreList(__func__, serialNumber, volume, [&](std::vector<PATH_INFO>& folders) {
    for (const PATH_INFO& folder : added) {
      // Searches the growing list, so duplicates within `added` are dropped as well.
      if (std::find(folders.begin(), folders.end(), folder) == folders.end()) {
        folders.push_back(folder);
      }
    }
  });
}

void BRPrefMgr::RemoveFolderFromRestoreList(const std::string& serialNumber,
                                            const std::string& volume,
                                            const PATH_INFO& folder) const {
  ChangeRestoreList(__func__, serialNumber, volume, [&](std::vector<PATH_INFO>& folders) {
    const auto found = std::find_if(folders.begin(), folders.end(), [&](const PATH_INFO& each) {
      return each.path == folder.path && (folder.volGuid.empty() || each == folder);
    });
    // If none matches, the list stays equal and the file isn't written.
    if (found != folders.end()) folders.erase(found);
  });
}

void BRPrefMgr::MoveRestoreFolders(const std::string& serialNumber, const std::string& volume,
                                   const std::string& volGuid, const std::string& oldFolder,
                                   const std::string& newFolder) const {
  ChangeRestoreList(__func__, serialNumber, volume, [&](std::vector<PATH_INFO>& folders) {
    for (PATH_INFO& each : folders) {
      // The slash on both sides makes whole folder names match. With "/Volumes/Photos" as
      // `oldFolder`, 16 characters are compared: "/Volumes/Photos" itself and
      // "/Volumes/Photos/2024" match, "/Volumes/Photos 1/2024" doesn't.
      const bool isInside =
          (each.path + "/").compare(0, oldFolder.size() + 1, oldFolder + "/") == 0;
      // Another source volume may have been listed under the same path, hence the UUID. Only the
      // leading part is exchanged: "/Volumes/Photos/2024" becomes "/Volumes/Photos 1/2024".
      if (isInside && each.volGuid == volGuid) each.path.replace(0, oldFolder.size(), newFolder);
    }
  });
}
