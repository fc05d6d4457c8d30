/*
 * Fetches the module update of a drive's acceleration in one step, and installs or discards it in
 * a later one. The first step leaves the version manager that did the download and the current
 * count of module updates in members. The second takes them out again, so one download serves one
 * attempt. Both hold the update gate until they return, since those members belong to it. Status
 * queries take no gate.
 */
#include "Dev/Pres/UIMGR/drive_acceleration.h"

#include <algorithm>

#include "Dev/BL/ACCELERATION/acceleration.h"
#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/wipe.h"

namespace {

// Looked up in state_.features like a real number, so it works only while no feature is listed
// under 255.
constexpr unsigned kNoFeature = 255;
constexpr std::chrono::hours kOrdered{1};
constexpr std::chrono::seconds kNotOrdered{10};

}  // namespace

// Fills in the module and the drive that it is for.
bool DriveAcceleration::FindModule(const std::wstring& serialNumber, const std::string& featureCode,
                                   U1_UpdateReqData& request) {
  std::lock_guard lock(state_.listsMutex);
  unsigned number = kNoFeature;
  const auto& drives = state_.drives;
  const auto drive = std::find_if(drives.begin(), drives.end(),
                                  [&](const auto& row) { return row.sn == serialNumber; });
  if (drive != drives.end()) {
    for (const UIM_FuncInfo& feature : drive->funcList) {
      if (feature.info.name != featureCode) continue;
      number = feature.id;
      request.model = tp_strutils::WideToUTF8(drive->mn);
      request.firmwareRevision = tp_strutils::WideToUTF8(drive->fr);
    }
  }
  // One lookup catches three cases: an unknown drive, a drive without this feature, and a number
  // that the system's list lacks.
  const auto feature = state_.features.find(number);
  if (feature == state_.features.end()) {
    TP_LOG_AS("_DownloadVardenUpdate", L"UIMGR", Failure,
              L"Invalid feature load request[" << number << L"]");
    return false;
  }
  number_ = number;
  // The versions come from the system's entry, not the drive's own, which may offer an older one.
  const FuncInfo& module = feature->second.info;
  request.functionName = request.originName = module.name;
  request.currentVersion = module.loVersion;
  request.latestVersion = module.seVersion;
  request.serialNumber = tp_strutils::WideToUTF8(serialNumber);
  return true;
}

bool DriveAcceleration::DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode,
                                             bool isOrdered) {
  const auto turn = Turn(isOrdered);
  if (!turn) return false;
  // Set only once the gate is held. They stay in members so that ReplaceVardenUpdate can repeat
  // the download without being given them again.
  serialNumber_ = tp_strutils::MBToWide(serialNumber);
  featureCode_ = tp_strutils::WideToMB(featureCode);
  return _DownloadVardenUpdate(isOrdered);
}

bool DriveAcceleration::_DownloadVardenUpdate(bool isOrdered) {
  const Waiting waiting(isOrdered ? kOrdered : kNotOrdered);
  // Forgotten first, so that a failure further down leaves no earlier download to install.
  downloadedBy_.reset();
  U1_UpdateReqData request;
  if (!FindModule(serialNumber_, featureCode_, request)) return false;
  const std::shared_ptr<IVM> versions = state_.verMgr.get();
  versions->GetTalveronCurrentVersion(request.talveronVersion);
  V1_UpdateResData answer;
  // Declared after `answer`, so it ends before it and still finds the key, whichever return is
  // taken.
  const WipeAtEnd wipe(answer.packageKey);
  if (!versions->SendU1AndGetV1(request, answer, waiting)) {
    TP_LOG(L"UIMGR", Failure, L"Failed to get further update info");
    return false;
  }
  // Either value ends the attempt. The log shows them one higher: 1 as 2, and 2 as 3.
  if (answer.available == 1 || answer.available == 2) {
    TP_LOG(L"UIMGR", Failure,
           L"Failed to get further update info " << (answer.available == 1 ? 2 : 3));
    return false;
  }
  const std::wstring url = tp_strutils::UTF8ToWide(answer.url);
  if (versions->DownloadFeatureFromServer(url.c_str(), answer.hash.c_str(), waiting) != 1) {
    TP_LOG(L"UIMGR", Failure, L"Module download failed");
    return false;
  }
  // Recorded only after a successful download. TakeDownload compares the count with the one in
  // force then.
  version_ = request.latestVersion;
  downloadedBy_ = versions;
  moduleUpdates_ = state_.moduleUpdates;
  return true;
}

