// Backups and restores from their order to their final answer.

#include "Dev/App/BR/BACKUPFEAT/Engine/file_selection.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/folder_sizes.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/new_work.h"
#include "tests/features/backup/engine/engine.h"

using testing::ElementsAre;

// A folder goes through a first backup, a second one after changes and a restore in which one of
// two changed files is chosen.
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
  // Later runs compare times, so a copy has to carry that of its original.
  EXPECT_EQ(fs::last_write_time(copy / "a.jpg"), fs::last_write_time(folder / "a.jpg"));

  // Changed, added and deleted.
  Write(folder / "a.jpg", "a new picture");
  // Two dots inside a name are no way to the folder above.
  Write(folder / "a..c.txt", "added");
  fs::remove_all(folder / "May");
  EXPECT_EQ(BackUp(store, {{folder, "", ""}}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "a.jpg"), "a new picture");
  EXPECT_EQ(Read(copy / "a..c.txt"), "added");
  EXPECT_EQ(Read(copy / "May/b.txt"), "text") << "nothing is deleted in a backup";

  // Only the chosen one of the changed files is overwritten.
  Write(folder / "a.jpg", "spoilt");
  Write(folder / "a..c.txt", "new work");
  // A file that can't be written must still be replaced, and its rights must outlast that.
  fs::permissions(folder / "a.jpg", fs::perms::owner_read);
  List list = Listed(kCard);
  ASSERT_EQ(list.folders.size(), 1);
  EXPECT_EQ(list.folders[0].restoreVolumeStatus, RESTORE_POSSIBLE);
  // Two changed files and the missing May/b.txt.
  EXPECT_EQ(list.folders[0].restoreFileCount, 3);
  // The list of changes has just those that would be overwritten. A missing file needs no choice
  // and comes back anyway.
  for (FileChange& file : list.modified.at(folder)) {
    file.isSkip = file.filePath.filename() != "a.jpg";
  }
  answer = Restore(kCard, list);
  EXPECT_EQ(answer.respType, BRFeatMsg::BR_RESP_RESTORE_RESULT);
  EXPECT_EQ(answer.errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(folder / "a.jpg"), "a new picture");
  EXPECT_EQ(fs::status(folder / "a.jpg").permissions(), fs::perms::owner_read) << "as it was";
  EXPECT_EQ(Read(folder / "a..c.txt"), "new work");
  EXPECT_EQ(Read(folder / "May/b.txt"), "text");
}

TEST_F(BackupEngine, ADriveThatHoldsItsOwnBackupsIsNotCopiedIntoItself) {
  const Volume store = Named("Store");
  Write(store.mountPoint / "a.txt", "a");
  // In the second run the first backup already lies on the drive that is copied.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(BackUp(store, {{store.mountPoint, "", ""}}).errType, BRFeatMsg::kDone);
  }
  const fs::path copy = Root(store).string() + store.mountPoint.string();
  EXPECT_EQ(Read(copy / "a.txt"), "a");
  // The folder that holds the backups is left out, or each run would copy the one before it.
  EXPECT_FALSE(fs::exists(copy / Root(store).parent_path().filename()));

  // Now a folder inside the backup is chosen itself, and even that isn't copied into the same
  // backup.
  BackUp(store, {{copy, "", ""}});
  EXPECT_FALSE(fs::exists(Root(store).string() + copy.string() + "/a.txt"));
}

