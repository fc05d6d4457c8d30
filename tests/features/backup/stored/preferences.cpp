// What the backup feature remembers about drives.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/machine.h"

namespace fs = ghc::filesystem;
using testing::ElementsAre;

namespace {

// Lets the preference manager change its file in a test machine, then compares what it returns,
// what it lists and what the file holds. Entries belong to a drive, named by serial number, and
// below it to target volumes. Method, frequency and time are the drive's; folders, target and
// restore list are the volume's. Chosen() makes the preferences that tests store with
// UpdatePrefFile(), whose flags say whether the volume becomes the current target and whether the
// time is stamped.
BRCommon::BACKUP_PREF Chosen(const std::vector<PATH_INFO>& folders) {
  BRCommon::BACKUP_PREF pref;
  // No test expects this 1 back. The time comes from the clock or from the file, so a 1 in a
  // result would mean that the caller's value got through.
  pref.recentBkpTime = 1;
  pref.method = BACKUP_METHOD_AUTO;
  pref.frequency = BACKUP_FREQUENCY_WEEKLY;
  pref.backupInfo = {{{MIME_ALL}, folders}, {"disk4s1", "", "V1"}};
  return pref;
}

struct BackupPreferences : testing::Test {
  // The members are constructed before this body runs, so the machine is there when its clock is
  // set.
  BackupPreferences() { control::SetClock(mac::Time(std::chrono::seconds(1767225600))); }

  std::string Stored() {
    std::vector<unsigned char> json;
    // The file holds the JSON as Base64. One that can't be read counts as empty text here.
    tp_encoder::Base64Decode(json, ReadWholeFile(file).value_or(""));
    return {json.begin(), json.end()};
  }

  // What can be restored, as "path bookmark volume".
  std::vector<std::string> Restorable(const std::string& volume = "V1") {
    std::vector<std::string> folders;
    for (const auto& entry : prefs.GetRestoreListForCurrentVolume("S1", volume)) {
      // Checked on the way for each folder: its target has the path from the stored preferences
      // and the volume that was asked for.
      EXPECT_EQ(entry.targetPathInfo, (PATH_INFO{"disk4s1", "", volume}));
      const PATH_INFO& folder = entry.srcPathInfo;
      // An empty bookmark and volume still leave their spaces, so "/a" alone reads "/a  " with two
      // of them.
      folders.push_back(folder.path + " " + folder.bookmark + " " + folder.volGuid);
    }
    return folders;
  }

  // Stands first so that it exists before the path below is worked out, and outlives the manager.
  control::TestMachine machine;
  const fs::path file = fs::path(OSAL::SystemUtilsImplMac::GetCommonAppStorageDir()) /
                        "Orvenda/Orvenda Talveron/BR/TalBRPref";
  const BRPrefMgr prefs{};
};

TEST_F(BackupPreferences, AreStoredAsFormerVersionsStoreThem) {
  const unsigned all = BRPrefMgr::kCurrentTarget | BRPrefMgr::kBackupTime;
  const auto stored = prefs.UpdatePrefFile(Chosen({{"/a", "b", "G"}}), "V1", "S1", all);
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->recentBkpTime, 1767225600);
  EXPECT_EQ(stored->frequency, BACKUP_FREQUENCY_WEEKLY);
  // With true the time goes into the file. The time that UpdatePrefFile() returned above is for
  // its caller and wouldn't be stored without this call.
  prefs.UpdateRecentBkpTime("S1", true);
  prefs.AddToRestoreList("S1", "V1", {{"/a", "b", "G"}});
  EXPECT_EQ(Stored(),
            R"({"S1":{"CURRENT_TARGET":"V1","FREQUENCY":1,"METHOD":1,"RECENT_BKP_TIME":1767225600,)"
            R"("VOLUMES":{"V1":{"BACKUP_INFO":{"BACKUP_FOLDER_INFO":{"MIME_TYPE":[0],)"
            R"("SRC_FOLDER_LIST":[{"BOOKMARK":"b","PATH":"/a","VOL_GUID":"G"}]},)"
            R"("TARGET_VOL_INFO":{"BOOKMARK":"","PATH":"disk4s1","VOL_GUID":"V1"}},)"
            R"("RESTORE_LIST":[{"BOOKMARK":"b","PATH":"/a","VOL_GUID":"G"}]}}}})"
            "\n");
}

