// The user's choice, and the schedule that follows from it.

#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/Foun/json.h"

BRFeatMsg::Error BACKUPFEAT::ApplyNoBackup(const BRPresMsg& request, BRFeatMsg&) {
  prefs_.RemoveCurrentTargetFolderInfo(request.serialNum, BACKUP_METHOD_NONE);
  return EndAutoBackup(request.serialNum) ? BRFeatMsg::kDone : BRFeatMsg::kEntryNotChanged;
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
    schedule_.WriteAutoBackupDetails(serialNumber, backup.frequency, false, backup.recentBkpTime);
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