TEST_F(BackupEngine, TwoVolumesThatBackEachOtherUpDoNotFillUp) {
  const Volume store = Named("Store"), card = Named("CARD"), portable = Named("Portable");
  for (const Volume& volume : {store, card, portable}) {
    // Named after its volume, so every copy shows where it comes from.
    Write(volume.mountPoint / ("of " + volume.device), "text");
  }
  // The card starts with a backup of a third volume, which then travels on to the store.
  BackUp(card, {{portable.mountPoint, "", ""}});
  const PATH_INFO whole{card.mountPoint, "", card.uuid};
  for (int week = 0; week < 2; ++week) {
    EXPECT_EQ(BackUp(store, {whole}).errType, BRFeatMsg::kDone);
    EXPECT_EQ(BackUp(card, {{store.mountPoint, "", ""}}).errType, BRFeatMsg::kDone);
  }
  BackUp(store, {whole});
  for (const Volume& volume : {store, card}) {
    // An original and its copies have the same name, so a plain set would count them once.
    std::multiset<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(volume.mountPoint)) {
      const std::string name = entry.path().filename();
      if (name.rfind("of ", 0) == 0) files.insert(name);
    }
    // For the store these are its own file, the copy of it that came back with the card, and those
    // of the card and the portable. More would mean that copies of copies pile up.
    EXPECT_EQ(files.size(), 4) << "its own, twice, and two of others";
  }
  BRFeatMsg::FILE_SIZE_INFO sizes;
  const std::atomic<bool> stop{false};
  const auto disk = Make<ICPLDisk>(feature.Platform());
  EXPECT_TRUE(ScanFilesForHome(feature.Platform(),
                               *FindTarget(*disk, {store.device, "", store.uuid}), whole,
                               Root(store).string() + whole.path, {MIME_ALL}, sizes, stop));
  // After all these rounds a further backup would find nothing to do, so it has come to rest.
  EXPECT_EQ(sizes.totalBackupFilesCount, 0);
}

// The user may wipe the volume with that copy next.
TEST_F(BackupEngine, TheCopyOfAFileThatTheTargetHasLostIsBackedUp) {
  const Volume store = Named("Store"), card = Named("CARD"), portable = Named("Portable");
  Write(portable.mountPoint / "letter", "text");
  BackUp(card, {{portable.mountPoint, "", ""}});
  Write(card.mountPoint / "page", "text");
  BackUp(store, {{card.mountPoint, "", ""}});
  // From here on the page exists only in the store's backup of the card.
  fs::remove(card.mountPoint / "page");

  const fs::path copy = Root(store).string() + card.mountPoint.string();
  const fs::path backups = copy / Root(store).parent_path().filename();
  const fs::path letter = Root(card).string() + portable.mountPoint.string() + "/letter";
  // The same backups are reached by the whole volume, by the copy of the card, and by the folder
  // of backups inside that copy. The card still has the letter in its own backup, yet the last
  // choice copies it.
  for (const auto& [chosen, file] :
       {std::pair(store.mountPoint, copy / "page"), std::pair(copy, copy / "page"),
        std::pair(backups, copy / letter.lexically_relative(card.mountPoint))}) {
    // Removes what the previous choice has copied, so that each has to do the work itself.
    fs::remove_all(Root(card).string() + store.mountPoint.string());
    EXPECT_EQ(BackUp(card, {{chosen, "", ""}}).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(Root(card).string() + file.string()), "text") << chosen;
  }

  // Cards without a UUID are all alike.
  Write(copy / ".volume", "\n");
  BRFeatMsg::FILE_SIZE_INFO sizes;
  const std::atomic<bool> stop{false};
  const auto disk = Make<ICPLDisk>(feature.Platform());
  BackupTarget target = *FindTarget(*disk, {portable.device, "", portable.uuid});
  target.volumeGuid.clear();
  ScanFilesForHome(feature.Platform(), target, {copy, "", ""}, "", {MIME_ALL}, sizes, stop);
  EXPECT_EQ(sizes.totalBackupFilesCount, 3) << "page, letter and the record of it";
}

