// What can be restored: the backed-up folders of one drive, and which of their files another drive
// lacks or has in an older form. A list serves one command or one run.

#pragma once

#include <atomic>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BRC/br_feat_msg.h"
#include "Dev/App/BR/BRC/file_change.h"

class RestoreMgr {
 public:
  // `stop` ends a search; the validation is false then.
  RestoreMgr(const ICPLManager& platform, const std::atomic<bool>& stop)
      : platform_(platform), stop_(stop) {}

  // The UUIDs of these volumes; of a container that of its last volume.
  std::vector<std::string> GetVolumeGUIDs(const std::vector<BRFeatMsg::VOLUME_INFO>& volumes) const;

  // Without the folders that lie inside others, which also leave the restore list of this target
  // volume.
  std::vector<BRCommon::RESTORE_INFO> FilterEligibleRestorePaths(
      const std::string& serialNumber, const std::string& targetGuid,
      const std::vector<BRCommon::RESTORE_INFO>& entries) const;

  // Takes out the entries of volumes that aren't attached or belong to `otherVolumes` (devices of
  // all other drives), gives each of the others its status, size and number of files, and finds
  // their files. The target path of an entry is then that of its copy.
  bool ValidateAndGetRestoreInformation(std::vector<BRCommon::RESTORE_INFO>& entries,
                                        const BRFeatMsg::BASIC_DEVICE_INFO& targetDrive,
                                        const BRFeatMsg::BASIC_DEVICE_INFO& sourceDrive,
                                        const std::set<std::string>& otherVolumes);

  // Files that are there in another form, of which the user may choose some:
  // "RESTORE_MOD_FILE_INFO". Their paths are those of the copies.
  const FileChangesBySource& GetModifiedFiles() const { return modifiedFiles_; }

 private:
  const ICPLManager& platform_;
  const std::atomic<bool>& stop_;
  FileChangesBySource modifiedFiles_;
};
