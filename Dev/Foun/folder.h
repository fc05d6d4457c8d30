// An open folder: the one that was looked at, whatever is renamed, mounted or linked in its place
// meanwhile. Where somebody else may write, a checked path can lead elsewhere a moment later. So
// open folders step by step, and work in the open one:
//
//   const Folder volume("/Volumes/Backup");
//   const Folder home = volume.Below("Users/first");
//   if (home) unlinkat(home.descriptor(), "letter.txt", 0);

#pragma once

#include <dirent.h>

#include <memory>
#include <string>
#include <vector>

#include "Dev/Foun/descriptor.h"
#include "Dev/Foun/filesystem.h"

class Folder {
 public:
  // Follows links, so only for paths that nobody else can change. Without an open folder, `errno`
  // tells why.
  explicit Folder(const std::string& path);
  // Takes an open folder over.
  explicit Folder(Descriptor folder);

  // The folder of this name in it. None where a link stands.
  Folder Inner(const std::string& name) const;
  // The same for each name of a relative path in turn.
  Folder Below(const ghc::filesystem::path& path) const;

  explicit operator bool() const { return open_ != nullptr; }
  int descriptor() const { return dirfd(open_.get()); }

  // Without "." and "..", also when it is asked again. `errno` is 0 when the list is whole.
  std::vector<std::string> List() const;

 private:
  struct Close {
    void operator()(DIR* folder) const { closedir(folder); }
  };

  std::unique_ptr<DIR, Close> open_;
};
