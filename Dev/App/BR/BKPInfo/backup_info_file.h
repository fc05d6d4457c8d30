// The file "BKPInfo", which tells for each drive how often it is backed up, when that happened
// last, and whether it is due. The backup feature and the service both read and change it, each in
// a process or library of its own.
//
// A reader always finds a whole file. Changes are made one after another, under the lock file
// "BKPInfo.lock" beside it. Any thread may call.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

struct AutoBackup {
  int frequency = 0;                // 0 none, 1 weekly, 2 monthly
  bool isFrequencyReached = false;  // it is due, and hasn't been made since
  uint64_t recentBackupTime = 0;    // of the last one, in seconds since 1970; 0: none yet
};

class BackupInfoFile {
 public:
  // `module` is the caller's word in the log.
  explicit BackupInfoFile(const wchar_t* module) : module_(module) {}

  // By the drives' serial numbers. Nothing when there is no file, or none that can be read.
  std::map<std::string, AutoBackup> ReadAutoBackupDetails() const;

  bool IsThere() const;

  // Both are false when the file can't be read or replaced; it stays as it was then. One that is
  // damaged is put aside, and a new one begun. What else the file says is kept. Without a time,
  // that of the last backup is kept, too.
  bool WriteAutoBackupDetails(const std::string& serialNumber, int frequency,
                              bool isFrequencyReached,
                              std::optional<uint64_t> recentBackupTime = std::nullopt) const;
  bool RemoveAutoBackupInfoFromFile(const std::string& serialNumber) const;

 private:
  const wchar_t* module_;
};
