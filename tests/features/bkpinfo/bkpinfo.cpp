// The file of automatic backups, which several programs change.

#include <gtest/gtest.h>
#include <signal.h>

#include <fstream>
#include <thread>

#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/child_process.h"
#include "tests/support/machine.h"

namespace fs = ghc::filesystem;

namespace {

// Changes the file of automatic backups through BackupInfoFile and compares its raw text with what
// is read from it. The file has one entry for each drive, named by serial number. The fixture
// makes the folder first, because writing fails without it, and Write() puts damaged text in
// place. Further processes write at the same time and are killed, so a change has to appear whole
// or not at all and must keep the entries of others.
struct BackupFile : testing::Test {
  BackupFile() { fs::create_directories(path.parent_path()); }

  void Write(const std::string& text) { std::ofstream(path) << text; }
  std::string Text() { return ReadWholeFile(path).value_or("none"); }

  control::TestMachine machine;
  const fs::path path = fs::path(OSAL::SystemUtilsImplMac::GetCommonAppStorageDir()) /
                        "Orvenda/Orvenda Talveron/BR/BKPInfo";
  const BackupInfoFile file{L"test"};
};

}  // namespace

TEST_F(BackupFile, ChangesWhatItIsTold) {
  EXPECT_FALSE(file.RemoveAutoBackupInfoFromFile("A")) << "there is none";
  EXPECT_TRUE(file.WriteAutoBackupDetails("A", 1, false, 1700000000));
  EXPECT_TRUE(file.WriteAutoBackupDetails("a", 2, false));
  // Without a time the stored one stays, so "A" keeps 1700000000 while its frequency and mark
  // change. "a" is another drive and has no RECENT_BKP_TIME, as none was given.
  EXPECT_TRUE(file.WriteAutoBackupDetails("A", 0, true));
  EXPECT_EQ(Text(), R"({"A":{"DETAILS":{"FREQUENCY":0,"IS_FREQUENCY_REACHED":true,)"
                    R"("RECENT_BKP_TIME":1700000000}},)"
                    R"("a":{"DETAILS":{"FREQUENCY":2,"IS_FREQUENCY_REACHED":false}}})"
                    "\n");
  EXPECT_EQ(file.ReadAutoBackupDetails().at("A").recentBackupTime, 1700000000u);
  EXPECT_TRUE(file.RemoveAutoBackupInfoFromFile("A"));
  // A drive that isn't listed counts as removed as long as there is a file.
  EXPECT_TRUE(file.RemoveAutoBackupInfoFromFile("B"));
  EXPECT_EQ(file.ReadAutoBackupDetails().size(), 1u);
}

TEST_F(BackupFile, PutsADamagedOneAsideWithTheNextChange) {
  for (const std::string text : {"", "[1]", R"({"A":)"}) {
    Write(text);
    EXPECT_TRUE(file.ReadAutoBackupDetails().empty());
    // Reading finds no entries and leaves the damaged text where it is. The next write moves it
    // aside and starts with its own entry alone.
    EXPECT_EQ(Text(), text);
    EXPECT_TRUE(file.WriteAutoBackupDetails("A", 1, false));
    EXPECT_EQ(file.ReadAutoBackupDetails().size(), 1u);
    EXPECT_EQ(ReadWholeFile(path.string() + ".damaged"), text);
  }
  fs::remove_all(path.parent_path());
  EXPECT_FALSE(file.WriteAutoBackupDetails("A", 1, false)) << "the folder is the feature's";
}

// Programs that write at the same time, and are killed while they do.
TEST_F(BackupFile, IsWholeAtAnyMoment) {
  for (int drive = 0; drive < 50; ++drive) {
    ASSERT_TRUE(file.WriteAutoBackupDetails(std::to_string(drive), 1, false));
  }
  for (int round = 0; round < 20; ++round) {
    const auto write = [&] {
      // Runs until it is killed. The number picks one of the 50 drives already there, so the count
      // stays 50 whether or not a write was finished.
      for (;;) file.WriteAutoBackupDetails(std::to_string(getpid() % 50), 2, true);
    };
    const pid_t writers[] = {Child(write), Child(write)};
    // 5 to 24 milliseconds, so that the writers are stopped at different points of their work.
    std::this_thread::sleep_for(std::chrono::milliseconds(5 + round));
    for (const pid_t writer : writers) kill(writer, SIGKILL);
    for (const pid_t writer : writers) StatusOf(writer);
    ASSERT_EQ(file.ReadAutoBackupDetails().size(), 50u);
  }
  const std::string mine = "mine", theirs = "theirs";
  const pid_t other = Child([&] {
    for (int i = 0; i < 50; ++i) file.WriteAutoBackupDetails(theirs + std::to_string(i), 1, false);
  });
  // Both programs add names of their own: 50 from before, 50 of mine and 50 of theirs make 150.
  // One that wrote back an older state would lose some.
  for (int i = 0; i < 50; ++i) file.WriteAutoBackupDetails(mine + std::to_string(i), 1, false);
  StatusOf(other);
  EXPECT_EQ(file.ReadAutoBackupDetails().size(), 150u) << "no writer undoes the other's work";
}
