// Whose folder is whose in a backup.
//
// Copies of a volume below /Volumes lie under its name: "Backup_.../Volumes/Photos". But volumes
// are often called alike, as camera cards are, and the same one may come back as "Photos 1". So
// each of these folders says in a hidden file of its own to which volume it belongs. The file goes
// wherever the folder goes: no cut between two steps can mix up the owners.
//
// A folder without that file comes from an older version. It belongs to all volumes whose folders
// the restore list has under its name, and may hold a mixture of theirs.

#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"

// Keeps the search of a folder for a backup out of the target's own backups, and out of other
// volumes, which have places of their own. Copies of the target that lie there are searched: it may
// have lost the originals. Only the backups in them aren't, or two volumes that back each other up
// would grow with each run.
void ExcludeBackups(FolderComparison& comparison, const BackupTarget& target,
                    const ghc::filesystem::path& folder);

class VolumeFolders {
 public:
  // `restoreList` is that of the target volume.
  VolumeFolders(const BackupTarget& target, const std::vector<BRCommon::RESTORE_INFO>& restoreList);

  // Where the copy of a chosen folder lies. Empty: nowhere yet.
  ghc::filesystem::path CopyOf(const PATH_INFO& folder) const;

  // All whose copies are here, each as a whole: the folder of its name below /Volumes. Without a
  // UUID where the folder doesn't tell.
  std::vector<PATH_INFO> Volumes() const;

  // Lets the restore lists follow: entries of this volume below `from` ("/Volumes/Photos") come to
  // lie below `to`. Called before the folder moves: until it has, its owner still leads there.
  using Follow = std::function<void(const std::string& volumeGuid, const std::string& from,
                                    const std::string& to)>;

  // For runs alone, before they copy from a volume: the folder of the name under which it is
  // mounted becomes this volume's own. What others have there moves to a free name, what this one
  // has under another name moves in. False: errno; then nothing may be copied from there.
  bool MakeOwn(const PATH_INFO& folder, const Follow& follow);

 private:
  using Owners = std::set<std::string>;

  Owners OwnersOf(const Folder& folders, const std::string& name) const;
  std::string FolderOf(const std::string& volumeGuid, const std::string& name) const;
  bool Rename(const Folder& folders, const std::string& from, const std::string& to,
              const Follow& follow) const;
  bool MakeWay(const Folder& folders, const std::string& name, const Follow& follow) const;

  const ghc::filesystem::path root_, folders_;
  const std::vector<BRCommon::RESTORE_INFO> restoreList_;
};
