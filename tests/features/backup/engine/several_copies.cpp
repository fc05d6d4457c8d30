// Several backups have the same files: two volumes of the drive, or a folder and the one around it.

#include <cerrno>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/file_faults.h"

namespace {

// Keeps copies of the same files in backups on Store and Photos, where one chosen folder may lie
// inside another, and checks which copy a restore takes. The tests write originals, back up inner_
// and outer_ to different targets, then damage the originals and restore from the list. ListedFor
// narrows that list to one folder, as if the user had chosen it alone. ExpectAnswerWithout runs a
// restore in which a folder of a backup can't be opened and compares the final answer.
class SeveralCopies : public BackupEngine {
 protected:
  const Volume store_ = Named("Store"), photos_ = Named("Photos"), card_ = Named("CARD");
  const fs::path outer_ = card_.mountPoint / "ann", inner_ = outer_ / "Documents";

  // What the card gets back with this folder alone.
  List ListedFor(const fs::path& folder) {
    List list = Listed(kCard);
    const auto isAnother = [&](const auto& entry) { return entry.srcPathInfo.path != folder; };
    // Other folders leave the list of folders but keep their entries in list.modified.
    list.folders.erase(std::remove_if(list.folders.begin(), list.folders.end(), isAnother),
                       list.folders.end());
    return list;
  }

  // The answer to a restore of all that these folders lack, while one in a backup can't be read.
  static void ExpectAnswerWithout(const fs::path& unreadable, const List& list,
                                  BRFeatMsg::Error answer) {
    const int status = StatusWith("open", 1, std::to_string(EACCES), unreadable, [&] {
      PlayedFeature feature;
      BackupMgr runs(feature);
      // The list of changed files is left empty, so this order is about files that are missing.
      runs.Start(RestoreOrder{kSata, kCard, list.folders, {}});
      EXPECT_EQ(feature.Await().at(0).errType, answer);
    });
    EXPECT_EQ(status, 0) << unreadable;
  }
};

}  // namespace

// Whichever of them the user chooses, and wherever the newest copies lie.
TEST_F(SeveralCopies, EachFolderBringsAllItsFiles) {
  for (const fs::path& file : {outer_ / "page", inner_ / "letter", inner_ / "note"}) {
    Write(file, "text");
  }
  // Its path begins with that of inner_, "Documents copy" after "Documents", yet it lies outside.
  // Comparing without the separator would count it as a file of inner_.
  const fs::path neighbour = inner_.string() + " copy/letter";
  Write(neighbour, "text");
  BackUp(store_, {{inner_, "", ""}});
  Write(inner_ / "note", "newer text");
  Write(inner_ / "2024/later", "text");
  BackUp(photos_, {{outer_, "", ""}});
  // The outer folder lacks or has damaged page, the neighbour's letter, letter, note and
  // 2024/later, which makes 5. The inner one has the last three of these.
  for (const auto& [chosen, files] : {std::pair(outer_, 5), std::pair(inner_, 3)}) {
    SCOPED_TRACE(chosen);
    fs::remove(outer_ / "page");
    fs::remove(neighbour);
    fs::remove(inner_ / "letter");
    fs::remove(inner_ / "2024/later");
    Write(inner_ / "note", "spoilt");
    const List list = ListedFor(chosen);
    ASSERT_EQ(list.folders.size(), 1);
    EXPECT_EQ(list.folders[0].restoreFileCount, files);
    // Of the damaged files, note alone still exists; the others are missing and so aren't changes.
    EXPECT_EQ(list.modified.at(chosen).size(), 1);
    EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(inner_ / "letter"), "text");
    EXPECT_EQ(Read(inner_ / "2024/later"), "text") << "only the folder around it has a copy";
    EXPECT_EQ(Read(inner_ / "note"), "newer text");
    EXPECT_EQ(fs::exists(outer_ / "page"), chosen == outer_);
  }
}

// A changed file stands in the list of each folder.
TEST_F(SeveralCopies, AFileThatIsSkippedInAListOfAChosenFolderStays) {
  const fs::path note = inner_ / "note";
  Write(note, "text");
  BackUp(store_, {{inner_, "", ""}});
  BackUp(photos_, {{outer_, "", ""}});
  const auto afterSkippingIn = [&](const fs::path& skipping, List list) {
    Write(note, "changed");
    // The list was made before the file was changed, so the changes are taken from a new one,
    // while the folders stay those the caller chose.
    list.modified = Listed(kCard).modified;
    list.modified.at(skipping).at(0).isSkip = true;
    EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
    return Read(note);
  };
  for (const fs::path& skipping : {outer_, inner_}) {
    EXPECT_EQ(afterSkippingIn(skipping, Listed(kCard)), "changed");
  }
  // Both folders have an entry for the file, but the skip is set in the one that isn't restored
  // and has no effect.
  EXPECT_EQ(afterSkippingIn(inner_, ListedFor(outer_)), "text") << "that folder isn't chosen";
}

