// The two kinds of runs, from their turn to their final answer. Neither throws.

#pragma once

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_mgr.h"

void RunBackup(IRunFeature& feature, const BackupOrder& order, std::atomic<bool>& stop);
void RunRestore(IRunFeature& feature, const RestoreOrder& order, std::atomic<bool>& stop);
