// A plug-in's host, played by the test: it hears what the plug-in pushes, and counts its marks in
// the feature policy.

#pragma once

#include <atomic>
#include <mutex>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "outside/include/feature_plugin.h"
#include "tests/support/played_drives.h"

// Connects a feature to a test: one object hands it the common objects and also acts as its
// policy. `Wire` comes first; from then on, what the feature pushes goes into a static list under
// a mutex, and `Heard` takes it out. The test steers the policy through `allows` and reads the
// balance of starts and stops from `marks`.
class PlayedHost : public IFeatCommonObjs, public IFEATPOLICY {
 public:
  struct Message {
    std::string feature, json;
    bool visible;

    bool operator==(const Message& other) const {
      return feature == other.feature && json == other.json && visible == other.visible;
    }
    friend std::ostream& operator<<(std::ostream& out, const Message& message) {
      return out << message.json << " of " << message.feature
                 << (message.visible ? ", visible" : "");
    }
  };

  // Before its first command. Only one host hears.
  void Wire(IFeatCommonObj& feature) {
    // Drops what an earlier host has left in the shared list.
    Heard();
    feature.SetFeatCommObj(this);
    // Captures nothing, and so reaches the messages through static members.
    feature.RegisterCallBack([](const char* id, const char* json, bool visible) {
      const std::lock_guard lock(s_mutex);
      s_heard.push_back({id, json, visible});
    });
    feature.InjectHOSTOPSObjToBL();
  }
  // Since it was last asked.
  std::vector<Message> Heard() {
    const std::lock_guard lock(s_mutex);
    return std::exchange(s_heard, {});
  }

  IFEATPOLICY* GetFeatPolicy() override { return this; }
  IDIM* GetDIM() override { return &drives; }
  ISIM* GetSIM() override { return nullptr; }
  ISILManager* GetZORManager() override { return nullptr; }
  ISILDevIndexList* GetDevIndexList() override { return &devices_; }
  const ICPLManager* GetCPLManager() override { return nullptr; }
  IMutex* GetScanLock() override { return &scanLock_; }

  // Starts count up and stops down: two starts and one stop leave 1.
  void SetFeatureStatus(const char*, bool running) override { marks += running ? 1 : -1; }
  bool CheckToFeatureBehavior(const char*) override { return allows; }
  bool SendDecisionToFeat() override { return true; }
  // Does nothing, since the test owns this object.
  void Release() override {}

  bool allows = true;
  std::atomic<int> marks = 0;
  PlayedDrives drives;

 private:
  NoDevices devices_;
  inline static std::mutex s_mutex;
  // Shared by all hosts in the process, so `Heard` on one also empties it for the others.
  inline static std::vector<Message> s_heard;
  RecursiveMutex scanLock_;
};
