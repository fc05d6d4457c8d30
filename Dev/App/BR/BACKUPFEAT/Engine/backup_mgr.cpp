/*
 * Queues backups and restores for one thread, while other threads may stop them or ask whether any
 * is left. A queued run holds its stop flag and the manager keeps weak references, so an expired
 * flag tells that its run is over.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/backup_mgr.h"

#include <algorithm>
#include <future>

#include "Dev/App/BR/BACKUPFEAT/Engine/runs.h"
#include "Dev/Foun/boundary.h"

BackupMgr::~BackupMgr() {
  AtBoundary(L"BACKUPFEAT", __func__, [&] {
    // The queue keeps the order, so once this last job has run, all before it have ended.
    std::promise<void> last;
    runs_.Start([&] { last.set_value(); });
    last.get_future().wait();
  });
}

void BackupMgr::Start(BackupOrder order) {
  for (const BRCommon::BACKUP_PREF& pref : order.prefs) {
    for (const PATH_INFO& folder : pref.backupInfo.backupFolderInfo.srcFolderList) {
      std::error_code unreadable;
      // A folder whose state can't be read counts as not seen, and the order is still given.
      if (ghc::filesystem::exists(folder.path, unreadable)) order.seen.insert(folder.path);
    }
  }
  Queue([this, order = std::move(order)](StopFlag& stop) { RunBackup(feature_, order, stop); });
}

void BackupMgr::Start(RestoreOrder order) {
  Queue([this, order = std::move(order)](StopFlag& stop) { RunRestore(feature_, order, stop); });
}

void BackupMgr::Queue(std::function<void(StopFlag&)> run) {
  const auto stop = std::make_shared<StopFlag>(false);
  std::lock_guard lock(mutex_);
  const auto hasEnded = [](const std::weak_ptr<StopFlag>& flag) { return flag.expired(); };
  stopFlags_.erase(std::remove_if(stopFlags_.begin(), stopFlags_.end(), hasEnded),
                   stopFlags_.end());
  // Under the same lock as Stop, which thus can't miss a run that has started.
  runs_.Start([stop, run = std::move(run)] { run(*stop); });
  stopFlags_.push_back(stop);
}

bool BackupMgr::IsAtRest() {
  std::lock_guard lock(mutex_);
  return std::all_of(stopFlags_.begin(), stopFlags_.end(),
                     [](const auto& flag) { return flag.expired(); });
}

void BackupMgr::Stop() {
  std::lock_guard lock(mutex_);
  for (const std::weak_ptr<StopFlag>& flag : stopFlags_) {
    if (const auto stop = flag.lock()) *stop = true;
  }
}
