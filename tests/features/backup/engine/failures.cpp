// Runs that can't go on, or are told to stop: the answer says why, and the next one completes the
// work.

#include <cerrno>

#include "Dev/App/BR/BACKUPFEAT/Engine/file_copy.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/file_faults.h"

using testing::ElementsAre;

namespace {

class Failures : public BackupEngine {
 protected:
  Failures() {
    // 100 files of 9 bytes are 900 bytes in all, against 8,388,608 in the large one. A run thus
    // has many file calls and also one long copy to be caught in.
    for (int i = 0; i < 100; ++i) Write(folder_ / "small" / std::to_string(i), std::string(9, 's'));
    Write(folder_ / "large", std::string(8 << 20, 'l'));
  }

  std::vector<unsigned> Errors(const std::vector<BRFeatMsg>& answers) {
    std::vector<unsigned> errors;
    for (const BRFeatMsg& answer : answers) {
      // Expects that none of them is a success, and leaves the reasons to the caller to compare.
      EXPECT_EQ(answer.respType, BRFeatMsg::BR_RESP_STOPPED);
      errors.push_back(answer.errType);
    }
    return errors;
  }

  bool IsWhole(const fs::path& copy) {
    // Compares sizes, not content. A missing file reads as "(none)", which has 6 characters and so
    // matches neither 8,388,608 nor 9.
    return Read(copy / "large").size() == 8 << 20 && Read(copy / "small/99").size() == 9;
  }

  // Members are set in the order of their declaration: the folder needs the card, the copy needs
  // the store and the folder, and the constructor's body then writes into the folder.
  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path folder_ = card_.mountPoint / "2023";
  // Joined as strings because folder_ is absolute: the path operator `/` would drop the root and
  // give the original folder itself.
  const fs::path copy_ = Root(store_).string() + folder_.string();
  const std::vector<PATH_INFO> chosen_ = {{folder_, "", card_.uuid}};
};

}  // namespace

class PulledDrive : public Failures, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Of, PulledDrive, testing::Values("sata", "sd-card"),
                         [](const auto& drive) {
                           return std::string(drive.param) == "sata" ? "Target" : "Source";
                         });

// Within the large file, and between two small ones.
TEST_P(PulledDrive, EndsTheRun) {
  // The first round copies the large file too, the second has small files only.
  for (const fs::path& folder : {folder_, folder_ / "small"}) {
    SCOPED_TRACE(folder);
    feature.whileCopying = [] { Macctl(std::string("detach ") + GetParam()); };
    const BRFeatMsg answer = BackUp(store_, {{folder, "", card_.uuid}});
    EXPECT_EQ(answer.respType, BRFeatMsg::BR_RESP_STOPPED);
    EXPECT_EQ(answer.errType, BRFeatMsg::kInaccessible);
    // Exactly one of the two mount points may exist: the other drive is still there, and no folder
    // has been made where the pulled one was.
    EXPECT_NE(fs::exists(store_.mountPoint), fs::exists(card_.mountPoint))
        << "nothing in its place";

    Macctl(std::string("attach ") + GetParam());
    // The paths in store_ and copy_ were worked out before the drive was pulled, so they hold only
    // if it comes back under the same name.
    EXPECT_EQ(At(store_.device).mountPoint, store_.mountPoint);
    EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
    EXPECT_TRUE(IsWhole(copy_));
    // Otherwise the second round would find its files copied already, and the drive has to be
    // pulled while something is being copied.
    fs::remove_all(copy_);
  }
}

TEST_F(Failures, ADriveFromWhichNothingIsCopiedMayLeave) {
  const Volume portable = Named("Portable");
  Write(portable.mountPoint / "letter", "text");
  Write(portable.mountPoint / "picture.jpg", "isn't chosen");
  // The order names both drives in both runs. The first run copies from each of them.
  const std::vector<PATH_INFO> both = {chosen_[0], {portable.mountPoint, "", portable.uuid}};
  EXPECT_EQ(BackUp(store_, both, {MIME_ETC}).errType, BRFeatMsg::kDone);
  // After the first run this is the one file that differs, so the second run needs the portable
  // drive for nothing and must not fail when it goes.
  Write(folder_ / "large", "less");
  feature.whileCopying = [] { Macctl("detach usb-sata"); };
  EXPECT_EQ(BackUp(store_, both, {MIME_ETC}).errType, BRFeatMsg::kDone);
}

