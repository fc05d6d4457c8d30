// Full scans and short scans. Those for the worker's thread have begun when the one before ended.

#include "Dev/App/DIS/DIAGFEAT/diag_feat.h"
#include "Dev/App/DIS/DIAGFEAT/findings.h"
#include "Dev/App/DIS/DIAGFEAT/history.h"
#include "Dev/App/DIS/DIAGFEAT/log.h"
#include "Dev/App/DIS/DIAGFEAT/volumes.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/texts.h"

namespace {

// Into how many blocks a scan divides what it looks at.
constexpr unsigned kBlocks = 885;

}  // namespace

FeatureAnswer DIAGFEAT::StartFullScan(const DISPresMsg& command) {
  // Serves kResumeFullScan too, which differs only in this flag.
  const bool fromStart = command.cmdType == DISPresMsg::kFullScan;
  TP_LOG(kModule, Info,
         L"Full scan " << (fromStart ? L"start" : L"resume") << L" requested [DISK "
                       << command.diskIndex << L"]");
  const auto scan = NewOperation(command, DISFeatMsg::kFullScanEnded, DISFeatMsg::kFullScan);
  if (!scan) return FeatureAnswer::kRefused;
  scan->canPause = true;
  scan->fromStart = fromStart;
  return Start(scan, &DIAGFEAT::_ReadScanThread);
}

void DIAGFEAT::_ReadScanThread(Operation& scan) {
  const auto drive = Record(scan.disk);
  // Once a scan has begun anew, nobody goes on where an older one was paused.
  uint64_t& resumeLba = resumeLbas_[scan.disk];
  // A scan paused at LBA 5000 leaves 5000 here, and a resumed one begins with it. A new scan sets
  // 0, and as this is a reference, the old place is gone even if the new scan is stopped.
  if (scan.fromStart) resumeLba = 0;
  scan.SetReadScanRange(drive ? drive->GetMaxLBA() : 0, resumeLba);

  const int result = manager_->ExecReadScan(scan, kBlocks);
  // Other results leave the place alone: it is 0 after a new scan, or that of the last pause after
  // a resumed one, which can then be resumed from there again.
  if (result == DIS_PAUSED) resumeLba = scan.GetStartLBA();
  // Has to be done before the work returns, because the last message is sent after that and a user
  // may then ask for the findings.
  SetExecuted(scan.disk, &Executed::readScan, result);
  std::vector<DIS_ExecResult> errors;
  manager_->GetReadScanErrStatus(scan.disk, errors);
  Conclude(scan, result, !errors.empty());
}

FeatureAnswer DIAGFEAT::StartShortScan(const DISPresMsg& command) {
  TP_LOG(kModule, Info, L"Short scan requested [DISK " << command.diskIndex << L"]");
  const auto scan = NewOperation(command, DISFeatMsg::kShortScanEnded, DISFeatMsg::kShortScan);
  // If the operation was refused, neither the drive nor its record is asked for.
  const auto drive = scan && NamesDrive(command) ? Record(command.diskIndex) : nullptr;
  if (!drive) return FeatureAnswer::kRefused;
  // Answers the command with the message that would have ended the scan, now holding the reason.
  // Nothing was started, so no other message follows.
  const auto cannotStart = [&](DISFeatMsg::eError why) {
    scan->last.errType = why;
    return scan->last.ToStr();
  };

  const auto disk = Make<ICPLDisk>(*host_->GetCPLManager());
  if (!disk) {
    TP_LOG(kModule, Failure,
           L"Instance of object creation failed, error code:" << GetTalErrorCode(111));
    return cannotStart(DISFeatMsg::kFoundErrors);
  }
  // The last argument is false while an earlier operation, though told to end, still works with
  // this drive.
  const UsableVolumes volumes =
      FindVolume(*disk, drive->GetVolumeInfoList(), !operations_.IsAtWork(command.diskIndex));
  if (volumes.chosen.empty()) {
    TP_LOG(kModule, Info,
           (volumes.areThere ? L"No enough space in disk" : L"No supported volumes found"));
    return cannotStart(volumes.areThere ? DISFeatMsg::kNoSpace : DISFeatMsg::kNoVolume);
  }
  scan->volume = volumes.chosen;
  return Start(scan, &DIAGFEAT::_IntegrityCheckThread);
}

