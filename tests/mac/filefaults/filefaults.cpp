// Each kind of file call fails or ends the process, whichever library makes it, and only below the
// folder that is named.

#include "mac/filefaults/filefaults.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "Dev/Foun/folder.h"
#include "Dev/Foun/whole_file.h"
#include "mac/control/control.h"
#include "mac/files.h"
#include "mac/process.h"
#include "tests/support/file_faults.h"

namespace fs = std::filesystem;

namespace {

std::string Written(const fs::path& file) {
  std::ifstream in(file);
  std::string line;
  std::getline(in, line);
  return line;
}

bool Copied(const fs::path& from, const fs::path& to) {
  const int in = open(from.c_str(), O_RDONLY), out = open(to.c_str(), O_WRONLY | O_CREAT, 0600);
  const int result = mac::fcopyfile(in, out, [](size_t) { return true; });
  close(in);
  close(out);
  return result == 0;
}

class FileFaults : public testing::Test {
 protected:
  FileFaults() {
    std::string name = "/tmp/file-faults-XXXXXX";
    folder_ = mkdtemp(name.data());
    std::ofstream(folder_ / "old") << "old";
  }
  ~FileFaults() override { fs::remove_all(folder_); }

  fs::path folder_;
};

}  // namespace

TEST_F(FileFaults, EveryKindFails) {
  const fs::path old = folder_ / "old", other = folder_ / "new";
  std::error_code error;
  const struct {
    const char* kind;
    std::function<bool()> done;
  } cases[] = {
      {"open", [&] { return std::ofstream(other).is_open(); }},
      {"open", [&] { return open(old.c_str(), O_RDONLY) >= 0; }},
      {"open", [&] { return fs::directory_iterator(folder_, error) != fs::directory_iterator(); }},
      {"list", [&] { return !Folder(folder_).List().empty(); }},
      {"read", [&] { return Written(old) == "old"; }},
      {"write", [&] { return bool(std::ofstream(other) << "new" << std::flush); }},
      {"write", [&] { return fs::copy_file(old, other, error); }},
      {"write", [&] { return fs::resize_file(old, 1, error), !error; }},
      {"write", [&] { return syncfs(Folder(folder_).descriptor()) == 0; }},
      {"write", [&] { return fs::permissions(old, fs::perms(0600), error), !error; }},
      {"close",
       [&] {
         std::ofstream file(other);
         return file.close(), bool(file);
       }},
      {"rename", [&] { return fs::rename(old, other, error), !error; }},
      {"remove", [&] { return fs::remove(old, error); }},
      {"remove", [&] { return fs::remove_all(old, error), !error; }},
      {"mkdir", [&] { return fs::create_directory(other, error); }},
      {"mkdir", [&] { return fs::create_symlink("old", other, error), !error; }},
      {"write", [&] { return ReplaceFile(old, "new"); }},
      {"write", [&] { return Copied(old, other); }},
      {"rename", [&] { return mac::renamex_np(old, other, mac::RENAME_EXCL) == 0; }},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE("case " + std::to_string(i) + ", " + cases[i].kind);
    EXPECT_EQ(StatusWith(cases[i].kind, 1, "5", folder_, [&] { EXPECT_FALSE(cases[i].done()); }),
              0);
    EXPECT_EQ(Written(old), "old");
    fs::remove(other);
    EXPECT_TRUE(IsCutOff(cases[i].kind, 1, folder_, cases[i].done));
    fs::remove(other);
    EXPECT_EQ(
        StatusWith(cases[i].kind, 1, "5", "/tmp/elsewhere", [&] { EXPECT_TRUE(cases[i].done()); }),
        0);
    fs::remove(other);
    std::ofstream(old) << "old";
  }
}

// In open folders, too, whatever their names are by now.
TEST_F(FileFaults, NothingIsRenamedOverAnother) {
  for (const char* name : {"a", "b"}) fs::create_directory(folder_ / name);
  const Folder a((folder_ / "a").string()), b((folder_ / "b").string());
  fs::rename(folder_ / "b", folder_ / "c");
  const auto rename = [&](unsigned flags) {
    std::ofstream(folder_ / "a/file") << "new";
    return mac::renameatx_np(a.descriptor(), "file", b.descriptor(), "file", flags);
  };
  EXPECT_EQ(rename(mac::RENAME_EXCL), 0);
  std::ofstream(folder_ / "c/file") << "old";
  EXPECT_EQ(rename(mac::RENAME_EXCL), -1);
  EXPECT_EQ(errno, EEXIST);
  EXPECT_EQ(Written(folder_ / "c/file") + Written(folder_ / "a/file"), "oldnew");
  EXPECT_EQ(rename(0), 0);
  EXPECT_EQ(Written(folder_ / "c/file"), "new");
}

TEST_F(FileFaults, APowerCutAtEveryStepInTurn) {
  fs::create_directory_symlink(folder_, folder_ / "link");  // another way to the same files
  const auto work = [&] {
    for (const char* name : {"1", "2", "3"}) fs::create_directory(folder_ / "link" / name);
  };
  int step = 1;
  while (IsCutOff("mkdir", step, folder_, work)) {
    EXPECT_EQ(fs::exists(folder_ / "2"), step > 2);
    ++step;
  }
  EXPECT_EQ(step, 4);
}

TEST_F(FileFaults, PreloadedIntoAProgram) {
  const mac::control::TestMachine machine;
  const fs::path library = folder_ / "a library";
  fs::create_symlink(FILE_FAULTS, library);
  mac::NSTask task;
  task.launchPath = "/bin/sh";
  task.arguments = {"-c", "echo 1 >" + (folder_ / "1").string() + "; echo 2 >" +
                              (folder_ / "2").string() + "; awk 'BEGIN { print 3 >\"" +
                              (folder_ / "3").string() + "\" }'"};
  task.environment = FileFaultIn(library.c_str(), "open:2:28:" + folder_.string());
  task.captureError = true;
  ASSERT_TRUE(task.launch());
  task.waitUntilExit();
  EXPECT_TRUE(fs::exists(folder_ / "1"));
  EXPECT_FALSE(fs::exists(folder_ / "2"));
  EXPECT_TRUE(fs::exists(folder_ / "3")) << "what it starts is spared";
}
