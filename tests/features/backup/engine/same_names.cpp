// Two volumes have the same name, as camera cards do.

#include <cerrno>

#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/file_faults.h"
#include "tests/support/programs.h"

namespace {

// Backs up and restores two volumes that are both called CARD and whose mount paths depend on the
// order in which they are attached, so a path alone doesn't tell whose files it holds. Mount
// exchanges the drives and refreshes card_ and portable_, while chosen_ keeps the paths and uuids
// from the constructor; the tests live on that difference. The two 1.jpg files hold different
// texts, so a mix-up shows in what is read. ExpectOwnFilesBack checks the way back to the volumes,
// ExpectOwnCopies the folders in the backup.
class SameNames : public BackupEngine {
 protected:
  SameNames() {
    Macctl("volume " + portable_.device + " name=CARD");
    Mount({"sd-card", "usb-sata"});
    Write(Folder(card_) / "1.jpg", "card");
    Write(Folder(portable_) / "1.jpg", "portable");
    // The card was attached first, so the paths are /Volumes/CARD/DCIM and /Volumes/CARD 1/DCIM.
    // Mount doesn't update them: after an exchange the first path leads to the portable drive but
    // still carries the card's uuid.
    chosen_ = {{Folder(card_), "", card_.uuid}, {Folder(portable_), "", portable_.uuid}};
  }

  // Only these, one after another: the first gets the name alone, the second a number behind it.
  void Mount(const std::vector<std::string>& drives) {
    Macctl("detach sd-card usb-sata");
    for (const std::string& drive : drives) Macctl("attach " + drive);
    // The uuid is what stays the same when a drive is attached again. It gives the current device,
    // which has to be known before At can look up the mount point.
    for (Volume* volume : {&card_, &portable_}) {
      volume->mountPoint.clear();
      Make<ICPLDisk>(feature.Platform())->GetBSDName(volume->uuid, volume->device);
      volume->mountPoint = At(volume->device).mountPoint;
    }
  }
  static fs::path Folder(const Volume& volume) { return volume.mountPoint / "DCIM"; }

  // Each file comes back to its own volume.
  void ExpectOwnFilesBack() {
    // Both folders go before either restore, so a file that lands on the wrong volume can't pass
    // for one that was there before.
    fs::remove_all(Folder(card_));
    fs::remove_all(Folder(portable_));
    EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Restore(kPortable, Listed(kPortable)).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(Folder(card_) / "1.jpg"), "card");
    EXPECT_EQ(Read(Folder(portable_) / "1.jpg"), "portable");
  }

  // Each entry of the restore list leads to the copies of its own volume.
  void ExpectOwnCopies() {
    // The list is read anew on each call, since a backup may have moved folders and changed the
    // paths in it.
    const auto list = BRPrefMgr().GetRestoreListForCurrentVolume(kSerial, store_.uuid);
    EXPECT_EQ(list.size(), 2);
    for (const BRCommon::RESTORE_INFO& entry : list) {
      const PATH_INFO& folder = entry.srcPathInfo;
      EXPECT_EQ(Read(VolumeFolders(target_, list).CopyOf(folder) / "1.jpg"),
                folder.volGuid == card_.uuid ? "card" : "portable");
    }
  }

  const Volume store_ = Named("Store");
  // Built from store_, so it has to be declared after it.
  const BackupTarget target_ =
      *FindTarget(*Make<ICPLDisk>(feature.Platform()), {store_.device, "", store_.uuid});
  // Both are looked up by name before the constructor's body renames the second one to CARD; later
  // that name would fit either. They aren't const because Mount rewrites device and mount point.
  Volume card_ = Named("CARD"), portable_ = Named("Portable");
  std::vector<PATH_INFO> chosen_;
};

}  // namespace

