// A user backs folders up, goes on working with them, and gets them back.

#include <algorithm>
#include <array>
#include <fstream>
#include <set>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/CPL/disk.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/file_faults.h"
#include "tests/support/log_records.h"
#include "tests/support/product.h"

namespace {

// Orders backups and restores of folders on the volume Extra and compares what comes back with
// what was there. The fixture maps disk numbers to the service's indexes, builds the commands, and
// reads the answers by their type. A run gives one answer when it is accepted and a later one when
// it ends; tests read them in that order, since an answer left unread would be taken for the next
// one. Schedules are tested by moving the machine's clock forward a week at a time.
constexpr std::chrono::hours kWeek{7 * 24};

void Write(const fs::path& file, const std::string& content) {
  fs::create_directories(file.parent_path());
  // The stream is a temporary, so the file is closed and its content written out when this
  // statement ends. An existing file is replaced.
  std::ofstream(file) << content;
}
// A missing file gives "(none)", so a comparison fails with a readable text instead of an
// exception.
std::string Read(const fs::path& file) { return ReadWholeFile(file).value_or("(none)"); }

// Takes a while to copy.
void WriteLarge(const fs::path& file) {
  // The file is created empty and then stretched to 2 GiB, which costs the test next to nothing to
  // write. The 64-bit operand is needed: 2 << 30 is 2147483648, one more than a 32-bit int holds.
  Write(file, "");
  fs::resize_file(file, uint64_t{2} << 30);
}

struct Backup : testing::Test {
  Backup() {
    for (unsigned index = 0; index < 2; ++index) {
      const Json::Value drive = Describe(index, 6)["DISK_INFO"]["TARGET_VOL_INFO_LIST"];
      // The index by which the service knows a drive needn't be its disk number, so both drives
      // are asked for theirs once. IndexOf relies on this map and throws for a drive that isn't in
      // it.
      drives[drive["PHY_DRIVE_NUMBER"].asUInt()] = index;
    }
  }

  // Of a modelled drive.
  unsigned NumberOf(const std::string& drive) { return std::stoul(DiskOf(drive).substr(4)); }
  unsigned IndexOf(const std::string& drive) { return drives.at(NumberOf(drive)); }

  PATH_INFO Volume(const std::string& name) {
    PATH_INFO volume{DeviceOfVolume(name), "", ""};
    disk->GetVolumeGUIDFromDriveLetter(volume.path, volume.volGuid);
    return volume;
  }
  fs::path MountPoint(const std::string& name) {
    return disk->GetMountPointFromVolString(Volume(name).path);
  }

  void Order(int type, Json::Value command = {}) {
    command["BR_CMD_TYPE"] = type;
    product.Order(command);
  }
  Json::Value Describe(unsigned index, int operation) {
    Json::Value command;
    command["BR_DISK_INDEX"] = index;
    command["BR_OPR_TYPE"] = operation;
    Order(1, command);
    return product.Says(1);
  }
  // Another user interface asks about another drive, and somebody looks for new ones. Meanwhile the
  // run comes to its end: the error in its answer.
  int EndsBesideOthers(int run) {
    // The run must have been ordered already, and its end not yet read. Operation 0 on the other
    // drive gives an answer of type 1, which may come before or after the end of the run.
    Json::Value command;
    command["BR_DISK_INDEX"] = IndexOf("system");
    command["BR_OPR_TYPE"] = 0;
    Order(1, command);
    product.Send("refresh");
    std::map<int, int> errors;  // in whichever order they answer
    while (errors.size() < 2) {
      const Json::Value answer = product.Says();
      // Without a further answer the loop would have nothing to wait for; -1 matches none of the
      // expected errors.
      if (!answer.isObject()) return -1;
      const int type = answer["RESP_TYPE"].asInt();
      // Other answers, such as those on progress, are passed over.
      if (type == 1 || type == run) errors[type] = answer["ERR_TYPE"].asInt();
    }
    EXPECT_EQ(errors[1], 0);
    return errors[run];
  }

  Json::Value Chosen(const std::vector<PATH_INFO>& folders) {
    BRCommon::BACKUP_PREF pref;
    pref.method = BACKUP_METHOD_AUTO;
    pref.frequency = BACKUP_FREQUENCY_WEEKLY;
    pref.backupInfo = {{{MIME_ALL}, folders}, Volume("Store")};
    Json::Value command = pref.MakeJson();
    command["BR_DISK_INDEX"] = IndexOf("sata");
    return command;
  }

  // The order for all that a restore can bring back.
  Json::Value Restorable() {
    Json::Value command;
    command["BR_DISK_INDEX"] = IndexOf("sata");
    command["RESTORE_DISK_INDEX"] = IndexOf("system");
    // The order for the list and the order for the restore share their indexes, so the list's two
    // parts are added to the same command. The caller can change the choice of files before
    // sending it as type 11.
    Order(10, command);
    const Json::Value list = product.Says(15);
    command["PHYSICAL_DRIVE_NUMBER"] = NumberOf("sata");
    command["RESTORE_INFO"] = list["RESTORE_INFO"];
    command["RESTORE_MOD_FILE_INFO"] = list["RESTORE_MOD_FILE_INFO"];
    return command;
  }

