/*
 * Tests how whole files are read, replaced and locked, each case in a temporary folder of its own
 * that the fixture removes. Several cases count the folder's entries after a replacement, so that
 * a temporary file left behind shows up. Failures are brought about by a limit on file size, a
 * child process that ends without cleaning up, and injected lock errors.
 */
#include "Dev/Foun/whole_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <thread>
#include <vector>

#include "mac/filefaults/filefaults.h"

namespace fs = ghc::filesystem;

namespace {

class WholeFile : public testing::Test {
 protected:
  WholeFile() {
    // mkdtemp writes over the six X's in place, so it needs a string of its own to change.
    std::string name = (fs::temp_directory_path() / "whole-file-XXXXXX").string();
    folder_ = mkdtemp(name.data());
    file_ = folder_ / "settings.json";
  }
  ~WholeFile() override { fs::remove_all(folder_); }

  // Nothing is left beside the file.
  size_t Entries() const {
    return static_cast<size_t>(std::distance(fs::directory_iterator(folder_), {}));
  }

  fs::path folder_, file_;
};

}  // namespace

TEST_F(WholeFile, NewContentTakesTheOldOnesPlace) {
  EXPECT_EQ(ReadWholeFile(file_), std::nullopt);
  EXPECT_EQ(ReadWholeFile(folder_), std::nullopt) << "a folder";
  ASSERT_TRUE(ReplaceFile(file_, "old", 0600));
  // The zero byte shows that the length is kept, and as no mode is given here, the 0600 of the old
  // file has to survive.
  ASSERT_TRUE(ReplaceFile(file_, std::string("n\0w", 3)));
  EXPECT_EQ(ReadWholeFile(file_), std::string("n\0w", 3));
  struct stat about {};
  ASSERT_EQ(stat(file_.c_str(), &about), 0);
  EXPECT_EQ(about.st_mode & 0777, 0600u) << "a secret file became readable";
  EXPECT_EQ(Entries(), 1u);
}

TEST_F(WholeFile, LinkStaysLink) {
  ASSERT_TRUE(ReplaceFile(file_, "old"));
  fs::create_symlink("settings.json", folder_ / "link");
  ASSERT_TRUE(ReplaceFile(folder_ / "link", "new"));
  EXPECT_TRUE(fs::is_symlink(folder_ / "link"));
  EXPECT_EQ(ReadWholeFile(file_), "new");
}

// The limit on a file's size stands for a full disk.
TEST_F(WholeFile, ShortWriteLeavesTheOldFile) {
  ASSERT_TRUE(ReplaceFile(file_, "old"));
  // Going over the limit raises this signal, which would end the process; ignored, it lets the
  // write fail with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  const rlimit small{1000, RLIM_INFINITY};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  EXPECT_FALSE(ReplaceFile(file_, std::string(5000, 'x')));
  EXPECT_EQ(ReadWholeFile(file_), "old");
  EXPECT_EQ(Entries(), 1u);
  EXPECT_FALSE(ReplaceFile(folder_ / "missing" / "file", "x"));
}

TEST_F(WholeFile, WhatAKilledProcessHasLeftGoesWithTheNextReplacement) {
  const pid_t killed = fork();
  if (killed == 0) {
    Replacement lost(file_);
    lost.Write("secret");
    // _exit runs no destructors, so `lost` can't tidy up and its unfinished file stays, as the
    // count of 1 below confirms.
    _exit(0);
  }
  waitpid(killed, nullptr, 0);
  ASSERT_EQ(Entries(), 1u);

  // This one is open while another replacement cleans up, which must tell its file from that of
  // the dead process.
  Replacement slow(file_);
  EXPECT_TRUE(ReplaceFile(file_, "new"));
  EXPECT_TRUE(slow.Write("newer") && slow.Finish()) << "it was still being written";
  EXPECT_EQ(ReadWholeFile(file_), "newer");
  EXPECT_EQ(Entries(), 1u);
}

TEST_F(WholeFile, OneWriterAtATime) {
  ASSERT_TRUE(ReplaceFile(file_, "0"));
  std::vector<std::thread> writers;
  for (int i = 0; i < 4; ++i) {
    writers.emplace_back([this] {
      // Four threads add 1 twenty-five times each, so a single lost update would leave less than
      // 100.
      for (int n = 0; n < 25; ++n) {
        // The lock is held from the reading to the replacing, on a file that no replacement swaps
        // for another.
        const FileLock lock(folder_ / "settings.lock");
        ASSERT_TRUE(lock);
        ASSERT_TRUE(ReplaceFile(file_, std::to_string(std::stoi(*ReadWholeFile(file_)) + 1)));
      }
    });
  }
  for (std::thread& writer : writers) writer.join();
  EXPECT_EQ(ReadWholeFile(file_), "100");
}

// As on some servers where homes lie.
TEST_F(WholeFile, IsLockedAlsoWhereNoLocksAreKnown) {
  // A file system without locks counts as locked, so that work can go on there; another error such
  // as EBADF doesn't.
  for (const auto& [error, isLocked] : {std::pair(ENOTSUP, true), {ENOLCK, true}, {EBADF, false}}) {
    SetFileFault(("lock:1:" + std::to_string(error) + ":" + folder_.string()).c_str());
    EXPECT_EQ(static_cast<bool>(FileLock(folder_ / "settings.lock")), isLocked) << error;
  }
}
