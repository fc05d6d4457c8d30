#include "Dev/App/BR/BACKUPFEAT/Engine/new_work.h"

bool NewWork::Has(const struct stat& old, const struct stat& copy) const {
  const std::lock_guard lock(mutex_);
  const Id file(old.st_dev, old.st_ino);
  const bool isCopy = copies_.count(file) != 0, isOurs = isCopy || changedByUs_.count(file) != 0;
  if (isCopy && TimeOf(old.st_mtim) > TimeOf(copy.st_mtim)) return true;
  const FileTime changed = TimeOf(isOurs ? old.st_mtim : old.st_ctim);
  // Later ones are from before, when the clock was wrong.
  const auto latest = FileTime::clock::now() + std::chrono::hours(24);
  return changed > since_ && changed < latest;
}

void NewWork::Replacing(const struct stat& old, const struct stat& copy) {
  const std::lock_guard lock(mutex_);
  // Without another name its number is free for any new file.
  if (old.st_nlink > 1) changedByUs_.emplace(old.st_dev, old.st_ino);
  copies_.emplace(copy.st_dev, copy.st_ino);
}