// One failing file call and the answer that the run has to give for it.
struct FileError {
  const char* kind;
  int call;  // below the copy of the folder
  int error;
  unsigned answer;

  friend std::ostream& operator<<(std::ostream& out, const FileError& each) {
    return out << each.kind << ", error " << each.error;
  }
};
class FailedCalls : public Failures, public testing::WithParamInterface<FileError> {};
// A full or locked volume has its own answer, whichever call meets it. EFBIG and EIO concern a
// single file, so the run goes on and ends as kFailed.
INSTANTIATE_TEST_SUITE_P(With, FailedCalls,
                         testing::Values(FileError{"write", 1, ENOSPC, BRFeatMsg::kNoSpaceLeft},
                                         FileError{"close", 1, ENOSPC, BRFeatMsg::kNoSpaceLeft},
                                         FileError{"mkdir", 1, ENOSPC, BRFeatMsg::kNoSpaceLeft},
                                         FileError{"mkdir", 1, EROFS, BRFeatMsg::kVolumeLocked},
                                         FileError{"write", 1, EFBIG, BRFeatMsg::kFailed},
                                         FileError{"write", 1, EIO, BRFeatMsg::kFailed}),
                         [](const auto& call) {
                           // The number keeps the names apart: the two mkdir cases differ in
                           // nothing else. A further case needs a pair of kind and error that
                           // isn't in the list yet.
                           return call.param.kind + std::to_string(call.param.error);
                         });

TEST_P(FailedCalls, EndTheRunOnlyWhenTheVolumeIsFullOrLocked) {
  ASSERT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  // The run with the fault has to make the folder again; if it were still there, the mkdir cases
  // would have no call to fail.
  fs::remove_all(copy_);
  const FileError& call = GetParam();
  EXPECT_EQ(StatusWith(call.kind, call.call, std::to_string(call.error), copy_,
                       [&] {
                         // Hides the fixture's feature: the run with the fault has a feature and a
                         // manager of its own, and its answers don't mix with those that BackUp
                         // awaits later.
                         PlayedFeature feature;
                         BackupMgr runs(feature);
                         runs.Start(BackupOrder{
                             BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}});
                         EXPECT_EQ(feature.Await().at(0).errType, call.answer);
                       }),
            0);
  // The fault is over, and the same order must now make up for what the failed run left undone.
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_TRUE(IsWhole(copy_));
}

TEST_F(Failures, AnOldFileStaysUntilTheNewOneHasReachedTheDisk) {
  ASSERT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  // The original is empty from here on, while its copy still has 8 MiB. This tells the old copy
  // from the new one below.
  Write(folder_ / "large", "");
  // The third call, after those for its content and its times.
  EXPECT_EQ(StatusWith("write", 3, std::to_string(EIO), copy_,
                       [&] {
                         PlayedFeature feature;
                         BackupMgr runs(feature);
                         runs.Start(BackupOrder{
                             BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}});
                         feature.Await();
                       }),
            0);
  // The large file in the copy still has its old size, so the failed run has neither emptied nor
  // removed it.
  EXPECT_TRUE(IsWhole(copy_));
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy_ / "large"), "");
}

// Its size stays the same, and its time nearly so: whole seconds may be rounded.
TEST_F(Failures, AFileThatIsWrittenWhileItIsCopiedIsCopiedAgain) {
  const fs::file_time_type time{std::chrono::hours(1)};
  fs::last_write_time(folder_ / "large", time);
  feature.whileCopying = [&] {
    // Opened for reading and writing, which keeps the rest of the file: 7 bytes are overwritten
    // and the size stays at 8 MiB.
    std::fstream(folder_ / "large") << "changed";
    // The one second is all that tells the run, by size and time, that the file has changed under
    // it.
    fs::last_write_time(folder_ / "large", time + std::chrono::seconds(1));
  };
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy_ / "large").substr(0, 7), "changed");
}

