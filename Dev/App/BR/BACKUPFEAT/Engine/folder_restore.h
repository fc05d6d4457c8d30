// Copies backed-up folders back: the files that are missing there, and those of the others that the
// user has chosen.

#pragma once

#include <map>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/restore_list.h"

// What a message names is only restored as far as a list made anew offers it: its paths decide what
// is overwritten. An error says why not all is back.
//
// `offered` and `restore` are that list. In `chosenFiles` are files as listed, with the paths of
// their copies.
BRFeatMsg::Error RestoreFolders(const ICPLManager& platform, RunProgress& progress,
                                const std::vector<BRCommon::RESTORE_INFO>& folders,
                                const FileChangesBySource& chosenFiles,
                                const std::vector<BRCommon::RESTORE_INFO>& offered,
                                const RestoreMgr& restore);
