// How many files a folder has, and how large they are, by kind. For commands 1 and 2.
//
// Both search with all processors until they are done, or `stop` is set; what has been counted by
// then stays counted.

#pragma once

#include <atomic>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BRC/br_feat_msg.h"

// Adds all files of the folder.
void ScanFiles(const ICPLManager& platform, const ghc::filesystem::path& folder,
               BRFeatMsg::FILE_SIZE_INFO& sizes, const std::atomic<bool>& stop);

// Of any folder: adds the files of these kinds that a backup would copy now, since `copy`
// (volume_folders.h, CopyOf) lacks them or has others. False: there are more than 300,000.
bool ScanFilesForHome(const ICPLManager& platform, const BackupTarget& target,
                      const PATH_INFO& folder, const ghc::filesystem::path& copy,
                      const std::vector<eMIME_TYPE>& types, BRFeatMsg::FILE_SIZE_INFO& sizes,
                      const std::atomic<bool>& stop);
