#include "Dev/Pres/UIMGR/update_starts.h"

#include <map>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"

namespace {

// What the stages of a PSID revert mean for others; those that aren't here mean kNone.
const std::map<std::string, PsidRevert> kPsidRevertStates = {
    {"PSIDRevertOpr_Stage_2_RIRA_Download_SArea", PsidRevert::kDownloading},
    {"PSIDRevertOpr_Stage_3_RIRA_Prepare_For_PSID_Revert", PsidRevert::kPreparing},
    {"PSIDRevertOpr_Stage_4_RIRA_Execute_Revert_And_Update_SArea", PsidRevert::kReverting},
    {"PSIDRevertOpr_Stage_4_RIRA_Execute_Recover_Update_SArea", PsidRevert::kReverting},
};

// A portable drive's run may begin with its download.
bool IsFirstStage(const std::string& stage, PsidRevert stateBefore) {
  return stage == "PSIDRevertOpr_Stage_1_Validate_PSID" ||
         (stateBefore == PsidRevert::kNone && stage == "PSIDRevertOpr_Stage_2_RIRA_Download_SArea");
}

constexpr char kDownloadingInstaller[] = "TalveronUpdateOpr_Stage_1_Download_Installer";

PsidRevert PsidRevertState(const std::string& stage) {
  const auto known = kPsidRevertStates.find(stage);
  return known == kPsidRevertStates.end() ? PsidRevert::kNone : known->second;
}

}  // namespace

void UpdateStarts::Start(const char* function, std::string what, std::function<void()> run) {
  AtBoundary(L"UIMGR", function, [&] {
    {
      std::lock_guard lock(askedMutex_);
      if (!asked_.insert(what).second) return;
    }
    queue_.Start([this, function, what = std::move(what), run = std::move(run)] {
      std::lock_guard gate(state_.updateGate);
      running_ = what;
      const Downloads::Scope downloading(downloads_, state_.verMgr.get(), kInstallerDownload);
      AtBoundary(L"UIMGR", function, run);
      OnResult();                      // it may have ended without one
      state_.talveronUpdateState = 0;  // also when the last stage that it told was the download
    });
  });
}

void UpdateStarts::OnResult() {
  std::lock_guard lock(askedMutex_);
  asked_.erase(std::exchange(running_, ""));
}

void UpdateStarts::UpdateTalveron() {
  state_.talveronUpdateCancelled = false;
  Start(__func__, "application", [this] { updateWorker_.UpdateTalveronThread(); });
}

void UpdateStarts::UpdateFirmware(const std::list<unsigned>& disks) {
  std::string what = "firmware";
  for (const unsigned disk : disks) what += " " + std::to_string(disk);
  Start(__func__, what, [this, disks] { updateWorker_.UpdateFirmwareThread(disks); });
}

void UpdateStarts::UpdateRIRA(const unsigned& disk) {
  Start(__func__, "portable drive " + std::to_string(disk),
        [this, disk] { riraUpdate_.UpdateRIRAThread(disk); });
}

void UpdateStarts::UpdateFeature(const std::string& feature) {
  Start(__func__, "module " + feature, [this, feature] {
    ++state_.moduleUpdates;
    updateWorker_.UpdateFeatureThread(feature);
  });
}

void UpdateStarts::OnRequest_SAreaDownload(unsigned char disk, const std::string& psid,
                                           bool reformat, bool recoverRevertUpdate,
                                           const std::string& folder, const std::string& zipPath,
                                           const std::string& hash, const std::string& key) {
  const Downloads::Scope downloading(downloads_, state_.verMgr.get(), kImageDownload);
  AtBoundary(L"UIMGR", __func__, [&] {
    riraUpdate_.OnRequest_SAreaDownload(disk, psid, reformat, recoverRevertUpdate, folder, zipPath,
                                        hash, key);
  });
}

void UpdateStarts::GetTalveronUpdateInfo(bool& available, std::string& next, std::wstring& notice,
                                         bool& alarm, std::string& current) {
  available = false;
  const std::shared_ptr<IVM> versions = state_.verMgr.get();
  if (!versions) return;
  available = versions->IsTalveronUpdateAvailable();
  next = versions->GetTalveronUpdateVersion();
  notice = tp_strutils::UTF8ToWide(versions->GetTalveronUpdateNotice());
  alarm = versions->GetTalveronUpdateAlarm();
  versions->GetTalveronCurrentVersion(current);
}

void UpdateStarts::SetStageUpdateStatus(const std::string& stage, const std::string& operation) {
  if (operation == "PSIDRevertOpr") {
    if (IsFirstStage(stage, state_.psidRevertState)) state_.psidRevertCancelled = false;
    state_.psidRevertState = PsidRevertState(stage);
    if (stage == "PSIDRevertOpr_Stage_5_RIRA_Revert_Completed") riraUpdate_.OnRevertCompleted();
  }
  if (operation != "TalveronUpdateOpr") return;
  const std::optional<Json::Value> told = ParseJson(stage);
  if (!told || !told->isObject()) {
    TP_LOG(L"UIMGR", Failure, L"Failed to parse stage");
    return;
  }
  state_.talveronUpdateState = (*told)["stage"] == Json::Value(kDownloadingInstaller) ? 1 : 0;
}
