// How much of the installed application files may take up that whoever gets hold of a server can
// bring there. He could fill the disk with them.

#pragma once

#include <cstdint>
#include <map>

#include "Dev/Foun/filesystem.h"

class Room {
 public:
  // Looks at all that lies in the application, whose libraries are in this folder.
  explicit Room(const ghc::filesystem::path& libraries);

  // Whether there is room for the file at this place. If so, it counts as being there. There always
  // is for signed files, and for one that replaces a larger one. A signed file of which the
  // application has a copy becomes a link to that, and takes up nothing.
  bool Has(const ghc::filesystem::path& file, const ghc::filesystem::path& place);

 private:
  void Share(const ghc::filesystem::path& file);

  uintmax_t taken_ = 0;                                     // by unsigned files, in bytes
  std::multimap<uintmax_t, ghc::filesystem::path> signed_;  // by their size
};
