// The firmware of internal drives, one after another. Whatever happens to one costs it alone.

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/wipe.h"
#include "Dev/Pres/UIMGR/Updates/update_run.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/device_presence.h"
#include "Dev/Pres/UIMGR/perf_monitor.h"
#include "Dev/Pres/UIMGR/update_starts.h"
#include "outside/include/featmodules.h"

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::UTF8ToWide;

namespace {

constexpr char kFunction[] = "UpdateFirmwareThread";

void Report(UIMgrState& state, const Drive& drive, const char* stage) {
  Json::Value report;
  report["STAGE_NUM"] = stage;
  report["DEV_MODEL"] = tp_strutils::WideToUTF8(drive.mn);
  ReportStage(state, "SSDFWUpdateOpr", JsonText(report));
}

// The package; empty on failure.
std::wstring _DownloadFWBinary(const UpdateRun& run, const UpdateAnswer& update) {
  run.SetDetail(FWU_NOT_DOWNLOADED);
  return AtBoundary(L"UIMGR", kFunction, std::wstring(), [&] {
    const std::wstring url = UTF8ToWide(update.url);
    std::wstring package = run.versions->DownloadFirmwareFromServer(url.c_str(), update.hash);
    run.versions->SetUpdateStatusComplete();
    return package;
  });
}

Loaded<IFWUPDATE> FWUPDATELoad() {
  const auto log = [function = __func__](Missing what) {
    if (what == Missing::kObject) return;
    TP_LOG_AS(function, L"UIMGR", Failure,
              (what == Missing::kLibrary ? L"Unable to Load FWUPDATE"
                                         : L"Failed to load FWUPDATE BL entry point"));
  };
  return LoadObject<CreateFirmwareUpdateFunction>("FWUPDATE", "CreateNew_FWUMgr", log);
}

eFWU_Err Write(const UpdateRun& run, unsigned disk, const std::wstring& package,
               const UpdateAnswer& update) {
  const Loaded<IFWUPDATE> updater = FWUPDATELoad();
  if (!updater) return FWU_NO_LIBRARY;
  // What it throws is gone with the library.
  return AtBoundary(L"UIMGR", kFunction, FWU_BAD_PACKAGE, [&] {
    std::vector<unsigned char> key;
    tp_encoder::Base64Decode(key, update.packageKey);
    const WipeAtEnd wipe(key);
    FEATMODULES& modules = *run.state.featModules.get();
    updater->SetZOR(modules.GetStorageManager(), modules.GetDevIndexList());
    updater->SetBL(modules.GetDIM());
    updater->SetCPL(run.state.hostOps);
    return static_cast<eFWU_Err>(updater->DownloadFirmware(disk, package.c_str(),
                                                           update.latestVersion.c_str(), key.data(),
                                                           static_cast<unsigned char>(key.size())));
  });
}

eFWU_Err FetchAndWrite(const UpdateRun& run, const Drive& drive, const UpdateAnswer& update) {
  const std::wstring package = _DownloadFWBinary(run, update);
  if (package.empty()) return FWU_NOT_DOWNLOADED;
  const eFWU_Err result = AtBoundary(L"UIMGR", kFunction, FWU_BAD_PACKAGE, [&] {
    const DriveWrite writing(run.state.driveWrites);
    if (!writing) return FWU_NOT_DOWNLOADED;
    Report(run.state, drive, "SSDFWUpdateOpr_Stage_2_Update_FW");
    return Write(run, drive.index, package, update);
  });
  run.SetDetail(result);
  RemoveUsedFiles(UserDataFolder() / "Firmware_074765C2D2084E449CC555D7C7F2E7F4");
  return result;
}

// `last` is the result of the last drive for which there was something to fetch.
eFWU_Err Update(const UpdateRun& run, unsigned disk, eFWU_Err& last) {
  const std::optional<Drive> drive = run.FindDrive(disk);
  if (!drive || !IsFirmwareOffered(*drive)) {
    run.SetDetail(FWU_NOTHING_TO_DO);
    run.SetT3DataForFWU(disk, FWU_NOTHING_TO_DO);
    return FWU_NOTHING_TO_DO;
  }
  TP_LOG_AS(kFunction, L"UIMGR", Info, L"Firmware update start requested [DISK " << disk << L"]");

  UpdateAnswer update;
  const eFWU_Err answer = AtBoundary(L"UIMGR", kFunction, FWU_NO_ANSWER, [&] {
    Report(run.state, *drive, "SSDFWUpdateOpr_Stage_1_Download_FW");
    const std::string revision = tp_strutils::WideToUTF8(drive->fr);
    return run.Ask(kFunction, *drive, {"FWUP", revision, drive->newFwName}, update);
  });
  if (answer != FWU_DONE) return answer;
  last = FetchAndWrite(run, *drive, update);
  run.SetT3DataForFWU(disk, last);
  // Until the Mac restarts, these tell their old firmware.
  const IDIM& drives = *run.state.featModules.get()->GetDIM();
  if (last == FWU_DONE && drives.GetIntfTypeOfDev(disk) == DIM_NVME) {
    SetUpdated(run.state, disk);
    RemoveOffers(run.state, disk);
  }
  return last;
}

}  // namespace

void UpdateThread::UpdateFirmwareThread(std::list<unsigned> disks) {
  const PerfMonPause pause(perfMonitor_);
  const UpdateRun run(state_);
  std::list<unsigned> results;
  eFWU_Err last{};
  for (const unsigned disk : disks) results.push_back(Update(run, disk, last));
  run.SendFITDataImmediately();
  updates_.OnResult();
  if (const auto report = state_.firmwareUpdateCb) report(results);
  TP_LOG(L"UIMGR", Info, L"Firmware update completed, code: " << last);
}