TEST_F(SeveralCopies, ANewestOneThatCannotBeReadIsTold) {
  Write(inner_ / "letter", "text");
  BackUp(store_, {{inner_, "", ""}});
  Write(inner_ / "letter", "newer text");
  BackUp(photos_, {{outer_, "", ""}});
  fs::remove_all(inner_);
  const fs::path newest = Root(photos_).string() + inner_.string();
  // The older copy on Store is still brought back, but the answer has to be kFailed, since the
  // user doesn't get the newest text.
  ExpectAnswerWithout(newest, ListedFor(inner_), BRFeatMsg::kFailed);
  EXPECT_EQ(Read(inner_ / "letter"), "text");
}

TEST_F(SeveralCopies, AFolderIsWholeThoughItsNeighbourCannotBeRead) {
  Write(inner_ / "letter", "text");
  Write(outer_ / "Movies/film", "text");
  BackUp(store_, {{inner_, "", ""}});
  BackUp(photos_, {{outer_, "", ""}});
  fs::remove_all(outer_);
  const fs::path movies = Root(photos_).string() + (outer_ / "Movies").string();
  // The film is outside inner_, so its unreadable folder is no loss here. With outer_ chosen, the
  // same folder makes the restore fail.
  ExpectAnswerWithout(movies, ListedFor(inner_), BRFeatMsg::kDone);
  EXPECT_EQ(Read(inner_ / "letter"), "text");
  ExpectAnswerWithout(movies, ListedFor(outer_), BRFeatMsg::kFailed);
}

TEST_F(SeveralCopies, AnOldOneIsNoChangeOfAFileWhoseNewestIsThere) {
  // Each target holds the newest copy once, so the result can't depend on the order in which the
  // backups are searched.
  for (const auto& [older, newest] : {std::pair(photos_, store_), std::pair(store_, photos_)}) {
    Write(inner_ / "letter", "an old and long text");
    // An hour's distance makes clear which copy is older, even if both are written within the same
    // moment.
    fs::last_write_time(inner_ / "letter",
                        fs::file_time_type::clock::now() - std::chrono::hours(1));
    BackUp(older, {{inner_, "", ""}});
    Write(inner_ / "letter", "the newest");
    BackUp(newest, {{inner_, "", ""}});
    const List list = Listed(kCard);
    EXPECT_EQ(list.folders.size(), 2);
    EXPECT_TRUE(list.modified.empty());
    // Otherwise the second round would find the copies of the first.
    for (const Volume& target : {store_, photos_}) fs::remove_all(Root(target) / "Volumes");
  }
}

// It may be half old, half new.
TEST_F(SeveralCopies, OneOfAFileThatNeverRestedIsOfferedOnlyWhereTheOriginalIsLost) {
  const fs::path disk = inner_ / "disk";
  Write(disk, std::string(8 << 20, 'a'));
  BackUp(store_, {{inner_, "", ""}});
  const auto disks = Make<ICPLDisk>(feature.Platform());
  const fs::path root = Root(store_);
  BRDBMgr records(*disks, root / "TalBRDB");
  std::atomic<bool> stop{false};
  // Each message makes the original longer while it is being read, so the file doesn't come to
  // rest during the copying.
  RunProgress progress(stop, [&](const BRFeatMsg&) { std::ofstream(disk, std::ios::app) << "a"; });
  progress.Expect(1, 100 << 20);  // something is told with each piece
  FileCopy copy(*disks, progress, Tree::kOriginals, {card_.mountPoint, card_.uuid}, {root, ""},
                [&](FileChange&& file) { records.AddOrUpdateRecords({file}); });
  copy.CopyFile(*copy.Open(inner_, root.string() + inner_.string()), "disk", false);
  copy.Finish();
  // Now the original differs from its copy, which would normally be offered as a change.
  std::ofstream(disk, std::ios::app) << "a";
  EXPECT_TRUE(Listed(kCard).modified.empty());
  fs::remove(disk);
  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  // Its contents aren't compared, because the copy may mix several states of the file.
  EXPECT_TRUE(fs::exists(disk));
}
