// Which backups a user can restore from, and what they hold, read from the backups themselves. For
// a new start-up disk, whose preferences don't list it yet, and for a new Mac.

#pragma once

#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"

// The folders that can be restored from it, as they would be listed: whole volumes, and else those
// that the Finder shows in a user's home or at the same depth ("/Users/ann/Documents"). Where one
// above them has files of its own, that one. Another user's home isn't among them; in a backup of
// another Mac, any home that isn't here may be one.
std::vector<PATH_INFO> FoldersIn(ICPLDisk& disk, const BackupTarget& target,
                                 bool isOfThisMac = true);

struct Backup {
  BackupTarget target;
  bool isOfThisMac;  // else it is only read
};

// This Mac's comes first. As long as that doesn't hold this user's home, the newest one of another
// Mac that does follows: he may have moved here. None: the volume isn't there.
std::vector<Backup> BackupsOn(ICPLDisk& disk, const PATH_INFO& volume);
