#include "Dev/BL/VERMGR/room.h"

#include <algorithm>

#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "Dev/Foun/whole_file.h"

namespace fs = ghc::filesystem;

namespace {

constexpr uintmax_t kMost = 512 << 20;  // bytes

// 0 for signed files. Small ones count for more than they hold: each takes its time.
uintmax_t UnsignedSize(const fs::path& file) {
  constexpr uintmax_t kLeast = 16 << 10;
  return MayBeUnsigned(file) ? std::max(fs::file_size(file), kLeast) : 0;
}

bool AreEqual(const fs::path& one, const fs::path& other) {
  const auto content = ReadWholeFile(one);
  return content && content == ReadWholeFile(other);
}

// False: it stays a copy. Not every volume has links, and no file has any number of them.
bool BecomesLink(const fs::path& file, const fs::path& twin) {
  std::error_code failed;
  fs::remove(file);
  fs::create_hard_link(twin, file, failed);
  if (failed) fs::copy_file(twin, file);
  return !failed;
}

}  // namespace

Room::Room(const fs::path& libraries) {
  fs::recursive_directory_iterator file(libraries.parent_path());
  for (; file != end(file); ++file) {
    if (BearsMark(file->path().filename()) || file->path() == libraries / kArchives) {
      file.disable_recursion_pending();  // it is about to go
    } else if (fs::is_regular_file(file->symlink_status())) {
      const uintmax_t size = UnsignedSize(*file);
      taken_ += size;
      if (size == 0) signed_.emplace(file->file_size(), *file);
    }
  }
}

bool Room::Has(const fs::path& file, const fs::path& place) {
  const uintmax_t size = UnsignedSize(file), old = UnsignedSize(place);
  const uintmax_t others = taken_ - std::min(taken_, old);
  if (size > old && others + size > kMost) return false;
  taken_ = others + size;
  if (size == 0) Share(file);
  return true;
}

// No limit would do: whoever brings a copy first would keep the maker's own file out.
void Room::Share(const fs::path& file) {
  const uintmax_t size = fs::file_size(file);
  const auto [first, last] = signed_.equal_range(size);
  const auto twin =
      std::find_if(first, last, [&](const auto& other) { return AreEqual(other.second, file); });
  if (twin != last && BecomesLink(file, twin->second)) return;
  signed_.emplace_hint(first, size, file);  // where the next copy finds it first
}
