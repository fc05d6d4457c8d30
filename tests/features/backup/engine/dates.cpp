// Files of equal size are told apart by their dates, which not every volume keeps as they were.

#include <fcntl.h>

#include "tests/features/backup/engine/engine.h"

using std::chrono::hours;
using std::chrono::microseconds;
using std::chrono::milliseconds;
using std::chrono::minutes;
using std::chrono::seconds;

namespace {

// Changes files in ways that their size often doesn't show, and checks which version then lies in
// the backup and which comes back from it. WriteAt sets a file's content together with an exact
// date. A test writes a first state, backs it up, changes contents, names or dates, and backs up
// or restores again. The contents are mostly of equal length, so that the date has to decide.
class Dates : public BackupEngine {
 protected:
  static void WriteAt(const fs::path& file, const std::string& content, FileTime date) {
    Write(file, content);
    const microseconds time = date.time_since_epoch();
    // Splits the time into whole seconds and nanoseconds: 1,900,000 microseconds give 1 second and
    // 900,000 * 1000 = 900,000,000 nanoseconds.
    const struct timespec at { time / seconds(1), time % seconds(1) / microseconds(1) * 1000 };
    const struct timespec times[] = {at, at};
    ASSERT_EQ(utimensat(AT_FDCWD, file.c_str(), times, 0), 0);
  }
  unsigned BackUpFolder(const fs::path& folder) {
    return BackUp(store_, {{folder, "", ""}}).errType;
  }
  // Joined as text, because the / operator would drop the root in front of an absolute path.
  fs::path CopyOf(const fs::path& file) { return Root(store_).string() + file.string(); }

  const Volume store_ = Named("Store");
  const fs::path documents_ = Home() / "Documents";
  const FileTime now_ = std::chrono::time_point_cast<microseconds>(FileTime::clock::now());
};

}  // namespace

// A forgotten first page comes in front.
TEST_F(Dates, RenamedFilesAreBackedUp) {
  for (int page = 1; page <= 3; ++page) {
    WriteAt(documents_ / std::to_string(page), "page " + std::to_string(page),
            now_ + minutes(page));
  }
  ASSERT_EQ(BackUpFolder(documents_), BRFeatMsg::kDone);
  // From the last page down, so that no rename overwrites a page: 3 becomes 4, 2 becomes 3, 1
  // becomes 2. Name 3 then holds a file that is older than its copy and of equal size, which must
  // count as a change too.
  for (int page = 3; page > 0; --page) {
    fs::rename(documents_ / std::to_string(page), documents_ / std::to_string(page + 1));
  }
  WriteAt(documents_ / "1", "page 0", now_ + minutes(4));
  ASSERT_EQ(BackUpFolder(documents_), BRFeatMsg::kDone);
  fs::remove_all(documents_);
  EXPECT_EQ(Restore(kSystem, Listed(kSystem)).errType, BRFeatMsg::kDone);
  for (int page = 0; page <= 3; ++page) {
    EXPECT_EQ(Read(documents_ / std::to_string(page + 1)), "page " + std::to_string(page));
  }
}

// After the loss of his disk a user brings back what he has, and that is old.
TEST_F(Dates, ANewerCopyStaysBesideTheOlderFileThatTakesItsPlace) {
  const fs::path letter = documents_ / "letter";
  // "first" is as long as "newer", so only the date differs; the other text differs in size as
  // well.
  for (const char* old : {"first", "the first text"}) {
    WriteAt(letter, "newer", now_);
    ASSERT_EQ(BackUpFolder(documents_), BRFeatMsg::kDone);
    WriteAt(letter, old, now_ - hours(80 * 24));
    ASSERT_EQ(BackUpFolder(documents_), BRFeatMsg::kDone);
    EXPECT_EQ(Read(CopyOf(letter)), old);
    EXPECT_EQ(Restore(kSystem, Listed(kSystem)).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(letter), old);
    EXPECT_EQ(Read(letter.string() + " 1"), "newer");
    // Both the files and the backup go, so that the second round starts from nothing.
    fs::remove_all(documents_);
    fs::remove_all(Root(store_));
  }
}

TEST_F(Dates, ASpoiltFileOfEqualSizeIsOffered) {
  const fs::path database = documents_ / "database";
  WriteAt(database, "good", now_ - hours(24));
  ASSERT_EQ(BackUpFolder(documents_), BRFeatMsg::kDone);
  // Both texts have 4 bytes, so only the later date shows that the file is no longer the one
  // backed up.
  WriteAt(database, "lost", now_);
  EXPECT_EQ(Restore(kSystem, Listed(kSystem)).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(database), "good");
}

// FAT begins with 1980, and shows its times otherwise after summer time. So do cards from cameras.
TEST_F(Dates, WhatAVolumeMakesOfThemIsNoChange) {
  const Volume target = Named("Photos");
  const fs::path card = Named("CARD").mountPoint / "2023";
  const FileTime noon(hours(20000 * 24 + 12));
  // The dates are those at the first and at the second backup. 3652 days are ten years with two
  // leap days, from 1970 to the start of 1980. On the card a shift of exactly one hour is no
  // change, but 20 minutes or a day is. On the disk an hour counts; losing 0.9 seconds within the
  // same second doesn't, while falling a full second back does.
  const struct {
    fs::path file;
    FileTime copied, found;
    bool isCopied;
  } cases[] = {
      {card / "without a date", FileTime(hours(3652 * 24)), FileTime(), false},
      {card / "summer", noon, noon + hours(1), false},
      {card / "winter", noon, noon - hours(1), false},
      {card / "20 minutes", noon, noon + minutes(20), true},
      {card / "the next day", noon, noon + hours(24), true},
      {documents_ / "an hour on a disk", noon, noon + hours(1), true},
      {documents_ / "without its fraction", noon + milliseconds(900), noon, false},
      {documents_ / "a second before", noon + milliseconds(900), noon - milliseconds(100), true},
  };
  const std::vector<PATH_INFO> folders{{card, "", ""}, {documents_, "", ""}};
  for (const auto& each : cases) WriteAt(each.file, "old", each.copied);
  BackUp(target, folders);
  // "new" is as long as "old", so the size gives nothing away and the copy's text tells whether it
  // was replaced.
  for (const auto& each : cases) WriteAt(each.file, "new", each.found);
  BackUp(target, folders);
  for (const auto& each : cases) {
    EXPECT_EQ(Read(Root(target).string() + each.file.string()), each.isCopied ? "new" : "old")
        << each.file;
  }
}
