#include "outside/drivelogic/clean_handlers.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "Dev/Foun/filesystem.h"
#include "mac/process.h"
#include "outside/drivelogic/folder_walk.h"

namespace fs = ghc::filesystem;

namespace {

// A handler takes one folder of each volume: in the user's home folder, if that lies there.
struct Handler {
  const char *name, *description;
  std::string (*folder)(bool isAtHome);
};

const Handler kHandlers[] = {
    {"Caches", "What applications keep to be faster, and make anew when they need it.",
     [](bool) { return std::string("Library/Caches"); }},
    {"Trash", "What has been moved to the trash.",
     [](bool isAtHome) {
       return isAtHome ? ".Trash" : ".Trashes/" + std::to_string(mac::getuid());
     }},
};

std::string DefaultName(const Handler& handler, const Place& place) {
  return handler.name + std::string(" ") + std::to_string(place.id);
}

// ---- The folder of a handler on one volume ----

struct Content {
  std::string volume;  // its device name
  Folder folder;       // none: it can't be read
};

// Whether the folder lies there, and no link has led elsewhere. The one above it is looked at, not
// opened: ".Trashes" may be entered, but not read.
bool IsAt(const fs::path& path, const Folder& start, const Folder& folder) {
  const std::string above = path.has_parent_path() ? path.parent_path().string() : ".";
  struct stat expected, parent;
  return fstatat(start.descriptor(), above.c_str(), &expected, AT_SYMLINK_NOFOLLOW) == 0 &&
         fstatat(folder.descriptor(), "..", &parent, 0) == 0 && parent.st_dev == expected.st_dev &&
         parent.st_ino == expected.st_ino;
}

// All folders of a handler that are there. They stay the same ones while they are open, so ask
// afterwards whether the volumes are.
//
// Whoever may write on a volume can put a link or another volume in a folder's place, at any
// moment. So the open folder is asked where it lies.
std::vector<Content> Open(const Handler& handler, const Place& place) {
  std::vector<Content> contents;
  for (const Volume& volume : place.volumes) {
    Folder start(volume.home.empty() ? volume.mountPoint : volume.home);
    if (!start) {
      contents.push_back({volume.device, std::move(start)});
      continue;
    }
    const fs::path path = handler.folder(!volume.home.empty());
    Folder folder = start.Inner(path.string());
    const bool isThere = folder ? VolumeOf(folder).f_mntfromname == "/dev/" + volume.device &&
                                      IsAt(path, start, folder)
                                : errno != ENOENT && errno != ENOTDIR && errno != ELOOP;
    if (isThere) contents.push_back({volume.device, std::move(folder)});
  }
  return contents;
}

class Sizes : public FolderWalk {
 public:
  uint64_t bytes = 0;

 private:
  void AtFile(const Folder&, const std::string&, const struct stat& file) override {
    bytes += static_cast<uint64_t>(file.st_size);
  }
  void AfterFolder(const Folder&, const std::string&) override {}
};

class Deletion : public FolderWalk {
 public:
  uint64_t bytes = 0;
  bool isComplete = true;

 private:
  void AtFile(const Folder& parent, const std::string& name, const struct stat& file) override {
    if (Delete(parent, name, 0)) bytes += static_cast<uint64_t>(file.st_size);
  }
  void AfterFolder(const Folder& parent, const std::string& name) override {
    Delete(parent, name, AT_REMOVEDIR);
  }
  bool Delete(const Folder& parent, const std::string& name, int flags) {
    if (unlinkat(parent.descriptor(), name.c_str(), flags) == 0) return true;
    isComplete &= errno == ENOENT;  // somebody else was faster
    return false;
  }
};

}  // namespace

eDRIVELOGIC_Err CleanHandlers::Prepare(const std::string& device) {
  place_ = FindPlace(device);
  return place_ ? DRIVELOGIC_DONE : DRIVELOGIC_UNKNOWN_VOLUME;
}

eDRIVELOGIC_Err CleanHandlers::Scan(std::vector<CLEAN_HANDLE_INFO>& out) const {
  if (!place_) return DRIVELOGIC_NO_HANDLERS;
  for (const Handler& handler : kHandlers) {
    CLEAN_HANDLE_INFO info{DefaultName(handler, place_),
                           handler.name,
                           handler.description,
                           0,
                           false,
                           static_cast<int>(out.size()),
                           false,
                           {}};
    for (const Volume& volume : place_.volumes) info.volumes.push_back({volume.device, 0});
    const std::vector<Content> contents = Open(handler, place_);
    if (!place_.IsThere()) return DRIVELOGIC_UNKNOWN_VOLUME;
    for (const Content& content : contents) {
      Sizes sizes;
      if (!content.folder || !sizes.Through(content.folder)) return DRIVELOGIC_CANNOT_READ;
      for (VolumeBytes& volume : info.volumes) {
        if (volume.volume == content.volume) volume.bytes = sizes.bytes;
      }
      info.bytesUsed += sizes.bytes;
    }
    out.push_back(std::move(info));
  }
  return DRIVELOGIC_DONE;
}

eDRIVELOGIC_Err CleanHandlers::Purge(const std::vector<CLEAN_SELECTION>& selection,
                                     std::vector<VolumeBytes>& freed) const {
  if (!place_) return DRIVELOGIC_NO_HANDLERS;
  std::vector<Content> contents;
  for (const CLEAN_SELECTION& choice : selection) {
    if (!choice.selected) continue;
    const auto handler = std::find_if(
        std::begin(kHandlers), std::end(kHandlers),
        [&](const Handler& one) { return DefaultName(one, place_) == choice.defaultName; });
    if (handler == std::end(kHandlers)) return DRIVELOGIC_NO_HANDLERS;
    for (Content& content : Open(*handler, place_)) contents.push_back(std::move(content));
  }
  if (!place_.IsThere()) return DRIVELOGIC_NO_HANDLERS;

  eDRIVELOGIC_Err result = DRIVELOGIC_DONE;
  for (const Content& content : contents) {
    Deletion deletion;
    const bool isDeletable = content.folder && !VolumeOf(content.folder).readOnly;
    if (!isDeletable || !deletion.Through(content.folder) || !deletion.isComplete) {
      result = DRIVELOGIC_CANNOT_DELETE;
    }
    if (deletion.bytes > 0) freed.push_back({content.volume, deletion.bytes});
  }
  return result;
}
