// The backup engine on a Mac of its own, with a feature that notes what its runs say.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <fstream>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_mgr.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/whole_file.h"
#include "mac/host.h"
#include "tests/support/machine.h"
#include "tests/support/patience.h"

namespace fs = ghc::filesystem;

// In place of disk indexes: the places of these drives in the list.
enum Drive : unsigned { kSata, kCard, kPortable, kSystem, kNoDrive };
// The position in this list is the Drive value, so kPortable (2) gives "usb-sata", and both have
// to keep the same order. kNoDrive (4) lies just past the end. The names are also those that
// Macctl takes to attach and detach a drive.
inline const std::vector<std::string> kDrives = {"sata", "sd-card", "usb-sata", "system"};
inline constexpr char kSerial[] = "S1";  // of the drive that takes backups

// A run calls Push on its copying thread, while the test waits in Await on its own. answers_
// passes between the two under mutex_.
class PlayedFeature : public IRunFeature {
 public:
  const ICPLManager& Platform() override { return *platform_; }

  void Push(const BRFeatMsg& answer, bool) override {
    if (answer.respType == BRFeatMsg::BR_RESP_PROGRESS && answer.progress < 100) {
      std::unique_lock lock(mutex_);
      // The function moves to a local variable before it runs. So it runs once, and it may assign
      // whileCopying anew from inside without destroying itself.
      const auto work = std::exchange(whileCopying, nullptr);
      // The mutex isn't recursive. The function may start or stop runs, and an answer pushed
      // meanwhile has to be able to take the lock.
      lock.unlock();
      if (work) work();  // the copying thread waits for it
    }
    std::lock_guard lock(mutex_);
    // Stored after the function has ended, so Await can't see this answer before the function's
    // effects are there.
    answers_.push_back(answer);
    changed_.notify_all();
  }

  bool SetBasicDeviceInfo(unsigned index, BRFeatMsg::BASIC_DEVICE_INFO& drive) override {
    // kNoDrive ends here: 4 is not below the list's size of 4.
    if (index >= kDrives.size()) return false;
    for (const mac::Value& disk : Macctl("show disks").items()) {
      if (disk["drive"].asString() != kDrives[index] || !disk["volume"].exists()) continue;
      const std::string device = disk["name"].asString();
      // Copied character by character, and MakeRestoreList copies it back the same way, which
      // suits device names in plain ASCII.
      drive.volInfoList.emplace_back().driveLetter.assign(device.begin(), device.end());
    }
    return !drive.volInfoList.empty();
  }

  bool ScheduleNextBackup(const std::string& serialNumber, const DeviceBackupInfo&) override {
    // A set: a drive that is scheduled twice appears once. Tests take an empty set to mean that
    // the backup is still due.
    scheduled.insert(serialNumber);
    return true;
  }

  void BackupEnded(const std::string&) override {}

  bool MakeRestoreList(unsigned target, unsigned source, RestoreMgr& restore,
                       std::vector<BRCommon::RESTORE_INFO>& folders) override {
    // One entry more than there are drives, so that kNoDrive (4) may be a target or source too:
    // its entry exists and stays without volumes.
    std::vector<BRFeatMsg::BASIC_DEVICE_INFO> drives(kDrives.size() + 1);
    std::set<std::string> others;
    for (unsigned i = 0; i < drives.size(); ++i) {
      SetBasicDeviceInfo(i, drives[i]);
      // Comes after the drive's volumes were filled in, since the target's and the source's are
      // needed below. The volumes of the remaining drives go into `others`.
      if (i == target || i == source) continue;
      for (const auto& volume : drives[i].volInfoList) {
        others.emplace(volume.driveLetter.begin(), volume.driveLetter.end());
      }
    }
    for (const std::string& volume : restore.GetVolumeGUIDs(drives[target].volInfoList)) {
      const auto onVolume = restore.FoldersOn(kSerial, volume);
      folders.insert(folders.end(), onVolume.begin(), onVolume.end());
    }
    const bool isMade =
        restore.ValidateAndGetRestoreInformation(folders, drives[target], drives[source], others);
    // Runs once the list is complete but before the caller gets it, so a test can change the disks
    // between listing and restoring.
    if (onceListed) std::exchange(onceListed, nullptr)();
    return isMade;
  }

