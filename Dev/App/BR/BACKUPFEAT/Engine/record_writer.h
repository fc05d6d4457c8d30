// Writes the records of copied files into the database on the target volume, while the run goes on.
//
// To open the database takes a tenth of a second, so one thread does it once for the whole run.
// When records can't be written, that is logged and nothing more: the files are there all the same.

#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"
#include "Dev/App/BR/BRC/file_change.h"

class RecordWriter {
 public:
  RecordWriter(ICPLDisk& disk, const ghc::filesystem::path& database)
      : database_(disk, database), thread_(&RecordWriter::DBFlushThread, this) {}
  ~RecordWriter();  // writes what is left

  // Any thread.
  void Add(FileChange record);

 private:
  void DBFlushThread();

  BRDBMgr database_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<FileChange> copiedRecords_;
  bool ending_ = false;
  std::thread thread_;  // the last one: it uses all others
};
