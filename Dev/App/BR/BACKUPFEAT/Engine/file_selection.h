// Which of the files that a comparison finds a backup copies.

#pragma once

#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"
#include "Dev/Foun/mime_types.h"

class FileSelection {
 public:
  // Files of these kinds. `disk` outlives the object.
  FileSelection(ICPLDisk& disk, const BackupTarget& target, const std::vector<eMIME_TYPE>& types)
      : types_(types), records_(disk, RecordDatabase(target)) {}

  static ghc::filesystem::path RecordDatabase(const BackupTarget& target) {
    return target.root / "TalBRDB";
  }

  bool TakesAll() const { return Has(MIME_ALL); }

  // Takes the others out of `changes`. `volumeGuid` is that of the folder.
  void Apply(FolderChanges& changes, const std::string& volumeGuid);

  // Copies of all start-up disks lie in the same place. Those whose records are all of others than
  // these `volumes` come from a former one: they move aside when they are replaced.
  void KeepLostCopies(FolderChanges& changes, const std::set<std::string>& volumes);

 private:
  bool Has(eMIME_TYPE type) const;
  void LeaveOutRecorded(FolderChanges& changes, const std::string& volumeGuid);

  const std::vector<eMIME_TYPE> types_;
  const MimeTypes mimeTypes_;
  BRDBMgr records_;
};
