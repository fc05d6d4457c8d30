// The user's settings, and automatic backups that fall due.

#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "Dev/Foun/user_data.h"
#include "tests/features/backup/commands/feature.h"

using std::chrono::hours;

namespace {

// Checks when an automatic backup falls due, what settles it, and how the schedule and the chosen
// folders outlast orders by hand, restarts and failures. Apply stores settings through the module,
// while Scheduled reads the schedule from its file, apart from what the module answers. Tests move
// the modelled clock and, where a backup should fall due, mostly wait for autoBackupDue before
// they look. Unload and Load stand for a restart, so what still holds after them has been stored.
constexpr hours kWeek{7 * 24};

struct BackupSettings : BackupFeature {
  // As "frequency due", or "none".
  std::string Scheduled() {
    // Frequencies appear as numbers: 0 for none, 1 for weekly, 2 for monthly. "0" is an entry
    // without a schedule, whereas "none" means that the drive has no entry at all.
    const auto drives = BackupInfoFile(L"test").ReadAutoBackupDetails();
    const auto found = drives.find(SerialOf("sata"));
    if (found == drives.end()) return "none";
    return std::to_string(found->second.frequency) +
           (found->second.isFrequencyReached ? " due" : "");
  }
  int Apply(eBACKUP_METHOD method, eBACKUP_FREQUENCY frequency) {
    // Drive, target and folder are the same at each call, so only the method and the frequency
    // change.
    Send(7, Chosen("sata", Volume("Store"), {{folder, "", ""}}, method, frequency));
    return Says(11)["ERR_TYPE"].asInt();
  }

  // The path is only put together here; until a test writes into it the folder doesn't exist,
  // which some tests rely on. It lies on another drive than the target Store.
  const fs::path folder = MountPoint("Work") / "pictures";
};

}  // namespace

TEST_F(BackupSettings, DecideAboutTheSchedule) {
  EXPECT_EQ(Apply(BACKUP_METHOD_UNSET, BACKUP_FREQUENCY_NONE), 0) << "nothing was there to remove";
  const struct {
    eBACKUP_METHOD method;
    eBACKUP_FREQUENCY frequency;
    const char* scheduled;
  } cases[] = {
      {BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY, "1"},
      {BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_NONE, "0"},
      {BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_MONTHLY, "2"},
      {BACKUP_METHOD_UNSET, BACKUP_FREQUENCY_MONTHLY, "none"},
      {BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY, "1"},
  };
  // The order of the cases matters, as each starts from what the last one left. The fourth removes
  // the entry although it says monthly, so the fifth has to create it anew.
  for (const auto& each : cases) {
    EXPECT_EQ(Apply(each.method, each.frequency), 0);
    EXPECT_EQ(Scheduled(), each.scheduled);
  }
  // For the drive that was described last.
  Json::Value described;
  described["BR_DISK_INDEX"] = NumberOf("sata");
  described["BR_OPR_TYPE"] = 6;
  Send(1, described);
  Says(1);
  Send(13);
  EXPECT_EQ(Says(19)["BACKUP_PREF"]["FREQUENCY"], 1);

  Json::Value command;
  command["SERIAL_NUM"] = SerialOf("sata");
  Send(3, command);
  EXPECT_EQ(Says(4)["ERR_TYPE"], 0);
  EXPECT_EQ(Scheduled(), "none");
  Send(13);
  // Command 3 takes away more than the schedule: the folders are gone from the preference as well.
  const Json::Value pref = Says(19)["BACKUP_PREF"];
  EXPECT_EQ(pref["METHOD"], 2);
  EXPECT_TRUE(pref["BACKUP_INFO"]["BACKUP_FOLDER_INFO"]["SRC_FOLDER_LIST"].empty());
}

