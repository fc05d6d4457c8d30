// The user's choice, and the schedule that follows from it.

#include <algorithm>

#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/Foun/json.h"

namespace {

using Choice = BRCommon::BACKUP_FOLDER_INFO;

bool HasFolder(ICPLDisk& disk, const Choice& choice, const PATH_INFO& inner) {
  const std::vector<PATH_INFO>& folders = choice.srcFolderList;
  return std::any_of(folders.begin(), folders.end(),
                     [&](const PATH_INFO& folder) { return Covers(disk, folder, inner); });
}

// An order may tell the UUID of the chosen volume, or that of the one in its place.
bool HasAll(ICPLDisk& disk, Choice choice, Choice other) {
  TakeVolumesInPlace(disk, choice.srcFolderList);
  TakeVolumesInPlace(disk, other.srcFolderList);
  const auto hasFolder = [&](const PATH_INFO& folder) { return HasFolder(disk, choice, folder); };
  const auto hasType = [&](eMIME_TYPE type) {
    const std::vector<eMIME_TYPE>& types = choice.mimeTypes;
    return std::find(types.begin(), types.end(), type) != types.end();
  };
  const std::vector<PATH_INFO>& folders = other.srcFolderList;
  const std::vector<eMIME_TYPE>& types = other.mimeTypes;
  return std::all_of(folders.begin(), folders.end(), hasFolder) &&
         (hasType(MIME_ALL) || std::all_of(types.begin(), types.end(), hasType));
}

}  // namespace

BRFeatMsg::Error BACKUPFEAT::ApplyNoBackup(const BRPresMsg& request, BRFeatMsg&) {
  // With the old settings, the next start would begin automatic backups anew.
  const bool isStored = prefs_.RemoveCurrentTargetFolderInfo(request.serialNum, BACKUP_METHOD_NONE);
  const bool isEnded = EndAutoBackup(request.serialNum);
  return isStored && isEnded ? BRFeatMsg::kDone : BRFeatMsg::kEntryNotChanged;
}

BRFeatMsg::Error BACKUPFEAT::ApplyBkpSettingsChangeInPref(const BRPresMsg& request, BRFeatMsg&) {
  const std::optional<std::string> serialNumber = SerialNumber(request.diskIndex);
  if (!serialNumber) return BRFeatMsg::kFailed;
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  Pref pref = request.backupPref;
  PATH_INFO& target = pref.backupInfo.targetVolInfo;
  const bool isAutomatic = pref.method == BACKUP_METHOD_AUTO;
  if (!FindVolume(*disk, request.diskIndex, target)) {
    if (isAutomatic) return BRFeatMsg::kFailed;
    target = {};  // who wants no automatic backups needs none
  }
  UpdateSourceVolumeGUID(*disk, pref.backupInfo.backupFolderInfo);

  const auto backup = prefs_.UpdatePrefFile(pref, target.volGuid, *serialNumber,
                                            BRPrefMgr::kCurrentTarget | BRPrefMgr::kBackupTime);
  if (!backup) {
    TP_LOG(kModule, Failure, "Failed to update backup preference file");
    return BRFeatMsg::kSettingsNotStored;
  }
  if (!(isAutomatic ? Schedule(*serialNumber, *backup) : EndAutoBackup(*serialNumber))) {
    return BRFeatMsg::kScheduleNotStored;
  }
  ResetAutoBackupStatusInSVC(*serialNumber);
  return BRFeatMsg::kDone;
}

// The user doesn't want the backup that is due. The service asks on behalf of a user interface, and
// hands the answer on.
FeatureAnswer BACKUPFEAT::RequestPrefUpdateForAutoBkpCancel(const BRPresMsg& request) {
  BRFeatMsg answer(BRFeatMsg::BR_RESP_AUTO_BACKUP_CANCELLED);
  const auto backup = prefs_.UpdateRecentBkpTime(request.serialNum);
  if (!backup) {
    answer.errType = BRFeatMsg::kEntryNotChanged;
  } else if (!Schedule(request.serialNum, *backup)) {
    answer.errType = BRFeatMsg::kScheduleNotStored;
  }
  Json::Value message;
  message["to"] = product::kServiceFeature;
  message["cmd"] = "getBackupCancelResult";
  message["result"] = answer.ToStr();
  message["replyTo"] = request.uiServerName;
  PushMessageToFEATMODULES(product::kServiceFeature, JsonText(message).c_str(), true);
  return FeatureAnswer::kNoneNow;
}

