// How much of the installed application files may take up that nobody has signed. Whoever gets hold
// of a server could fill the disk with them.

#pragma once

#include <cstdint>

#include "Dev/Foun/filesystem.h"

class Room {
 public:
  // Looks at all that lies in the application, whose libraries are in this folder.
  explicit Room(const ghc::filesystem::path& libraries);

  // Whether there is room for the file at this place. If so, it counts as being there. There always
  // is for signed files, and for one that replaces a larger one.
  bool Has(const ghc::filesystem::path& file, const ghc::filesystem::path& place);

 private:
  uintmax_t taken_ = 0;  // bytes
};