// It was chosen as a whole, by a link, and the backups on it came with it. They have gone on since.
TEST_F(BackupEngine, ARestoreBringsTheBackupsOfAVolumeOnlyWhatTheyLack) {
  const Volume store = Named("Store"), card = Named("CARD"), portable = Named("Portable");
  // The page lies in a folder that has the name of the backups' folder, but not at the top of the
  // card.
  const fs::path backups = Root(card), copies = backups.string() + portable.mountPoint.string(),
                 records = backups / "TalBRDB", journal = backups / "TalBRDB-journal",
                 link = Home() / "card",
                 page = card.mountPoint / "2023" / backups.parent_path().filename() / "May/page";
  for (const char* name : {"letter", "note"}) Write(portable.mountPoint / name, "old");
  Write(page, "old");
  BackUp(card, {{portable.mountPoint, "", ""}});
  // It is there when the store copies the card and is removed from the card afterwards, so the
  // restore could bring it back.
  Write(journal, "of a run that was killed");
  fs::create_directory_symlink(card.mountPoint, link);
  BackUp(store, {{link, "", ""}});
  fs::remove(journal);
  Write(portable.mountPoint / "letter", "newer text");
  BackUp(card, {{portable.mountPoint, "", ""}});
  // By now the card's backups are ahead of their copy in the store, and these records belong to
  // the newer state.
  const std::string newest = Read(records);
  // A copy that the card's backup lacks, while the letter there is newer than the store's.
  fs::remove(copies / "note");
  Write(page, "spoilt");

  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copies / "letter"), "newer text");
  EXPECT_EQ(Read(copies / "note"), "old");
  EXPECT_EQ(Read(page), "old") << "only its folder has such a name";
  // Compared as a truth value, so a failure doesn't print all the records.
  EXPECT_TRUE(Read(records) == newest);
  EXPECT_FALSE(fs::exists(journal)) << "it would undo them";
  // With no records on the card there is nothing newer to protect, so the older ones do come back.
  fs::remove(records);
  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  EXPECT_TRUE(fs::exists(records));
}

// Links to folders are passed over, unless they are chosen themselves.
TEST_F(BackupEngine, AChosenLinkIsCopiedBesideTheFolderAroundIt) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", link = folder / "pictures";
  Write(folder / "a", "a");
  Write(card.mountPoint / "elsewhere/b", "b");
  fs::create_directory_symlink(card.mountPoint / "elsewhere", link);
  // The folder alone wouldn't bring the pictures, as the link in it is passed over. Chosen itself,
  // it gets a real folder under its own path.
  EXPECT_EQ(BackUp(store, {{folder, "", ""}, {link, "", ""}}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(Root(store).string() + folder.string() + "/a"), "a");
  EXPECT_EQ(Read(Root(store).string() + link.string() + "/b"), "b");

  // Deleted through the link, so it is missing in "elsewhere", and the restore has to write
  // through the link again.
  fs::remove(link / "b");
  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(link / "b"), "b");
}

TEST_F(BackupEngine, OnlyTheChosenKindsAreCopied) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  // The capital letters check that the case of a suffix doesn't matter.
  for (const char* name : {"a.JPG", "b.mov", "c.txt"}) Write(folder / name, name);
  fs::create_directory(folder / "empty");
  EXPECT_EQ(BackUp(store, {{folder, "", ""}}, {MIME_IMAGE, MIME_VIDEO}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "a.JPG"), "a.JPG");
  EXPECT_EQ(Read(copy / "b.mov"), "b.mov");
  EXPECT_FALSE(fs::exists(copy / "c.txt"));
  // A backup of all kinds keeps empty folders, as the first test shows; with chosen kinds they are
  // left out.
  EXPECT_FALSE(fs::exists(copy / "empty"));
}