void DIAGFEAT::_IntegrityCheckThread(Operation& scan) {
  std::unique_ptr<TestFile>& file = testFiles_[scan.disk];
  // Destroys the old file object before the new one is made. The assignment alone would do so only
  // afterwards, with both there for a while.
  file.reset();
  file = MakeTestFile(scan);
  if (!file) {
    scan.last.errType = DISFeatMsg::kFailed;
    return;
  }
  int result = manager_->WriteFileAndCheck(scan, kBlocks, file->path());
  // Reads back only what was written to the end. If writing was paused, stopped or failed, that
  // result is the scan's result.
  if (result == DIS_COMPLETED) result = manager_->ReadFileAndCheck(scan, kBlocks, file->path());

  SetExecuted(scan.disk, &Executed::integrityCheck, result);
  std::vector<DIS_ExecResult> errors;
  manager_->GetIntegrityCheckErrStatus(scan.disk, errors);
  file->LetGo();
  if (errors.empty()) file.reset();  // else the recovery needs it
  Conclude(scan, result, !errors.empty());
}

// Null, and logged, when it can't be made. Since the command another drive's volume may have got
// the name.
std::unique_ptr<TestFile> DIAGFEAT::MakeTestFile(const Operation& scan) const {
  const auto disk = Make<ICPLDisk>(*host_->GetCPLManager());
  const auto drive = WholeDrive::At(*host_, scan.disk, WholeDrive::kAlsoTheSystems);
  const auto number = drive ? drive->DiskNumber() : std::nullopt;
  // A missing disk object, drive or number, or a volume that isn't on that drive, leaves the
  // folder empty, so that one test below covers them all.
  const std::string folder =
      disk && number && HasVolume(*disk, *number, scan.volume)
          ? disk->GetMountPointFromVolString(tp_strutils::WideToMB(scan.volume))
          : "";
  if (folder.empty()) {
    TP_LOG(kModule, Failure, L"Failed to find the volume, error code:" << GetTalErrorCode(113));
    return nullptr;
  }
  auto file = TestFile::Make(folder);
  if (!file) {
    TP_LOG(kModule, Failure,
           L"Failed to create handle " << scan.disk << L", error code:" << GetTalErrorCode(115));
  }
  return file;
}

FeatureAnswer DIAGFEAT::StartRecovery(const DISPresMsg& command) {
  const bool isFull = command.cmdType == DISPresMsg::kRecoverFullScan;
  TP_LOG(kModule, Info,
         (isFull ? L"Full" : L"Short")
             << L" scan recover start requested [DISK " << command.diskIndex << L"]");
  const auto recovery =
      isFull ? NewOperation(command, DISFeatMsg::kFullScanRecovered, DISFeatMsg::kFullScan)
             : NewOperation(command, DISFeatMsg::kShortScanRecovered, DISFeatMsg::kShortScan);
  if (!recovery || !NamesDrive(command)) return FeatureAnswer::kRefused;
  // The answer that Start returns is dropped: the command gets none now, and the last message
  // tells the outcome.
  Start(recovery, isFull ? &DIAGFEAT::_RecoverReadScanErr : &DIAGFEAT::_RecoverIntegrityCheckErr);
  return FeatureAnswer::kNoneNow;
}

namespace {

// Up to three attempts, until all is cured.
DISFeatMsg::eError Recover(const Operation& recovery, const std::function<int()>& attempt) {
  // Stands if the recovery is stopped before its first attempt, which is then told as kFailed.
  int result = DIS_FAILED;
  for (int tries = 0; tries < 3 && result != DIS_COMPLETED && !recovery.IsStopped(); ++tries) {
    result = attempt();
  }
  if (result == DIS_COMPLETED) return DISFeatMsg::kDone;
  // Three times DIS_NOT_CURED gives kFoundErrors. The same result with a stop after the first
  // attempt gives kFailed, as not all attempts were made. A last attempt that completes gives
  // kDone even if a stop came meanwhile.
  const bool isEnded = result == DIS_NOT_CURED && !recovery.IsStopped();
  return isEnded ? DISFeatMsg::kFoundErrors : DISFeatMsg::kFailed;
}

}  // namespace

