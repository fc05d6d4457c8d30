#include "Dev/Foun/folder.h"

#include <gmock/gmock.h>

namespace fs = ghc::filesystem;

// Where somebody else may write, a link leads to his aims, not to ours.
TEST(Folder, OpensWhatLiesInItAndNothingBehindALink) {
  std::string top = fs::temp_directory_path() / "folder-XXXXXX";
  const fs::path place = mkdtemp(top.data());
  fs::create_directories(place / "real/inner");
  fs::create_symlink("real", place / "link");
  fs::create_symlink("../real/inner", place / "real/link");

  const Folder folder(place);
  EXPECT_THAT(folder.Inner("real").List(), testing::UnorderedElementsAre("inner", "link"));
  EXPECT_TRUE(folder.Below("real/inner"));
  for (const char* path : {"link", "link/inner", "real/link", "real/..", "none"}) {
    EXPECT_FALSE(folder.Below(path)) << path;
  }
  fs::remove_all(place);
}
