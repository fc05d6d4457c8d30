#include "Dev/App/TalveronSVC/handler_backup.h"

#include "Dev/App/TalveronSVC/auto_backups.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"

namespace {

constexpr unsigned kCancelAutoBackup = 8;  // a command of the backup feature

}  // namespace

void HandlerBackup::Handle_CMD_getAutoBackupDueStatus(Request& request) {
  Json::Value answer;
  answer["result"] = request.service.GetAutoBackups().GetAutoBackupDueStatus();
  request.Answer(answer);
}

void HandlerBackup::Handle_CMD_setBackupRemindOrCancelState(Request& request,
                                                            IUIManager& uiManager) {
  AutoBackups& backups = request.service.GetAutoBackups();
  const std::string serialNumber = request.message["serialNo"].asString();
  if (request.message["isReminder"].asBool()) {
    return backups.StartBackupReminderTimer(serialNumber, request.sender);
  }
  backups.CancelReminders(serialNumber);
  // The feature answers the user interface itself.
  Json::Value command;
  command["BR_CMD_TYPE"] = kCancelAutoBackup;
  command["SERIAL_NUM"] = serialNumber;
  command["uiServerName"] = request.sender;
  uiManager.SendP2FMessage(product::FeatureId("BR"), JsonText(command).c_str());
}

void HandlerBackup::Handle_CMD_setAutoBackupReminderOnNoticeClose(Request& request) {
  for (const Json::Value& serialNumber : request.message["serialNoArr"]) {
    request.service.GetAutoBackups().StartBackupReminderTimer(serialNumber.asString(),
                                                              request.sender);
  }
}
