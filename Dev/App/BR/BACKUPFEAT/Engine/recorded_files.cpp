/*
 * Drops files from a list of new ones when a copy of the same size lies at the counterpart and its
 * record is no older than the file. The disk is looked at first, so the database is asked about
 * candidates alone.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/recorded_files.h"

#include <algorithm>

namespace fs = ghc::filesystem;

void LeaveOutRecorded(FolderChanges& changes, const std::string& volumeGuid, BRDBMgr& records) {
  const auto recordOf = [&](const FolderChanges::File& file) {
    FileChange record;
    record.filePath = changes.folder / file.name;
    record.volumeGuid = volumeGuid;
    return record;
  };
  // The file system knows a name in every form.
  const auto hasCopy = [&](const FolderChanges::File& file) {
    // On failure the size comes back as the largest number there is, so a missing copy never
    // matches.
    std::error_code missing;
    return file.isNew && fs::file_size(changes.counterpart / file.name, missing) == file.size;
  };
  std::error_code missing;
  if (changes.files.empty() || !fs::exists(changes.counterpart, missing)) return;

  std::vector<FileChange> copied;
  for (const FolderChanges::File& file : changes.files) {
    if (hasCopy(file)) copied.push_back(recordOf(file));
  }
  if (copied.empty()) return;
  const BRDBMgr::Records known = records.GetMatchingRecords(copied);
  const auto isRecorded = [&](const FolderChanges::File& file) {
    const auto record = known.find(records.KeyOf(recordOf(file)));
    // Recorded with 10:05, a file last changed at 10:05 is left out; changed at 10:06, it stays.
    return record != known.end() && record->second.size == file.size &&
           record->second.modifiedTime >= file.modifiedTime && hasCopy(file);
  };
  changes.files.erase(std::remove_if(changes.files.begin(), changes.files.end(), isRecorded),
                      changes.files.end());
}
