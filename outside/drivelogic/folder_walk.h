// Goes through folders and all that lies in them. Links are never followed, and other volumes never
// entered, so what is found lies where the walk began.

#pragma once

#include <sys/stat.h>

#include <set>
#include <string>
#include <utility>

#include "Dev/Foun/folder.h"

class FolderWalk {
 public:
  virtual ~FolderWalk() = default;

  // False when a part couldn't be read. What the user has no right to see isn't missed, nor what
  // lies more than 128 levels deep. Folders where an earlier walk of this object began are left
  // out.
  bool Through(const Folder& folder);

 private:
  // Whatever isn't a folder, links too.
  virtual void AtFile(const Folder& parent, const std::string& name, const struct stat& file) = 0;
  // All that lies in it has been visited.
  virtual void AfterFolder(const Folder& parent, const std::string& name) = 0;
  virtual bool IsStopped() const { return false; }

  void Visit(const Folder& folder, unsigned depth);
  bool IsPartOfWalk(const Folder& folder) const;
  void NoteFailure();

  std::set<std::pair<dev_t, ino_t>> begun_;  // where walks began
  std::string volume_;                       // of the present one, "/dev/disk3s1"
  bool isWhole_ = true;
};