TEST_F(BackupPreferences, AreThoseOfTheVolumeOrTheCurrentTarget) {
  BRCommon::BACKUP_PREF pref;
  EXPECT_EQ(prefs.GetBackupPref("S1", "", pref), BRPrefMgr::kNothing) << "there is no file";
  // V1 becomes the current target, while V2 gets its entry with no flag and doesn't. An empty
  // volume name therefore means V1 until UpdateCurrentTarget() names another.
  prefs.UpdatePrefFile(Chosen({{"/a", "", ""}}), "V1", "S1", BRPrefMgr::kCurrentTarget);
  prefs.UpdatePrefFile(Chosen({}), "V2", "S1", 0);
  EXPECT_EQ(prefs.GetBackupPref("S2", "", pref), BRPrefMgr::kNothing);
  EXPECT_EQ(prefs.GetBackupPref("S1", "V3", pref), BRPrefMgr::kNothing);
  // The drive has a method by now, but an unknown volume must not be given it.
  EXPECT_EQ(pref.method, BACKUP_METHOD_UNSET);
  EXPECT_EQ(prefs.GetBackupPref("S1", "", pref), BRPrefMgr::kPref);
  EXPECT_EQ(pref.recentBkpTime, 0) << "no backup has been made";
  EXPECT_EQ(pref.backupInfo.targetVolInfo.path, "disk4s1");
  EXPECT_EQ(pref.backupInfo.backupFolderInfo.srcFolderList.size(), 1);
  EXPECT_THAT(prefs.GetValidTargetVol("S1"), ElementsAre("V1", "V2"));

  prefs.UpdateCurrentTarget("V2", "S1");
  EXPECT_EQ(prefs.GetBackupPref("S1", "", pref), BRPrefMgr::kPref);
  // V1 was stored with one folder and V2 with none, so 0 shows that the target has changed.
  EXPECT_EQ(pref.backupInfo.backupFolderInfo.srcFolderList.size(), 0);

  // The user wants no backup any more.
  prefs.AddToRestoreList("S1", "V1", {{"/a", "", ""}});
  // Takes away the folders and the target but keeps the volume's entry with its restore list. The
  // answer is still kPref, because a decision against backups is something known, unlike kNothing.
  prefs.RemoveCurrentTargetFolderInfo("S1", BACKUP_METHOD_NONE);
  EXPECT_EQ(prefs.GetBackupPref("S1", "V1", pref), BRPrefMgr::kPref);
  EXPECT_EQ(pref.method, BACKUP_METHOD_NONE);
  EXPECT_EQ(pref.backupInfo.targetVolInfo.path, "");
  EXPECT_TRUE(pref.backupInfo.backupFolderInfo.srcFolderList.empty());
  EXPECT_THAT(Restorable(), ElementsAre("/a  ")) << "what was copied can still come back";
}

// Without a frequency a plain call stamps nothing: the time stays 0, and later 1767225600 although
// the clock is 100 seconds ahead. With true it is stamped regardless. Once the frequency is
// weekly, a plain call returns the new time as well.
TEST_F(BackupPreferences, TimeOfTheLastBackupIsStampedOnlyWhenThereIsReason) {
  auto pref = Chosen({});
  pref.frequency = BACKUP_FREQUENCY_NONE;
  prefs.UpdatePrefFile(pref, "V1", "S1", 0);
  EXPECT_EQ(prefs.UpdateRecentBkpTime("S1")->recentBkpTime, 0);
  EXPECT_EQ(prefs.UpdateRecentBkpTime("S1", true)->recentBkpTime, 1767225600);
  control::SetClock(mac::Time(std::chrono::seconds(1767225700)));
  EXPECT_EQ(prefs.UpdateRecentBkpTime("S1")->recentBkpTime, 1767225600);
  EXPECT_EQ(prefs.UpdatePrefFile(Chosen({}), "V1", "S1", 0)->recentBkpTime, 1767225600);
  EXPECT_EQ(prefs.UpdateRecentBkpTime("S1")->recentBkpTime, 1767225700);
  EXPECT_EQ(prefs.UpdatePrefFile(Chosen({}), "V1", "S1", BRPrefMgr::kBackupTime)->recentBkpTime,
            1767225700);
  // The last two calls returned 1767225700, but the file still has the time of the call with true.
  // Just that one stands for a backup that was made.
  prefs.GetBackupPref("S1", "V1", pref);
  EXPECT_EQ(pref.recentBkpTime, 1767225600) << "no backup has been made since";

  // While a backup ran, the user has decided against the next one.
  prefs.RemoveCurrentTargetFolderInfo("S1", BACKUP_METHOD_NONE);
  // The stamp has to take over the decision stored a moment ago and must not bring the weekly
  // frequency back.
  EXPECT_EQ(prefs.UpdateRecentBkpTime("S1", true)->frequency, BACKUP_FREQUENCY_NONE);
}