  bool IsDue() {
    product.Send("giveAutoBackupDueStatus");
    // An empty result means that no backup is due.
    return !product.Hears("giveAutoBackupDue_Resp")["result"].empty();
  }
  // As the user interface does when it is told that one is due.
  void OrderAutomatic() {
    Json::Value command;
    command["BR_DISK_INDEX"] = IndexOf("sata");
    Order(6, command);
  }

  // The order of the members matters: the product is set up first, and disk is made from platform,
  // so it also has to be destroyed before it.
  Product product{Product::kAlone, {"system", "sata"}, "BR"};
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  const Owned<ICPLDisk> disk = Make<ICPLDisk>(*platform);
  std::map<unsigned, unsigned> drives;  // indexes by disk numbers
};

}  // namespace

TEST_F(Backup, BringsBackWhatIsLostAndOnlyTheChosenOneOfTheChangedFiles) {
  const fs::path folder = MountPoint("Extra") / "texts";
  for (const char* name : {"changed", "chosen", "deleted"}) Write(folder / name, "first");
  const Json::Value chosen = Chosen({{folder, "", ""}});
  const auto backUp = [&] {
    Order(5, chosen);
    EXPECT_EQ(product.Says(3)["ERR_TYPE"], 0);
    EXPECT_EQ(EndsBesideOthers(6), 0);
  };
  backUp();
  Write(folder / "changed", "second");
  Write(folder / "added", "second");
  fs::remove(folder / "deleted");
  backUp();

  for (const char* name : {"changed", "chosen"}) Write(folder / name, "spoilt!");
  fs::remove(folder / "added");
  Json::Value command = Restorable();
  ASSERT_EQ(command["RESTORE_INFO"].size(), 1) << command;
  // Both runs count together: "changed", "chosen" and "deleted" from the first, and "added" from
  // the second.
  EXPECT_EQ(command["RESTORE_INFO"][0]["RESTORE_FILE_COUNT"], 4);
  for (Json::Value& file : command["RESTORE_MOD_FILE_INFO"][0]["MOD_FILE_INFO"]) {
    // Files that still exist but differ are restored only if they aren't skipped. Here "changed"
    // is skipped and keeps "spoilt!", while "chosen" gets its first text back.
    file["IS_SKIP"] = fs::path(file["FILE_PATH"].asString()).filename() != "chosen";
  }
  Order(11, command);
  EXPECT_EQ(product.Says(16)["ERR_TYPE"], 0);
  EXPECT_EQ(EndsBesideOthers(17), 0);
  EXPECT_EQ(Read(folder / "changed"), "spoilt!");
  EXPECT_EQ(Read(folder / "chosen"), "first");
  EXPECT_EQ(Read(folder / "added"), "second");
  EXPECT_EQ(Read(folder / "deleted"), "first");
}

TEST_F(Backup, HoldsWhatIsRenamedMovedAndWrittenWhileItRuns) {
  constexpr int kFiles = 600;
  constexpr size_t kFilm = 30 << 20;
  const fs::path folder = MountPoint("Extra") / "2023", film = folder / "film";
  Write(film, std::string(kFilm, 'f'));
  for (int i = 0; i < kFiles; ++i) {
    const char* month = std::array{"April", "May", "June", "July"}[i % 4];
    // File 45 becomes May/2/45 with the text "page 45". As no two files have the same text,
    // contents() can compare by text alone, and it doesn't matter where a renamed file ends up.
    Write(folder / month / std::to_string(i / 20) / std::to_string(i), "page " + std::to_string(i));
  }
  const auto contents = [&] {
    std::set<std::string> found;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_regular_file()) found.insert(Read(entry.path()));
    }
    return found;
  };

  Order(4, Chosen({{folder, "", ""}}));
  // Waits until the run is under way, so that the changes below fall into it.
  product.Says(8);
  fs::rename(folder / "April", folder / "April in Rome");
  fs::rename(folder / "May", folder / "June/May");
  fs::remove_all(folder / "July");
  // Opened for reading and writing, the file isn't truncated: this overwrites its first six bytes,
  // and the next line appends four at its end.
  std::fstream(film) << "begins";
  std::fstream(film, std::ios::in | std::ios::out | std::ios::ate) << "ends";
  const int error = EndsBesideOthers(5);
  std::set<std::string> expected = contents();
  if (error == 2) expected.erase(Read(film));  // it was written during both copies
  EXPECT_TRUE(error == 0 || error == 2) << error;

  fs::remove_all(folder);
  Order(11, Restorable());
  EXPECT_EQ(EndsBesideOthers(17), 0);
  const std::set<std::string> restored = contents();
  // The backup may hold more than is expected, for instance pages of July that were copied before
  // they were removed. Both sets are sorted, as std::includes requires.
  EXPECT_TRUE(std::includes(restored.begin(), restored.end(), expected.begin(), expected.end()));
}

