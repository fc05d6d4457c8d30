#include "Dev/Pres/UIMGR/Updates/update_run.h"

#include <algorithm>

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Pres/UIMGR/device_presence.h"
#include "outside/include/featmodules.h"

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::UTF8ToWide;
using tp_strutils::WideToUTF8;

std::optional<Drive> UpdateRun::FindDrive(unsigned disk) const {
  std::lock_guard lock(state.listsMutex);
  const std::vector<Drive>& drives = state.drives;
  const auto found = std::find_if(drives.begin(), drives.end(),
                                  [&](const Drive& drive) { return drive.index == disk; });
  if (found == drives.end()) return {};
  return *found;
}

eFWU_Err UpdateRun::Ask(const char* caller, const Drive& drive, const Wanted& update,
                        UpdateAnswer& answer, bool needsKey) const {
  const auto failure = [&](eFWU_Err result, const char* which) {
    TP_LOG_AS(caller, L"UIMGR", Failure, L"Failed to get further update info" << which);
    return result;
  };
  U1_UpdateReqData request{"",
                           update.function,
                           update.function,
                           WideToUTF8(drive.mn),
                           WideToUTF8(drive.fr),
                           update.current,
                           update.latest,
                           WideToUTF8(drive.sn)};
  if (versions) versions->GetTalveronCurrentVersion(request.talveronVersion);
  if (!versions || !versions->SendU1AndGetV1(request, answer)) return failure(FWU_NO_ANSWER, "");
  if (needsKey && answer.packageKey.empty()) return failure(FWU_NO_ANSWER, "");
  if (answer.available == 1) return failure(FWU_UNAVAILABLE, " 2");
  if (answer.available == 2) return failure(FWU_UNAVAILABLE_2, " 3");
  return FWU_DONE;
}

void UpdateRun::SetDetail(unsigned code) const {
  if (!versions) return;
  versions->SetDetailErrorCode(static_cast<char>(versions->GetBaseErrorCodeOthers() + code));
}

void UpdateRun::SetT3DataForFWU(unsigned disk, eFWU_Err result) const {
  if (!versions) return;
  AtBoundary(L"UIMGR", __func__, [&] {
    const Drive drive = FindDrive(disk).value_or(Drive());
    const std::wstring target = UTF8ToWide(drive.newFwName);
    if (result != FWU_DONE)
      return SendT3({drive.sn, drive.fr, target, L"FWUP", kFirmwareUpdated}, result);
    const Owned<ISICommon> health(state.featModules.get()->GetDIM()->GetNewSmartInfo_Common(disk));
    versions->CreateFWUpdateT3File(WideToUTF8(drive.sn), drive.newFwName,
                                   health ? health->GetPOC() : 0);
  });
}

void UpdateRun::SendT3(_T3DataSet report, unsigned result) const {
  if (!versions) return;
  if (result != 1) {
    // 0 is the success of another thread's download. The server would take it for ours.
    const unsigned own = versions->GetBaseErrorCodeOthers() + result;
    const int detail = versions->GetDetailErrorCode();
    report.resultDetail = static_cast<int8_t>(detail == 0 ? own : detail);
  }
  versions->SetResultInfo(report);
  versions->SendT3();
}

void UpdateRun::SendFITDataImmediately() const {
  AtBoundary(L"UIMGR", __func__, [&] {
    IFITC* telemetry = state.fitCtrl.get();
    if (telemetry == nullptr) return;
    telemetry->SendFITImmediately();
    TP_LOG_AS("SendFITDataImmediately", L"UIMGR", Info, L"FIT Sent Immediately.");
  });
}

bool IsFirmwareOffered(const Drive& drive) {
  return std::any_of(drive.funcList.begin(), drive.funcList.end(),
                     [](const UIM_FuncInfo& feature) { return feature.info.name == "FWUP"; });
}

void RemoveOffers(UIMgrState& state, unsigned disk) {
  const Owned<IDIComm> record(state.featModules.get()->GetDIM()->GetNewDiskInfo_Common(disk));
  if (!record) return;
  const bool isUpdated = IsUpdated(state, disk);
  std::lock_guard lock(state.listsMutex);
  for (Drive& drive : state.drives) {
    if (drive.index != disk) continue;
    drive.phyNumber = record->GetPhysicalDriveNumber();
    drive.fr = tp_strutils::UTF8ToWide(record->GetFWRevision());
    drive.bbVersion = record->GetBBVersion();
    drive.sAreaVersion = record->GetSAreaVersion();
    drive.isUpdated = isUpdated;
    if (isUpdated) drive.newFwName.clear();
    const auto isFirmware = [](const UIM_FuncInfo& feature) { return feature.info.name == "FWUP"; };
    auto& features = drive.funcList;
    features.erase(std::remove_if(features.begin(), features.end(), isFirmware), features.end());
    for (UIM_FuncInfo& feature : features) {
      if (feature.info.name == "BB" || feature.info.name == "SAREA")
        feature.info.updateAvail = false;
    }
  }
}

void ReportStage(UIMgrState& state, const std::string& operation, const std::string& stage) {
  if (const auto report = state.oprStageProgressCb) report(operation, stage);
}