TEST_F(BackupPreferences, RestoreListKeepsEachFolderOnceAndFollowsItsVolume) {
  prefs.UpdatePrefFile(Chosen({}), "V1", "S1", 0);
  prefs.AddToRestoreList("S1", "V1",
                         {{"/Volumes/Photos/a", "1", "G"}, {"/Volumes/Photos", "1", "G"}});
  // Path and volume together make a folder the same; the bookmark doesn't count. The first one is
  // known on G and keeps its bookmark "1", while the same path on H is a new entry.
  prefs.AddToRestoreList("S1", "V1",
                         {{"/Volumes/Photos/a", "2", "G"},
                          {"/Volumes/Photos/a", "2", "H"},
                          {"/Volumes/Photos2/a", "2", "G"}});
  // New preferences leave the restore list as it is: "/b" has been chosen but not copied, so it
  // isn't listed below.
  prefs.UpdatePrefFile(Chosen({{"/b", "3", "G"}}), "V1", "S1", 0);
  EXPECT_THAT(Restorable(), ElementsAre("/Volumes/Photos/a 1 G", "/Volumes/Photos 1 G",
                                        "/Volumes/Photos/a 2 H", "/Volumes/Photos2/a 2 G"));

  // Renames the folder and what lies below it, on G alone. "/Volumes/Photos/a" becomes
  // "/Volumes/Photos 1/a", the one on H stays, and so does "/Volumes/Photos2/a", which merely
  // begins with the same letters.
  prefs.MoveRestoreFolders("S1", "V1", "G", "/Volumes/Photos", "/Volumes/Photos 1");
  // Removes nothing, because this folder is on G. With an empty volume, as further down, the path
  // alone decides.
  prefs.RemoveFolderFromRestoreList("S1", "V1", {"/Volumes/Photos2/a", "", "H"});
  EXPECT_THAT(Restorable(), ElementsAre("/Volumes/Photos 1/a 1 G", "/Volumes/Photos 1 1 G",
                                        "/Volumes/Photos/a 2 H", "/Volumes/Photos2/a 2 G"));
  prefs.RemoveFolderFromRestoreList("S1", "V1", {"/Volumes/Photos2/a", "", ""});
  // Removes this folder but not "/Volumes/Photos 1/a" below it.
  prefs.RemoveFolderFromRestoreList("S1", "V1", {"/Volumes/Photos 1", "", "G"});
  EXPECT_THAT(Restorable(), ElementsAre("/Volumes/Photos 1/a 1 G", "/Volumes/Photos/a 2 H"));

  const std::string before = Stored();
  prefs.RemoveFolderFromRestoreList("S2", "V1", {"/Volumes/Photos/a", "", ""});
  prefs.RemoveCurrentTargetFolderInfo("S2", BACKUP_METHOD_NONE);
  EXPECT_EQ(Stored(), before) << "the drive isn't known";
}

TEST_F(BackupPreferences, DamagedFileIsPutAsideWithTheNextChange) {
  fs::create_directories(file.parent_path());
  // No text at all, JSON that isn't in Base64, and Base64 of JSON that is no object.
  for (const std::string text : {"", R"({"S1":{}})", "WzFd" /* [1] */}) {
    std::ofstream(file) << text;
    BRCommon::BACKUP_PREF pref;
    EXPECT_EQ(prefs.GetBackupPref("S1", "", pref), BRPrefMgr::kUnreadable) << text;
    // Reading reports the damage and leaves the file as it is. The next change moves it to
    // ".damaged", over the one from the round before, and starts anew.
    EXPECT_EQ(ReadWholeFile(file), text);
    EXPECT_TRUE(prefs.UpdatePrefFile(Chosen({}), "V1", "S1", BRPrefMgr::kCurrentTarget)) << text;
    EXPECT_EQ(prefs.GetBackupPref("S1", "", pref), BRPrefMgr::kPref) << text;
    EXPECT_EQ(ReadWholeFile(file.string() + ".damaged"), text);
  }
}

TEST_F(BackupPreferences, WhatCannotBeReadAtAllIsLeftAlone) {
  // A folder in the file's place can't be read at all, which is not the same as damaged content.
  // Changes then fail, and nothing is moved aside.
  fs::create_directories(file);
  EXPECT_FALSE(prefs.UpdatePrefFile(Chosen({}), "V1", "S1", 0));
  EXPECT_FALSE(prefs.AddToRestoreList("S1", "V1", {{"/a", "", ""}}));
  EXPECT_TRUE(fs::is_directory(file));
}

// Commands and runs change the file at the same time.
TEST_F(BackupPreferences, NoChangeUndoesAnother) {
  // Both lists are in one file below the same drive. A change that wrote back what it had read
  // before the other's change would drop a folder, and fewer than 50 would remain.
  for (const char* volume : {"V1", "V2"}) prefs.UpdatePrefFile(Chosen({}), volume, "S1", 0);
  const auto change = [this](const std::string& volume) {
    for (int i = 0; i < 50; ++i) {
      prefs.AddToRestoreList("S1", volume, {{"/" + std::to_string(i), "", ""}});
    }
  };
  std::thread other(change, "V2");
  change("V1");
  // The lists are complete only when the other thread has ended.
  other.join();
  EXPECT_EQ(prefs.GetRestoreListForCurrentVolume("S1", "V1").size(), 50);
  EXPECT_EQ(prefs.GetRestoreListForCurrentVolume("S1", "V2").size(), 50);
}

}  // namespace