TEST_F(Failures, AFileThatNeverRestsIsToldAndCopiedByTheNextRun) {
  const auto disk = Make<ICPLDisk>(feature.Platform());
  std::atomic<bool> stop{false};
  int hour = 0;
  RunProgress progress(stop, [&](const BRFeatMsg&) {
    // Each message gives the file another time, so it never looks the same before and after it is
    // copied. FileCopy has to give up at some point instead of trying for ever.
    fs::last_write_time(folder_ / "large", fs::file_time_type(std::chrono::hours(++hour)));
  });
  progress.Expect(1, 100 << 20);  // something is told with each piece
  FileCopy copy(*disk, progress, Tree::kOriginals, {card_.mountPoint, ""}, {store_.mountPoint, ""},
                [](FileChange&&) {});
  copy.CopyFile(*copy.Open(folder_, copy_), "large", true);
  copy.Finish();
  // Both hold at once: the file is counted as left out, and a copy of full size is there
  // nevertheless.
  EXPECT_EQ(progress.leftOutFiles(), 1);
  EXPECT_EQ(Read(copy_ / "large").size(), 8 << 20) << "its newest state";
  Write(folder_ / "large", std::string(8 << 20, 'm'));
  // Size and time are again those the file had when copying ended, and only the content is new.
  // The next run must copy it all the same, so it can't go by size and time alone here.
  fs::last_write_time(folder_ / "large", fs::file_time_type(std::chrono::hours(hour)));
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy_ / "large")[0], 'm');
}

// They may be empty after a power cut.
TEST_F(Failures, NewFilesThatMayNotHaveReachedTheDiskGetNoNames) {
  // The fault strikes once, so the second backup below meets a volume that syncs again.
  Macctl("fault volume.sync " + store_.mountPoint.string() + " times=1");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kFailed);
  EXPECT_FALSE(fs::exists(copy_ / "large"));
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_TRUE(IsWhole(copy_));
}

// It would lie on the start-up disk, and the drive would come back under another name.
TEST_F(Failures, NoFolderIsMadeInPlaceOfADrive) {
  const auto disk = Make<ICPLDisk>(feature.Platform());
  // Asked for while the drive is still attached, as its root can't be found afterwards.
  const fs::path root = Root(store_);
  Macctl("detach sata");
  for (const Tree from : {Tree::kOriginals, Tree::kCopies}) {
    std::atomic<bool> stop{false};
    RunProgress progress(stop, [](const BRFeatMsg&) {});
    FileCopy copy(*disk, progress, from, {card_.mountPoint, ""}, {root, ""}, [](FileChange&&) {});
    // Open has to refuse for both kinds of tree, and to leave the reason in `progress`, from which
    // a run takes its answer.
    EXPECT_FALSE(copy.Open(folder_, copy_));
    EXPECT_EQ(progress.Reason(), BRFeatMsg::kInaccessible);
    EXPECT_FALSE(fs::exists(store_.mountPoint));
  }
}

TEST_F(Failures, AStopEndsTheRunAndAllThatWait) {
  const BackupOrder manual{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}};
  BackupOrder automatic = manual;
  automatic.respType = BRFeatMsg::BR_RESP_AUTO_BACKUP;
  // Stop is called on the copying thread, from within the run that it ends, so it must not wait
  // for that run.
  feature.whileCopying = [&] { runs.Stop(); };
  runs.Start(manual);
  runs.Start(automatic);
  runs.Start(RestoreOrder{kSata, kCard, {}, {}});
  // One answer for the running order and one for each that waited, with the same reason. The
  // restore is answered too, though its lists are empty.
  EXPECT_THAT(Errors(feature.Await(3)), ElementsAre(6, 6, 6));
  EXPECT_TRUE(feature.scheduled.empty());

  // A stop holds for the orders given before it: the same manager takes this one and completes it.
  runs.Start(automatic);
  const std::vector<BRFeatMsg> answers = feature.Await(2);
  EXPECT_EQ(answers[0].respType, BRFeatMsg::BR_RESP_AUTO_BACKUP_STARTED);
  EXPECT_EQ(answers[1].respType, BRFeatMsg::BR_RESP_AUTO_BACKUP);
  EXPECT_EQ(answers[1].errType, BRFeatMsg::kDone);
  EXPECT_THAT(feature.scheduled, ElementsAre(kSerial));
  EXPECT_TRUE(IsWhole(copy_));
}

