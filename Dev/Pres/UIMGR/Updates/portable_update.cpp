// The update of a portable drive: its firmware, that of its bridge, its secure area, each if there
// is one. Then the drive leaves the bus and comes back with them.

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Pres/UIMGR/Updates/portable_package.h"
#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/device_presence.h"
#include "Dev/Pres/UIMGR/update_starts.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/include/featmodules.h"

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::WideToUTF8;

namespace {

constexpr char kFunction[] = "UpdateRIRAThread";

struct Step {
  const char* function;  // that its log records name
  const char *downloading, *writing;
  int (IPORTUPDATE::*write)(unsigned char, const std::wstring&, const std::wstring&,
                            const std::string&);
  bool hasKeyInHash;
  const char *notWritten, *failed;  // in the log
};

constexpr Step kFirmware = {"UpdateRIRAThread_FW",
                            "PSSDFWUpdateOpr_Stage_1_Download_FW",
                            "PSSDFWUpdateOpr_Stage_2_Update_FW",
                            &IPORTUPDATE::DownloadFirmware,
                            false,
                            "Failed to download the firmware, ret: ",
                            "Failed to update FW"};
constexpr Step kBridge = {"UpdateRIRAThread_BB",
                          "PSSDFWUpdateOpr_Stage_3_Download_BBFW",
                          "PSSDFWUpdateOpr_Stage_4_Update_BBFW",
                          &IPORTUPDATE::DownloadBridgeFirmware,
                          true,
                          "Failed to download the bridge firmware, ret: ",
                          "Failed to update BB"};
constexpr Step kSecureArea = {"UpdateRIRAThread_SArea",
                              "PSSDFWUpdateOpr_Stage_5_Download_SArea",
                              "PSSDFWUpdateOpr_Stage_6_Update_SArea",
                              &IPORTUPDATE::DownloadSArea,
                              true,
                              "Failed to download the SArea, ret: ",
                              "Failed to update SArea"};

struct Planned {
  const Step& step;
  UpdateRun::Wanted wanted;
};

class PortableUpdate {
 public:
  PortableUpdate(const UpdateRun& run, WorkingFolderUse& folder, const Drive& drive)
      : run_(run), folder_(folder), drive_(drive) {}

  eFWU_Err Run(const std::vector<Planned>& plan) const {
    if (plan.empty()) return FWU_NOTHING_TO_DO;
    run_.state.totalUpdateCount = static_cast<int>(plan.size());
    for (const auto& [step, wanted] : plan) {
      ++run_.state.currentUpdateCount;
      const eFWU_Err result = Take(step, wanted);
      if (result == FWU_DONE) continue;
      TP_LOG_AS(kFunction, L"UIMGR", Failure, step.failed);
      return result;
    }
    return Relink();
  }

 private:
  void Report(const char* stage) const {
    Json::Value report;
    report["STAGE_NUM"] = stage;
    report["TOTAL_UPDATE"] = run_.state.totalUpdateCount.load();
    report["UPDATE_COUNT"] = run_.state.currentUpdateCount.load();
    ReportStage(run_.state, "PSSDFWUpdateOpr", JsonText(report));
  }

  eFWU_Err Take(const Step& step, const UpdateRun::Wanted& wanted) const {
    UpdateAnswer update;
    const eFWU_Err answer = AtBoundary(L"UIMGR", step.function, FWU_NO_ANSWER, [&] {
      Report(step.downloading);
      return run_.Ask(step.function, drive_, wanted, update, !step.hasKeyInHash);
    });
    if (answer != FWU_DONE) return answer;
    if (step.hasKeyInHash && !TakeKeyFromHash(update)) {
      TP_LOG_AS(step.function, L"UIMGR", Failure, L"Failed to get further update info 4");
      return FWU_NO_KEY;
    }
    return FetchAndWrite(step, update);
  }

  eFWU_Err FetchAndWrite(const Step& step, const UpdateAnswer& update) const {
    run_.SetDetail(FWU_NOT_DOWNLOADED);
    const std::unique_lock turn(folder_.turn, std::try_to_lock);
    if (!turn || folder_.imageWaits || run_.state.psidRevertState != PsidRevert::kNone) {
      TP_LOG_AS(step.function, L"UIMGR", Failure, L"A PSID revert is in progress");
      return FWU_NOT_DOWNLOADED;
    }
    RemoveUsedFiles(WorkingFolder());  // what a killed run has left could stand in the way
    std::wstring folder, package;
    eFWU_Err result = FWU_NOT_DOWNLOADED;
    if (Fetch(step, update, folder, package)) {
      result = AtBoundary(L"UIMGR", step.function, FWU_FILE_FAILED, [&] {
        const DriveWrite writing(run_.state.driveWrites);
        if (!writing) return FWU_NOT_DOWNLOADED;
        Report(step.writing);
        return Write(step, folder, package, update.packageKey);
      });
    }
    if (!RemoveUsedFiles(WorkingFolder()))
      TP_LOG_AS(step.function, L"UIMGR", Failure, L"Failed to remove files");
    return result;
  }

