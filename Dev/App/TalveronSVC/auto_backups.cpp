/*
 * Decides which drives' backups their users should hear of now. The backup file says what is due,
 * the UI manager's list says what is connected, and `cancelled_` and the timers hold what the user
 * has answered. Both the query for due backups and the reminder go through `AddIfConnected`, so
 * they apply the same tests. `mutex_` guards `before_` and `cancelled_` only and is not held
 * during calls to the UI manager or the timers.
 */
#include "Dev/App/TalveronSVC/auto_backups.h"

#include <algorithm>
#include <utility>

#include "Dev/App/TalveronSVC/service_message.h"
#include "Dev/App/TalveronSVC/svc_common.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";

// Null if there is none. The result points into `drives` and is valid only as long as that list is
// unchanged.
const AdditionalFeatureForOneDrive* Find(const std::vector<AdditionalFeatureForOneDrive>& drives,
                                         const std::string& serialNumber) {
  const std::wstring wide = tp_strutils::UTF8ToWide(serialNumber);
  const auto drive =
      std::find_if(drives.begin(), drives.end(), [&](const auto& one) { return one.sn == wide; });
  return drive == drives.end() ? nullptr : &*drive;
}

}  // namespace

AutoBackups::AutoBackups(ISvcCommon& service, std::function<IUIManager*()> uiManager)
    : service_(service),
      uiManager_(std::move(uiManager)),
      timers_([this](const std::string& serialNumber, const std::string& target) {
        return SendBackupReminderResponse(serialNumber, target);
      }) {}

void AutoBackups::GetDeviceListBeforeRefresh() {
  // The list is fetched before the lock is taken, and the swapped-out one is freed after its
  // release, so other threads wait only for the swap.
  Drives drives = DrivesNow();
  std::lock_guard lock(mutex_);
  before_.swap(drives);
}

AutoBackups::Drives AutoBackups::DrivesNow() const {
  Drives drives;
  if (IUIManager* uiManager = uiManager_()) uiManager->GetAdditionalFeatureList(drives);
  return drives;
}

// Since the last rescan.
bool AutoBackups::HasLeft(const std::string& serialNumber, const Drives& now) const {
  std::lock_guard lock(mutex_);
  // A drive that the last rescan didn't know has not left, it is merely absent, and what its user
  // has said is kept.
  return Find(before_, serialNumber) && !Find(now, serialNumber);
}

bool AutoBackups::IsDeviceConnected(const std::string& serialNumber, unsigned char& mode,
                                    bool skip) {
  const Drives drives = DrivesNow();
  // This is asked before `cancelled_`, so that a refusal ends with the drive's departure.
  // `HasLeft` and `ResetAutoBackupStatus` lock the mutex themselves, so it must not be held here.
  if (HasLeft(serialNumber, drives)) {
    ResetAutoBackupStatus(serialNumber);
    return false;
  }
  {
    std::lock_guard lock(mutex_);
    if (cancelled_.count(serialNumber)) return false;
  }
  const AdditionalFeatureForOneDrive* const drive = Find(drives, serialNumber);
  if (drive == nullptr || drive->isOsDisk) return false;
  // `mode` is set even if a pending reminder then makes the result false.
  mode = drive->riraMode;
  return skip || !timers_.IsRunning(serialNumber);
}

void AutoBackups::AddIfConnected(const std::string& serialNumber, bool skip, Json::Value& result) {
  unsigned char mode = 0;
  if (!IsDeviceConnected(serialNumber, mode, skip)) return;
  Json::Value drive;
  drive["serialNo"] = serialNumber;
  drive["mode"] = mode;
  result.append(drive);
}

Json::Value AutoBackups::GetAutoBackupDueStatus() {
  // Starts as an array, so that the answer is [] and not null when nothing is due.
  Json::Value result = Json::arrayValue;
  for (const auto& [serialNumber, backup] : file_.ReadAutoBackupDetails()) {
    if (backup.isFrequencyReached) AddIfConnected(serialNumber, false, result);
  }
  return result;
}

void AutoBackups::StartBackupReminderTimer(const std::string& serialNumber,
                                           const std::string& target) {
  TP_LOG(kModule, Info, "Starting Backup Reminder of 30 mins for : " << serialNumber);
  timers_.Start(serialNumber, target);
}

void AutoBackups::CancelReminders(const std::string& serialNumber) {
  std::lock_guard lock(mutex_);
  // A pending timer is left alone. When it fires, `IsDeviceConnected` finds the drive here and
  // nothing is sent.
  cancelled_.insert(serialNumber);
}

void AutoBackups::ResetAutoBackupStatus(const std::string& serialNumber) {
  {
    std::lock_guard lock(mutex_);
    cancelled_.erase(serialNumber);
  }
  timers_.Cancel(serialNumber);
}

// On the reminder's own thread. False: an operation runs, whose user is not to be disturbed.
bool AutoBackups::SendBackupReminderResponse(const std::string& serialNumber,
                                             const std::string& target) {
  IUIManager* const uiManager = uiManager_();
  if (uiManager == nullptr || uiManager->CheckOperationInprogress()) return false;
  // True also means that there is nothing left to remind of, here because the drive has no backup
  // details any more.
  if (!file_.ReadAutoBackupDetails().count(serialNumber)) return true;
  Json::Value event;
  AddIfConnected(serialNumber, true, event["result"]);
  // Without a connected drive "result" is still null, which counts as empty.
  if (event["result"].empty()) return true;

  TP_LOG(kModule, Info, "SendBackupReminderResponse : " << serialNumber);
  service_.ReplyOneUI(ServiceMessage("all", "autoBackupDue", event), target, false);
  return true;
}
