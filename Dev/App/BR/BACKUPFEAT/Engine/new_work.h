// What a user has changed since he ordered a restore. It stays, even where he has chosen the copy.
//
// That goes by the time of change, not by the date of the content: what somebody has moved there
// may be of any age.

#pragma once

#include <sys/stat.h>

#include <mutex>
#include <set>
#include <utility>

#include "Dev/App/BR/BRC/file_change.h"

// One for all that a run replaces. Any thread may call.
class NewWork {
 public:
  explicit NewWork(FileTime since) : since_(since) {}

  // Whether `old` stays, and `copy` doesn't replace it. So does a newer copy that the run itself
  // has brought there, by a link.
  bool Has(const struct stat& old, const struct stat& copy) const;

  // Called before `copy` replaces `old`: both may have other names, by links, that are to be
  // replaced, too. They get a new time of change, though nobody has worked on them.
  void Replacing(const struct stat& old, const struct stat& copy);

 private:
  using Id = std::pair<dev_t, ino_t>;

  const FileTime since_;
  mutable std::mutex mutex_;
  std::set<Id> changedByUs_, copies_;
};
