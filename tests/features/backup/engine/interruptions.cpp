// Runs that are cut off at any file call, as when the power fails: each file is the old or the new
// one, and the next run completes the work.

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <thread>

#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/file_faults.h"

namespace {

// The folder `card` has a changed and a new file; the backup of it is older.
class Interruptions : public BackupEngine, public testing::WithParamInterface<const char*> {
 protected:
  Interruptions() {
    Prepare(folder_);
    EXPECT_EQ(BackUp(store_, {{folder_, "", ""}}).errType, BRFeatMsg::kDone);
    copy_ = Root(store_).string() + folder_.string();
  }

  static void Prepare(const fs::path& folder) {
    fs::remove_all(folder);
    Write(folder / "changed", kOld);
    const auto hourAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
    fs::last_write_time(folder / "changed", hourAgo);
  }
  static void Change(const fs::path& folder) {
    Write(folder / "changed", kNew);
    Write(folder / "May/new", kNew);
  }

  // What a file system may leave of a new file that hadn't reached the disk.
  static void Spoil(const fs::path& file) {
    if (!fs::exists(file)) return;
    const auto time = fs::last_write_time(file);
    Write(file, std::string(kNew.size(), 0));
    fs::last_write_time(file, time);
  }

  // Cuts `work` off below `folder`, at each call of the test's kind in turn.
  template <class Prepare, class Work>
  void CutOffEverywhere(const fs::path& folder, Prepare prepare, Work work) {
    bool cut = true;
    for (int step = 1; cut; ++step) {
      SCOPED_TRACE(GetParam() + std::string(" ") + std::to_string(step));
      prepare();
      const size_t synced = control::Records("sync").size();
      cut = IsCutOff(GetParam(), step, folder, work);
      if (control::Records("sync").size() == synced) Spoil(folder / "May/new");
      const std::string changed = Read(folder / "changed"), added = Read(folder / "May/new");
      EXPECT_TRUE(changed == kOld || changed == kNew) << changed.size();
      EXPECT_TRUE(added == "(none)" || added == kNew) << added.size();
      work();
      EXPECT_EQ(Read(folder / "changed"), kNew);
      EXPECT_EQ(Read(folder / "May/new"), kNew);
      for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        EXPECT_NE(entry.path().filename().native().front(), '.') << "left behind: " << entry;
      }
    }
  }

  inline static const std::string kOld = std::string(100, 'o'), kNew = std::string(3000, 'n');
  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path folder_ = card_.mountPoint / "2023";
  fs::path copy_;
};

INSTANTIATE_TEST_SUITE_P(At, Interruptions,
                         testing::Values("open", "read", "write", "close", "rename", "mkdir"),
                         [](const auto& kind) { return std::string(kind.param); });

}  // namespace

// Two users may back up to one volume at the same time.
TEST_F(BackupEngine, WhatAnotherServiceWritesIsNotTakenForLeftBehind) {
  const Volume store = Named("Store"), card = Named("CARD");
  const fs::path folder = card.mountPoint / "2023", copy = Root(store).string() + folder.string();
  const pid_t other = Child([&] {
    EXPECT_NE(mac::proc_name(getpid()), "") << "it is known from now on";
    while (!fs::exists(copy)) std::this_thread::yield();
    const UnfinishedFile file(Folder(copy), 0644);
    pause();
  });
  Write(folder / "a", "text");
  BackUp(store, {{folder, "", ""}});
  const auto unfinished = [&] {
    const std::vector<std::string> names = Folder(copy).List();
    return std::count_if(names.begin(), names.end(), IsUnfinishedFile);
  };
  while (unfinished() == 0) std::this_thread::yield();
  BackUp(store, {{folder, "", ""}});
  EXPECT_EQ(unfinished(), 1);
  kill(other, SIGKILL);
  StatusOf(other);
  BackUp(store, {{folder, "", ""}});
  EXPECT_EQ(unfinished(), 0);
}

TEST_P(Interruptions, ABackupLeavesOldOrNewFiles) {
  Change(folder_);
  CutOffEverywhere(
      copy_, [&] { Prepare(copy_); },
      [&] {
        EXPECT_EQ(BackUp(store_, {{folder_, "", ""}}).errType, BRFeatMsg::kDone);
      });
}

TEST_P(Interruptions, ARestoreLeavesOldOrNewFiles) {
  Change(copy_);
  const List list = Listed(kCard);
  ASSERT_EQ(list.modified.at(folder_).size(), 1);
  CutOffEverywhere(
      folder_, [&] { Prepare(folder_); },
      [&] { EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kDone); });
}
