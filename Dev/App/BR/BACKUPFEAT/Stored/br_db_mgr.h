// The record database "TalBRDB" of a backup: which files have been copied, and how they were then.
// The next backup asks it about copies that are there, but not listed under the names of their
// files.
//
// A file is known by its path below the mount point, together with its volume's UUID: it stays the
// same when the volume is mounted under another name. The pages are encrypted with the installation
// setting "BackupRecordKey"; a database that doesn't open with it, or has another form, counts as
// missing.

#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Dev/App/BR/BRC/file_change.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/filesystem.h"

struct sqlite3;

// One connection, which the first operation opens. That takes a fraction of a second, so a run has
// one object for all its questions. One thread at a time. Failures are logged.
class BRDBMgr {
 public:
  using Key = std::pair<std::string, std::string>;  // path below the mount point, volume
  using Records = std::map<Key, FileInfo>;

  // `disk` outlives the object.
  BRDBMgr(ICPLDisk& disk, const ghc::filesystem::path& file);
  ~BRDBMgr();

  // Opens the database, or makes a new one. False: neither can be done now, say because another
  // program writes to it.
  bool Init();

  // The database was missing, so copies from before it have no record.
  bool IsNew() const { return isNew_; }

  Key KeyOf(const FileChange& file) const;

  // The records of these files, and perhaps some others. Look them up by their keys. Empty after a
  // failure. `ofAllVolumes`: also what others have under the same paths.
  Records GetMatchingRecords(const std::vector<FileChange>& files, bool ofAllVolumes = false);

  // All or none. Records that exist are replaced.
  bool AddOrUpdateRecords(const std::vector<FileChange>& files);

 private:
  struct Close {
    void operator()(sqlite3* database) const;
  };

  int Open();
  int CreateTables();
  bool Execute(const char* sql);
  void Log(const char* operation, const char* what) const;

  ICPLDisk& disk_;
  const std::string path_;
  bool isNew_ = false;
  std::unique_ptr<sqlite3, Close> database_;
};
