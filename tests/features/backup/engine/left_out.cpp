// "Done" means that all is there: whatever a run leaves out, its answer tells.

#include <sys/stat.h>

#include <cerrno>

#include "tests/features/backup/engine/engine.h"
#include "tests/support/file_faults.h"

using testing::ElementsAre;

namespace {

// One file lies in the chosen folder and one in a folder below it, so a test can spoil the inner
// folder and see that the letter is still copied.
class LeftOut : public BackupEngine {
 protected:
  LeftOut() {
    Write(folder_ / "letter", "text");
    Write(folder_ / "inner/picture", "pixels");
  }

  // Each preference names a target volume of its own, so one order can cover several volumes of
  // the drive.
  static BackupOrder Automatic(std::vector<BRCommon::BACKUP_PREF> prefs) {
    return {BRFeatMsg::BR_RESP_AUTO_BACKUP, kSata, kSerial, std::move(prefs)};
  }

  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path folder_ = card_.mountPoint / "2023";
  const std::vector<PATH_INFO> chosen_ = {{folder_, "", card_.uuid}};
};

struct Unreadable : LeftOut, testing::WithParamInterface<const char*> {};
// The folder can't be opened, or it can be opened but its entries can't be read. Both must give
// the same result.
INSTANTIATE_TEST_SUITE_P(At, Unreadable, testing::Values("open", "list"),
                         [](const auto& call) { return std::string(call.param); });

}  // namespace

TEST_P(Unreadable, FolderIsTold) {
  // `order` is generic because BackupOrder and RestoreOrder both pass through here. `scheduled` is
  // the number of drives that must have a next backup afterwards.
  const auto runsWithFault = [&](const fs::path& unreadable, auto order, size_t scheduled) {
    const auto run = [&] {
      PlayedFeature feature;
      BackupMgr runs(feature);
      runs.Start(order);
      EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kFailed);
      EXPECT_EQ(feature.scheduled.size(), scheduled) << "it isn't due for ever";
    };
    // The first such call on the folder fails with EACCES, while everything beside it can be read.
    EXPECT_EQ(StatusWith(GetParam(), 1, std::to_string(EACCES), unreadable, run), 0);
  };
  const fs::path copy = Root(store_).string() + folder_.string();
  const BackupOrder backup{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}};
  // The next backup is scheduled although this one has failed in part; a restore, further down,
  // schedules none.
  runsWithFault(folder_ / "inner", backup, 1);
  EXPECT_EQ(Read(copy / "letter"), "text");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "inner/picture"), "pixels");

  fs::remove_all(folder_);
  // The list is made before the fault is set, so what fails is reading the copy during the
  // restore, not listing it.
  runsWithFault(copy / "inner", RestoreOrder{kSata, kCard, Listed(kCard).folders, {}}, 0);
  EXPECT_EQ(Read(folder_ / "letter"), "text");
}

