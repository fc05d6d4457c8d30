// What a backup holds, read from the backup itself. For a new start-up disk, whose preferences
// don't list it yet.

#pragma once

#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"

// The folders that can be restored from it, as they would be listed: whole volumes, and else those
// that the Finder shows in a user's home or at the same depth ("/Users/ann/Documents"). Where one
// above them has files of its own, that one. Another user's home isn't among them.
std::vector<PATH_INFO> FoldersIn(ICPLDisk& disk, const BackupTarget& target);
