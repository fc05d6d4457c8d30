// The files of a volume: what can be cleaned up, and how much there is of which kind.

#include <algorithm>

#include "Dev/App/DD/DRIVEFEAT/drive_feat.h"
#include "Dev/BL/DRIVEINFO/claims.h"

namespace {

uint32_t _GetDDErr(uint32_t result) { return result <= DRIVELOGIC_OTHER ? result : 0; }

uint32_t _GetDDClassifyType(uint32_t type) { return std::min(type, 4u); }

DDFeatMsg::CLEAN_HANDLE_INFO HandlerOf(const CLEAN_HANDLE_INFO& found) {
  DDFeatMsg::CLEAN_HANDLE_INFO handler;
  handler.defaultName = found.defaultName;
  handler.displayName = found.displayName;
  handler.description = found.description;
  handler.bytesUsed = found.bytesUsed;
  handler.priority = found.priority;
  handler.isSelected = found.state;
  handler.hasSettings = found.viewButton;
  for (const VolumeBytes& one : found.volumes) handler.volumes.push_back({one.volume, one.bytes});
  return handler;
}

}  // namespace

std::vector<CLASSIFY_INFO> TotalsOf(const std::vector<CLASSIFY_DETAILS_INFO>& details) {
  std::vector<CLASSIFY_INFO> totals;
  for (const CLASSIFY_DETAILS_INFO& one : details) {
    totals.push_back({_GetDDClassifyType(one.type), one.size, one.files});
  }
  return totals;
}

// ---- Clean-up ----

FeatureAnswer DRIVEFEAT::_GetScanCleanHandleInfo(DDPresMsg& request) {
  if (!logic_) return FeatureAnswer::kRefused;
  DDFeatMsg answer(DDFeatMsg::kCleanUpList);
  answer.volume = request.volume;

  std::vector<CLEAN_HANDLE_INFO> handlers;
  uint32_t result = logic_->InitCleanHandlers(request.volume);
  if (result != DRIVELOGIC_DONE) {
    TP_LOG(kModule, Failure, "Disk Clean Handler Initilization Failed.");
  } else if ((result = logic_->ScanCleanHandlers(handlers)) != DRIVELOGIC_DONE) {
    TP_LOG(kModule, Failure, "Disk Clean Handler Scanning Failed.");
  } else {
    for (const CLEAN_HANDLE_INFO& one : handlers) answer.AddCleanHandleInfo(HandlerOf(one));
  }
  answer.errType = _GetDDErr(result);
  return answer.ToStr();
}

FeatureAnswer DRIVEFEAT::_ExecutePurgeCleanHandleInfo(DDPresMsg& request) {
  if (!logic_) return FeatureAnswer::kRefused;
  std::vector<CLEAN_SELECTION> selection;
  for (const DDPresMsg::CLEAN_SEL_INFO& one : request.selection) {
    selection.push_back({one.defaultName, one.isSelected});
  }
  std::vector<VolumeBytes> freed;
  const uint32_t result = logic_->PurgeCleanHandlers(selection, freed);
  logic_->DeactivateCleanHandlers();  // the same command again would delete what nobody has seen
  if (result != DRIVELOGIC_DONE) TP_LOG(kModule, Failure, "Disk Clean Handler Purge Failed.");

  // Something may have been freed all the same.
  DDFeatMsg answer(DDFeatMsg::kCleanedUp, _GetDDErr(result));
  for (const VolumeBytes& one : freed) {
    answer.gainedSpace += one.bytes;
    UpdateFreeSpace(request.diskIndex, one);
  }
  return answer.ToStr();
}

// The drive's record knows the new free space without another scan.
void DRIVEFEAT::UpdateFreeSpace(uint8_t drive, const VolumeBytes& freed) {
  constexpr char kFunction[] = "_ExecutePurgeCleanHandleInfo";
  IDIM* drives = host_->GetDIM();
  if (drives == nullptr || freed.bytes == 0) {
    TP_LOG_AS(kFunction, kModule, Failure, "Failed to get disk object [" << unsigned{drive} << "]");
    return;
  }
  const DriveClaim claim(*drives, drive);
  if (!claim) {
    TP_LOG_AS(kFunction, kModule, Failure,
              "Failed to claim disk no update[" << unsigned{drive} << "]");
    return;
  }
  claim->UpdateCleanupInfoTargetVolume(tp_strutils::UTF8ToWide(freed.volume), freed.bytes);
}

// This platform's handlers have no settings.
FeatureAnswer DRIVEFEAT::_ShowCleanHandleSettings(DDPresMsg&) {
  TP_LOG(kModule, Failure, "Disk Clean Handler ShowProperties Failed.");
  return DDFeatMsg(DDFeatMsg::kCleanUpSettings, 1).ToStr();
}

// ---- Classification ----

FeatureAnswer DRIVEFEAT::_StartFilesClassifyScan(DDPresMsg& request) {
  if (!logic_) return FeatureAnswer::kRefused;
  logic_->StartClassifyScan(request.volume, request.usedSpace, request.totalSpace);
  DDFeatMsg answer(DDFeatMsg::kClassificationStarted);
  answer.volume = request.volume;
  return answer.ToStr();
}

void DRIVEFEAT::_UpdateClassifyScanResult(const CLASSIFY_SCAN_RESULT& result) {
  if (result.result != DRIVELOGIC_DONE) TP_LOG(kModule, Failure, "Classify Scan Failed.");
  DDFeatMsg message(DDFeatMsg::kClassified, _GetDDErr(static_cast<uint32_t>(result.result)));
  message.volume = result.path;
  message.classification = {result.files,     result.folders,           result.totalSpace,
                            result.usedSpace, TotalsOf(result.details), result.path};
  Notify(message.ToStr());
}

FeatureAnswer DRIVEFEAT::_ClearFilesClassifyScanResults(DDPresMsg&) {
  if (!logic_) return FeatureAnswer::kRefused;
  logic_->ClearClassifyScanResults();
  return {DDFeatMsg(DDFeatMsg::kClassificationForgotten).ToStr(), false};
}