// The user works on while the folder before it is copied.
TEST_F(LeftOut, WhatIsRenamedOrMovedMeanwhileIsCopied) {
  const fs::path before = card_.mountPoint / "2022";
  // This folder stands first in the order, so the function runs while its page is copied and the
  // other folder's files are still to come.
  Write(before / "page", "text");
  for (const char* day : {"Monday", "Tuesday", "Friday"}) Write(folder_ / day / "film", day);
  // One folder gets a new name, one moves into the other chosen folder, and one is deleted. The
  // first two must be found again; the third is missing nowhere, so the run is still complete.
  feature.whileCopying = [&] {
    fs::rename(folder_ / "Monday", folder_ / "Monday in Rome");
    fs::rename(folder_ / "Tuesday", before / "Tuesday");
    fs::remove_all(folder_ / "Friday");
  };
  EXPECT_EQ(BackUp(store_, {{before, "", card_.uuid}, chosen_[0]}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(Root(store_).string() + folder_.string() + "/Monday in Rome/film"), "Monday");
  EXPECT_EQ(Read(Root(store_).string() + before.string() + "/Tuesday/film"), "Tuesday");

  // Both files need new content: the copies are up to date by now, and without something to copy
  // the function wouldn't run.
  Write(before / "page", "a better text");
  Write(folder_ / "letter", "a better letter");
  feature.whileCopying = [&] { fs::rename(folder_, card_.mountPoint / "2023 in Rome"); };
  EXPECT_EQ(BackUp(store_, {{before, "", card_.uuid}, chosen_[0]}).errType, BRFeatMsg::kFailed)
      << "nobody has chosen the other name";
}

TEST_F(LeftOut, AChosenFolderThatWasRenamedIsToldUnlessAnotherHasIt) {
  const fs::path documents = Home() / "Documents", work = documents / "Work";
  Write(documents / "Work 2026/letter", "text");
  Write(Home() / "Pictures/a.jpg", "pixels");
  const PATH_INFO renamed{work, "", ""}, pictures{Home() / "Pictures", "", ""};
  // The chosen path doesn't exist, while the disk it belongs to is there. The pictures are copied,
  // but the answer must not be kDone.
  EXPECT_EQ(BackUp(store_, {renamed, pictures}).errType, BRFeatMsg::kFailed);
  // Documents contains the folder under its new name, so its files are copied after all.
  EXPECT_EQ(BackUp(store_, {renamed, {documents, "", ""}}).errType, BRFeatMsg::kDone);
  // The chosen name is now a link to a volume that isn't attached. It and the folder below it
  // count as away, like a drive that was taken out.
  fs::create_directory_symlink("/Volumes/Away/Work", work);
  const PATH_INFO inner{work / "letters", "", ""};
  EXPECT_EQ(BackUp(store_, {renamed, inner, pictures}).errType, BRFeatMsg::kDone)
      << "their disk is away";
}

TEST_F(LeftOut, ACardThatIsPulledWhileItsBackupWaitsIsTold) {
  const fs::path letter = Home() / "Documents/letter";
  Write(letter, "text");
  const PATH_INFO letters{letter.parent_path(), "", ""};
  const auto order = [&](const char* target, const std::vector<PATH_INFO>& folders) {
    // The target is looked up and the order given at the moment of the call, which may be inside
    // the function below. Start therefore has to return while another run is copying.
    runs.Start(
        BackupOrder{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(Named(target), folders)}});
  };
  // Two equal orders wait behind the one that is copying; the card is pulled after the first of
  // them was given and before the second.
  feature.whileCopying = [&] {
    order("Store", {chosen_[0], letters});
    Macctl("detach sd-card");
    order("Store", {chosen_[0], letters});
  };
  order("Photos", {letters});
  const std::vector<BRFeatMsg> answers = feature.Await(3);
  // The card was there when this order was given, so the user expects its folder in the backup.
  EXPECT_EQ(answers[1].errType, BRFeatMsg::kFailed);
  EXPECT_EQ(answers[2].errType, BRFeatMsg::kDone) << "it was away before";
}

