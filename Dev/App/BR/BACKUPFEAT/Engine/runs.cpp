#include "Dev/App/BR/BACKUPFEAT/Engine/runs.h"

#include <memory>
#include <utility>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_restore.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_backup.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/Foun/boundary.h"

using Error = BRFeatMsg::Error;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

// Whether the run didn't come to its end: the user or the state of a drive has ended it.
bool WasEnded(Error error) { return error != BRFeatMsg::kDone && error != BRFeatMsg::kFailed; }

// A run that was ended says why under a type of its own.
void PushResult(IRunFeature& feature, BRFeatMsg answer, Error error, unsigned diskIndex) {
  if (WasEnded(error)) answer.respType = BRFeatMsg::BR_RESP_STOPPED;
  answer.errType = error;
  // Stays empty when the drive has gone.
  AtBoundary(kModule, "SetBasicDeviceInfo",
             [&] { feature.SetBasicDeviceInfo(diskIndex, answer.targetDiskInfo); });
  feature.Push(answer, true);
}

class BackupRun {
 public:
  BackupRun(IRunFeature& feature, const BackupOrder& order, std::atomic<bool>& stop)
      : feature_(feature),
        order_(order),
        progress_(stop, [&](const BRFeatMsg& answer) { feature.Push(answer, false); }),
        answer_(order.respType) {}

  void Run();

 private:
  Error BackUp();
  Error CopyTo(VolumeBackup& volume, const BRCommon::BACKUP_PREF& pref);
  void NoteSuccess();

  IRunFeature& feature_;
  const BackupOrder& order_;
  const bool isAutomatic_ = order_.respType == BRFeatMsg::BR_RESP_AUTO_BACKUP;
  RunProgress progress_;
  BRFeatMsg answer_;
  bool isAnnounced_ = false, isCopying_ = false;
};

void BackupRun::Run() {
  const Error error = AtBoundary(kModule, "PerformBackupThread", BRFeatMsg::kFailed, [&] {
    const Error result = BackUp();
    if (result != BRFeatMsg::kDone) return result;
    NoteSuccess();
    return progress_.leftOutFiles() == 0 ? BRFeatMsg::kDone : BRFeatMsg::kFailed;
  });
  feature_.BackupEnded(order_.serialNumber);
  PushResult(feature_, answer_, error, order_.diskIndex);
  // An automatic backup that is ended while it copies says so for the volume, and for itself.
  const bool saysItTwice = isAutomatic_ && isCopying_ && WasEnded(error);
  if (saysItTwice) PushResult(feature_, answer_, error, order_.diskIndex);
}

// One volume that can't take its backup doesn't keep the others from theirs.
Error BackupRun::BackUp() {
  if (progress_.IsEnded()) return progress_.Reason();
  if (order_.prefs.empty()) return BRFeatMsg::kFailed;
  answer_.backupPref = order_.prefs.front();

  // All files are found before the first is copied: progress is that of the whole run.
  std::vector<std::pair<std::unique_ptr<VolumeBackup>, Error>> volumes;
  for (const BRCommon::BACKUP_PREF& pref : order_.prefs) {
    auto volume =
        std::make_unique<VolumeBackup>(feature_.Platform(), order_.serialNumber, progress_);
    const Error error = volume->Find(pref.backupInfo, order_.seen);
    if (error == BRFeatMsg::kNoSpaceLeft) progress_.End(error);
    volumes.emplace_back(std::move(volume), error);
  }
  std::vector<Error> failures;
  for (size_t i = 0; i < volumes.size(); ++i) {
    auto& [volume, error] = volumes[i];
    if (error == BRFeatMsg::kDone) error = CopyTo(*volume, order_.prefs[i]);
    if (progress_.IsEnded()) return progress_.Reason();
    if (error != BRFeatMsg::kDone) failures.push_back(error);
    volume.reset();
  }
  progress_.FileLeftOut(failures.size());
  return failures.size() < volumes.size() ? BRFeatMsg::kDone : failures.front();
}

Error BackupRun::CopyTo(VolumeBackup& volume, const BRCommon::BACKUP_PREF& pref) {
  if (progress_.IsEnded()) return progress_.Reason();
  answer_.backupPref = pref;
  if (isAutomatic_ && !std::exchange(isAnnounced_, true)) {
    feature_.Push(BRFeatMsg(BRFeatMsg::BR_RESP_AUTO_BACKUP_STARTED), true);
  }
  isCopying_ = true;
  const Error error = volume.Copy();
  isCopying_ = progress_.IsEnded();
  return error;
}

// Until then the drive is as due as it was before. A file that is left out doesn't keep it due: it
// may never be copied.
void BackupRun::NoteSuccess() {
  const auto backup = BRPrefMgr().UpdateRecentBkpTime(order_.serialNumber, true);
  if (!backup) {
    TP_LOG_AS("PerformBackupThread", kModule, Failure,
              "Failed to update recent backup time for auto backup");
  }
  const bool isNoted =
      backup && (!order_.isScheduled || feature_.ScheduleNextBackup(order_.serialNumber, *backup));
  if (!isNoted || !order_.isChoiceStored) progress_.FileLeftOut();
  answer_.backupPref.recentBkpTime = backup ? backup->recentBkpTime : 0;
  progress_.Finish();
}

}  // namespace

void RunBackup(IRunFeature& feature, const BackupOrder& order, std::atomic<bool>& stop) {
  BackupRun(feature, order, stop).Run();
}

void RunRestore(IRunFeature& feature, const RestoreOrder& order, std::atomic<bool>& stop) {
  RunProgress progress(stop, [&](const BRFeatMsg& answer) { feature.Push(answer, false); });
  const auto restore = [&]() -> Error {
    if (progress.IsEnded()) return progress.Reason();
    RestoreMgr list(feature.Platform(), stop);
    list.RemoveLeftBehind();
    std::vector<BRCommon::RESTORE_INFO> offered;
    if (!feature.MakeRestoreList(order.diskIndex, order.restoreDiskIndex, list, offered)) {
      return progress.IsEnded() ? progress.Reason() : BRFeatMsg::kFailed;
    }
    return RestoreFolders(feature.Platform(), progress, order, offered, list);
  };
  const Error error = AtBoundary(kModule, "PerformRestoreThread", BRFeatMsg::kFailed, restore);
  if (error == BRFeatMsg::kDone) progress.Finish();
  PushResult(feature, BRFeatMsg(BRFeatMsg::BR_RESP_RESTORE_RESULT), error, order.restoreDiskIndex);
}
