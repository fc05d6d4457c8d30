// Files that seem to be new, but aren't: a file system may store a name in another form than the
// one that it was given, and then doesn't list it under that.

#pragma once

#include <string>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"

// The database, in a backup's root.
inline constexpr char kRecordDatabase[] = "TalBRDB";

// Takes out of the new files those that have been copied as they are now, if their copies are still
// there. `volumeGuid` is that of the folder. The records are only asked when there is such a copy.
void LeaveOutRecorded(FolderChanges& changes, const std::string& volumeGuid, BRDBMgr& records);
