// Backs chosen folders up to one volume: copies what it lacks, and what has changed since.
//
//   VolumeBackup volume(platform, serialNumber, progress);
//   error = volume.Find(pref.backupInfo, order.seen);
//   if (error == BRFeatMsg::kDone) error = volume.Copy();
//
// Nothing is ever deleted in a backup. What the user renames or moves meanwhile is searched again.

#pragma once

#include <atomic>
#include <deque>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/file_selection.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/record_writer.h"

class VolumeBackup {
 public:
  // `serialNumber` is that of the drive with the target volume.
  VolumeBackup(const ICPLManager& platform, const std::string& serialNumber, RunProgress& progress);

  // Finds the target and all that is to be copied there, and adds it to what the run expects. From
  // then on the folders can be restored. An error says why nothing can be copied. Which of the
  // folders were `seen` when the user gave his order is missed when it has gone.
  BRFeatMsg::Error Find(const BRCommon::BACKUP_INFO& chosen, const std::set<std::string>& seen);

  // An error: the run was ended, or it isn't sure that the copies have reached the disk. What can't
  // be copied is counted.
  BRFeatMsg::Error Copy();

 private:
  struct Source {
    PATH_INFO folder;
    std::vector<FolderChanges> changes;
    bool missesSome = false;  // which had gone when their turn came
  };

  BRFeatMsg::Error FindTarget(const PATH_INFO& volume);
  void ChooseSources(BRCommon::BACKUP_FOLDER_INFO chosen, const std::set<std::string>& seen);
  void KeepOnOffer();
  bool OwnPlaces();
  void EnterInRestoreList();
  void Search(Source& source, FileSelection& selection);
  void SearchAgain();
  bool CopyFound();
  bool MissesSome() const;
  void CopyFolder(FileCopy& copy, const FolderChanges& changes);

  const ICPLManager& platform_;
  const std::string serialNumber_;
  RunProgress& progress_;
  const Owned<ICPLDisk> disk_;
  BackupTarget target_;
  std::deque<Source> sources_;
  std::vector<eMIME_TYPE> types_;
  std::set<ghc::filesystem::path> leftOut_;  // this run tries them once
  std::set<std::string> startUpDisks_;       // whose folders can be restored as such
  bool hasLockedSource_ = false, hasUnknownCopies_ = false;
  std::atomic<bool> hasReplaced_{false};
};
