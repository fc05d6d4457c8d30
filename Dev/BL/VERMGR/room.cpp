#include "Dev/BL/VERMGR/room.h"

#include <algorithm>

#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/sign_checker.h"

namespace fs = ghc::filesystem;

namespace {

constexpr uintmax_t kMost = 64 << 20;  // bytes

// 0 for signed files. Small ones count for more than they hold: each takes its time.
uintmax_t UnsignedSize(const fs::path& file) {
  constexpr uintmax_t kLeast = 64 << 10;
  return MayBeUnsigned(file) ? std::max(fs::file_size(file), kLeast) : 0;
}

}  // namespace

Room::Room(const fs::path& libraries) {
  fs::recursive_directory_iterator file(libraries.parent_path());
  for (; file != end(file); ++file) {
    if (BearsMark(file->path().filename()) || file->path() == libraries / kArchives)
      file.disable_recursion_pending();  // it is about to go
    else
      taken_ += UnsignedSize(*file);
  }
}

bool Room::Has(const fs::path& file, const fs::path& place) {
  const uintmax_t size = UnsignedSize(file), old = UnsignedSize(place);
  const uintmax_t others = taken_ - std::min(taken_, old);
  if (size > old && others + size > kMost) return false;
  taken_ = others + size;
  return true;
}
