// Commands that start and end backups and restores, and the list from which folders are restored.

#include <algorithm>
#include <cerrno>

#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/BL/DRIVEINFO/manager.h"

// Checks the order, prepares the target, stores the choice and hands the order to `runs_`.
// `answer.respType` tells which command this is, so it must keep its value until the order is
// built.
BRFeatMsg::Error BACKUPFEAT::DoBackup(const BRPresMsg& request, BRFeatMsg& answer) {
  const std::optional<std::string> serialNumber = SerialNumber(request.diskIndex);
  if (!serialNumber) {
    return answer.respType == BRFeatMsg::BR_RESP_BACKUP ? BRFeatMsg::kBackupOffline
                                                        : BRFeatMsg::kScheduleOffline;
  }
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  Pref pref = request.backupPref;
  std::vector<PATH_INFO>& folders = pref.backupInfo.backupFolderInfo.srcFolderList;
  // An empty list also passes this test, since all_of is true for it.
  const bool areWhole = std::all_of(folders.begin(), folders.end(), [](const PATH_INFO& folder) {
    return IsWholePath(folder.path);
  });
  PATH_INFO& volume = pref.backupInfo.targetVolInfo;
  // FindVolume may rewrite the path and GUID of `volume`, which lies inside `pref`, so the steps
  // below use the volume as it is attached now.
  if (!areWhole || !FindVolume(*disk, request.diskIndex, volume)) return BRFeatMsg::kFailed;
  std::optional<BackupTarget> target = FindTarget(*disk, volume);
  if (!target) return BRFeatMsg::kFailed;
  if (!MakeBackupRoot(*target)) {
    TP_LOG(kModule, Failure, "Failed to create orvenda backup directory, error: " << errno);
    return BRFeatMsg::kFailed;
  }
  volume.path = target->device;
  volume.volGuid = target->volumeGuid;
  UpdateSourceVolumeGUID(*disk, pref.backupInfo.backupFolderInfo);
  // Now, not when the run's turn comes: the user may have chosen anew by then.
  const bool isBeside = IsBesideSchedule(request, *serialNumber);
  // AddsToSchedule may add folders the user doesn't see to this copy. They are stored, while the
  // run gets `pref` with the ordered folders only.
  Pref choice = pref;
  // Also true when nothing had to be stored: an order beside the schedule that lacks some of the
  // chosen folders is for this once, and StoreOrdered is skipped. False means that storing failed.
  const bool isStored =
      (isBeside && !AddsToSchedule(*disk, *serialNumber, choice)) ||
      StoreOrdered(*serialNumber, choice, answer.respType == BRFeatMsg::BR_RESP_BACKUP);
  // Asked after storing, since HasAllOfSchedule reads the stored preferences back.
  const bool isScheduled = !isBeside || HasAllOfSchedule(*disk, *serialNumber, pref);
  Pref known;
  prefs_.GetBackupPref(*serialNumber, "", known);
  pref.recentBkpTime = known.recentBkpTime;

  if (isScheduled) ResetAutoBackupStatusInSVC(*serialNumber);
  runs_.Start(BackupOrder{
      answer.respType, request.diskIndex, *serialNumber, {pref}, isStored, isScheduled});
  answer.respType = BRFeatMsg::BR_RESP_BACKUP_STARTED;
  return BRFeatMsg::kDone;
}

// Puts all chosen volumes of the drive into one order. A missing drive gives kAutoBackupOffline, a
// drive with nothing chosen kFailed.
BRFeatMsg::Error BACKUPFEAT::DoAutoBackup(const BRPresMsg& request, BRFeatMsg&) {
  Drive drive;
  if (!SetBasicDeviceInfo(request.diskIndex, drive)) return BRFeatMsg::kAutoBackupOffline;
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  // Also those that can take none now: the run says what it has left out.
  const std::vector<Pref> prefs = ChosenVolumes(*disk, drive.serialNum);
  if (prefs.empty()) return BRFeatMsg::kFailed;
  runs_.Start(
      BackupOrder{BRFeatMsg::BR_RESP_AUTO_BACKUP, request.diskIndex, drive.serialNum, prefs});
  return BRFeatMsg::kDone;
}

