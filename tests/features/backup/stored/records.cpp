// The records of copied files, on the target's own volume.

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/stat.h>

#include <fstream>
#include <numeric>

#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/whole_file.h"
#include "mac/machine/machine.h"
#include "tests/support/machine.h"

namespace fs = ghc::filesystem;

namespace {

// Works with the encrypted database of copied files at a path in the test machine, partly through
// BRDBMgr and partly behind its back. File() makes a change whose path and volume lead to the
// record, while its size and time are what the record holds. AddOrUpdateRecords() needs no Init()
// before it, and GetMatchingRecords() gives a map whose keys come from KeyOf(). Several tests put
// something else in place of the database or its journal and check whether it is kept, replaced or
// waited for.
FileChange File(const std::string& path, const std::string& volume, uint64_t size, int time = 1) {
  return {"/x", path, volume, false, {size, FileTime(std::chrono::microseconds(time)), "", ""}};
}

struct BackupRecords : testing::Test {
  // A database left by an earlier test would supply records and make IsNew() false.
  BackupRecords() { fs::remove(path); }

  // "size time", or "none".
  std::string RecordOf(BRDBMgr& database, const FileChange& file) {
    // The size and time in the question don't matter: tests ask with size 0 and get what was
    // stored.
    const auto records = database.GetMatchingRecords({file});
    const auto found = records.find(database.KeyOf(file));
    if (found == records.end()) return "none";
    const FileInfo& info = found->second;
    return std::to_string(info.size) + " " +
           std::to_string(info.modifiedTime.time_since_epoch().count());
  }

  // As another program does.
  sqlite3* OpenWithKey() {
    sqlite3* database = nullptr;
    sqlite3_open(path.c_str(), &database);
    const std::string key = InstallationText("BackupRecordKey").value();
    // The key has to be set before the first statement, since SQLite reads the file's first page
    // then. The caller closes the connection.
    sqlite3_key(database, key.data(), static_cast<int>(key.size()));
    return database;
  }