TEST_F(SameNames, EachFileGoesBackToItsOwnVolume) {
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  Mount({"usb-sata"});
  EXPECT_EQ(Listed(kPortable).folders.size(), 1) << "not those of the other one";
  Mount({"usb-sata", "sd-card"});
  // Without the exchange the rest would pass even if volumes were told apart by path alone.
  ASSERT_EQ(Folder(portable_), chosen_[0].path) << "they have changed places";
  ExpectOwnFilesBack();
  // The chosen paths are now those of the opposite volumes, so the uuids have to decide which copy
  // each folder belongs to.
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  ExpectOwnCopies();

  // What is mounted in the card's place is backed up as what it is.
  Mount({"usb-sata"});
  Write(Folder(portable_) / "2.jpg", "portable, too");
  // The order names the card's uuid, but the portable drive is mounted at that path. 2.jpg has to
  // go to the portable drive's copies, which the check after the next exchange confirms.
  EXPECT_EQ(BackUp(store_, {chosen_[0]}).errType, BRFeatMsg::kDone);
  Mount({"sd-card", "usb-sata"});
  EXPECT_EQ(BackUp(store_, {chosen_[0]}).errType, BRFeatMsg::kDone);
  ExpectOwnCopies();
  // The paths are joined as strings because the operator / of fs::path drops its left side when
  // the right one is absolute.
  EXPECT_FALSE(fs::exists(Root(store_).string() + Folder(card_).string() + "/2.jpg"));
}

// While another volume's files are copied, nobody reads from the card.
TEST_F(SameNames, ACardThatIsExchangedMeanwhileIsNotTakenForTheOther) {
  Macctl("volume " + Named("Photos").device + " name=Album");
  // Attaching the drive again mounts the volume under its new name, so Album is looked up after
  // that.
  Macctl("detach sata");
  Macctl("attach sata");
  const Volume album = Named("Album");
  const PATH_INFO first{album.mountPoint / "first", "", album.uuid};
  Write(fs::path(first.path) / "large", std::string(8 << 20, 'l'));
  Mount({"sd-card"});
  ASSERT_EQ(BackUp(store_, {first, chosen_[0]}).errType, BRFeatMsg::kDone);

  Write(Folder(card_) / "1.jpg", "card, changed");
  // The larger size, 9 MiB after 8, gives the second run something to copy from the first folder,
  // and the card is exchanged during that copying.
  Write(fs::path(first.path) / "large", std::string(9 << 20, 'l'));
  feature.whileCopying = [&] { Mount({"usb-sata"}); };
  EXPECT_EQ(BackUp(store_, {first, chosen_[0]}).errType, BRFeatMsg::kInaccessible);
  // Neither "card, changed" nor "portable" may be here: the card was gone before its turn came,
  // and the other volume at its path must not be read in its stead.
  EXPECT_EQ(Read(target_.root.string() + chosen_[0].path + "/1.jpg"), "card");

  Mount({"sd-card"});
  fs::remove(Folder(card_) / "1.jpg");
  List list = Listed(kCard);
  // Set after the list was made, so that the exchange falls into the restore. Mount comes first in
  // it, because Folder needs the portable drive's new mount point.
  feature.onceListed = [&] {
    Mount({"usb-sata"});
    fs::remove(Folder(portable_) / "1.jpg");
  };
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kInaccessible);
  // The missing file would be written here if the restore went by the path alone.
  EXPECT_FALSE(fs::exists(Folder(portable_) / "1.jpg"));
}

TEST_F(SameNames, ACardThatIsExchangedBeforeItIsSearchedAgainIsNotDone) {
  // Without this folder the portable drive looks like a card whose DCIM has been deleted, which
  // could be taken for a complete backup.
  fs::remove_all(Folder(portable_));
  Mount({"sd-card"});
  const Volume last = Named("Photos");
  Write(last.mountPoint / "film", "pictures");
  feature.whileCopying = [&] { Mount({"usb-sata"}); };
  const std::vector<PATH_INFO> both = {{card_.mountPoint, "", card_.uuid},
                                       {last.mountPoint, "", last.uuid}};
  // The card's folder seems to have vanished when it is opened. By the time the other volume has
  // been copied, a different drive is at the card's path, so the answer has to be kInaccessible
  // and not kDone.
  EXPECT_EQ(StatusWith("open", 1, std::to_string(ENOENT), Folder(card_),
                       [&] { EXPECT_EQ(BackUp(store_, both).errType, BRFeatMsg::kInaccessible); }),
            0);
}