void DIAGFEAT::_RecoverReadScanErr(Operation& recovery) {
  recovery.last.errType = Recover(recovery, [&] { return manager_->RecovReadScanErr(recovery); });
  std::vector<DIS_ExecResult> errors;
  // The blocks are read before RemoveRecoveredErr below, so that the message can still name the
  // cured ones. Those that failed are told as kNotCured.
  manager_->GetReadScanErrStatus(recovery.disk, errors);
  recovery.last.errors = ToMessage(errors, DISFeatMsg::kNotCured);
  manager_->RemoveRecoveredErr(recovery.disk, true);
  TP_LOG(kModule, Info, L"Full scan recover completed");
}

void DIAGFEAT::_RecoverIntegrityCheckErr(Operation& recovery) {
  std::unique_ptr<TestFile>& file = testFiles_[recovery.disk];
  recovery.last.errType = Recover(recovery, [&] {
    // Without a file from an earlier short scan each attempt fails without a call to the manager,
    // and the outcome is kFailed.
    return file ? manager_->RecovIntegrityCheckErr(recovery, kBlocks, file->path()) : DIS_FAILED;
  });
  // After a failure or a stop the file stays for another recovery. After kDone or kFoundErrors it
  // is given up.
  if (recovery.last.errType != DISFeatMsg::kFailed) file.reset();
  std::vector<DIS_ExecResult> errors;
  manager_->GetIntegrityCheckErrStatus(recovery.disk, errors);
  // Unlike after a full scan, a block that wasn't cured is told as damaged, the default of
  // ToMessage.
  recovery.last.errors = ToMessage(errors);
  manager_->RemoveRecoveredErr(recovery.disk, false);
  TP_LOG(kModule, Info, L"Short scan recover completed");
}

void DIAGFEAT::Conclude(Operation& scan, int result, bool hasFoundErrors) {
  const bool isShort = scan.scan == DISFeatMsg::kShortScan;
  const wchar_t* const name = isShort ? L"Short scan" : L"Full scan";
  switch (result) {
    case DIS_COMPLETED:
      // Only a completed scan enters the history, with or without errors found; a paused one does
      // so once it is resumed and completes.
      NoteInHistory(scan.disk);
      scan.last.errType = hasFoundErrors ? DISFeatMsg::kFoundErrors : DISFeatMsg::kDone;
      TP_LOG(
          kModule, Info,
          name << L" completed " << (hasFoundErrors ? L"but found some error" : L"successfully"));
      break;
    case DIS_PAUSED:
      scan.last.errType = DISFeatMsg::kPaused;
      TP_LOG(kModule, Info, name << L" paused");
      break;
    case DIS_STOPPED:
      scan.last.errType = DISFeatMsg::kStopped;
      TP_LOG(kModule, Info, name << L" stopped");
      break;
    default:
      scan.last.errType = DISFeatMsg::kFailed;
      TP_LOG(kModule, Failure,
             name << L" failed" << (isShort ? ", error code:" + GetTalErrorCode(120) : ""));
  }
}

// A missing record and a failed update end in the same log line. The scan's own result doesn't
// change.
void DIAGFEAT::NoteInHistory(unsigned disk) const {
  const auto drive = Record(disk);
  if (drive && UpdateLastRunHistory(*drive)) return;
  TP_LOG(kModule, Failure, L"Failed to log, error code:" << GetTalErrorCode(112));
}

void DIAGFEAT::SetExecuted(unsigned disk, bool Executed::*scan, int result) {
  const std::lock_guard lock(mutex_);
  // Set anew after each scan: one that fails or is stopped clears the flag of an earlier success,
  // and TellFindings then leaves out its findings. The lock is needed because that method reads on
  // the command thread.
  executed_[disk].*scan = result == DIS_COMPLETED || result == DIS_PAUSED;
}
