// Automatic backups that are due, as their users hear of them.
//
// A user who is told can have a drive's backup brought to mind again half an hour later, or not at
// all. Neither is stored: after a restart of the service each drive that is due is due again.
// Any thread may call.

#pragma once

#include <json/json.h>

#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "Dev/App/TalveronSVC/reminder_timers.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

class ISvcCommon;

class AutoBackups {
 public:
  // `uiManager` gives null as long as there is none; no drive is connected then.
  AutoBackups(ISvcCommon& service, std::function<IUIManager*()> uiManager);

  // Remembers which drives there are. Before each rescan.
  void GetDeviceListBeforeRefresh();

  // Whether the drive is there and its user wants to hear of its backup; `mode` is its `riraMode`
  // then. One with a pending reminder only counts with `skip`. For a drive that has left since the
  // last rescan, all that its user has said is forgotten.
  bool IsDeviceConnected(const std::string& serialNumber, unsigned char& mode, bool skip);
  // Adds a drive to the "result" of an event: {"serialNo":...,"mode":...}. One that is not
  // connected is left out.
  void AddIfConnected(const std::string& serialNumber, bool skip, Json::Value& result);
  // The drives whose backups are due, in that form.
  Json::Value GetAutoBackupDueStatus();

  // Half an hour from now, and not while an operation runs, the port `target` is reminded. A
  // pending reminder of the drive is replaced.
  void StartBackupReminderTimer(const std::string& serialNumber, const std::string& target);
  // The user hears no more of this drive.
  void CancelReminders(const std::string& serialNumber);
  // Its backup has been made: all that its user has said is forgotten.
  void ResetAutoBackupStatus(const std::string& serialNumber);

  // Ends all reminders; there are none afterwards. Before the UI manager goes.
  void End() { timers_.End(); }

 private:
  using Drives = std::vector<AdditionalFeatureForOneDrive>;

  Drives DrivesNow() const;
  bool HasLeft(const std::string& serialNumber, const Drives& now) const;
  bool SendBackupReminderResponse(const std::string& serialNumber, const std::string& target);

  ISvcCommon& service_;
  const std::function<IUIManager*()> uiManager_;
  const BackupInfoFile file_{L"TalSVC"};

  mutable std::mutex mutex_;
  Drives before_;                    // the last rescan
  std::set<std::string> cancelled_;  // drives of which the user doesn't want to hear

  ReminderTimers timers_;
};