// What isn't made stays due: after a stop, and after a restart. It is due again a week after it has
// been made, or given up.
TEST_F(BackupSettings, DueBackupStaysDueUntilItIsMadeOrGivenUp) {
  Write(folder / "a.txt", "text");
  const std::string drive = SerialOf("sata");
  ASSERT_EQ(Apply(BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY), 0);
  // The clock is moved only after the service has heard of the new schedule.
  TellsService("resetAutoBackupStatus");
  control::AdvanceClock(kWeek);
  EXPECT_EQ(TellsService("autoBackupDue")["result"][0], drive);
  EXPECT_EQ(Scheduled(), "1 due");
  Unload();
  Load();
  EXPECT_EQ(Scheduled(), "1 due");

  Json::Value automatic;
  automatic["BR_DISK_INDEX"] = NumberOf("sata");
  Send(6, automatic);
  EXPECT_EQ(Says(14)["ERR_TYPE"], 0);
  Says(13);
  // Messages 14 and 13 come while the run is under way; 7 closes it, and only then may the due
  // mark be gone.
  EXPECT_EQ(Says(7)["ERR_TYPE"], 0);
  EXPECT_EQ(Scheduled(), "1");
  // The week counts from the backup just made: after 167 hours nothing is due, after 168 it is.
  control::AdvanceClock(kWeek - hours(1));
  EXPECT_EQ(Scheduled(), "1");
  control::AdvanceClock(hours(1));
  EXPECT_EQ(TellsService("autoBackupDue")["result"][0], drive);

  // The user gives it up. The service hands the answer on.
  Json::Value cancel;
  cancel["SERIAL_NUM"] = drive;
  cancel["uiServerName"] = "TalUI";
  Send(8, cancel);
  const Json::Value result = TellsService("getBackupCancelResult");
  EXPECT_EQ(result["replyTo"], "TalUI");
  // The result is JSON text inside a JSON message, so it is parsed a second time to reach answer
  // 12.
  EXPECT_EQ((*ParseJson(result["result"].asString()))["RESP_TYPE"], 12);
  EXPECT_EQ(Scheduled(), "1");
  // Giving up one backup keeps the schedule; the next falls due a week after the cancellation.
  control::AdvanceClock(kWeek);
  EXPECT_EQ(TellsService("autoBackupDue")["result"][0], drive);
}

TEST_F(BackupSettings, BackupThatTheUserOrdersCountsAsTheLastOne) {
  Write(folder / "a.txt", "text");
  // There is no Apply before this: the order itself, automatic and weekly by default, brings the
  // schedule.
  const Json::Value chosen = Chosen("sata", Volume("Store"), {{folder, "", ""}});
  // In the second round the backup is already due, so the order by hand must also clear that mark.
  for (int week = 0; week < 2; ++week) {
    Send(4, chosen);
    EXPECT_EQ(Says(3)["ERR_TYPE"], 0);
    EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
    EXPECT_EQ(Scheduled(), "1");
    control::AdvanceClock(kWeek);
    EXPECT_EQ(TellsService("autoBackupDue")["result"][0], SerialOf("sata"));
    EXPECT_EQ(Scheduled(), "1 due");
  }
}

// Whatever its order says of a schedule.
TEST_F(BackupSettings, BackupByHandNeitherEndsNorBeginsAutomaticOnes) {
  Write(folder / "a.txt", "text");
  const auto backUpWith = [&](const Json::Value& method, eBACKUP_FREQUENCY frequency) {
    Json::Value order = Chosen("sata", Volume("Store"), {{folder, "", ""}});
    order["FREQUENCY"] = frequency;
    order["METHOD"] = method;
    // Null stands for an order without the member, which is not the same as one whose METHOD is
    // null.
    if (method.isNull()) order.removeMember("METHOD");
    Send(4, order);
    EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
  };
  const std::vector<Json::Value> methods = {0, 2, 3, Json::nullValue};
  for (const Json::Value& method : methods) {
    backUpWith(method, BACKUP_FREQUENCY_WEEKLY);
    // The order said weekly, yet the entry gets frequency 0: a backup was made, but none is
    // scheduled.
    EXPECT_EQ(Scheduled(), "0") << method;
  }
  ASSERT_EQ(Apply(BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY), 0);
  // A day goes by so that the two ways of counting differ. The automatic backup would be due 168
  // hours after Apply; the orders below copy its folder, so it is due 168 hours after them, which
  // is 192 after Apply.
  control::AdvanceClock(hours(24));
  for (const Json::Value& method : methods) {
    backUpWith(method, BACKUP_FREQUENCY_NONE);
    EXPECT_EQ(Scheduled(), "1") << method;
  }
  Unload();
  Load();
  // This is 191 hours after Apply. If the orders by hand had not counted, the backup would have
  // been due long ago.
  control::AdvanceClock(kWeek - hours(1));
  EXPECT_EQ(Scheduled(), "1");
  control::AdvanceClock(hours(1));
  EXPECT_EQ(TellsService("autoBackupDue")["result"][0], SerialOf("sata"));
}

