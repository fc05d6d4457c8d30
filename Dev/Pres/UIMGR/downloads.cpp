#include "Dev/Pres/UIMGR/downloads.h"

#include "Dev/BL/VERMGR/version_manager.h"

Downloads::Scope::Scope(Downloads& downloads, std::shared_ptr<IVM> versions)
    : downloads_(downloads) {
  std::lock_guard lock(downloads_.mutex_);
  entry_ = downloads_.running_.insert(downloads_.running_.end(), std::move(versions));
}

Downloads::Scope::~Scope() {
  const std::shared_ptr<IVM> versions = *entry_;
  {
    std::lock_guard lock(downloads_.mutex_);
    downloads_.running_.erase(entry_);
  }
  if (versions) versions->SetDownloadRetryFlag(true);
}

void Downloads::GiveUp() {
  std::list<std::shared_ptr<IVM>> running;
  {
    std::lock_guard lock(mutex_);
    running = running_;
  }
  for (const std::shared_ptr<IVM>& versions : running)
    if (versions) versions->SetDownloadRetryFlag(false);
}
