#include "outside/drivelogic/folder_walk.h"

#include <fcntl.h>

#include <cerrno>

#include "mac/disks.h"

FolderWalk::FolderWalk() {
  struct stat folder;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (stat(volume.f_mntonname.c_str(), &folder) == 0) Close(folder);
  }
}

bool FolderWalk::Through(const Folder& folder) {
  isWhole_ = true;
  struct stat start;
  if (fstat(folder.descriptor(), &start) == 0) Close(start);
  Visit(folder, 0);
  return isWhole_;
}

void FolderWalk::Visit(const Folder& folder, unsigned depth) {
  // Each level keeps its folder open, and a Mac's program may have 256 files.
  constexpr unsigned kDeepest = 128;
  if (depth == kDeepest) {
    isWhole_ = false;
    return;
  }
  // The whole list first: some file systems pass over names when others are deleted meanwhile.
  const std::vector<std::string> names = folder.List();
  if (errno != 0) NoteFailure();

  for (const std::string& name : names) {
    if (IsStopped()) return;
    struct stat about;
    if (fstatat(folder.descriptor(), name.c_str(), &about, AT_SYMLINK_NOFOLLOW) != 0) {
      NoteFailure();
    } else if (!S_ISDIR(about.st_mode)) {
      AtFile(folder, name, about);
    } else if (closed_.count({about.st_dev, about.st_ino}) == 0) {
      const Folder inner = folder.Inner(name);
      inner ? Visit(inner, depth + 1) : NoteFailure();
      AfterFolder(folder, name);
    }
  }
}

void FolderWalk::NoteFailure() {
  switch (errno) {
    case EACCES:
    case EPERM:
      return;
    case ENOENT:  // it was deleted or replaced meanwhile
    case ENOTDIR:
    case ELOOP:
      return;
    default:
      isWhole_ = false;
  }
}