BRFeatMsg::Error BACKUPFEAT::GetBackupPref(const BRPresMsg&, BRFeatMsg& answer) {
  if (prefs_.GetBackupPref(described_.serialNumber, "", answer.backupPref) ==
      BRPrefMgr::kUnreadable) {
    TP_LOG(kModule, Failure, "Failed to read backup preference file");
  }
  return BRFeatMsg::kDone;
}

// Only another platform has bookmarks of volumes.
BRFeatMsg::Error BACKUPFEAT::GetVolBookmark(const BRPresMsg&, BRFeatMsg&) {
  TP_LOG(kModule, Failure, "Failed to get target info from backup preference file");
  return BRFeatMsg::kFailed;
}

bool BACKUPFEAT::Schedule(const std::string& serialNumber, const DeviceBackupInfo& backup) {
  scheduler_.RegisterDevice(serialNumber, backup);
  if (schedule_.WriteAutoBackupDetails(serialNumber, backup.frequency, false,
                                       backup.recentBkpTime)) {
    return true;
  }
  TP_LOG(kModule, Failure, "Failed to write auto backup details to file");
  return false;
}

// Command 4 leaves the drive's schedule alone, unless it brings another one.
bool BACKUPFEAT::IsBesideSchedule(const BRPresMsg& request, const std::string& serialNumber) {
  const int frequency = schedule_.ReadAutoBackupDetails()[serialNumber].frequency;
  const Pref& pref = request.backupPref;
  return request.cmdType == BRPresMsg::BR_CMD_BACKUP && frequency != BACKUP_FREQUENCY_NONE &&
         (pref.method != BACKUP_METHOD_AUTO || pref.frequency == frequency);
}

// Such an order may add to what the schedule copies, but takes nothing from it. False: it lacks
// some of what its user sees among his chosen folders, and is for this once alone. What he doesn't
// see, say since a card is out, stays chosen and is added to `order`, also inside one of its
// folders: their backup passes over links. Only a folder that is missing makes way for a new one.
bool BACKUPFEAT::AddsToSchedule(ICPLDisk& disk, const std::string& serialNumber, Pref& order) {
  Pref known;
  prefs_.GetBackupPref(serialNumber, order.backupInfo.targetVolInfo.volGuid, known);
  Choice &chosen = known.backupInfo.backupFolderInfo, &ordered = order.backupInfo.backupFolderInfo;
  if (chosen.srcFolderList.empty()) {  // he sees nothing of what another volume gets
    const std::vector<Pref> others = ChosenVolumes(disk, serialNumber);
    return others.empty() || (others.size() == 1 &&
                              HasAll(disk, ordered, others.front().backupInfo.backupFolderInfo));
  }
  UpdateSourceVolumeGUID(disk, chosen);
  const std::vector<PATH_INFO> unseen = FollowVolumes(disk, chosen.srcFolderList);
  if (!HasAll(disk, ordered, chosen)) return false;
  const bool hasNew = !HasAll(disk, {{MIME_ALL}, chosen.srcFolderList}, ordered);
  std::vector<PATH_INFO>& folders = ordered.srcFolderList;
  for (const PATH_INFO& folder : unseen) {
    const bool isOrdered = std::find(folders.begin(), folders.end(), folder) != folders.end();
    if (!isOrdered && !(hasNew && IsMissing(folder.path))) folders.push_back(folder);
  }
  return true;
}

// Whether the order has all that the drive's automatic backup would copy now.
bool BACKUPFEAT::HasAllOfSchedule(ICPLDisk& disk, const std::string& serialNumber,
                                  const Pref& order) {
  const BRCommon::BACKUP_INFO& ordered = order.backupInfo;
  std::vector<Pref> volumes = ChosenVolumes(disk, serialNumber);
  return !volumes.empty() && std::all_of(volumes.begin(), volumes.end(), [&](Pref& pref) {
    return pref.backupInfo.targetVolInfo == ordered.targetVolInfo &&
           GetValidPathFromPref(disk, pref) &&
           HasAll(disk, ordered.backupFolderInfo, pref.backupInfo.backupFolderInfo);
  });
}

