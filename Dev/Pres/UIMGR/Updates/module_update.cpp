// The update of a feature's module, while the other features go on.

#include <algorithm>

#include "Dev/Foun/boundary.h"
#include "Dev/Pres/UIMGR/Updates/update_run.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/drive_acceleration.h"
#include "Dev/Pres/UIMGR/perf_monitor.h"
#include "Dev/Pres/UIMGR/update_starts.h"
#include "mac/clock.h"
#include "outside/include/featmodules.h"

using namespace std::chrono_literals;
using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::UTF8ToWide;

namespace {

constexpr char kFunction[] = "UpdateFeatureThread";

enum Result : unsigned {
  kNothingToFetch = 0,
  kUpdated = 1,
  kNoSuchFeature = 4,
  kNotUnloaded = 7,
  kNotDownloaded = 8,
  kNotInstalled = 9,
};

// The drive acceleration has no plug-in that could be unloaded. It works until it is switched off.
bool IsInUse(const FuncInfo& module) {
  return module.name == "VARDEN" && DriveAcceleration::GetVardenStatus().isInUse;
}

// The plug-in is away, so that its files can be replaced. What is meant for it waits until it is
// back: no download may come in between.
class ModuleAway {
 public:
  ModuleAway(FEATMODULES& modules, const UIM_FuncInfo& feature)
      : modules_(modules),
        feature_(feature),
        unloaded_(!IsInUse(feature.info) && modules.UnloadModule(feature.id) == 1) {}
  ~ModuleAway() {
    constexpr int kLoaded = 1, kIsThere = 6;
    AtBoundary(L"UIMGR", kFunction, [this] {
      const int result = modules_.LoadModule(feature_.id, feature_.featFileName.c_str());
      if (result != kLoaded && result != kIsThere)
        TP_LOG_AS(kFunction, L"UIMGR", Failure, L"Module load failed");
    });
  }
  ModuleAway(const ModuleAway&) = delete;
  ModuleAway& operator=(const ModuleAway&) = delete;

  explicit operator bool() const { return unloaded_; }

 private:
  FEATMODULES& modules_;
  const UIM_FuncInfo& feature_;
  const bool unloaded_;
};

// The same for the storage layer, which may come with it.
class StorageAway {
 public:
  explicit StorageAway(FEATMODULES& modules) : modules_(modules) {
    if (modules_.UnloadZOR() != 1)
      TP_LOG_AS(kFunction, L"UIMGR", Progress, L"Failed to unload ZOR component");
  }
  ~StorageAway() {
    AtBoundary(L"UIMGR", kFunction, [this] {
      if (modules_.RefreshZOR() != 1)
        TP_LOG_AS(kFunction, L"UIMGR", Failure, L"ZOR refresh failed");
    });
  }
  StorageAway(const StorageAway&) = delete;
  StorageAway& operator=(const StorageAway&) = delete;

 private:
  FEATMODULES& modules_;
};

// The first drive that gets the update, and its entry for the feature.
bool FindOffer(UIMgrState& state, const std::string& name, Drive& drive, UIM_FuncInfo& feature) {
  std::lock_guard lock(state.listsMutex);
  for (const Drive& candidate : state.drives) {
    for (const UIM_FuncInfo& entry : candidate.funcList) {
      if (entry.info.name != name || !entry.info.updateAvail) continue;
      drive = candidate;
      feature = entry;
      return true;
    }
  }
  return false;
}

// The system's own entry in place of the drive's.
bool FindFeature(UIMgrState& state, UIM_FuncInfo& feature) {
  std::lock_guard lock(state.listsMutex);
  const FeatureMap& features = state.features;
  const auto found = features.find(feature.id);
  if (found == features.end()) return false;
  feature = found->second;
  return true;
}

unsigned Replace(const UpdateRun& run, PerfMonitor& perfMonitor, const Drive& drive,
                 const UIM_FuncInfo& feature) {
  const auto failure = [](Result result, const char* text) {
    TP_LOG_AS(kFunction, L"UIMGR", Failure, text);
    return result;
  };
  const FuncInfo& module = feature.info;
  FEATMODULES& modules = *run.state.featModules.get();
  UpdateAnswer answer;
  if (run.Ask(kFunction, drive, {module.name, module.loVersion, module.seVersion}, answer) !=
      FWU_DONE)
    return kNothingToFetch;
  const std::wstring url = UTF8ToWide(answer.url);
  if (run.versions->DownloadFeatureFromServer(url.c_str(), answer.hash.c_str()) != 1)
    return failure(kNotDownloaded, "Module download failed");

  std::optional<PerfMonPause> pause;  // ends when the module is back
  const ModuleAway away(modules, feature);
  if (!away) {
    run.SetDetail(kNotUnloaded);
    return failure(kNotUnloaded, "Module unload failed");
  }

  if (module.name != "HOME") pause.emplace(perfMonitor);  // the dashboard couldn't answer
  const StorageAway storage(modules);
  if (run.versions->ChangeFeatureFile(true, false) != 1)
    return failure(kNotInstalled, "Module update failed");
  run.versions->SetUpdateStatusComplete();
  mac::Sleep(1000ms);
  _RemoveUpdateAvailableFlag(run.state, feature.id, module.seVersion);
  return kUpdated;
}

bool Update(const UpdateRun& run, PerfMonitor& perfMonitor, const std::string& name) {
  Drive drive;
  UIM_FuncInfo feature;
  if (!FindOffer(run.state, name, drive, feature))
    TP_LOG_AS(kFunction, L"UIMGR", Failure, L"No update available");

  unsigned result = kNoSuchFeature;
  if (FindFeature(run.state, feature)) {
    result = Replace(run, perfMonitor, drive, feature);
    if (result == kNothingToFetch) return false;
  } else {
    TP_LOG_AS(kFunction, L"UIMGR", Failure, L"Invalid feature load request[" << feature.id << L"]");
    run.SetDetail(kNoSuchFeature);
  }
  TP_LOG_AS(kFunction, L"UIMGR", Info, L"Feature update completed, result code: " << result);
  run.SendT3({drive.sn, drive.fr, UTF8ToWide(feature.info.seVersion), UTF8ToWide(feature.info.name),
              kModuleUpdated},
             result);
  return result == kUpdated;
}

}  // namespace

void UpdateThread::UpdateFeatureThread(const std::string& feature) {
  const bool done = AtBoundary(L"UIMGR", kFunction, false,
                               [&] { return Update(UpdateRun(state_), perfMonitor_, feature); });
  updates_.OnResult();
  if (const auto report = state_.featureUpdateCb) report(done, feature);
}