  control::TestMachine machine;
  // The disk is made from the platform, and members are destroyed in reverse order, so the
  // platform has to stand above it.
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  const Owned<ICPLDisk> disk = Make<ICPLDisk>(*platform);
  const fs::path path = fs::path(mac::machine::Folder()) / "TalBRDB";
};

TEST_F(BackupRecords, BelongToTheirOwnerAlone) {
  BRDBMgr database(*disk, path);
  ASSERT_TRUE(database.Init());
  EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(BackupRecords, FollowTheVolumeAndAreReplaced) {
  const uint64_t large = uint64_t{5} << 30;
  {
    // The block ends this manager, so the one below must get its records from the file.
    BRDBMgr database(*disk, path);
    EXPECT_TRUE(database.AddOrUpdateRecords(
        {File("/Volumes/Photos/a'b.jpg", "G", 7), File("/Users/ann/ü", "H", 8, -5)}));
    // Tells whether this manager had to make the database, and stays true once records are in it.
    // The later manager finds the file and says false.
    EXPECT_TRUE(database.IsNew());
    // The same path and volume replace the record, so 5368709120 and time 2 come back instead of 7
    // and 1.
    EXPECT_TRUE(database.AddOrUpdateRecords({File("/Volumes/Photos/a'b.jpg", "G", large, 2)}));
  }
  BRDBMgr database(*disk, path);
  // The volume G now has another folder under /Volumes. The record is found all the same, because
  // it belongs to the volume and not to the name under which that is mounted.
  EXPECT_EQ(RecordOf(database, File("/Volumes/Photos 1/a'b.jpg", "G", 0)),
            std::to_string(large) + " 2");
  EXPECT_EQ(RecordOf(database, File("/Users/ann/ü", "H", 0)), "8 -5");
  EXPECT_EQ(RecordOf(database, File("/Users/ann/ü", "G", 0)), "none");
  EXPECT_FALSE(database.IsNew());
  // A plain SQLite file begins with these words, so the content must be encrypted.
  EXPECT_EQ(ReadWholeFile(path)->find("SQLite format"), std::string::npos);
}

// The file beside this one has nothing but the key and the form that theirs have.
TEST_F(BackupRecords, DatabasesOfFormerVersionsStay) {
  fs::copy_file(DATABASES "/TalBRDB", path);
  BRDBMgr database(*disk, path);
  EXPECT_TRUE(database.Init());
  EXPECT_FALSE(database.IsNew());
}

// All who use such a log share a file in memory. Whoever cuts that off would end the service.
TEST_F(BackupRecords, ADatabaseWithAWriteAheadLogIsMadeAnew) {
  fs::copy_file(DATABASES "/TalBRDB-with-log", path);
  BRDBMgr database(*disk, path);
  EXPECT_TRUE(database.Init());
  EXPECT_TRUE(database.IsNew());
}

// More than one statement can ask for.
TEST_F(BackupRecords, AnyNumberCanBeAskedFor) {
  std::vector<FileChange> files;
  // SQLite takes at most 32766 parameters in one statement by default, so the question has to be
  // split and the answers joined without losing one.
  for (int i = 0; i < 40000; ++i) files.push_back(File("/a/" + std::to_string(i), "G", i));
  BRDBMgr database(*disk, path);
  ASSERT_TRUE(database.AddOrUpdateRecords(files));
  EXPECT_EQ(database.GetMatchingRecords(files).size(), files.size());
  EXPECT_TRUE(database.GetMatchingRecords({}).empty());
}

// Others may write there. What they have prepared would run with each record.
TEST_F(BackupRecords, ADatabaseOfAnotherFormIsMadeAnew) {
  // Each change leaves a database that opens with the right key, so only its schema can show that
  // it has another form.
  for (const char* change : {"CREATE TRIGGER t AFTER INSERT ON backup_info BEGIN SELECT 1; END",
                             "CREATE VIEW v AS SELECT 1", "DROP TABLE backup_info",
                             "ALTER TABLE backup_info ADD COLUMN a CHECK (a IS NULL)"}) {
    SCOPED_TRACE(change);
    // This manager is gone at the end of the statement and doesn't hold the file while it is
    // changed below.
    ASSERT_TRUE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/a", "G", 7)}));
    sqlite3* database = OpenWithKey();
    ASSERT_EQ(sqlite3_exec(database, change, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
    BRDBMgr records(*disk, path);
    EXPECT_TRUE(records.AddOrUpdateRecords({File("/b", "G", 8)}));
    // The whole database was replaced, not just the foreign part removed, so the earlier record is
    // gone too.
    EXPECT_EQ(RecordOf(records, File("/a", "G", 0)), "none");
    EXPECT_EQ(RecordOf(records, File("/b", "G", 0)), "8 1");
  }
}

// An empty file is as good as an empty database.
TEST_F(BackupRecords, ALinkInTheirPlaceIsRemoved) {
  const fs::path other = path.string() + " elsewhere";
  std::ofstream(other).flush();
  fs::create_symlink(other, path);
  EXPECT_TRUE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/a", "G", 7)}));
  EXPECT_FALSE(fs::is_symlink(path));
  // Had the link been followed, the records would be in this file.
  EXPECT_EQ(ReadWholeFile(other), "");
  fs::remove(other);
}

// A journal can name a file that SQLite deletes once it has read the journal.
TEST_F(BackupRecords, AJournalOfSomebodyElseDeletesNoFile) {
  ASSERT_TRUE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/a", "G", 7)}));
  const std::string letter = path.string() + " letter";
  std::ofstream(letter) << "text";
  // Four bytes with the highest first. The upper two are always zero, which is enough for values
  // below 65536.
  const auto number = [](size_t value) {
    return std::string{0, 0, static_cast<char>(value >> 8), static_cast<char>(value)};
  };
  // SQLite looks for the name at the journal's end, with its length and the sum of its bytes. If
  // the sum were wrong, it would ignore the name, and the letter would survive without proving
  // anything.
  std::ofstream(path.string() + "-journal")
      << std::string(512, 'x') << letter << number(letter.size())
      << number(std::accumulate(letter.begin(), letter.end(), size_t{0}))
      << "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";

  EXPECT_TRUE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/b", "G", 8)}));
  EXPECT_EQ(ReadWholeFile(letter), "text");
  fs::remove(letter);
}

TEST_F(BackupRecords, APipeInPlaceOfTheirJournalHoldsNobody) {
  ASSERT_TRUE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/a", "G", 7)}));
  const std::string journal = path.string() + "-journal";
  // Opening a pipe to read waits until somebody opens it to write, and nobody does. The call below
  // has to fail instead of waiting.
  ASSERT_EQ(mkfifo(journal.c_str(), 0600), 0);
  EXPECT_FALSE(BRDBMgr(*disk, path).AddOrUpdateRecords({File("/b", "G", 8)}));
  fs::remove(journal);
}

// Another key means another program's file, or a damaged one. One that is in use is only busy.
TEST_F(BackupRecords, UnreadableDatabaseIsMadeAnewAndBusyOneStays) {
  std::ofstream(path) << std::string(8192, 'x');
  BRDBMgr database(*disk, path);
  ASSERT_TRUE(database.AddOrUpdateRecords({File("/a", "G", 7)}));
  EXPECT_TRUE(database.IsNew());

  sqlite3* writer = OpenWithKey();
  // The lock lasts until the connection is closed. Meanwhile the other manager must fail without
  // taking the file for a damaged one: afterwards the same manager can write, and the record of
  // "/a" is still there.
  ASSERT_EQ(sqlite3_exec(writer, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr), SQLITE_OK);
  BRDBMgr other(*disk, path);
  EXPECT_FALSE(other.AddOrUpdateRecords({File("/b", "G", 8)}));
  sqlite3_close(writer);
  EXPECT_TRUE(other.AddOrUpdateRecords({File("/b", "G", 8)}));
  EXPECT_EQ(RecordOf(other, File("/a", "G", 0)), "7 1");
}

}  // namespace