  // The next final answers, and how often progress was told until then.
  std::vector<BRFeatMsg> Await(size_t count = 1) {
    std::unique_lock lock(mutex_);
    const auto finals = [&] {
      std::vector<BRFeatMsg> found;
      for (const BRFeatMsg& answer : answers_) {
        // Whatever isn't progress counts, also BR_RESP_AUTO_BACKUP_STARTED. An automatic backup
        // that succeeds therefore takes Await(2).
        if (answer.respType != BRFeatMsg::BR_RESP_PROGRESS) found.push_back(answer);
      }
      return found;
    };
    // A timeout fails the test but doesn't end it, and the result may then be shorter than
    // `count`. Callers that use at(0) get an exception in that case.
    EXPECT_TRUE(changed_.wait_for(lock, kPatience, [&] { return finals().size() >= count; }));
    const std::vector<BRFeatMsg> found = finals();
    progress.clear();
    for (const BRFeatMsg& answer : answers_) {
      if (answer.respType == BRFeatMsg::BR_RESP_PROGRESS) progress.push_back(answer.progress);
    }
    // Answers beyond `count` are returned as well and then forgotten, so the next Await sees later
    // ones only.
    answers_.clear();
    return found;
  }

  // Assign them before the run starts or from inside the function itself: the assignment takes no
  // lock.
  std::function<void()> whileCopying, onceListed;  // once
  std::vector<int> progress;
  std::set<std::string> scheduled;

 private:
  const Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<BRFeatMsg> answers_;
};

// Where a volume of this name is mounted, and its device and UUID.
struct Volume {
  std::string device, uuid;
  fs::path mountPoint;
};

class BackupEngine : public testing::Test {
 protected:
  Volume At(const std::string& device) {
    Volume volume{device, "", ""};
    const auto disk = Make<ICPLDisk>(feature.Platform());
    disk->GetVolumeGUIDFromDriveLetter(device, volume.uuid);
    volume.mountPoint = disk->GetMountPointFromVolString(device);
    return volume;
  }
  Volume Named(const std::string& name) { return At(DeviceOfVolume(name)); }

  // Replaces what the file held, and the stream is closed at the end of the statement, so the
  // content is there when this returns.
  static void Write(const fs::path& file, const std::string& content) {
    fs::create_directories(file.parent_path());
    std::ofstream(file) << content;
  }
  // None: it isn't there.
  static std::string Read(const fs::path& file) { return ReadWholeFile(file).value_or("(none)"); }

  // The method is the same for manual and automatic orders; the tests tell those apart by the
  // order's respType.
  static BRCommon::BACKUP_PREF Chosen(const Volume& target, const std::vector<PATH_INFO>& folders,
                                      std::vector<eMIME_TYPE> types = {MIME_ALL}) {
    BRCommon::BACKUP_PREF pref;
    pref.method = BACKUP_METHOD_AUTO;
    pref.frequency = BACKUP_FREQUENCY_WEEKLY;
    pref.backupInfo = {{types, folders}, {target.device, "", target.uuid}};
    return pref;
  }

  // Runs a backup of the user's to its end.
  BRFeatMsg BackUp(const Volume& target, const std::vector<PATH_INFO>& folders,
                   std::vector<eMIME_TYPE> types = {MIME_ALL}) {
    BackupMgr runs(feature);  // its thread has ended before a test makes a child process
    runs.Start(BackupOrder{
        BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(target, folders, std::move(types))}});
    return feature.Await().at(0);
  }

  // What command 10 answers.
  struct List {
    std::vector<BRCommon::RESTORE_INFO> folders;
    FileChangesBySource modified;
  };
  // Makes the list on the test's own thread, without a BackupMgr. The modified files have to be
  // taken from the same RestoreMgr after the list is made.
  List Listed(unsigned to) {
    const std::atomic<bool> stop{false};
    RestoreMgr restore(feature.Platform(), stop);
    List list;
    EXPECT_TRUE(feature.MakeRestoreList(kSata, to, restore, list.folders));
    list.modified = restore.GetModifiedFiles();
    return list;
  }

  // All that can be restored, as a user interface offers it.
  BRFeatMsg Restore(unsigned to, List list) {
    // The list came by value, so the entries erased here stay in the caller's list, which can be
    // restored from again.
    std::vector<BRCommon::RESTORE_INFO>& folders = list.folders;
    folders.erase(std::remove_if(folders.begin(), folders.end(),
                                 [](const auto& folder) {
                                   return folder.restoreVolumeStatus != RESTORE_POSSIBLE;
                                 }),
                  folders.end());
    BackupMgr runs(feature);
    runs.Start(RestoreOrder{kSata, to, folders, list.modified});
    return feature.Await().at(0);
  }

  static fs::path Home() {
    return fs::path(*mac::UserDirectory(mac::Directory::kLibrary)).parent_path();
  }

  // The volume has to be attached when this is called: a test that pulls the drive asks for the
  // root before.
  fs::path Root(const Volume& target) {
    const auto disk = Make<ICPLDisk>(feature.Platform());
    return FindTarget(*disk, {target.device, "", target.uuid})->root;
  }

  // The order of these three matters: the machine has to be there before the feature asks for its
  // platform, and `runs`, which refers to the feature, is destroyed first.
  control::TestMachine machine{{"system", "sata", "sd-card", "usb-sata"}};
  PlayedFeature feature;
  BackupMgr runs{feature};
};
