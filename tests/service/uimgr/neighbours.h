// The UI manager's object among neighbours that the test plays.

#pragma once

#include <functional>
#include <map>
#include <set>

#include "Dev/Pres/UIMGR/uimgr.h"
#include "tests/support/played_modules.h"
#include "tests/support/played_versions.h"

// What an update worker does when it is started; it is given the run, such as "feature DIS".
inline std::function<void(const std::string& run)> onUpdate = [](const std::string&) {};

// A server that knows drives by their serial numbers.
class PlayedServer : public PlayedVersions {
 public:
  std::vector<AddFeatInfo> basic;
  std::map<std::string, AddFeatsForSSD> drives;
  std::set<std::string> genuine;  // serial numbers of drives that have proved it
  std::vector<bool> retryFlags;
  std::string offeredVersion;

  void GetBasicSpecific(AddFeatsForSSD& record) override { record.feats = basic; }
  void GetModelSpecific(const char* serial, AddFeatsForSSD& record, const char*) override {
    const auto known = drives.find(serial);
    if (known != drives.end()) record = known->second;
  }
  bool CheckAuthenticationFromConfigFile(const char* serial, const char*) override {
    return genuine.count(serial) != 0;
  }
  void SetDownloadRetryFlag(bool retry) override { retryFlags.push_back(retry); }
  bool IsTalveronUpdateAvailable() override { return !offeredVersion.empty(); }
  const char* GetTalveronUpdateVersion() override { return offeredVersion.c_str(); }
  void GetTalveronCurrentVersion(std::string& out) override { out = "8.3.0"; }
};

// A UI manager after its first scan, as far as its neighbours go.
struct Neighbourhood {
  Neighbourhood() {
    manager->state.featModules.Set(Owned<FEATMODULES>(&modules));
    manager->state.verMgr = std::shared_ptr<IVM>(&server, [](IVM*) {});
    manager->messages.StartRelay();
  }

  PlayedModules modules;
  PlayedServer server;
  Owned<UIMgr> manager{new UIMgr};
};