TEST_F(Backup, ThatIsDueStaysDueUntilItIsMade) {
  const fs::path folder = MountPoint("Extra") / "films";
  WriteLarge(folder / "film");
  Order(7, Chosen({{folder, "", ""}}));
  EXPECT_EQ(product.Says(11)["ERR_TYPE"], 0);
  EXPECT_FALSE(IsDue());
  control::AdvanceClock(kWeek);
  product.Hears("autoBackupDue");
  EXPECT_TRUE(IsDue());

  OrderAutomatic();
  // The run has to be under way before it is stopped; the large film keeps it busy. A stopped run
  // ends with error 6 and leaves the backup due, even after a restart.
  product.Says(13);
  Order(9);
  EXPECT_EQ(product.Says(9)["ERR_TYPE"], 6);
  EXPECT_TRUE(IsDue());
  product.Restart();
  EXPECT_TRUE(IsDue());

  OrderAutomatic();
  EXPECT_EQ(product.Says(7)["ERR_TYPE"], 0);
  EXPECT_FALSE(IsDue());
  control::AdvanceClock(kWeek);
  product.Hears("autoBackupDue");
  EXPECT_TRUE(IsDue());
}

// A file that nobody can read, and a folder that can't be listed at the first attempt.
TEST_F(Backup, SaysWhatItHasLeftOutAndIsMadeAgainInAWeek) {
  const fs::path folder = MountPoint("Extra") / "texts";
  Write(folder / "letter", "text");
  Write(folder / "inner/page", "more");
  fs::create_symlink("/proc/self/mem", folder / "film");
  const auto fault = FileFaultIn(FILE_FAULTS, "list:1:5:" + (folder / "inner").string());
  // The service inherits the fault when it restarts. The variables are removed right afterwards,
  // so programs that are started later don't get it.
  for (const auto& [name, value] : fault) setenv(name.c_str(), value.c_str(), 1);
  product.Restart();
  for (const auto& [name, value] : fault) unsetenv(name.c_str());

  Order(7, Chosen({{folder, "", ""}}));
  EXPECT_EQ(product.Says(11)["ERR_TYPE"], 0);
  const auto answerInAWeek = [&] {
    // On the second call this also shows that a run which left files out, ending with 2, counts as
    // made: it is due only a week later.
    EXPECT_FALSE(IsDue());
    product.AwaitIdle();
    control::AdvanceClock(kWeek);
    product.Hears("autoBackupDue");
    OrderAutomatic();
    EXPECT_EQ(product.Says(14)["ERR_TYPE"], 0);
    return EndsBesideOthers(7);
  };
  const auto copies = [&] {
    std::set<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(MountPoint("Store"))) {
      if (entry.is_regular_file()) names.insert(entry.path().filename());
    }
    return names;
  };
  EXPECT_EQ(answerInAWeek(), 2);
  // "film" and "page" are absent: one can't be read, and the folder of the other couldn't be
  // listed. The next run finds the folder readable and adds "page".
  EXPECT_EQ(copies(), (std::set<std::string>{".volume", "TalBRDB", "letter"}));
  fs::remove(folder / "film");
  EXPECT_EQ(answerInAWeek(), 0);
  EXPECT_EQ(copies(), (std::set<std::string>{".volume", "TalBRDB", "letter", "page"}));
}

TEST_F(Backup, KeepsNobodyWaitingAndEndsWhenItIsTold) {
  const fs::path folder = MountPoint("Extra") / "films";
  WriteLarge(folder / "film");
  const Json::Value chosen = Chosen({{folder, "", ""}});
  Order(4, chosen);
  EXPECT_EQ(product.Says(3)["ERR_TYPE"], 0);
  Order(4, chosen);
  EXPECT_EQ(product.Says(3)["ERR_TYPE"], 0);
  Order(7, chosen);
  EXPECT_EQ(product.Says(11)["ERR_TYPE"], 0);
  EXPECT_EQ(Describe(IndexOf("system"), 6)["ERR_TYPE"], 0);

  Order(9);
  // Order 9 ends both runs, the one at work and the one that waits behind it, and each reports
  // error 6.
  for (const char* run : {"first", "second"}) EXPECT_EQ(product.Says(9)["ERR_TYPE"], 6) << run;

  Order(4, chosen);
  product.Says(8);
  control::SetClockSpeed(1);  // the service gives its features half a minute
  EXPECT_TRUE(product.Ends());
  for (const std::string& record : LogRecords()) {
    EXPECT_EQ(record.find("Plug-in doesn't come to its end"), std::string::npos);
  }
}