TEST_F(BackupSettings, BackupByHandAddsToTheWeeklyOnesAndTakesNothingFromThem) {
  const fs::path home = UserDataFolder(), taxes = home / "taxes", renamed = home / "taxes 2026";
  const fs::path letters = MountPoint("Notes") / "letters";
  for (const fs::path& each : {folder, taxes, letters}) Write(each / "first", "text");
  ASSERT_EQ(Apply(BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY), 0);
  const auto backUp = [&](const char* volume, const std::vector<fs::path>& folders) {
    std::vector<PATH_INFO> chosen;
    for (const fs::path& each : folders) chosen.push_back({each, "", ""});
    Send(4, Chosen("sata", Volume(volume), chosen));
    EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
  };
  // The folders of which the automatic backup has new files.
  const auto copiedWhenDue = [&](int week) {
    // The week's number serves as file name, so that copies from earlier runs aren't counted
    // again.
    const std::string file = std::to_string(week);
    for (const fs::path& each : {folder, taxes, renamed, letters}) {
      // Write creates missing folders, so without this check the renamed folder would come back
      // under its old name.
      if (fs::exists(each)) Write(each / file, "text");
    }
    EXPECT_EQ(TellsService("autoBackupDue")["result"][0], SerialOf("sata"));
    Json::Value automatic;
    automatic["BR_DISK_INDEX"] = NumberOf("sata");
    Send(6, automatic);
    EXPECT_EQ(Says(7)["ERR_TYPE"], 0);
    // A multiset, because a folder copied to both volumes has to show up twice and fail the
    // comparison.
    std::multiset<std::string> copied;
    for (const char* volume : {"Store", "Photos"}) {
      for (const auto& copy : fs::recursive_directory_iterator(MountPoint(volume))) {
        if (copy.path().filename() == file) copied.insert(copy.path().parent_path().filename());
      }
    }
    return copied;
  };

  control::AdvanceClock(hours(24));
  backUp("Store", {taxes});
  backUp("Photos", {letters});
  Unload();
  Load();
  // The orders after 24 hours didn't contain the scheduled folder, so they don't put the backup
  // off: 24 + 143 = 167 hours, not yet due, and one hour more makes the week full.
  control::AdvanceClock(kWeek - hours(25));
  EXPECT_EQ(Scheduled(), "1");
  control::AdvanceClock(hours(1));
  // Taxes and letters were backed up by hand without the scheduled folder, and so haven't joined
  // the weekly backup.
  EXPECT_EQ(copiedWhenDue(1), (std::multiset<std::string>{"pictures"}));

  // This order contains the scheduled folder together with two others, and those are copied weekly
  // from now on.
  backUp("Store", {folder, taxes, letters});
  // While Notes is away, letters can't be found and is missing from the next orders; it must stay
  // chosen nevertheless. The renamed folder, in contrast, takes the place of the one that no
  // longer exists.
  Diskutil({"unmount", Volume("Notes").path});
  fs::rename(taxes, renamed);
  backUp("Photos", {folder});
  backUp("Store", {folder, renamed});
  Diskutil({"mount", Volume("Notes").path});
  control::AdvanceClock(kWeek);
  // Pictures is expected once: the order to Photos doesn't make that volume a second weekly
  // target.
  EXPECT_EQ(copiedWhenDue(2), (std::multiset<std::string>{"pictures", "taxes 2026", "letters"}));
}