bool BACKUPFEAT::StoreOrdered(const std::string& serialNumber, const Pref& order, bool isByHand) {
  unsigned parts = BRPrefMgr::kCurrentTarget;
  if (isByHand) parts |= BRPrefMgr::kByHand;
  const std::string& volume = order.backupInfo.targetVolInfo.volGuid;
  const auto backup = prefs_.UpdatePrefFile(order, volume, serialNumber, parts);
  if (backup) ScheduleOrdered(serialNumber, *backup);
  if (!backup) TP_LOG_AS("DoBackup", kModule, Failure, "Failed to update backup preference file");
  return backup.has_value();
}

// A new frequency begins without a last backup. It isn't due while its first one is being made; if
// that run is cut off, the next start finds it due.
void BACKUPFEAT::ScheduleOrdered(const std::string& serialNumber, const DeviceBackupInfo& backup) {
  const auto drives = schedule_.ReadAutoBackupDetails();
  const auto known = drives.find(serialNumber);
  const int frequency = known == drives.end() ? BACKUP_FREQUENCY_NONE : known->second.frequency;
  if (frequency == backup.frequency) return;
  const bool isStored = schedule_.WriteAutoBackupDetails(serialNumber, backup.frequency, false, 0);
  if (isStored) scheduler_.DeregisterDevice(serialNumber);  // else the old schedule still holds
}

// What a drive's settings say holds, also when "BKPInfo" has lost it.
void BACKUPFEAT::EnterLostSchedules() {
  for (const auto& [serialNumber, backup] : prefs_.AutomaticBackups()) {
    if (schedule_.ReadAutoBackupDetails().count(serialNumber)) continue;
    Schedule(serialNumber, backup);
  }
}

bool BACKUPFEAT::EndAutoBackup(const std::string& serialNumber) {
  scheduler_.DeregisterDevice(serialNumber);
  if (!schedule_.IsThere() || schedule_.RemoveAutoBackupInfoFromFile(serialNumber)) return true;
  TP_LOG(kModule, Failure, "Failed to remove auto backup info from file");
  return false;
}

bool BACKUPFEAT::ScheduleNextBackup(const std::string& serialNumber,
                                    const DeviceBackupInfo& backup) {
  const bool isStored = Schedule(serialNumber, backup);
  ResetAutoBackupStatusInSVC(serialNumber);
  return isStored;
}

// Without a first backup, a new schedule is due.
void BACKUPFEAT::BackupEnded(const std::string& serialNumber) {
  const AutoBackup backup = schedule_.ReadAutoBackupDetails()[serialNumber];
  const bool isMissing = backup.frequency != BACKUP_FREQUENCY_NONE && backup.recentBackupTime == 0;
  if (isMissing) schedule_.WriteAutoBackupDetails(serialNumber, backup.frequency, true);
}

// Each drive stays due in the file until a backup has succeeded, also over a restart.
void BACKUPFEAT::OnAutoBackupDueCallback(const BKPScheduler::Drives& due) {
  Json::Value serialNumbers(Json::arrayValue);
  for (const auto& [serialNumber, backup] : due) {
    serialNumbers.append(serialNumber);
    schedule_.WriteAutoBackupDetails(serialNumber, backup.frequency, true, backup.recentBkpTime);
    ResetAutoBackupStatusInSVC(serialNumber);
  }
  TellService("autoBackupDue", serialNumbers);
}

// The service forgets what the user has said about reminders of this drive's backup.
void BACKUPFEAT::ResetAutoBackupStatusInSVC(const std::string& serialNumber) {
  TellService("resetAutoBackupStatus", serialNumber);
}

void BACKUPFEAT::TellService(const char* command, const Json::Value& result) {
  Json::Value message;
  message["from"] = GetRespGUID();
  message["to"] = product::kServiceFeature;
  message["cmd"] = command;
  message["result"] = result;
  Feature::TellService(JsonText(message));
}
