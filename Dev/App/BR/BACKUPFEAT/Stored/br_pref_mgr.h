// The preference file "TalBRPref": for each drive that takes backups its settings, and for each of
// its volumes what was chosen for it and what can be restored from it. One line of Base64 text:
//
//   {"<serial number>":{"CURRENT_TARGET":"<volume UUID>","FREQUENCY":1,"METHOD":1,
//                       "RECENT_BKP_TIME":1767225600,
//                       "VOLUMES":{"<volume UUID>":{"BACKUP_INFO":{...},"RESTORE_LIST":[{...}]}}}}
//
// A reader always finds a whole file, and changes follow each other, so any thread may call.
// Nothing throws. A file that can't be read is never replaced. One that is damaged is put aside
// with the next change, and a new one begun.

#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Dev/App/BR/BRC/br_common.h"

class BRPrefMgr {
 public:
  // What UpdatePrefFile changes beside settings and chosen folders.
  enum Part : unsigned {
    kCurrentTarget = 1,  // the volume becomes that of the drive
    kBackupTime = 2,     // the next automatic backup is due a whole period from now
    kByHand = 4,         // unless `pref` is automatic, it neither ends a schedule nor begins one
  };
  enum Found { kUnreadable, kNothing, kPref };

  // What is stored for a volume; an empty `volume` is the drive's current target. `pref` is only
  // filled when there is something. It has no target when the user wants no backup.
  Found GetBackupPref(const std::string& serialNumber, const std::string& volume,
                      BRCommon::BACKUP_PREF& pref) const;

  // Stores `pref` for the volume, with the parts named. No time is stored: that of the last backup
  // stays. None: nothing has changed.
  std::optional<DeviceBackupInfo> UpdatePrefFile(const BRCommon::BACKUP_PREF& pref,
                                                 const std::string& volume,
                                                 const std::string& serialNumber,
                                                 unsigned parts) const;

  bool UpdateCurrentTarget(const std::string& volume, const std::string& serialNumber) const;

  // The next automatic backup is due a whole period from now. Only when a backup has just been made
  // is that stored as the time of the drive's last one.
  std::optional<DeviceBackupInfo> UpdateRecentBkpTime(const std::string& serialNumber,
                                                      bool isBackedUp = false) const;

  // Forgets the folders and media chosen for all of the drive's volumes. What can be restored
  // stays.
  bool RemoveCurrentTargetFolderInfo(const std::string& serialNumber, eBACKUP_METHOD method) const;

  // The drives whose settings ask for automatic backups, by their serial numbers.
  std::map<std::string, DeviceBackupInfo> AutomaticBackups() const;

  // The UUIDs of the drive's volumes for which something was chosen. Others may have taken backups,
  // too, each ordered for once alone.
  std::vector<std::string> GetValidTargetVol(const std::string& serialNumber) const;

  // The folders that can be restored from a volume, with both paths and nothing else.
  std::vector<BRCommon::RESTORE_INFO> GetRestoreListForCurrentVolume(
      const std::string& serialNumber, const std::string& volume) const;

  // Each folder is listed once; the one that was there first keeps its bookmark. False: they aren't
  // listed.
  bool AddToRestoreList(const std::string& serialNumber, const std::string& volume,
                        const std::vector<PATH_INFO>& folders) const;

  // The first one with this path, and this UUID if `folder` has one.
  void RemoveFolderFromRestoreList(const std::string& serialNumber, const std::string& volume,
                                   const PATH_INFO& folder) const;

  // Of the source volume `volGuid`, what lies in `oldFolder` ("/Volumes/Photos") is from now on
  // listed in `newFolder` ("/Volumes/Photos 1").
  void MoveRestoreFolders(const std::string& serialNumber, const std::string& volume,
                          const std::string& volGuid, const std::string& oldFolder,
                          const std::string& newFolder) const;
};