// Cuts a backup off at its first rename, then at the second and so on, until a run gets through
// with fewer renames than the step. After each cut the copies have to be assigned correctly, and a
// normal backup has to be able to finish the work.
TEST_F(SameNames, AKillBetweenTwoMovesDoesNotMixThemUp) {
  ASSERT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  const std::vector<std::vector<std::string>> orders = {{"usb-sata", "sd-card"},
                                                        {"sd-card", "usb-sata"}};
  bool cut = true;
  int step = 0;
  while (cut) {
    ++step;
    SCOPED_TRACE("rename " + std::to_string(step));
    // Step 1 takes the order opposite to the constructor's, step 2 the other one, and so on. Each
    // run thus finds the names exchanged since the last complete backup and has folders to move.
    Mount(orders[(step + 1) % 2]);
    cut = IsCutOff("rename", step, target_.root / "Volumes", [&] {
      PlayedFeature feature;
      BackupMgr runs(feature);
      runs.Start(BackupOrder{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}});
      EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kDone);
    });
    ExpectOwnCopies();
    EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  }
  // The last step is the one that wasn't cut off, so at least three renames were interrupted. If
  // none were noticed, the loop would end at step 1 without having tested anything.
  EXPECT_GT(step, 3);
}

// Folders of older backups don't say to whom they belong, and may hold files of both.
TEST_F(SameNames, WhatTwoHaveInAnOlderBackupStaysInReachOfBoth) {
  const PATH_INFO one{"/Volumes/Photos/DCIM", "", "A"}, other{"/Volumes/Photos/DCIM", "", "B"};
  BackupTarget target;
  target.root = store_.mountPoint;
  Write(target.root / "Volumes/Photos/DCIM/1.jpg", "of one of them");
  std::vector<BRCommon::RESTORE_INFO> list(2);
  list[0].srcPathInfo = one;
  list[1].srcPathInfo = other;

  // Both entries have the same path and differ in the uuid alone, so nothing tells whose folder
  // this is. MakeOwn moves it aside for the first volume and reports the move once for each volume
  // that may own files in it.
  VolumeFolders folders(target, list);
  std::vector<std::string> moves;
  EXPECT_TRUE(folders.MakeOwn(
      one, [&](const std::string& volume, const std::string& from, const std::string& to) {
        moves.push_back(volume + ": " + from + " to " + to);
      }));
  EXPECT_THAT(moves, testing::ElementsAre("A: /Volumes/Photos to /Volumes/Photos 1",
                                          "B: /Volumes/Photos to /Volumes/Photos 1"));
  EXPECT_FALSE(fs::exists(folders.CopyOf(one))) << "it has a folder of its own now";
  EXPECT_EQ(Read(folders.CopyOf({"/Volumes/Photos 1/DCIM", "", "A"}) / "1.jpg"), "of one of them");
  // The second volume still asks with its old path and is led to the moved folder.
  EXPECT_EQ(Read(folders.CopyOf(other) / "1.jpg"), "of one of them");
}

// The Finder's "Photos / 2024" is mounted as "Photos : 2024".
TEST_F(BackupEngine, APartOfANameIsNotTakenForTheWhole) {
  // Passed as a list, so that the blanks in the name stay within one argument.
  control::Run({"volume", Named("CARD").device, "name=Photos / 2024"});
  control::Run({"volume", Named("Store").device, "name=Photos / Backup"});
  for (const char* drive : {"sata", "sd-card"}) Macctl(std::string("detach ") + drive);
  for (const char* drive : {"sata", "sd-card"}) Macctl(std::string("attach ") + drive);
  // The mount path of Photos is the beginning of both other paths, so comparing them as plain
  // strings would count those volumes' files as its own.
  const Volume target = Named("Photos / Backup"),
               sources[] = {Named("Photos"), Named("Photos / 2024")};
  std::vector<PATH_INFO> chosen;
  for (const Volume& volume : sources) {
    Write(volume.mountPoint / "DCIM/picture", volume.device);
    chosen.push_back({volume.mountPoint / "DCIM", "", volume.uuid});
  }
  EXPECT_EQ(BackUp(target, chosen).errType, BRFeatMsg::kDone);
  for (const Volume& volume : sources) {
    fs::remove_all(volume.mountPoint / "DCIM");
    // The array's name stands for the address of its first element, so Photos is looked for on
    // kSata and the other volume on kCard.
    const unsigned drive = &volume == sources ? kSata : kCard;
    EXPECT_EQ(Restore(drive, Listed(drive)).errType, BRFeatMsg::kDone);
    EXPECT_EQ(Read(volume.mountPoint / "DCIM/picture"), volume.device);
  }
}

