// When automatic backups fall due.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Dev/App/BR/BACKUPFEAT/Stored/bkp_scheduler.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "tests/support/machine.h"

using std::chrono::seconds;
using testing::ElementsAre;

namespace {

// Checks when the scheduler calls back and with which drives, moving the clock instead of waiting
// for weeks. Drives come from the file of automatic backups, written before StartThread(), or from
// RegisterDevice(). The callback puts the serial numbers of each call into a list under a mutex,
// and Due() takes out one call at a time. A week is 7 days and a month 30, in seconds.
constexpr uint64_t kNow = 1767225600, kWeek = 604800, kMonth = 2592000;

struct BackupSchedule : testing::Test {
  BackupSchedule() {
    control::SetClock(mac::Time(seconds(kNow)));
    BRPrefMgr().UpdateCurrentTarget("V1", "S1");  // makes the folder
  }

  // The next call of the scheduler, as the serial numbers in it; "nothing" after half a second.
  std::vector<std::string> Due() {
    std::unique_lock lock(mutex);
    // A call that came before this wait isn't missed, because the condition is checked first.
    changed.wait_for(lock, std::chrono::milliseconds(500), [this] { return !calls.empty(); });
    if (calls.empty()) return {"nothing"};
    const auto due = calls.front();
    calls.erase(calls.begin());
    return due;
  }

  control::TestMachine machine;
  const BackupInfoFile file{L"test"};
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<std::vector<std::string>> calls;
  // Stands last and is destroyed first, since its callback uses the mutex, the condition and the
  // list above.
  BKPScheduler scheduler{[this](const BKPScheduler::Drives& due) {
    std::lock_guard lock(mutex);
    auto& call = calls.emplace_back();
    for (const auto& [serialNumber, backup] : due) call.push_back(serialNumber);
    changed.notify_all();
  }};
};

TEST_F(BackupSchedule, DrivesAreDueAfterAWholePeriodAndToldOfOnce) {
  const struct {
    const char* drive;
    int frequency;
    bool isReached;
    uint64_t time;
  } drives[] = {
      {"late", 1, false, kNow - kWeek - 5},
      {"just", 1, false, kNow - kWeek},
      {"month", 2, false, kNow - kMonth},
      {"soon", 1, false, kNow - kWeek + 3600},
      {"later", 2, false, kNow - kWeek},
      {"never", 0, false, 0},
      {"odd", 3, false, 0},
      {"told", 1, true, 0},
      {"cut off", 1, false, 0},  // the first one
      {"future", 1, false, kNow + kMonth},
  };
  for (const auto& each : drives) {
    ASSERT_TRUE(file.WriteAutoBackupDetails(each.drive, each.frequency, each.isReached, each.time));
  }
  EXPECT_THAT(Due(), ElementsAre("nothing")) << "it hasn't started";
  scheduler.StartThread();
  // One call names all four in the order of their serial numbers. "just" is due at exactly one
  // week, whereas "later" has had 7 of its 30 days. Frequencies 0 and 3 have no period, and "told"
  // is marked as reported.
  EXPECT_THAT(Due(), ElementsAre("cut off", "just", "late", "month"));
  EXPECT_THAT(Due(), ElementsAre("nothing"));
  // "soon" lacked exactly these 3600 seconds.
  control::AdvanceClock(seconds(3600));
  std::this_thread::sleep_for(std::chrono::seconds(1));  // that is how soon a long wait sees it
  EXPECT_THAT(Due(), ElementsAre("soon"));
}

TEST_F(BackupSchedule, AClockThatWasWrongPutsNoBackupOffForYears) {
  constexpr uint64_t kYears = kNow + 36 * kMonth;
  ASSERT_TRUE(file.WriteAutoBackupDetails("stored", 1, false, kYears));
  scheduler.StartThread();
  // 36 months ahead, like the stored one. A last backup in the future counts as made now, so both
  // drives are due one week from kNow and not one week after kYears.
  scheduler.RegisterDevice("known", {kYears, BACKUP_FREQUENCY_WEEKLY});
  EXPECT_EQ(file.ReadAutoBackupDetails()["stored"].recentBackupTime, kNow)
      << "each start would begin a new week";
  control::AdvanceClock(seconds(kWeek));
  std::this_thread::sleep_for(std::chrono::seconds(1));
  EXPECT_THAT(Due(), ElementsAre("known", "stored"));
}

TEST_F(BackupSchedule, AClockThatIsSetRightAfterTheLastBackupPutsNoneOffEither) {
  constexpr uint64_t kYears = kNow + 36 * kMonth;
  control::SetClock(mac::Time(seconds(kYears)));
  scheduler.StartThread();
  // By the clock of this moment the time is right. It lies in the future only when the clock is
  // set back below.
  scheduler.RegisterDevice("A", {kYears, BACKUP_FREQUENCY_WEEKLY});
  control::SetClock(mac::Time(seconds(kNow)));
  scheduler.RegisterDevice("B", {kNow - kWeek, BACKUP_FREQUENCY_WEEKLY});
  EXPECT_THAT(Due(), ElementsAre("B"));
  control::AdvanceClock(seconds(kWeek));
  scheduler.RegisterDevice("C", {kNow, BACKUP_FREQUENCY_WEEKLY});
  // C is due by now as well and may be in the same call, so just A is asked for.
  EXPECT_THAT(Due(), testing::Contains("A"));
}

TEST_F(BackupSchedule, LastRegistrationCounts) {
  scheduler.StartThread();
  // A week less 60 seconds has passed, so none of the three is due yet.
  scheduler.RegisterDevice("A", {kNow - kWeek + 60, BACKUP_FREQUENCY_WEEKLY});
  scheduler.RegisterDevice("B", {kNow - kWeek + 60, BACKUP_FREQUENCY_WEEKLY});
  scheduler.RegisterDevice("C", {kNow - kWeek + 60, BACKUP_FREQUENCY_WEEKLY});
  scheduler.DeregisterDevice("B");
  scheduler.RegisterDevice("C", {kNow - kWeek + 60, BACKUP_FREQUENCY_NONE});
  EXPECT_THAT(Due(), ElementsAre("nothing"));
  // Replaces the earlier time of A, which had 60 seconds left, by one that is a whole week old, so
  // A is due at once.
  scheduler.RegisterDevice("A", {kNow - kWeek, BACKUP_FREQUENCY_WEEKLY});
  EXPECT_THAT(Due(), ElementsAre("A"));
}

}  // namespace