// Backups follow a link in a chosen folder only if it is chosen itself.
TEST_F(BackupSettings, LinkToADiskThatIsAwayStaysChosen) {
  const fs::path documents = UserDataFolder() / "documents", archive = documents / "archive";
  Write(documents / "a.txt", "text");
  Write(MountPoint("Notes") / "archive/b.txt", "text");
  fs::create_directory_symlink(MountPoint("Notes") / "archive", archive);
  // The link is listed beside the folder that contains it, since being inside a chosen folder
  // isn't enough for it to be followed.
  const std::vector<PATH_INFO> both = {{documents, "", ""}, {archive, "", ""}};
  Send(7, Chosen("sata", Volume("Store"), both));
  EXPECT_EQ(Says(11)["ERR_TYPE"], 0);
  Json::Value home;
  home["BR_DISK_INDEX"] = NumberOf("sata");
  home["BR_OPR_TYPE"] = 0;
  // The first order leaves the link out, the second names it while its disk is away. The stored
  // list has to keep both entries either way.
  for (const auto& ordered : {std::vector{both[0]}, both}) {
    Diskutil({"unmount", Volume("Notes").path});
    Send(4, Chosen("sata", Volume("Store"), ordered));
    EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
    Diskutil({"mount", Volume("Notes").path});
    Send(1, home);
    const Json::Value chosen = Says(1)["BACKUP_PREF"]["BACKUP_INFO"]["BACKUP_FOLDER_INFO"];
    ASSERT_EQ(chosen["SRC_FOLDER_LIST"].size(), 2) << ordered.size();
    EXPECT_EQ(chosen["SRC_FOLDER_LIST"][1]["PATH"], archive.string());
  }
}

TEST_F(BackupSettings, OrderedBackupIsDueOnceItsRunHasMadeNone) {
  // Answer 6 ends a run that made a backup and 9 one that failed; message 3 comes before either.
  const auto endsWith = [&](eBACKUP_FREQUENCY frequency, int answer) {
    Send(5, Chosen("sata", Volume("Store"), {{folder, "", ""}}, BACKUP_METHOD_AUTO, frequency));
    EXPECT_EQ(Says(3)["ERR_TYPE"], 0);
    return Says(answer)["ERR_TYPE"].asInt();
  };
  EXPECT_EQ(endsWith(BACKUP_FREQUENCY_WEEKLY, 9), 10) << "there is no folder";
  // No backup has been made yet, so nothing counts in its place and it is due at once.
  EXPECT_EQ(Scheduled(), "1 due");
  Write(folder / "a.txt", "text");
  EXPECT_EQ(endsWith(BACKUP_FREQUENCY_WEEKLY, 6), 0);
  EXPECT_EQ(Scheduled(), "1");
  std::string meanwhile;
  // Read in the middle of the copy, this shows that the new frequency is stored before the run
  // ends.
  whileCopying = [&] { meanwhile = Scheduled(); };
  // A new file gives the run something to copy, and so the progress message that the hook waits
  // for.
  Write(folder / "b.txt", "text");
  EXPECT_EQ(endsWith(BACKUP_FREQUENCY_MONTHLY, 6), 0);
  EXPECT_EQ(meanwhile, "2");

  fs::remove_all(folder);
  endsWith(BACKUP_FREQUENCY_MONTHLY, 9);
  // The run failed, but its order changed nothing in the schedule, so the backup made a moment ago
  // still holds.
  EXPECT_EQ(Scheduled(), "2") << "the last one still counts";
  // The same failure under a changed frequency leaves the backup due.
  endsWith(BACKUP_FREQUENCY_WEEKLY, 9);
  EXPECT_EQ(Scheduled(), "1 due");
}

