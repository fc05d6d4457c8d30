// Copies backed-up folders back: the files that are missing there, and those of the others that the
// user has chosen.

#pragma once

#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_mgr.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/restore_list.h"

// What an order names is only restored as far as a list made anew offers it: its paths decide what
// is overwritten. An error says why not all is back.
//
// `offered` and `restore` are that list.
BRFeatMsg::Error RestoreFolders(const ICPLManager& platform, RunProgress& progress,
                                const RestoreOrder& order,
                                const std::vector<BRCommon::RESTORE_INFO>& offered,
                                const RestoreMgr& restore);
