#include "Dev/Foun/folder.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "mac/disks.h"

Folder::Folder(int descriptor) : open_(descriptor < 0 ? nullptr : fdopendir(descriptor)) {
  if (!open_ && descriptor >= 0) close(descriptor);
}

Folder::Folder(const std::string& path)
    : Folder(mac::access(path, R_OK) == 0 ? open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)
                                          : -1) {}

Folder Folder::Inner(const std::string& name) const {
  constexpr int kFlags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
  return Folder(openat(descriptor(), name.c_str(), kFlags));
}

Folder Folder::Below(const ghc::filesystem::path& path) const {
  Folder folder = Inner(".");
  for (const auto& name : path) {
    if (!folder) break;
    if (name == "..") {
      errno = EINVAL;
      return Folder(-1);
    }
    if (!name.empty()) folder = folder.Inner(name.string());
  }
  return folder;
}

std::vector<std::string> Folder::List() const {
  std::vector<std::string> names;
  rewinddir(open_.get());
  errno = 0;
  while (const dirent* entry = readdir(open_.get())) {
    const std::string name = entry->d_name;
    if (name != "." && name != "..") names.push_back(name);
  }
  return names;
}
