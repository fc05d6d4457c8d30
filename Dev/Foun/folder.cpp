/*
 * Opens folders relative to ones already open and lists them. Both Inner and the path constructor
 * hand a Descriptor to the first constructor, which makes the stream, and Below goes down by
 * repeated Inner.
 */
#include "Dev/Foun/folder.h"

#include <fcntl.h>

#include <cerrno>

#include "mac/disks.h"

Folder::Folder(Descriptor folder) : open_(folder ? fdopendir(folder.number()) : nullptr) {
  // The stream now owns the number; keeping it here too would close it twice.
  if (open_) folder.Release();
}

Folder::Folder(const std::string& path)
    : Folder(Descriptor(mac::access(path, R_OK) == 0
                            ? open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)
                            : -1)) {}

Folder Folder::Inner(const std::string& name) const {
  constexpr int kFlags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
  return Folder(Descriptor(openat(descriptor(), name.c_str(), kFlags)));
}

Folder Folder::Below(const ghc::filesystem::path& path) const {
  // A second opening of this same folder, which is also the answer for an empty path.
  Folder folder = Inner(".");
  for (const auto& name : path) {
    if (!folder) break;
    if (name == "..") {
      errno = EINVAL;
      return Folder(Descriptor());
    }
    if (!name.empty()) folder = folder.Inner(name.string());
  }
  return folder;
}

std::vector<std::string> Folder::List() const {
  std::vector<std::string> names;
  rewinddir(open_.get());
  // readdir gives null at the end and on an error alike; errno tells which.
  errno = 0;
  while (const dirent* entry = readdir(open_.get())) {
    const std::string name = entry->d_name;
    if (name != "." && name != "..") names.push_back(name);
  }
  return names;
}