TEST_F(BackupSettings, ScheduleThatWasLostComesBackWithTheFeature) {
  Write(folder / "a.txt", "text");
  Send(5, Chosen("sata", Volume("Store"), {{folder, "", ""}}));
  EXPECT_EQ(Says(6)["ERR_TYPE"], 0);
  // In the first round the settings still ask for weekly backups, and loading restores the entry
  // from them. The round ends by switching them off, so in the second nothing may come back.
  for (const char* scheduled : {"1", "none"}) {
    BackupInfoFile(L"test").RemoveAutoBackupInfoFromFile(SerialOf("sata"));
    Unload();
    Load();
    EXPECT_EQ(Scheduled(), scheduled);
    ASSERT_EQ(Apply(BACKUP_METHOD_UNSET, BACKUP_FREQUENCY_WEEKLY), 0) << "from then on none";
  }
}

TEST_F(BackupSettings, ScheduleThatCannotBeStoredIsTold) {
  Write(folder / "a.txt", "text");
  // With a folder at this path the schedule can't be stored, and the answer must say so with error
  // 2.
  fs::create_directories(UserDataFolder() / "BR/BKPInfo");
  Send(5, Chosen("sata", Volume("Store"), {{folder, "", ""}}));
  EXPECT_EQ(Says(6)["ERR_TYPE"], 2);
}

TEST_F(BackupSettings, AutomaticBackupsThatWouldComeBackHaveNotEnded) {
  ASSERT_EQ(Apply(BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY), 0);
  const fs::path lock = UserDataFolder() / "BR/TalBRPref.lock";
  fs::remove(lock);
  // A folder in place of the lock file makes the change of the settings fail. Command 3 must then
  // not report success, because loading would bring the schedule back from the unchanged settings.
  fs::create_directory(lock);
  Json::Value command;
  command["SERIAL_NUM"] = SerialOf("sata");
  Send(3, command);
  EXPECT_EQ(Says(4)["ERR_TYPE"], 1);
  fs::remove(lock);
  Send(3, command);
  EXPECT_EQ(Says(4)["ERR_TYPE"], 0);
  // Only a restart shows that the settings are gone too, and not just the entry in the schedule.
  Unload();
  Load();
  EXPECT_EQ(Scheduled(), "none");
}

// Another card may be in its place only this once.
TEST_F(BackupSettings, ChosenVolumeStaysChosenWhenAnotherIsInItsPlace) {
  Write(folder / "a.txt", "text");
  const PATH_INFO work = Volume("Work");
  ASSERT_EQ(Apply(BACKUP_METHOD_AUTO, BACKUP_FREQUENCY_WEEKLY), 0);
  // The new volume has the same name and place but another GUID; work was read before and still
  // holds the old one.
  ASSERT_EQ(Diskutil({"eraseVolume", "APFS", "Work", work.path}).status, 0);
  Write(folder / "b.txt", "more");
  Json::Value home;
  home["BR_DISK_INDEX"] = NumberOf("sata");
  home["BR_OPR_TYPE"] = 0;
  Send(1, home);
  const Json::Value answer = Says(1);
  const Json::Value& chosen = answer["BACKUP_PREF"]["BACKUP_INFO"]["BACKUP_FOLDER_INFO"];
  // The choice keeps the GUID of the erased volume, although its path now leads to the new one.
  EXPECT_EQ(chosen["SRC_FOLDER_LIST"][0]["VOL_GUID"], work.volGuid);
  // The size is that of the volume now in place: the 4 bytes of "more", without the erased a.txt.
  EXPECT_EQ(answer["FOLDER_INFO_FOR_HOME"][0]["FILE_SIZE_INFO"]["TOTAL_FOLDER_SIZE"], 4);

  control::AdvanceClock(kWeek);
  TellsService("autoBackupDue");
  Send(4, Chosen("sata", Volume("Store"), {{folder, "", ""}}));
  EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
  EXPECT_EQ(Scheduled(), "1") << "it has what the automatic one would copy now";
}
