// The UI manager's object among neighbours that the test plays.

#pragma once

#include <functional>
#include <map>
#include <set>

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "tests/support/played_modules.h"
#include "tests/support/played_versions.h"

// What an update worker does when it is started; it is given the run, such as "feature DIS".
inline std::function<void(const std::string& run)> onUpdate = [](const std::string&) {};

// What the initialisation makes and loads; null: there is none.
inline PlayedModules* madeModules = nullptr;
inline PlayedVersions* loadedVersions = nullptr;

// Writes down its commands with those of the feature modules, such as "telemetry UpdateSMART".
class PlayedTelemetry : public IFITC {
 public:
  explicit PlayedTelemetry(PlayedModules& notes) : notes_(notes) {}

  void Init(INotifyUIM*) override {}
  void SetMessageHandler(MsgHandler*) override { Note("SetMessageHandler"); }
  bool RequestUnloadComponents() override { return false; }
  bool SetTimerEvent() override { return Note("SetTimerEvent"); }
  bool SendFITImmediately() override { return Note("SendFITImmediately"); }
  bool SendDataToServer(unsigned disk) override {
    return Note("SendDataToServer " + std::to_string(disk));
  }
  bool StartFITThread() override { return Note("StartFITThread"); }
  bool PrepareUninstallMessage() override { return Note("PrepareUninstallMessage"); }
  bool UpdateSMART() override { return Note("UpdateSMART"); }
  void GetFeatureUsage() override { Note("GetFeatureUsage"); }
  void SetFeatureUsage(std::string&& usage) override { Note("SetFeatureUsage " + usage); }
  void IncrementBannerClickCount() override { Note("IncrementBannerClickCount"); }
  void UpdateRIRAAllDiskInfoFile() override { Note("UpdateRIRAAllDiskInfoFile"); }
  void FITPauseSending() override { Note("FITPauseSending"); }
  void FITResumeSending() override { Note("FITResumeSending"); }

 private:
  bool Note(const std::string& command) {
    notes_.Note("telemetry", command);
    return true;
  }

  PlayedModules& notes_;
};

// A server that knows drives by their serial numbers.
class PlayedServer : public PlayedVersions {
 public:
  std::vector<AddFeatInfo> basic;
  std::map<std::string, AddFeatsForSSD> drives;
  std::set<std::string> genuine;  // serial numbers of drives that have proved it
  std::vector<bool> retryFlags;
  std::vector<GivenUp> givenUp;
  std::string offeredVersion;

  void GetBasicSpecific(AddFeatsForSSD& record) override { record.feats = basic; }
  void GetModelSpecific(const char* serial, AddFeatsForSSD& record, const char*) override {
    const auto known = drives.find(serial);
    if (known != drives.end()) record = known->second;
  }
  bool CheckAuthenticationFromConfigFile(const char* serial, const char*) override {
    return genuine.count(serial) != 0;
  }
  void SetDownloadRetryFlag(bool retry, GivenUp download) override {
    retryFlags.push_back(retry);
    if (!retry) givenUp.push_back(download);
  }
  bool IsTalveronUpdateAvailable() override { return !offeredVersion.empty(); }
  const char* GetTalveronUpdateVersion() override { return offeredVersion.c_str(); }
  void GetTalveronCurrentVersion(std::string& out) override { out = "8.3.0"; }
};

// A UI manager after its first scan, as far as its neighbours go.
struct Neighbourhood {
  Neighbourhood() {
    manager->state.featModules.Set(Owned<FEATMODULES>(&modules));
    manager->state.verMgr.Set(std::shared_ptr<IVM>(&server, [](IVM*) {}));
    manager->messages.StartRelay();
    manager->state.fitCtrl.Set(std::make_shared<PlayedTelemetry>(modules));
  }

  PlayedModules modules;
  PlayedServer server;
  Owned<UIMgr> manager{new UIMgr};
};
