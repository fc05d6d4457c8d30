#include "Dev/Pres/UIMGR/downloads.h"

#include "Dev/BL/VERMGR/version_manager.h"

Downloads::Scope::Scope(Downloads& downloads, std::shared_ptr<IVM> versions, GivenUp download)
    : downloads_(downloads) {
  std::lock_guard lock(downloads_.mutex_);
  entry_ = downloads_.running_.insert(downloads_.running_.end(), {std::move(versions), download});
}

Downloads::Scope::~Scope() {
  const auto [versions, download] = *entry_;
  {
    std::lock_guard lock(downloads_.mutex_);
    downloads_.running_.erase(entry_);
  }
  if (versions) versions->SetDownloadRetryFlag(true, download);
}

void Downloads::GiveUp(GivenUp download) {
  std::list<Running> running;
  {
    std::lock_guard lock(mutex_);
    running = running_;
  }
  for (const auto& [versions, which] : running)
    if (versions && which == download) versions->SetDownloadRetryFlag(false, download);
}
