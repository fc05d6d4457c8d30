#include "Dev/Pres/UIMGR/downloads.h"

#include "Dev/BL/VERMGR/version_manager.h"

Downloads::Scope::Scope(Downloads& downloads, std::shared_ptr<IVM> versions, GivenUp download)
    : downloads_(downloads) {
  std::lock_guard lock(downloads_.mutex_);
  entry_ = downloads_.running_.insert(downloads_.running_.end(), {std::move(versions), download});
}

Downloads::Scope::~Scope() {
  const auto [versions, download] = *entry_;
  // Until the end, or a stop that is just given would be for the next one.
  std::lock_guard lock(downloads_.mutex_);
  downloads_.running_.erase(entry_);
  if (versions) versions->SetDownloadRetryFlag(true, download);
}

void Downloads::GiveUp(GivenUp download) {
  std::lock_guard lock(mutex_);
  for (const auto& [versions, which] : running_)
    if (versions && which == download) versions->SetDownloadRetryFlag(false, download);
}
