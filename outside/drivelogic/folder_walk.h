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

  // False when a part couldn't be read. What the user has no right to see isn't missed. Folders
  // where an earlier walk of this object began are left out.
  bool Through(const Folder& folder);

 protected:
  FolderWalk();

 private:
  // Whatever isn't a folder, links too.
  virtual void AtFile(const Folder& parent, const std::string& name, const struct stat& file) = 0;
  // All that lies in it has been visited.
  virtual void AfterFolder(const Folder& parent, const std::string& name) = 0;
  virtual bool IsStopped() const { return false; }

  void Visit(const Folder& folder, unsigned depth);
  void Close(const struct stat& folder) { closed_.emplace(folder.st_dev, folder.st_ino); }
  void NoteFailure();

  std::set<std::pair<dev_t, ino_t>> closed_;  // mount points, and where walks began
  bool isWhole_ = true;
};