// A camera that formats a card makes another volume of the same name.
TEST_F(BackupEngine, AFormattedCardIsBackedUpInPlaceOfTheChosenOne) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "DCIM";
  for (const char* picture : {"1.jpg", "2.jpg", "3.jpg"}) {
    Write(folder / picture, picture);
    // From the second round on, this uuid belongs to a volume that has been erased; the path leads
    // to its successor.
    EXPECT_EQ(BackUp(store, {{folder, "", card.uuid}}).errType, BRFeatMsg::kDone) << picture;
    ASSERT_EQ(Diskutil({"eraseVolume", "ExFAT", "CARD", card.device}).status, 0);
    ASSERT_EQ(At(card.device).mountPoint, card.mountPoint);
    ASSERT_FALSE(fs::exists(folder));
  }
  std::set<std::string> copies;
  for (const auto& volume : fs::directory_iterator(Root(store) / "Volumes")) {
    const fs::directory_iterator pictures(volume.path() / "DCIM");
    // The name is read before the entries are counted, since copies of a directory_iterator share
    // their position and std::distance runs to the end.
    copies.insert(pictures->path().filename());
    EXPECT_EQ(std::distance(pictures, {}), 1) << volume;
  }
  EXPECT_THAT(copies, testing::ElementsAre("1.jpg", "2.jpg", "3.jpg")) << "each in its own folder";
}

// Where nobody has replaced them yet, they are still offered for the new one.
TEST_F(BackupEngine, AnEmptyDiskDoesNotHideTheCopiesOfOneThatHasDied) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path letter = card.mountPoint / "2023/letter", hidden = card.mountPoint / ".archive";
  Write(letter, "text");
  const std::vector<PATH_INFO> whole = {{card.mountPoint, "", card.uuid}};
  EXPECT_EQ(BackUp(store, whole).errType, BRFeatMsg::kDone);
  ASSERT_EQ(Diskutil({"eraseVolume", "ExFAT", "CARD", card.device}).status, 0);
  ASSERT_FALSE(fs::exists(letter));
  // The second run starts from what a backup of the empty volume left behind, and that mustn't
  // hide the old copies either.
  for (int week = 0; week < 2; ++week) EXPECT_EQ(BackUp(store, whole).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Restore(kCard, Listed(kCard)).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(letter), "text");

  fs::remove_all(letter.parent_path());
  Write(hidden / "page", "text");
  EXPECT_EQ(BackUp(store, {{hidden, "", ""}}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(Root(store).string() + hidden.string() + "/page"), "text") << "all there is";
}

// Whoever formats his cards has had many, and each question takes its time.
TEST_F(BackupEngine, NobodyIsAskedAboutACardThatIsAway) {
  const Volume store = Named("Store"), card = Named("CARD");
  const PATH_INFO away{"/Volumes/CARD 1", "", "D15C0000-0000-4000-8000-000000000BAD"};
  BRPrefMgr().AddToRestoreList(kSerial, store.uuid, {away, {card.mountPoint, "", card.uuid}});
  EXPECT_EQ(Listed(kCard).folders.size(), 1);
  // Looks through the arguments of each recorded program start, for a question can name the absent
  // card by its uuid or by its path.
  for (const mac::Value& start : control::Records("start")) {
    for (const mac::Value& word : start["arguments"].items()) {
      EXPECT_NE(word.asString(), away.volGuid);
      EXPECT_NE(word.asString(), away.path);
    }
  }
}