// Its copy is there, but a file system may list it under another form of the name.
TEST_F(BackupEngine, ANewNameWithAnUnchangedCopyAndRecordIsNotCopied) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  Write(folder / "a", "text");
  BackUp(store, {{folder, "", ""}});
  const auto disk = Make<ICPLDisk>(feature.Platform());
  FileSelection selection(*disk, *FindTarget(*disk, {store.device, "", store.uuid}), {MIME_ALL});
  const FolderContainer entries(*disk, Tree::kOriginals, Folder(folder), folder);
  const FileInfo& file = entries.files.at("a");

  // Reports "a" as a new name with this size and time, and lets the selection strike out what
  // needs no copy. The file is taken if it is still in the list.
  const auto isTaken = [&](uint64_t size, FileTime time, bool inLocalTime = false) {
    FolderChanges changes{folder, copy, {{"a", size, time, true}}, {}, false, inLocalTime};
    selection.Apply(changes, card.uuid);
    return !changes.files.empty();
  };
  EXPECT_FALSE(isTaken(file.size, file.modifiedTime));
  // Three bytes instead of four, while the record still says four.
  Write(copy / "a", "cut");
  EXPECT_TRUE(isTaken(file.size, file.modifiedTime)) << "the copy isn't whole";
  // The length is right again, so only the time tells it from the copy that was recorded.
  Write(copy / "a", "TEXT");
  fs::last_write_time(copy / "a", fs::last_write_time(folder / "a") - std::chrono::hours(1));
  EXPECT_TRUE(isTaken(file.size, file.modifiedTime)) << "an older one has come back";
  using std::chrono::seconds;
  // The copy has lost its fractions of a second, as on a file system that stores whole ones. The
  // record still has the exact time and matches.
  fs::last_write_time(copy / "a", std::chrono::floor<seconds>(fs::last_write_time(folder / "a")));
  EXPECT_FALSE(isTaken(file.size, file.modifiedTime));
  EXPECT_TRUE(isTaken(file.size, file.modifiedTime + seconds(1))) << "only its record is exact";
  EXPECT_TRUE(isTaken(file.size + 1, file.modifiedTime));
  // The record alone must not stand in for a copy.
  fs::remove(copy / "a");
  EXPECT_TRUE(isTaken(file.size, file.modifiedTime)) << "the copy is lost";

  // A new backup records a time in whole seconds, so that what differs below is the hour.
  fs::last_write_time(folder / "a", std::chrono::floor<seconds>(fs::last_write_time(folder / "a")));
  BackUp(store, {{folder, "", ""}});
  // One hour later than recorded. That is accepted because the last argument says that the volume
  // keeps local time.
  const FileTime shown = std::chrono::floor<seconds>(file.modifiedTime) + std::chrono::hours(1);
  EXPECT_FALSE(isTaken(file.size, shown, true)) << "after summer time";
}

// As exFAT does on a Mac: "a" and two dots. Both file systems find a file by either name.
TEST_F(BackupEngine, ACopyWhoseNameIsListedInAnotherFormIsThatOfItsOriginal) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  // Gives the file a second name that opens it but isn't listed, as with a file system that treats
  // both forms alike.
  const auto findAlsoBy = [](const fs::path& file, const fs::path& name) {
    fs::create_hard_link(file, file.parent_path() / name);
    Macctl("hide " + (file.parent_path() / name).string());
  };
  const std::string composed = "M\u00e4rz.", decomposed = "Ma\u0308rz.";
  for (const char* state : {"missing", "spoilt", "unchanged"})
    Write(folder / (composed + state), "1");
  BackUp(store, {{folder, "", ""}});
  fs::remove(folder / (composed + "missing"));
  Write(folder / (composed + "spoilt"), "spoilt");
  for (const char* state : {"missing", "spoilt", "unchanged"}) {
    // The backup lists the other form from now on, while the originals are still listed by the
    // first.
    fs::rename(copy / (composed + state), copy / (decomposed + state));
    findAlsoBy(copy / (decomposed + state), composed + state);
    const fs::path original = folder / (composed + state);
    if (fs::exists(original)) findAlsoBy(original, decomposed + state);
  }
  // Another listed name of the spoilt file, without a copy. It must not change the counts below.
  fs::create_hard_link(folder / (composed + "spoilt"), folder / "a new link");

  const List list = Listed(kCard);
  // The missing file and the spoilt one. Comparing listed names as bytes would take all three for
  // missing.
  EXPECT_EQ(list.folders.at(0).restoreFileCount, 2);
  ASSERT_EQ(list.modified.size(), 1);
  EXPECT_EQ(list.modified.at(folder).size(), 1);
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
  // It returns under the form that the backup lists.
  EXPECT_EQ(Read(folder / (decomposed + "missing")), "1");
  EXPECT_EQ(Read(folder / (composed + "spoilt")), "1");
}

// What was a folder at the last backup is a file by now, and the other way round.
TEST_F(BackupEngine, WhatIsInTheWayOfACopyStaysInTheBackup) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  Write(folder / "a/1", "in a folder");
  Write(folder / "b", "a file");
  BackUp(store, {{folder, "", ""}});
  fs::remove_all(folder);
  // The folder "a" is now a file and the file "b" a folder, so each new copy finds something of
  // the other kind in its place. The old ones move to "a 1" and "b 1".
  Write(folder / "a", "a file");
  Write(folder / "b/1", "in a folder");
  EXPECT_EQ(BackUp(store, {{folder, "", ""}}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "a"), "a file");
  EXPECT_EQ(Read(copy / "b/1"), "in a folder");
  EXPECT_EQ(Read(copy / "a 1/1"), "in a folder");
  EXPECT_EQ(Read(copy / "b 1"), "a file");
}

