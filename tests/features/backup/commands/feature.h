// The backup feature on the real feature module manager, with drives of the modelled Mac. The test
// speaks to it as the service does.

#pragma once

#include <gmock/gmock.h>

#include <condition_variable>
#include <fstream>
#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/include/featmodules.h"
#include "tests/support/patience.h"
#include "tests/support/programs.h"
#include "tests/support/service.h"

namespace fs = ghc::filesystem;

// Drives the loaded backup module on a modelled Mac and turns its asynchronous messages into
// answers that a test can wait for. Send hands a command over; the receiver set in the constructor
// keeps what the module says in heard_, and Next, mostly through Says and TellsService, takes out
// the first message that fits. As a taken message is gone, HasSaidAll can tell whether one is left
// over. Volume, NumberOf and Chosen turn the names of drives and volumes into the members of a
// command.
class BackupFeature : public testing::Test {
 protected:
  BackupFeature() {
    control::SetClockSpeed(50);
    StartDesktopApplication();
    modules->Init(platform_.get(), &scanLock_);
    modules->SetMessageReceiver([this](const char* id, const char* text, bool) {
      // Text that doesn't parse is kept as a JSON string, so it is still heard and counts for
      // HasSaidAll.
      const Json::Value message = ParseJson(text).value_or(text);
      const bool isProgress = message.isObject() && message["RESP_TYPE"] == 8;
      // The exchange empties the hook before calling it, so further progress messages can't run it
      // again. It runs before mutex_ is taken, so a hook may call the module without blocking
      // messages from other threads.
      if (isProgress && whileCopying) std::exchange(whileCopying, nullptr)();
      const std::lock_guard lock(mutex_);
      heard_.emplace_back(id, message);
      changed_.notify_all();
    });
    EXPECT_EQ(modules->LoadZOR(), 1);
    {
      // Init was given this same lock. The block releases it before the module is loaded.
      const std::lock_guard lock(scanLock_);
      modules->ScanDevices(false);
    }
    for (unsigned i = 0; i < modules->GetDIM()->GetDiskCount(); ++i) {
      modules->SetArrangedDiskIndex(i);
    }
    Load();
  }
  // The receiver captures this, so the manager goes while mutex_, changed_ and heard_ still exist.
  ~BackupFeature() override { modules.reset(); }

  void Load() { EXPECT_EQ(modules->LoadModule(kNumber, "BACKUPFEAT"), 1); }
  // A test that unloads while a backup is copying expects 2 instead.
  void Unload(int result = 1) { EXPECT_EQ(modules->UnloadModule(kNumber), result); }

  // In the service's list.
  unsigned NumberOf(const std::string& drive) const {
    return PlaceOf(*modules->GetDevIndexList(), drive);
  }
  std::string SerialOf(const std::string& drive) const {
    const Owned<IDIComm> record(modules->GetDIM()->GetNewDiskInfo_Common(NumberOf(drive)));
    return record->GetSerialNo();
  }

  void Send(int type, Json::Value command = {}) {
    // The command came by value, so a test can send the same members again under another type.
    command["BR_CMD_TYPE"] = type;
    EXPECT_EQ(modules->SendP2FMessage(product::FeatureId("BR"), JsonText(command).c_str()), 1);
  }

  // The first message to this side that has `value` for `key`; others stay.
  Json::Value Next(const char* to, const char* key, const Json::Value& value) {
    // The condition is tested before the first wait, so a message that came earlier counts too,
    // and answers can be taken in another order than they arrived. After kPatience the expectation
    // fails and a null value is returned; the test goes on.
    std::unique_lock lock(mutex_);
    Json::Value found;
    const auto isThere = [&] {
      for (auto message = heard_.begin(); message != heard_.end(); ++message) {
        if (message->first != to || message->second[key] != value) continue;
        found = message->second;
        heard_.erase(message);
        return true;
      }
      return false;
    };
    EXPECT_TRUE(changed_.wait_for(lock, kPatience, isThere)) << key << value;
    return found;
  }
  Json::Value Says(int type) { return Next(product::FeatureId("BR"), "RESP_TYPE", type); }
  Json::Value TellsService(const char* command) {
    return Next(product::kServiceFeature, "cmd", command);
  }
  // Nothing else has been said.
  bool HasSaidAll() {
    // This looks once and doesn't wait, so the awaited answers have to be taken first.
    const std::lock_guard lock(mutex_);
    return heard_.empty();
  }

  // A volume by its name, as a target.
  PATH_INFO Volume(const std::string& name) const {
    PATH_INFO volume{DeviceOfVolume(name), "", ""};
    Make<ICPLDisk>(*platform_)->GetVolumeGUIDFromDriveLetter(volume.path, volume.volGuid);
    return volume;
  }
  fs::path MountPoint(const std::string& name) const {
    return Make<ICPLDisk>(*platform_)->GetMountPointFromVolString(Volume(name).path);
  }

  static void Write(const fs::path& file, const std::string& content) {
    // An ofstream creates no folders; without them nothing would be written and no error shown.
    fs::create_directories(file.parent_path());
    std::ofstream(file) << content;
  }

  // The members of commands 4, 5 and 7.
  Json::Value Chosen(const std::string& drive, const PATH_INFO& target,
                     const std::vector<PATH_INFO>& folders,
                     eBACKUP_METHOD method = BACKUP_METHOD_AUTO,
                     eBACKUP_FREQUENCY frequency = BACKUP_FREQUENCY_WEEKLY) const {
    BRCommon::BACKUP_PREF pref;
    pref.method = method;
    pref.frequency = frequency;
    pref.backupInfo = {{{MIME_ALL}, folders}, target};
    Json::Value command = pref.MakeJson();
    command["BR_DISK_INDEX"] = NumberOf(drive);
    return command;
  }

 private:
  static constexpr unsigned kNumber = 22;

  const ServiceOn mac_{{"system", "sata", "usb-nvme"}};
  const Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  RecursiveMutex scanLock_;
  // Guards heard_, which the receiver can fill from a copying thread while the test searches it.
  std::mutex mutex_;
  std::condition_variable changed_;
  std::list<std::pair<std::string, Json::Value>> heard_;

 protected:
  std::function<void()> whileCopying;  // once, on a thread that copies
  Owned<FEATMODULES> modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
};
