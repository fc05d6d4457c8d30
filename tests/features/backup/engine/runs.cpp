// Backups and restores from their order to their final answer.

#include "tests/features/backup/engine/engine.h"

using testing::ElementsAre;

TEST_F(BackupEngine, CopiesWhatIsNewOrChangedAndBringsItBack) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023";
  Write(folder / "a.jpg", "old picture");
  Write(folder / "May/b.txt", "text");
  Write(folder / ".hidden", "x");
  fs::create_directories(folder / "empty");

  BRFeatMsg answer = BackUp(store, {{folder, "", ""}});
  EXPECT_EQ(answer.respType, BRFeatMsg::BR_RESP_BACKUP);
  EXPECT_EQ(answer.errType, BRFeatMsg::kDone);
  EXPECT_FALSE(answer.targetDiskInfo.volInfoList.empty());
  EXPECT_EQ(feature.progress.back(), 100);
  const fs::path copy = Root(store).string() + folder.string();
  EXPECT_EQ(Read(copy / "a.jpg"), "old picture");
  EXPECT_EQ(Read(copy / "May/b.txt"), "text");
  EXPECT_TRUE(fs::exists(copy / "empty"));
  EXPECT_FALSE(fs::exists(copy / ".hidden"));
  EXPECT_EQ(fs::last_write_time(copy / "a.jpg"), fs::last_write_time(folder / "a.jpg"));

  // Changed, added and deleted.
  Write(folder / "a.jpg", "a new picture");
  Write(folder / "c.txt", "added");
  fs::remove_all(folder / "May");
  EXPECT_EQ(BackUp(store, {{folder, "", ""}}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "a.jpg"), "a new picture");
  EXPECT_EQ(Read(copy / "c.txt"), "added");
  EXPECT_EQ(Read(copy / "May/b.txt"), "text") << "nothing is deleted in a backup";

  // Only the chosen one of the changed files is overwritten.
  Write(folder / "a.jpg", "spoilt");
  Write(folder / "c.txt", "new work");
  List list = Listed(kCard);
  ASSERT_EQ(list.folders.size(), 1);
  EXPECT_EQ(list.folders[0].restoreVolumeStatus, RESTORE_POSSIBLE);
  EXPECT_EQ(list.folders[0].restoreFileCount, 3);
  for (FileChange& file : list.modified.at(folder)) {
    file.isSkip = file.filePath.filename() != "a.jpg";
  }
  answer = Restore(kCard, list);
  EXPECT_EQ(answer.respType, BRFeatMsg::BR_RESP_RESTORE_RESULT);
  EXPECT_EQ(answer.errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(folder / "a.jpg"), "a new picture");
  EXPECT_EQ(Read(folder / "c.txt"), "new work");
  EXPECT_EQ(Read(folder / "May/b.txt"), "text");
}
