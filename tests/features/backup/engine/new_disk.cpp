// The start-up disk has died, and with it the preferences. The backup itself tells what it holds.

#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/users.h"

using testing::UnorderedElementsAre;

namespace {

// The constructor writes one file into each of six folders, backs the folders up to one volume and
// then deletes the preferences, so what Listed() offers afterwards has to come from the backup.
// Offered() reduces that list to the original paths that can be restored, and ExpectAllBack()
// deletes the originals and restores them from both drives.
class NewDisk : public BackupEngine {
 protected:
  NewDisk() {
    std::vector<PATH_INFO> chosen;
    for (const fs::path& file : files_) {
      // Each file holds its own name, so ExpectAllBack() can check the content without a table of
      // texts.
      Write(file, file.filename());
      chosen.push_back({file.parent_path(), "", ""});
    }
    EXPECT_EQ(BackUp(store_, chosen).errType, BRFeatMsg::kDone);
    // Planted straight into the backup's tree. The matchers below compare whole lists, so it would
    // fail them if its folder were offered.
    Write(Root(store_).string() + Home().string() + "/Library/LaunchAgents/x.plist", "a program");
    fs::remove_all(*mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda");
  }

  std::vector<std::string> Offered(unsigned to) {
    std::vector<std::string> paths;
    for (const BRCommon::RESTORE_INFO& entry : Listed(to).folders) {
      if (entry.restoreVolumeStatus == RESTORE_POSSIBLE) paths.push_back(entry.srcPathInfo.path);
    }
    return paths;
  }

  void ExpectAllBack() {
    // The whole folder goes, not just the file, so the restore has to make it again.
    for (const fs::path& file : files_) fs::remove_all(file.parent_path());
    for (const unsigned drive : {kSystem, kCard}) {
      EXPECT_EQ(Restore(drive, Listed(drive)).errType, BRFeatMsg::kDone);
    }
    for (const fs::path& file : files_) EXPECT_EQ(Read(file), file.filename());
  }

  // Members are initialised in this order: files_ needs card_, cloud_, clouds_ and other_.
  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path cloud_ = Home() / "Library/Mobile Documents",
                 clouds_ = Home() / "Library/CloudStorage", other_ = Home().parent_path() / "other";
  // The last test takes the letter by index 0 and the picture by index 1.
  const std::vector<fs::path> files_ = {Home() / "Documents/letter",
                                        Home() / "Pictures/2023/picture",
                                        cloud_ / "note",
                                        clouds_ / "sheet",
                                        other_ / "page",
                                        card_.mountPoint / "DCIM/photo"};
};

}  // namespace

TEST_F(NewDisk, IsOfferedAllThatTheFinderShows) {
  // Pictures/2023 was chosen, but without preferences its parent Pictures is offered, and for DCIM
  // the whole card.
  EXPECT_THAT(Offered(kSystem), UnorderedElementsAre(Home() / "Documents", Home() / "Pictures",
                                                     cloud_, clouds_, other_));
  EXPECT_THAT(Offered(kCard), UnorderedElementsAre(card_.mountPoint));
  ExpectAllBack();
  if (!CanPlayUsers()) return;
  ASSERT_EQ(lchown(other_.c_str(), 12345, 12345), 0);
  EXPECT_THAT(Offered(kSystem),
              UnorderedElementsAre(Home() / "Documents", Home() / "Pictures", cloud_, clouds_))
      << "another user has that home now";
}

TEST_F(NewDisk, KeepsAllOnOfferAfterItsFirstBackup) {
  const fs::path music = Home() / "Music";
  Write(music / "song", "notes");
  // Documents is in the old backup already and music is new. The offer must neither shrink to
  // these two nor name Documents twice.
  EXPECT_EQ(BackUp(store_, {{music, "", ""}, {Home() / "Documents", "", ""}}).errType,
            BRFeatMsg::kDone);
  EXPECT_THAT(Offered(kSystem), UnorderedElementsAre(Home() / "Documents", Home() / "Pictures",
                                                     music, cloud_, clouds_, other_));
  ExpectAllBack();
}

// A program has made an empty document in its old place, say. The old disk may go on as an external
// one, until it is erased.
TEST_F(NewDisk, KeepsWhatOnlyTheOldOneHadWhenItIsReplaced) {
  const fs::path letter = files_[0], picture = files_[1], root = Root(store_);
  fs::remove(root / "TalBRDB");
  const auto disk = Make<ICPLDisk>(feature.Platform());
  for (const fs::path& file : files_) {
    // The records now bear the card's UUID, as if the files had come from another disk.
    BRDBMgr(*disk, root / "TalBRDB").AddOrUpdateRecords({{"", file, card_.uuid, false, {}}});
  }
  const auto backUp = [&](const fs::path& file, const char* text) {
    if (text != nullptr) Write(file, text);
    EXPECT_EQ(BackUp(store_, {{file.parent_path(), "", ""}}).errType, BRFeatMsg::kDone);
    return Read(root.string() + file.string());
  };
  // Backed up unchanged first, the picture counts as the new disk's, so later texts replace its
  // copy without keeping a "picture 1".
  backUp(picture, nullptr);
  // In the first round the old copy becomes "letter 1" and "empty" takes its place. In the second
  // "a new text" replaces "empty", and "letter 1" stays.
  for (const char* text : {"empty", "a new text"}) {
    EXPECT_EQ(backUp(letter, text), text);
    EXPECT_EQ(backUp(picture, text), text);
    EXPECT_EQ(Read(root.string() + letter.string() + " 1"), letter.filename());
  }
  EXPECT_FALSE(fs::exists(root.string() + letter.string() + " 2")) << "that was the new one's";
  EXPECT_FALSE(fs::exists(root.string() + picture.string() + " 1")) << "the new one had it";
}