TEST_F(LeftOut, AFileThatLeavesItsNameToANewOneMeanwhileIsCopied) {
  const fs::path before = card_.mountPoint / "2022";
  Write(before / "page", "text");
  feature.whileCopying = [&] {
    // The name that the run has found now belongs to another file. The one it found first has to
    // be looked for under its new name, or its content would be in no backup.
    fs::rename(folder_ / "letter", folder_ / "first letter");
    Write(folder_ / "letter", "a better letter");
  };
  EXPECT_EQ(BackUp(store_, {{before, "", card_.uuid}, chosen_[0]}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(Root(store_).string() + folder_.string() + "/first letter"), "text");
}

TEST_F(LeftOut, AFileThatLeavesItsNameToAPassingOneIsCopied) {
  const fs::path before = card_.mountPoint / "2022", film = folder_ / "film";
  // The page has 11,000 of 1,011,010 bytes, a little over one percent. It is copied first, and the
  // function runs during that, before the film's turn.
  Write(before / "page", std::string(11'000, 'x'));
  Write(film, std::string(1'000'000, 'x'));
  feature.whileCopying = [&] {
    fs::rename(film, folder_ / "first film");
    Write(film, std::string(1'000'000, 'y'));
    // Set from inside the first function, so it runs at the next progress. The film that took the
    // name has gone again by the end, and the first one must be in the backup all the same.
    feature.whileCopying = [&] { fs::remove(film); };  // itself is copied by then
  };
  EXPECT_EQ(BackUp(store_, {{before, "", card_.uuid}, chosen_[0]}).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(Root(store_).string() + folder_.string() + "/first film")[0], 'x');
}

TEST_F(LeftOut, WhatIsSavedAllTheTimeUsesUpNoSearchForWhatHasGone) {
  const fs::path before = card_.mountPoint / "2022";
  // Gives the next round a page to copy, at which the function runs again, and a draft to rename.
  const auto write = [&](int search) {
    Write(before / std::to_string(search), std::string(11'000, 'x'));  // a hundredth of the film
    Write(folder_ / std::to_string(search), "draft");
  };
  write(1);
  Write(folder_ / "film", std::string(1'000'000, 'x'));
  int search = 0;
  const std::function<void()> work = [&] {
    fs::resize_file(folder_ / "film", 0);
    const fs::path draft = folder_ / std::to_string(++search);
    // Replaces the old draft of the round before, so at the end only the last one is left under
    // this name.
    fs::rename(draft, folder_ / "old draft");
    // In the first three rounds a new file takes the draft's name at once. In the fourth the name
    // stays empty, and the run must still have a search left to find where that draft went.
    if (search == 4) return;
    Write(draft, "saved anew");
    write(search + 1);
    // Each call arms the next: the rounds go 1, 2, 3, 4, and the last returns before it gets here.
    feature.whileCopying = work;
  };
  feature.whileCopying = work;
  EXPECT_EQ(BackUp(store_, {{before, "", card_.uuid}, chosen_[0]}).errType, BRFeatMsg::kDone);
  // Shows that the function ran in all four rounds; with fewer, the answer above would prove
  // little.
  EXPECT_EQ(search, 4);
}

TEST_F(LeftOut, AFolderThatIsRenamedBeforeItIsSearchedIsSearchedAgain) {
  // The folder is listed, but the first attempt to open it says that it doesn't exist, as if it
  // had been renamed in between. It hasn't moved, so a second search finds it.
  EXPECT_EQ(StatusWith("open", 1, std::to_string(ENOENT), folder_ / "inner",
                       [&] { EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone); }),
            0);
  EXPECT_EQ(Read(Root(store_).string() + folder_.string() + "/inner/picture"), "pixels");
}

TEST_F(LeftOut, WhatStandsInPlaceOfAFileIsNoFile) {
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  // Made while the letter is still in place, and used for each case below.
  const List list = Listed(kCard);
  // What is put in the letter's place, and the answer that the restore must then give.
  const struct {
    void (*put)(const fs::path& place);
    unsigned answer;
  } cases[] = {
      {[](const fs::path& place) { fs::create_directory(place); }, BRFeatMsg::kFailed},
      {[](const fs::path& place) { fs::create_symlink("nowhere", place); }, BRFeatMsg::kFailed},
      {[](const fs::path& place) { Write(place, "new work"); }, BRFeatMsg::kDone},
  };
  for (const auto& [put, answer] : cases) {
    // Removes the letter at first, and later what the case before has put there: an empty folder,
    // then the link itself.
    fs::remove(folder_ / "letter");
    put(folder_ / "letter");
    // No modified files are handed over, so the new work is a file that the user didn't ask to
    // replace, and nothing is left out. A folder or a dead link is no such file, and the letter is
    // missing.
    EXPECT_EQ(Restore(kCard, {list.folders, {}}).errType, answer);
  }
}

// Somebody may have put them there to keep the run busy for ever.
TEST_F(LeftOut, FoldersThatLieTooDeepAreTold) {
  std::string deep = "inner";
  // 300 times "/a" after "inner" makes a path of 605 characters with 301 levels.
  for (int level = 0; level < 300; ++level) deep += "/a";
  Write(folder_ / deep / "lost", "text");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kFailed);
  const fs::path copy = Root(store_).string() + folder_.string();
  // What lies above the limit is copied as usual; the run leaves out only what is too deep.
  EXPECT_EQ(Read(copy / "inner/picture"), "pixels");
  EXPECT_EQ(Read(copy / deep / "lost"), "(none)");
}

TEST_F(LeftOut, AVolumeWithoutAPlaceInTheBackupKeepsNoOtherFromIts) {
  const fs::path letter = Home() / "Documents/letter", volumes = Root(store_) / "Volumes";
  Write(letter, "text");
  // Made beforehand, so that the first mkdir below it is the one for the card's own folder. The
  // home folder's copy doesn't lie below it.
  fs::create_directories(volumes);
  const std::vector<PATH_INFO> chosen = {chosen_[0], {letter.parent_path(), "", ""}};
  EXPECT_EQ(StatusWith("mkdir", 1, std::to_string(EIO), volumes,
                       [&] {
                         PlayedFeature feature;
                         BackupMgr runs(feature);
                         runs.Start(BackupOrder{
                             BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen)}});
                         EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kFailed);
                       }),
            0);
  // The folder of the card comes first in the order and has failed by then; the letter must be
  // copied in spite of that.
  EXPECT_EQ(Read(Root(store_).string() + letter.string()), "text");
}

