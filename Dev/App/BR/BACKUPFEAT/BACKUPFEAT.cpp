/*
 * Turns each incoming command into a call of one handler and the handler's outcome into an answer
 * string. The constructor hands the table of handlers to the base class and gives the scheduler a
 * callback for drives that are due. The scheduler's thread starts later, in InjectHOSTOPSObjToBL,
 * once there is somebody to hear of them.
 */
#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<BACKUPFEAT>(out, kModule);
}

BACKUPFEAT::BACKUPFEAT()
    : Feature(kModule, CommandTable()),
      scheduler_([this](const BKPScheduler::Drives& due) { OnAutoBackupDueCallback(due); }) {}

// Whatever a handler doesn't expect is a failure of its command.
BACKUPFEAT::Commands BACKUPFEAT::CommandTable() {
  using Command = BRPresMsg;
  using Answer = BRFeatMsg;
  const struct {
    Command::Command command;
    Answer::eVOZ2PResp_Type answer;
    Error (BACKUPFEAT::*handle)(const BRPresMsg& request, BRFeatMsg& answer);
  } rows[] = {
      {Command::BR_CMD_DISK_INFO, Answer::BR_RESP_DISK_INFO, &BACKUPFEAT::GetBRDiskInfo},
      {Command::BR_CMD_FOLDER_INFO, Answer::BR_RESP_FOLDER_INFO, &BACKUPFEAT::GetBKPFolderInfo},
      {Command::BR_CMD_NO_BACKUP, Answer::BR_RESP_NO_BACKUP, &BACKUPFEAT::ApplyNoBackup},
      {Command::BR_CMD_BACKUP, Answer::BR_RESP_BACKUP, &BACKUPFEAT::DoBackup},
      {Command::BR_CMD_BACKUP_SCHEDULE, Answer::BR_RESP_BACKUP_SCHEDULE, &BACKUPFEAT::DoBackup},
      {Command::BR_CMD_AUTO_BACKUP, Answer::BR_RESP_AUTO_BACKUP_REQUESTED,
       &BACKUPFEAT::DoAutoBackup},
      {Command::BR_CMD_SETTINGS, Answer::BR_RESP_SETTINGS_APPLIED,
       &BACKUPFEAT::ApplyBkpSettingsChangeInPref},
      {Command::BR_CMD_STOP, Answer::BR_RESP_STOP_REQUESTED, &BACKUPFEAT::RequestStop},
      {Command::BR_CMD_RESTORE_LIST, Answer::BR_RESP_RESTORE_LIST, &BACKUPFEAT::GetRestoreList},
      {Command::BR_CMD_RESTORE, Answer::BR_RESP_RESTORE_STARTED, &BACKUPFEAT::DoRestore},
      {Command::BR_CMD_VOL_BOOKMARK, Answer::BR_RESP_VOL_BOOKMARK, &BACKUPFEAT::GetVolBookmark},
      {Command::BR_CMD_BACKUP_PREF, Answer::BR_RESP_BACKUP_PREF, &BACKUPFEAT::GetBackupPref},
  };
  // This handler makes its whole answer itself, so it is entered directly and not wrapped like the
  // rows below.
  Commands commands = {
      {Command::BR_CMD_AUTO_BACKUP_CANCEL, &BACKUPFEAT::RequestPrefUpdateForAutoBkpCancel}};
  for (const auto& row : rows) {
    // The row is copied into the function, since `rows` is gone when CommandTable returns.
    // BR_CMD_STOP, for example, calls RequestStop and answers with BR_RESP_STOP_REQUESTED.
    commands[row.command] = [row](BACKUPFEAT& feature, const BRPresMsg& request) {
      BRFeatMsg answer(row.answer);
      answer.errType = AtBoundary(kModule, "ProcessBRCmd", BRFeatMsg::kFailed,
                                  [&] { return (feature.*row.handle)(request, answer); });
      // Returned after a failure, too: errType tells of it, beside whatever the handler had filled
      // in.
      return answer.ToStr();
    };
  }
  return commands;
}

// From here on somebody hears of drives that are due.
void BACKUPFEAT::InjectHOSTOPSObjToBL() {
  // Comes first, so that the thread finds these schedules when it starts.
  EnterLostSchedules();
  scheduler_.StartThread();
}
