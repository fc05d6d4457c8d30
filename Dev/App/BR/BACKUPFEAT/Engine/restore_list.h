// What can be restored: the backed-up folders of one drive, and which of their files another drive
// lacks or has in another form. A list serves one command or one run.
//
// A folder goes back to its own volume, wherever that is mounted now. What was backed up twice
// comes back once: the newest copy of each file, with any folder that has one. Where the newest one
// is there already, older ones aren't offered either.

#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_contents.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BRC/br_feat_msg.h"
#include "Dev/App/BR/BRC/file_change.h"

class RestoreMgr {
 public:
  // `stop` ends a search; the validation is false then.
  RestoreMgr(const ICPLManager& platform, const std::atomic<bool>& stop);

  // For runs alone: what a killed one has left goes.
  void RemoveLeftBehind() { removesLeftBehind_ = true; }

  // The UUIDs of these volumes; of a container that of its last volume.
  std::vector<std::string> GetVolumeGUIDs(const std::vector<BRFeatMsg::VOLUME_INFO>& volumes) const;

  // The folders that can be restored from a volume. Where the preferences list none, as on a new
  // start-up disk, the backup itself tells what it holds.
  std::vector<BRCommon::RESTORE_INFO> FoldersOn(const std::string& serialNumber,
                                                const std::string& targetGuid) const;

  // Without the folders that lie inside others, which also leave the restore list of this target
  // volume.
  std::vector<BRCommon::RESTORE_INFO> FilterEligibleRestorePaths(
      const std::string& serialNumber, const std::string& targetGuid,
      const std::vector<BRCommon::RESTORE_INFO>& entries) const;

  // Takes out the entries of volumes that aren't attached or belong to `otherVolumes` (devices of
  // all other drives). Gives each of the others its status, size and number of files, and finds
  // their files. The source path of an entry is then where its folder is mounted now, the target
  // path that of the copy.
  bool ValidateAndGetRestoreInformation(std::vector<BRCommon::RESTORE_INFO>& entries,
                                        const BRFeatMsg::BASIC_DEVICE_INFO& targetDrive,
                                        const BRFeatMsg::BASIC_DEVICE_INFO& sourceDrive,
                                        const std::set<std::string>& otherVolumes);

  // Files that are there in another form, of which the user may choose some:
  // "RESTORE_MOD_FILE_INFO". Their paths are those of the copies.
  FileChangesBySource GetModifiedFiles() const;

  struct Item {
    std::shared_ptr<const BRCommon::RESTORE_INFO> entry;  // to which the copy belongs
    ghc::filesystem::path copy;
    uint64_t size = 0;
    FileTime modifiedTime;
    bool isNew = true;                // nothing is there yet
    bool isFolder = false;            // an empty one
    bool isUnchanged = false;         // only while the list is made
    std::set<std::string> folders{};  // the source folders with which it comes back
  };
  // All that was found, by the place where it goes.
  const std::map<std::string, Item>& items() const { return items_; }
  // How much of the backups that may have a folder's files can't be read, and so isn't among them.
  uint64_t UnreadableIn(const std::string& sourceFolder) const;

 private:
  struct Search;

  std::vector<BRCommon::RESTORE_INFO> BackedUpOn(const std::string& targetGuid) const;
  eRESTORE_VOLUME_STATUS Validate(BRCommon::RESTORE_INFO& entry, Search& search);
  bool CompareAndGetRestoreList(const BRCommon::RESTORE_INFO& entry, const Backup& backup,
                                Search& search);
  void OfferAll(const std::shared_ptr<const BRCommon::RESTORE_INFO>& entry,
                const FolderChanges& changes);
  void Offer(const ghc::filesystem::path& destination, Item item);
  void DropUnchanged();
  void AddToInnerFolders(const std::vector<BRCommon::RESTORE_INFO>& entries, const Search& search);
  void CountFiles(std::vector<BRCommon::RESTORE_INFO>& entries) const;

  const ICPLManager& platform_;
  const std::atomic<bool>& stop_;
  const Owned<ICPLDisk> disk_;
  bool removesLeftBehind_ = false;
  std::map<std::string, Item> items_;
  std::vector<ghc::filesystem::path> unreadable_;  // the folders where such files belong
};