TEST_F(LeftOut, ALinkThatLeadsToNoFileIsNotMissed) {
  mknod((card_.mountPoint / "socket").c_str(), S_IFSOCK | 0644, 0);
  // The link starts from the folder it lies in, so it leads to the socket beside that folder:
  // something is there, but it isn't a file.
  fs::create_symlink("../socket", folder_ / "to a socket");
  // The letter is a file, so looking for something below it fails with ENOTDIR instead of ENOENT.
  // Both links lead to nothing that could be copied.
  fs::create_symlink("letter/nothing", folder_ / "to nothing");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
}

TEST_F(LeftOut, AVolumeOfWhichNothingCanBeLearntIsNotTakenForGone) {
  const Volume portable = Named("Portable");
  Write(portable.mountPoint / "texts/page", "text");
  // Asking by UUID and by mount point both fail, every time, so the run can't find out whether the
  // card is there. Taking it for a drive that is away would give kDone without its files.
  for (const std::string& name : {card_.uuid, card_.mountPoint.string()}) {
    Macctl("fault program diskutil " + name + " status=1 times=always");
  }
  const PATH_INFO other{portable.mountPoint / "texts", "", portable.uuid};
  EXPECT_EQ(BackUp(store_, {chosen_[0], other}).errType, BRFeatMsg::kFailed);
  // The other volume can still be asked about, so its folder is copied before the failure is told.
  EXPECT_EQ(Read(Root(store_).string() + other.path + "/page"), "text");
}

TEST_F(LeftOut, AFolderThatCannotBeListedForRestoreIsTold) {
  const fs::path preferences = Home() / "Library/Application Support/Orvenda/Orvenda Talveron/BR";
  // A folder takes the name TalBRPref, so nothing can be stored under it as a file. The copies
  // themselves aren't hindered, as the last line checks.
  fs::create_directories(preferences / "TalBRPref");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kFailed);
  EXPECT_EQ(Read(Root(store_).string() + folder_.string() + "/letter"), "text");
}

TEST_F(LeftOut, AChoiceThatCouldNotBeStoredIsTold) {
  // The last argument, false, is all that sets this order apart from one that succeeds. The
  // copying can't make up for it.
  runs.Start(
      BackupOrder{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}, false});
  EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kFailed);
}

TEST_F(LeftOut, AVolumeThatTakesNoBackupKeepsNoOtherFromIts) {
  // The card is there but has no such folder, unlike a card that is away, so this choice fails.
  const PATH_INFO deleted{card_.mountPoint / "deleted", "", card_.uuid};
  const Volume locked = Named("Extra");
  Macctl("volume " + locked.device + " encrypted=1 locked=1");
  // The first two can't be done, one for its source and one for its target; the other two can.
  // Their order shows that a failure at the start doesn't keep later volumes from their backup.
  runs.Start(Automatic({Chosen(store_, {deleted}), Chosen(locked, chosen_),
                        Chosen(Named("Photos"), chosen_), Chosen(Named("Portable"), chosen_)}));
  std::vector<BRFeatMsg> answers = feature.Await(2);
  EXPECT_EQ(answers[0].respType, BRFeatMsg::BR_RESP_AUTO_BACKUP_STARTED);
  EXPECT_EQ(answers[1].respType, BRFeatMsg::BR_RESP_AUTO_BACKUP);
  EXPECT_EQ(answers[1].errType, BRFeatMsg::kFailed);
  // Two volumes have their backup, so the next one is scheduled for the drive even though the
  // answer is kFailed.
  EXPECT_THAT(feature.scheduled, ElementsAre(kSerial));
  for (const char* volume : {"Photos", "Portable"}) {
    EXPECT_EQ(Read(Root(Named(volume)).string() + folder_.string() + "/letter"), "text");
  }

  // The set still holds the serial number of the first run, which would hide whether the second
  // one schedules anything.
  feature.scheduled.clear();
  runs.Start(Automatic({Chosen(locked, chosen_), Chosen(store_, {deleted})}));
  // One answer is enough: with no volume that can take a backup, the first thing told is the stop,
  // not a start.
  answers = feature.Await();
  EXPECT_EQ(answers[0].respType, BRFeatMsg::BR_RESP_STOPPED);
  EXPECT_EQ(answers[0].errType, BRFeatMsg::kVolumeLocked) << "the first one's reason";
  EXPECT_TRUE(feature.scheduled.empty()) << "it is still due";
}
