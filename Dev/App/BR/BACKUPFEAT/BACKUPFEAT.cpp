#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<BACKUPFEAT>(out, kModule);
}

BACKUPFEAT::BACKUPFEAT()
    : Feature(
          kModule,
          {{BRPresMsg::BR_CMD_DISK_INFO,
            Answer(BRFeatMsg::BR_RESP_DISK_INFO, &BACKUPFEAT::GetBRDiskInfo)},
           {BRPresMsg::BR_CMD_FOLDER_INFO,
            Answer(BRFeatMsg::BR_RESP_FOLDER_INFO, &BACKUPFEAT::GetBKPFolderInfo)},
           {BRPresMsg::BR_CMD_NO_BACKUP,
            Answer(BRFeatMsg::BR_RESP_NO_BACKUP, &BACKUPFEAT::ApplyNoBackup)},
           {BRPresMsg::BR_CMD_BACKUP, Answer(BRFeatMsg::BR_RESP_BACKUP, &BACKUPFEAT::DoBackup)},
           {BRPresMsg::BR_CMD_BACKUP_SCHEDULE,
            Answer(BRFeatMsg::BR_RESP_BACKUP_SCHEDULE, &BACKUPFEAT::DoBackup)},
           {BRPresMsg::BR_CMD_AUTO_BACKUP,
            Answer(BRFeatMsg::BR_RESP_AUTO_BACKUP_REQUESTED, &BACKUPFEAT::DoAutoBackup)},
           {BRPresMsg::BR_CMD_SETTINGS,
            Answer(BRFeatMsg::BR_RESP_SETTINGS_APPLIED, &BACKUPFEAT::ApplyBkpSettingsChangeInPref)},
           {BRPresMsg::BR_CMD_AUTO_BACKUP_CANCEL, &BACKUPFEAT::RequestPrefUpdateForAutoBkpCancel},
           {BRPresMsg::BR_CMD_STOP,
            Answer(BRFeatMsg::BR_RESP_STOP_REQUESTED, &BACKUPFEAT::RequestStop)},
           {BRPresMsg::BR_CMD_RESTORE_LIST,
            Answer(BRFeatMsg::BR_RESP_RESTORE_LIST, &BACKUPFEAT::GetRestoreList)},
           {BRPresMsg::BR_CMD_RESTORE,
            Answer(BRFeatMsg::BR_RESP_RESTORE_STARTED, &BACKUPFEAT::DoRestore)},
           {BRPresMsg::BR_CMD_VOL_BOOKMARK,
            Answer(BRFeatMsg::BR_RESP_VOL_BOOKMARK, &BACKUPFEAT::GetVolBookmark)},
           {BRPresMsg::BR_CMD_BACKUP_PREF,
            Answer(BRFeatMsg::BR_RESP_BACKUP_PREF, &BACKUPFEAT::GetBackupPref)}}),
      scheduler_([this](const BKPScheduler::Drives& due) { OnAutoBackupDueCallback(due); }) {}

BACKUPFEAT::Commands::mapped_type BACKUPFEAT::Answer(BRFeatMsg::eVOZ2PResp_Type type,
                                                     Handler handler) {
  return [type, handler](BACKUPFEAT& feature, const BRPresMsg& request) {
    BRFeatMsg answer(type);
    answer.errType = AtBoundary(kModule, "ProcessBRCmd", BRFeatMsg::kFailed,
                                [&] { return (feature.*handler)(request, answer); });
    return answer.ToStr();
  };
}

// From here on somebody hears of drives that are due.
void BACKUPFEAT::InjectHOSTOPSObjToBL() { scheduler_.StartThread(); }
