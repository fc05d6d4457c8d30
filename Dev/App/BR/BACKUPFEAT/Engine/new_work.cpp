#include "Dev/App/BR/BACKUPFEAT/Engine/new_work.h"

bool NewWork::Has(const struct stat& file) const {
  const std::lock_guard lock(mutex_);
  const bool isOurs = changedByUs_.count({file.st_dev, file.st_ino}) != 0;
  const FileTime changed = TimeOf(isOurs ? file.st_mtim : file.st_ctim);
  // Later ones are from before, when the clock was wrong.
  const auto latest = FileTime::clock::now() + std::chrono::hours(24);
  return changed > since_ && changed < latest;
}

void NewWork::Replacing(const struct stat& old, const struct stat& copy) {
  const std::lock_guard lock(mutex_);
  // Without another name its number is free for any new file.
  if (old.st_nlink > 1) changedByUs_.emplace(old.st_dev, old.st_ino);
  changedByUs_.emplace(copy.st_dev, copy.st_ino);
}
