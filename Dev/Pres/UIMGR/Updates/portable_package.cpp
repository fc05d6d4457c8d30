#include "Dev/Pres/UIMGR/Updates/portable_package.h"

#include <cerrno>
#include <cstdio>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/wipe.h"
#include "outside/include/featmodules.h"

namespace fs = ghc::filesystem;

fs::path WorkingFolder() { return UserDataFolder() / "B0ED1BB6-0C9B-467B-AA1A-D27AE44DCEBA"; }

bool TakeKeyFromHash(UpdateAnswer& update) {
  std::string both = update.hash;
  const WipeAtEnd wipe(both);
  Wipe(update.hash);
  Wipe(update.packageKey);
  const size_t end = both.find('_');
  update.hash = both.substr(0, end);
  if (end == both.npos) return false;
  update.packageKey = both.substr(end + 1, both.find('_', end + 1) - end - 1);
  return !update.packageKey.empty();
}

UpdateRun::Wanted SecureArea(const AdditionalFeatureForOneDrive& drive, const std::string& offer) {
  char version[9];
  std::snprintf(version, sizeof version, "%08x", drive.sAreaVersion);
  return {"SAREA", version, offer};
}

Loaded<IPORTUPDATE> LoadRiraUpdateManager(UIMgrState& state) {
  constexpr char kFunction[] = "LoadRiraUpdateManager";
  auto manager = LoadObject<CreatePortUpdateFunction>(
      "PORTUPDATE", "CreateNew_RIRAUpdateManager", [&](Missing what) {
        const std::string error = std::to_string(errno);
        TP_LOG_AS(kFunction, L"UIMGR", Failure,
                  (what == Missing::kLibrary   ? "Failed to load module, ret: " + error
                   : what == Missing::kFactory ? "Failed to get entry point, err: " + error
                                               : "Failed to create object"));
      });
  if (!manager) return {};
  const bool isReady = AtBoundary(L"UIMGR", kFunction, false, [&] {
    if (manager->Init() != 1) return false;
    FEATMODULES& modules = *state.featModules.get();
    manager->SetZOR(modules.GetStorageManager(), modules.GetDevIndexList());
    manager->SetCPL(state.hostOps);
    return true;
  });
  if (isReady) return manager;
  TP_LOG(L"UIMGR", Failure, L"Failed to initialize the object");
  return {};
}
