#include "outside/drivelogic/folder_walk.h"

#include <fcntl.h>

#include <cerrno>

#include "outside/drivelogic/volumes.h"

namespace {

std::pair<dev_t, ino_t> IdentityOf(const Folder& folder) {
  struct stat about {};
  fstat(folder.descriptor(), &about);
  return {about.st_dev, about.st_ino};
}

}  // namespace

bool FolderWalk::Through(const Folder& folder) {
  isWhole_ = true;
  begun_.insert(IdentityOf(folder));
  volume_ = VolumeOf(folder).f_mntfromname;
  Visit(folder, 0);
  return isWhole_;
}

// Asked of the open folder: a volume may be mounted in its place at any moment.
bool FolderWalk::IsPartOfWalk(const Folder& folder) const {
  return begun_.count(IdentityOf(folder)) == 0 && VolumeOf(folder).f_mntfromname == volume_;
}

void FolderWalk::Visit(const Folder& folder, unsigned depth) {
  // Each level keeps its folder open, and a Mac's program may have 256 files.
  constexpr unsigned kDeepest = 128;
  if (depth == kDeepest) return;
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
    } else {
      const Folder inner = folder.Inner(name);
      if (inner && !IsPartOfWalk(inner)) continue;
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