TEST_F(BackupEngine, ALinkOnTheTargetLeadsNoCopyOutOfTheBackup) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  Write(folder / "sub/a", "new");
  Write(card.mountPoint / "elsewhere/a", "somebody's");
  BackUp(store, {{folder, "", ""}});
  fs::remove_all(copy / "sub");
  // The copy of "sub" is missing and has to be made again, and following this link would write
  // "new" over the file elsewhere.
  fs::create_directory_symlink(card.mountPoint / "elsewhere", copy / "sub");
  BackUp(store, {{folder, "", ""}});
  EXPECT_EQ(Read(card.mountPoint / "elsewhere/a"), "somebody's");
}

// The second one a moment after the first was copied.
TEST_F(BackupEngine, AnEditOfEqualLengthIsCopied) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path file = card.mountPoint / "2023/a", copy = Root(store).string() + file.string();
  // Sets the time by hand, in milliseconds, so neither the speed of the test nor the clock
  // decides. The three-letter texts keep the size equal, and the time is all that differs.
  const auto writeAt = [&](const char* text, int milliseconds) {
    Write(file, text);
    fs::last_write_time(file, fs::file_time_type(std::chrono::milliseconds(milliseconds)));
    BackUp(store, {{file.parent_path(), "", ""}});
    return Read(copy);
  };
  EXPECT_EQ(writeAt("one", 10500), "one");
  // Thirty milliseconds later. The copy's time has a fraction, so it is taken as exact.
  EXPECT_EQ(writeAt("two", 10530), "two");
  EXPECT_EQ(writeAt("3rd", 11000), "3rd");
  // The copy's time is a whole 11 seconds, which may be rounded. The 1.5 seconds to 12.5 are
  // within what is allowed for that, so the file counts as unchanged.
  EXPECT_EQ(writeAt("4th", 12500), "3rd") << "times in whole seconds may be rounded";
  // Now the copy is 1.5 seconds later than its original instead of earlier.
  fs::last_write_time(copy, fs::file_time_type(std::chrono::seconds(14)));
  EXPECT_TRUE(Listed(kCard).modified.empty()) << "upwards, too";
}

// The last calls make sure of it, also when nothing is new.
TEST_F(BackupEngine, ARunEndsWhenAllHasReachedTheDisk) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023";
  Write(folder / "a", "text");
  // The path that was synced last, or an empty text if there was no sync so far.
  const auto synced = [] {
    const std::vector<mac::Value> records = control::Records("sync");
    return records.empty() ? "" : records.back()["path"].asString();
  };
  BackUp(store, {{folder, "", ""}});
  const size_t before = control::Records("sync").size();
  Write(folder / "a", "other text");
  BackUp(store, {{folder, "", ""}});
  EXPECT_GT(control::Records("sync").size(), before);
  // The target must come last in a backup. In the restore below it is the card, as that is what
  // was written to.
  EXPECT_EQ(synced(), store.mountPoint);
  Write(folder / "a", "spoilt");
  Restore(kCard, Listed(kCard));
  EXPECT_EQ(synced(), card.mountPoint);
}

// Two volumes of the drive have backups of the folder.
TEST_F(BackupEngine, TheNewestCopyComesBack) {
  const Volume store = Named("Store"), photos = Named("Photos"), card = Named("CARD");
  const fs::path file = card.mountPoint / "2023/a";
  // Both orders, so the right answer can't come from the order in which the volumes are searched.
  for (const auto& [older, newest] : {std::pair(photos, store), std::pair(store, photos)}) {
    // The old text is the longer one, so size can't decide in favour of the newest either.
    Write(file, "an old and long text");
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(1));
    BackUp(older, {{file.parent_path(), "", ""}});
    Write(file, "the newest");
    BackUp(newest, {{file.parent_path(), "", ""}});
    fs::remove(file);
    EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(file), "the newest");
    // Removes the copies from both volumes, so the second order doesn't meet those of the first.
    for (const Volume& target : {store, photos}) fs::remove_all(Root(target) / "Volumes");
  }
}