// None: a scan or an update runs, and only what was ordered waits for it.
std::unique_lock<UpdateGate> DriveAcceleration::Turn(bool isOrdered) {
  if (isOrdered) return std::unique_lock(state_.updateGate);
  std::unique_lock turn(state_.updateGate, std::try_to_lock);
  if (!turn) TP_LOG(L"UIMGR", Info, L"A scan or an update is running");
  return turn;
}

// Null: there is nothing to install or discard any more.
std::shared_ptr<IVM> DriveAcceleration::TakeDownload() {
  // Emptied even if the counts differ, so a second call gets null.
  std::shared_ptr<IVM> versions = std::exchange(downloadedBy_, nullptr);
  return moduleUpdates_ == state_.moduleUpdates ? versions : nullptr;
}

bool DriveAcceleration::ReplaceVardenUpdate(bool isOrdered) {
  const auto turn = Turn(isOrdered);
  if (!turn) return false;
  // Must be worked out before TakeDownload, which empties downloadedBy_.
  const bool isGone = downloadedBy_ && moduleUpdates_ != state_.moduleUpdates;
  // Calls the inner method because this one holds the gate already. If fetching fails,
  // downloadedBy_ is null and the install below is reported as failed. While the acceleration is
  // in use nothing is fetched, as it could not be installed anyway.
  if (isGone && isOrdered && !GetVardenStatus().isInUse) _DownloadVardenUpdate(isOrdered);
  const std::shared_ptr<IVM> versions = TakeDownload();
  // Whoever has found it off may have waited for the download since.
  const bool isInUse = GetVardenStatus().isInUse;
  // With a second argument of true the files are discarded, with false they are installed.
  if (versions && isInUse) versions->ChangeFeatureFile(true, true);
  if (!versions || isInUse || versions->ChangeFeatureFile(true, false) != 1) {
    TP_LOG(L"UIMGR", Failure, L"Module install failed");
    return false;
  }
  versions->SetUpdateStatusComplete();
  _RemoveUpdateAvailableFlag(state_, number_, version_);
  return true;
}

bool DriveAcceleration::ForceDeleteVardenUpdate() {
  std::lock_guard gate(state_.updateGate);
  const std::shared_ptr<IVM> versions = TakeDownload();
  // Also false when there was nothing to discard, and the log then speaks of a failure, too.
  const bool discarded = versions && versions->ChangeFeatureFile(true, true) == 1;
  TP_LOG(L"UIMGR", Info,
         L"VARDEN disable fail/cancel - "
             << (discarded ? L"delete downloaded files" : L"failed to delete files"));
  return discarded;
}

void DriveAcceleration::WriteVARDENT3Data(std::string serialNumber, std::string targetVersion,
                                          uint8_t state) {
  if (const std::shared_ptr<IVM> versions = state_.verMgr.get())
    versions->CheckVARDENT3File(std::move(serialNumber), std::move(targetVersion), state);
}

VardenStatusInfo DriveAcceleration::GetVardenStatus() {
  const auto acceleration = LoadAcceleration(L"UIMGR", "_GetVardenStatus");
  const AccelerationStatus status = StatusOf(acceleration.get());
  // Without a loaded acceleration the last field is false, so ReplaceVardenUpdate takes it as not
  // in use.
  return {static_cast<int32_t>(status.state), status.serialNumber, status.error,
          acceleration && acceleration->QueryStatus() == 1};
}