TEST_F(Failures, AnAutomaticBackupThatEndsInAVolumeSaysWhyTwice) {
  feature.whileCopying = [] { Macctl("detach sata"); };
  runs.Start(
      BackupOrder{BRFeatMsg::BR_RESP_AUTO_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}});
  // The first of the three says that the backup has started, and is dropped below; the other two
  // are the stops.
  std::vector<BRFeatMsg> answers = feature.Await(3);
  answers.erase(answers.begin());
  EXPECT_THAT(Errors(answers), ElementsAre(10, 10));
  EXPECT_TRUE(feature.scheduled.empty()) << "it is still due";
}

TEST_F(Failures, WhatCannotBeReachedIsNoSuccess) {
  const Volume extra = Named("Extra");
  // From here the volume is there but can't be written to, which has an answer of its own.
  Macctl("volume " + extra.device + " encrypted=1 locked=1");
  EXPECT_EQ(BackUp(extra, chosen_).errType, BRFeatMsg::kVolumeLocked);
  const PATH_INFO notWhole{"/etc/../etc/skel", "", ""};
  // With nothing else to copy, the answer is that the source can't be reached. Next to a folder
  // that can be copied, the same path makes it kFailed, since part of the work was done.
  EXPECT_EQ(BackUp(store_, {notWhole}).errType, BRFeatMsg::kInaccessible);
  EXPECT_EQ(BackUp(store_, {notWhole, chosen_[0]}).errType, BRFeatMsg::kFailed);
  Macctl("detach sd-card");
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kInaccessible);
}

// Nobody knows what that cost.
TEST_F(Failures, AnErrorThatNobodyExpectsIsNoSuccess) {
  // The exception leaves Push before that progress is stored and with the mutex unlocked, and
  // passes into the engine, which has to turn it into an answer instead of ending the process.
  feature.whileCopying = [] { throw std::runtime_error("unexpected"); };
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kFailed);
  EXPECT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  EXPECT_TRUE(IsWhole(copy_));
}

TEST_F(Failures, ARestoreThatLeavesAFileOutSaysSo) {
  ASSERT_EQ(BackUp(store_, chosen_).errType, BRFeatMsg::kDone);
  fs::remove(folder_ / "large");
  fs::remove(folder_ / "small/7");
  // Listed once, before the fault, and used for both restores.
  const List list = Listed(kCard);
  EXPECT_EQ(StatusWith("write", 1, std::to_string(EIO), folder_,
                       [&] {
                         PlayedFeature feature;
                         BackupMgr runs(feature);
                         // No modified files are handed over: the two files were removed, not
                         // changed.
                         runs.Start(RestoreOrder{kSata, kCard, list.folders, {}});
                         EXPECT_EQ(feature.Await().at(0).errType, BRFeatMsg::kFailed);
                       }),
            0);
  // One of the two met the failing write and is missing, the other was restored. Which one comes
  // first is left open.
  EXPECT_NE(fs::exists(folder_ / "large"), fs::exists(folder_ / "small/7")) << "it went on";
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
  EXPECT_TRUE(IsWhole(folder_));
}

// Its records come later, and its folders are entered before it copies.
TEST_F(Failures, WhatAKilledFirstRunHasCopiedCanBeRestored) {
  fs::create_directories(copy_.parent_path().parent_path());
  // 101 files are to be copied and the run is cut off at its 60th rename, so only a part of them
  // can have their names.
  EXPECT_TRUE(IsCutOff("rename", 60, store_.mountPoint, [&] {
    PlayedFeature feature;
    BackupMgr runs(feature);
    runs.Start(BackupOrder{BRFeatMsg::BR_RESP_BACKUP, kSata, kSerial, {Chosen(store_, chosen_)}});
    feature.Await();
  }));
  // With the originals gone, whatever the list offers comes from the copy alone.
  fs::remove_all(folder_);
  const List list = Listed(kCard);
  ASSERT_EQ(list.folders.size(), 1);
  // Well below 60, since not every rename needs to belong to one of these files.
  EXPECT_GT(list.folders[0].restoreFileCount, 30);
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone);
}