// Their copies lie in the backup's root, beside its records.
TEST_F(BackupEngine, WhoeverHasBackedUpTheWholeStartUpDiskGetsHisFilesBack) {
  const Volume store = Named("Store");
  const fs::path letter = Home() / "Documents/letter", fonts = "/System/Library/Fonts";
  Write(letter, "text");
  BackUp(store, {{letter.parent_path(), "", ""}});
  // An ordinary entry serves as the pattern, so that apart from the path the two below are like
  // real ones.
  PATH_INFO whole = Listed(kSystem).folders.at(0).srcPathInfo, inner = whole;
  whole.path = "/";
  inner.path = fonts;
  BRPrefMgr().AddToRestoreList(kSerial, store.uuid, {whole, inner});
  const fs::path system = Root(store) / "System";
  // Lies in the part of the backup that mirrors the system, and must not be offered as the user's
  // letter.
  Write(system / "Volumes/Data/letter", "text");
  Write(system / "Library/Fonts/font", "chosen itself");
  fs::remove(letter);
  // The font that was planted; a system folder counts if it was chosen itself.
  EXPECT_EQ(Listed(kSystem).folders.at(1).restoreFileCount, 1) << "that folder alone";

  fs::remove_all(system / "Library");
  const List list = Listed(kSystem);
  // The letter that was deleted from the home. That under System/Volumes/Data isn't counted.
  ASSERT_EQ(list.folders.at(0).restoreFileCount, 1);
  EXPECT_EQ(Restore(kSystem, list).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(letter), "text");
}

TEST_F(BackupEngine, ARestoreOverwritesNothingThatWasNotOffered) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023";
  Write(folder / "a", "old");
  Write(folder / "b", "old");
  BackUp(store, {{folder, "", ""}});
  fs::remove(folder / "a");
  List list = Listed(kCard);
  // The list says that "a" is missing, so it asked nobody whether this text may be replaced.
  Write(folder / "a", "new work");
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(folder / "a"), "new work") << "it was missing when the list was made";
  fs::remove(folder / "a");
  // The same once more, but the file appears after the run has compared the folders.
  feature.onceListed = [&] { Write(folder / "a", "new work"); };
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(folder / "a"), "new work") << "it came when the run had begun";

  // A message of somebody who has other plans.
  list = Listed(kCard);
  const fs::path copy = list.folders.at(0).targetPathInfo.path;
  // The entry now names another place than the one its copy belongs to, and the change names a
  // file that was never listed as changed. The order has to be refused before anything is written.
  list.folders[0].srcPathInfo.path = card.mountPoint / "elsewhere";
  list.modified = {{folder, {}}};
  list.modified[folder].emplace_back().filePath = copy / "a";
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kFailed);
  EXPECT_EQ(Read(folder / "a"), "new work");
  EXPECT_FALSE(fs::exists(card.mountPoint / "elsewhere"));
}

// Its turn may come hours after the user has chosen.
TEST_F(BackupEngine, ARestoreReplacesOnlyWhatTheUserHadBeforeHim) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", page = folder / "pages/a",
                 note = folder / "notes/a", picture = folder / "pictures/a";
  for (const fs::path& file : {page, note, picture}) Write(file, "first");
  BackUp(store, {{folder, "", ""}});
  for (const fs::path& file : {page, note, picture}) Write(file, "spoilt");
  // The user sees three spoilt files here, and "first" as the copy of each.
  const List list = Listed(kCard);
  Write(note, "other");
  // Replaces the note's copy, so what he chose to get back is no longer there.
  BackUp(store, {{note.parent_path(), "", ""}});
  Write(note, "better text");
  // Made before the page is written again, so that text is younger than the order.
  const RestoreOrder order{kSata, kCard, list.folders, list.modified};
  BackUp(store, {{store.mountPoint / "nothing", "", ""}});  // comes first
  Write(page, "new work");
  // The time of change is old, so only the time at which the file system last touched the entry
  // shows that the page is new.
  fs::last_write_time(page, fs::file_time_type(std::chrono::hours(1)));  // as if moved there
  runs.Start(order);
  // Two of the three were left alone, and the answer has to say so although the picture came back.
  EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kFailed);
  EXPECT_EQ(Read(page), "new work") << "since the order";
  EXPECT_EQ(Read(note), "better text") << "its copy is another one by now";
  EXPECT_EQ(Read(picture), "first");
}

