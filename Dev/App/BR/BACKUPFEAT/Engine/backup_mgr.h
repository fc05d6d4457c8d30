// The runs of the backup feature: backups, automatic backups and restores.
//
// A command starts a run and is answered at once. Runs follow each other on a thread of their own,
// in the order in which they were started, and each gives its final answer. A run owns what it
// works on: no command changes it, and it finds its files itself when its turn has come.

#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/restore_list.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"
#include "Dev/App/BR/BRC/br_feat_msg.h"
#include "Dev/Foun/job_queue.h"

struct BackupOrder {
  BRFeatMsg::eVOZ2PResp_Type respType;  // of the final answer; BR_RESP_AUTO_BACKUP: automatic
  unsigned diskIndex;                   // the drive that takes the backups,
  std::string serialNumber;             // and its key in preferences and schedule
  // For each target volume, as they are stored; the user's own has one.
  std::vector<BRCommon::BACKUP_PREF> prefs;
  bool isChoiceStored = true;    // else the answer says that not all is done
  bool isScheduled = true;       // else the drive is as due afterwards as it was before
  std::set<std::string> seen{};  // the chosen folders that are there when it is given
};

struct RestoreOrder {
  unsigned diskIndex;         // the drive that holds the backups
  unsigned restoreDiskIndex;  // the one to which they go back
  std::vector<BRCommon::RESTORE_INFO> folders;
  // Only these replace existing files: as they were listed, with the paths of their copies.
  FileChangesBySource chosenFiles;
  // Whatever has been changed since stays. By the clock of files.
  FileTime givenAt = std::chrono::time_point_cast<FileTime::duration>(FileTime::clock::now());
};

// What runs ask of the feature. Called from their threads, `Push` from several at once; valid for
// the life of the manager.
class IRunFeature {
 public:
  virtual ~IRunFeature() = default;
  virtual const ICPLManager& Platform() = 0;

  // Sends an answer to the user interfaces.
  virtual void Push(const BRFeatMsg& answer, bool visible) = 0;

  // Describes a drive. False: it is gone.
  virtual bool SetBasicDeviceInfo(unsigned diskIndex, BRFeatMsg::BASIC_DEVICE_INFO& drive) = 0;

  // A backup has succeeded: schedules the next one, or none with frequency 0, and notes in
  // "BKPInfo" that the drive isn't due. False: that couldn't be stored.
  virtual bool ScheduleNextBackup(const std::string& serialNumber,
                                  const DeviceBackupInfo& backup) = 0;

  // A backup has ended, whether it has succeeded or not. Comes before its final answer.
  virtual void BackupEnded(const std::string& serialNumber) = 0;

  // Makes the list that command 10 would answer with now. False: ERR_TYPE 2.
  virtual bool MakeRestoreList(unsigned diskIndex, unsigned restoreDiskIndex, RestoreMgr& restore,
                               std::vector<BRCommon::RESTORE_INFO>& folders) = 0;
};

class BackupMgr {
 public:
  explicit BackupMgr(IRunFeature& feature) : feature_(feature) {}
  ~BackupMgr();  // waits until all runs have ended; they are not stopped

  // Both return at once.
  void Start(BackupOrder order);
  void Start(RestoreOrder order);

  // Ends the run that works and all that wait. Returns at once; any thread may call.
  void Stop();
  bool IsAtRest();  // none works or waits

 private:
  using StopFlag = std::atomic<bool>;

  void Queue(std::function<void(StopFlag&)> run);

  IRunFeature& feature_;
  std::mutex mutex_;
  std::vector<std::weak_ptr<StopFlag>> stopFlags_;  // of the runs that haven't ended
  JobQueue runs_{L"BACKUPFEAT"};
};