  bool Fetch(const Step& step, const UpdateAnswer& update, std::wstring& folder,
             std::wstring& package) const {
    const bool fetched = AtBoundary(L"UIMGR", step.function, false, [&] {
      return run_.versions->DownloadPortableImageFromServer(
                 tp_strutils::UTF8ToWide(update.url).c_str(), update.hash, folder, package) == 1;
    });
    if (!fetched) TP_LOG_AS(step.function, L"UIMGR", Failure, L"Failed to download the image");
    return fetched;
  }

  eFWU_Err Write(const Step& step, const std::wstring& folder, const std::wstring& package,
                 const std::string& key) const {
    const Loaded<IPORTUPDATE> updater = LoadRiraUpdateManager(run_.state);
    if (!updater) {
      TP_LOG_AS(step.function, L"UIMGR", Failure, L"Failed to load library");
      return FWU_NO_LIBRARY;
    }
    return AtBoundary(L"UIMGR", step.function, FWU_FILE_FAILED, [&] {
      const int result = (updater.get()->*step.write)(static_cast<unsigned char>(drive_.index),
                                                      folder, package, key);
      if (result == 1) return FWU_DONE;
      TP_LOG_AS(step.function, L"UIMGR", Failure, step.notWritten << result);
      return FWU_FILE_FAILED;
    });
  }

  // A drive that doesn't leave the bus has its update all the same.
  eFWU_Err Relink() const {
    const Loaded<IPORTUPDATE> updater = LoadRiraUpdateManager(run_.state);
    if (!updater) {
      TP_LOG_AS(kFunction, L"UIMGR", Failure, L"Failed to load library");
      return FWU_NO_LIBRARY;
    }
    // Not later: it may come back with another one.
    SetUpdated(run_.state, drive_.index);
    const DriveWrite writing(run_.state.driveWrites);  // nothing new begins: it may be refused
    const int result = AtBoundary(L"UIMGR", kFunction, 0, [&] {
      return updater->Relink(static_cast<unsigned char>(drive_.index));
    });
    const bool isBack = run_.state.featModules.get()->GetDevIndexList()->IsThere(drive_.index);
    if (result != 1 || !isBack) TP_LOG_AS(kFunction, L"UIMGR", Failure, L"Failed relink");
    TP_LOG_AS(kFunction, L"UIMGR", Info, L"RIRA update completed");
    return FWU_DONE;
  }

  const UpdateRun& run_;
  WorkingFolderUse& folder_;
  const Drive& drive_;
};

}  // namespace

void RIRAUpdate::UpdateRIRAThread(unsigned disk) {
  TP_LOG(L"UIMGR", Info, L"RIRA update start requested [DISK " << disk << L"]");
  state_.totalUpdateCount = 0;
  state_.currentUpdateCount = 0;
  const UpdateRun run(state_);
  const eFWU_Err result = AtBoundary(L"UIMGR", kFunction, FWU_NO_ANSWER, [&] {
    const Drive drive = run.FindDrive(disk).value_or(Drive());
    std::vector<Planned> plan;
    std::string offer;
    if (CheckRIRAUpdatable_FW(drive))
      plan.push_back({kFirmware, {"FWUP", WideToUTF8(drive.fr), drive.newFwName}});
    if (CheckRIRAUpdatable_BB(drive, offer))
      plan.push_back({kBridge, {"BB", drive.bbVersion, offer}});
    if (CheckRIRAUpdatable_SArea(drive, offer))
      plan.push_back({kSecureArea, SecureArea(drive, offer)});
    return PortableUpdate(run, folder_, drive).Run(plan);
  });

  if (result != FWU_DONE && result != FWU_NOT_DOWNLOADED) run.SetDetail(result);
  run.SetT3DataForFWU(disk, result);
  if (result == FWU_DONE) {
    RemoveOffers(state_, disk);
    run.SendFITDataImmediately();
  }
  std::list<unsigned> results = {result};
  updates_.OnResult();
  if (const auto report = state_.firmwareUpdateCb) report(results);
}

void RIRAUpdate::SendFITDataImmediately() { UpdateRun(state_).SendFITDataImmediately(); }