// All are spoilt at once, and chosen. Replacing one changes the others' time of change.
TEST_F(BackupEngine, EachNameOfAFileIsRestored) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path letter = card.mountPoint / "2022/letter", other = card.mountPoint / "2023/letter",
                 link = card.mountPoint / "2023/link";
  Write(letter, "first");
  fs::create_directory(other.parent_path());
  fs::create_hard_link(letter, other);
  fs::create_symlink("../2022/letter", link);
  BackUp(store, {{letter.parent_path(), "", ""}, {other.parent_path(), "", ""}});
  // The hard link and the symbolic one lead to the same file, so one write spoils all three names.
  Write(letter, "spoilt");
  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  for (const fs::path& name : {letter, other, link}) EXPECT_EQ(Read(name), "first") << name;
}

TEST(NewWork, IsNothingOfADayThatIsYetToCome) {
  const FileTime now = TimeOf({time(nullptr), 0});
  const auto isNew = [&](int hours) {
    struct stat file {};
    file.st_ctim.tv_sec = time(nullptr) + hours * 3600;
    // The limit lies two hours back: a change three hours ago is the old state, one an hour ago is
    // new work, and one in two days can't be believed.
    return NewWork(now - std::chrono::hours(2)).Has(file, {});
  };
  EXPECT_FALSE(isNew(-3));
  EXPECT_TRUE(isNew(-1));
  EXPECT_FALSE(isNew(48)) << "the clock was wrong";
}

// One folder is listed by two paths, with copies of different days.
TEST(NewWork, IsANewerCopyThatTheRunHasBroughtByALink) {
  struct stat before {
  }, march{}, may{};
  march.st_ino = 1, march.st_mtim.tv_sec = 3;
  may.st_ino = 2, may.st_mtim.tv_sec = 5;
  NewWork work(TimeOf({time(nullptr), 0}));
  work.Replacing(before, march);
  // The run itself has put the March copy there, and the one from May is newer, so it may be
  // replaced.
  EXPECT_FALSE(work.Has(march, may));
  work.Replacing(march, may);
  // The other way round the file counts as new work, or the older copy would undo the newer one,
  // depending on the order of the paths.
  EXPECT_TRUE(work.Has(may, march));
}

TEST_F(BackupEngine, AChosenCopyThatIsGoneIsTold) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path letter = card.mountPoint / "2023/letter";
  const PATH_INFO folder{letter.parent_path(), "", ""};
  Write(letter, "first");
  BackUp(store, {folder});
  Write(letter, "spoilt");
  const List list = Listed(kCard);
  // Overwrites the copy with the spoilt text after the list was made, so the chosen "first" no
  // longer exists anywhere.
  BackUp(store, {folder});
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kFailed);
}

TEST_F(BackupEngine, ARunWithoutAnythingToDoSaysThatItFailed) {
  // No folders here, and no drive below. Both orders must still be answered, or whoever waits for
  // them would wait for good.
  runs.Start(BackupOrder{BRFeatMsg::BR_RESP_AUTO_BACKUP, kSata, kSerial, {}});
  runs.Start(RestoreOrder{kSata, kNoDrive, {{}}, {}});
  const std::vector<BRFeatMsg> answers = feature.Await(2);
  // The answers come in the order of the starts, each with the type that belongs to its order.
  EXPECT_EQ(answers[0].respType, BRFeatMsg::BR_RESP_AUTO_BACKUP);
  EXPECT_EQ(answers[1].respType, BRFeatMsg::BR_RESP_RESTORE_RESULT);
  for (const BRFeatMsg& answer : answers) EXPECT_EQ(answer.errType, BRFeatMsg::kFailed);
}
