// Requests about automatic backups that are due. One row each in commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerBackup {
 public:
  static void Handle_CMD_getAutoBackupDueStatus(Request& request);
  // The user wants to be reminded of a drive's backup later, or to hear no more of it.
  static void Handle_CMD_setBackupRemindOrCancelState(Request& request, IUIManager& uiManager);
  // A notice that is closed comes back, for each of its drives.
  static void Handle_CMD_setAutoBackupReminderOnNoticeClose(Request& request);
};