BRFeatMsg::Error BACKUPFEAT::GetRestoreList(const BRPresMsg& request, BRFeatMsg& answer) {
  // An earlier RequestStop may have left this set, and RestoreMgr is handed it.
  stopsMeasuring_ = false;
  RestoreMgr restore(Platform(), stopsMeasuring_);
  const bool isMade =
      MakeRestoreList(request.diskIndex, request.restoreDiskIndex, restore, answer.restoreInfoList);
  if (!isMade) return BRFeatMsg::kFailed;
  answer.restoreModFileInfo = restore.GetModifiedFiles();
  return BRFeatMsg::kDone;
}

// `diskIndex` is the drive with the backups, `restoreDiskIndex` the one to restore to. When this
// returns false, `folders` may already be partly filled.
bool BACKUPFEAT::MakeRestoreList(unsigned diskIndex, unsigned restoreDiskIndex, RestoreMgr& restore,
                                 std::vector<BRCommon::RESTORE_INFO>& folders) {
  Drive backups, restored;
  // An unread volume list has to fail here; it could otherwise pass for a drive without backups,
  // which counts as success below.
  if (!SetBasicDeviceInfo(diskIndex, backups) || !backups.areVolumesRead) return false;
  if (!SetBasicDeviceInfo(restoreDiskIndex, restored)) return false;
  for (const std::string& volume : restore.GetVolumeGUIDs(backups.volInfoList)) {
    const auto onVolume = restore.FoldersOn(backups.serialNum, volume);
    folders.insert(folders.end(), onVolume.begin(), onVolume.end());
  }
  if (folders.empty()) return true;

  std::set<std::string> otherVolumes;
  for (const unsigned other : OtherDrives({diskIndex, restoreDiskIndex})) {
    Drive drive;
    if (!SetBasicDeviceInfo(other, drive)) return false;
    for (const std::string& device : drive.Devices()) otherVolumes.insert(device);
  }
  return restore.ValidateAndGetRestoreInformation(folders, backups, restored, otherVolumes);
}

// The drive with the backups is the one on which the listed copies lie. Its number may be another
// one since the list was made.
BRFeatMsg::Error BACKUPFEAT::DoRestore(const BRPresMsg& request, BRFeatMsg&) {
  // Stays empty if nothing is listed or the volume isn't found; the search then falls back on the
  // requested drive number. The first entry is enough, as MakeRestoreList takes all copies from
  // one drive.
  std::string device;
  if (!request.restoreInfoList.empty()) {
    const PATH_INFO& copies = request.restoreInfoList.front().targetPathInfo;
    DiskObject(Platform())->GetBSDName(copies.volGuid, device);
  }
  const std::vector<unsigned> drives = host_->GetDIM()->GetArrangedDiskIndex();
  const auto backups = std::find_if(drives.begin(), drives.end(), [&](unsigned diskIndex) {
    return device.empty() ? DriveNumber(diskIndex) == request.phyDriveNumber
                          : HasVolume(diskIndex, device);
  });
  if (backups == drives.end() || !DriveNumber(request.restoreDiskIndex)) {
    return BRFeatMsg::kRestoreOffline;
  }
  runs_.Start(RestoreOrder{*backups, request.restoreDiskIndex, request.restoreInfoList,
                           request.restoreModFileInfo});
  return BRFeatMsg::kDone;
}

// Ends runs and measuring alike. The flag stays set until the next measuring request or
// GetRestoreList clears it.
BRFeatMsg::Error BACKUPFEAT::RequestStop(const BRPresMsg&, BRFeatMsg&) {
  runs_.Stop();
  stopsMeasuring_ = true;
  return BRFeatMsg::kDone;
}
