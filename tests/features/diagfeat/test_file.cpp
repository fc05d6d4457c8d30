// A short scan makes its file in a folder where others may write, too.

#include "Dev/App/DIS/DIAGFEAT/test_file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdarg>
#include <cstring>
#include <fstream>
#include <functional>
#include <utility>

#include "Dev/Foun/filesystem.h"

namespace fs = ghc::filesystem;

namespace {
// What somebody does once the file has its name, and before it is made.
std::function<void(const fs::path&)> meanwhile;
}  // namespace

extern "C" int open(const char* path, int flags, ...) {
  va_list more;
  va_start(more, flags);
  const mode_t mode = va_arg(more, mode_t);
  va_end(more);
  if (std::strstr(path, "TAL.tmp") != nullptr) {
    if (const auto act = std::exchange(meanwhile, nullptr)) act(path);
  }
  return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

TEST(TestFile, IsAlwaysANewOne) {
  std::string folder = fs::temp_directory_path() / "test-file-XXXXXX";
  mkdtemp(folder.data());
  const fs::path letter = fs::path(folder) / "letter";
  std::ofstream(letter) << "dear";
  const std::function<void(const fs::path&)> cases[] = {
      [&](const fs::path& place) { fs::create_symlink(letter, place); },
      [&](const fs::path& place) { fs::create_hard_link(letter, place); },
      [&](const fs::path& place) { fs::copy_file(letter, place); },
  };
  for (const auto& each : cases) {
    meanwhile = each;
    EXPECT_EQ(TestFile::Make(folder), nullptr);
  }
  EXPECT_NE(TestFile::Make(folder), nullptr);
  EXPECT_EQ(fs::file_size(letter), 4);
  fs::remove_all(folder);
}
