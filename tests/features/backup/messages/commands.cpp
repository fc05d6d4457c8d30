// What the backup feature understands.

#include <gtest/gtest.h>

#include "Dev/App/BR/BRC/br_pres_msg.h"
#include "Dev/Foun/json.h"

namespace {

// The members that the command has filled, as text.
std::string Read(const char* text) {
  BRPresMsg m;
  if (!m.Parse(text)) return "refused";
  std::string read = std::to_string(m.cmdType);
  // A member that still has its initial value is shown as a dash. If a command gave exactly that
  // value, such as operation 7, it would look the same.
  const auto number = [&](int value, int unread) {
    read += value == unread ? " -" : " " + std::to_string(value);
  };
  // A number that the type reads but the text lacks becomes 0, which differs from these initial
  // values. So type 4 with nothing but PHY_DRIVE_NUMBER gives "4 - 0 0 -": that name isn't read,
  // and both numbers count as missing.
  number(m.oprType, 7);
  number(m.diskIndex, 255);
  number(m.phyDriveNumber, 255);
  number(m.restoreDiskIndex, 255);
  // Each text puts a comma before itself even if it is empty, so the position tells the member: in
  // ",,v,b,,," the second and the third are filled.
  for (const std::string& member : {m.uiServerName, m.selVolDriveLetter, m.selVolDriveBookmark,
                                    m.srcFolderPath, m.srcFolderBookmark, m.serialNum}) {
    read += "," + member;
  }
  return read;
}

// The type decides which members Parse() looks at; others are ignored though the text has them.
// Type 1 takes the volume's letter and bookmark with operation 3, but not with 4 or with a missing
// operation, which counts as 0. Type 9 ignores the disk index that types 6 and 10 read.
TEST(BackupCommand, EachReadsItsOwnMembers) {
  // An index of 257 arrives as 1, its remainder after 256, and a serial number given as the number
  // 5 becomes text. null passes for an empty object, whereas an array, a type in quotes or a
  // restore list with an element that is no object is refused.
  const struct {
    const char *text, *read;
  } cases[] = {
      {"{}", "0 - - - -,,,,,,"},
      {"null", "0 - - - -,,,,,,"},
      {R"({"BR_CMD_TYPE":1,"BR_DISK_INDEX":257,"SEL_VOL_DRIVE_LETTER":"v"})", "1 0 1 - -,,,,,,"},
      {R"({"BR_CMD_TYPE":1,"BR_OPR_TYPE":4,"SEL_VOL_DRIVE_LETTER":"v"})", "1 4 0 - -,,,,,,"},
      {R"({"BR_CMD_TYPE":1,"BR_OPR_TYPE":3,"SEL_VOL_DRIVE_LETTER":"v",
           "SEL_VOL_DRIVE_BOOKMARK":"b"})",
       "1 3 0 - -,,v,b,,,"},
      {R"({"BR_CMD_TYPE":2,"SRC_FOLDER_PATH":"/p","SRC_FOLDER_BOOKMARK":"b"})",
       "2 - - - -,,,,/p,b,"},
      {R"({"BR_CMD_TYPE":3,"SERIAL_NUM":5})", "3 - - - -,,,,,,5"},
      {R"({"BR_CMD_TYPE":4,"PHY_DRIVE_NUMBER":3})", "4 - 0 0 -,,,,,,"},
      {R"({"BR_CMD_TYPE":6,"BR_DISK_INDEX":2,"PHYSICAL_DRIVE_NUMBER":3})", "6 - 2 3 -,,,,,,"},
      {R"({"BR_CMD_TYPE":8,"uiServerName":"TalUI","SERIAL_NUM":"S"})", "8 - - - -,TalUI,,,,,S"},
      {R"({"BR_CMD_TYPE":9,"BR_DISK_INDEX":2})", "9 - - - -,,,,,,"},
      {R"({"BR_CMD_TYPE":10,"BR_DISK_INDEX":2,"RESTORE_DISK_INDEX":4})", "10 - 2 - 4,,,,,,"},
      {R"({"BR_CMD_TYPE":12,"SEL_VOL_DRIVE_LETTER":"v"})", "12 - - - -,,v,,,,"},
      {R"({"BR_CMD_TYPE":14,"SERIAL_NUM":"S"})", "14 - - - -,,,,,,"},
      {"", "refused"},
      {"[1]", "refused"},
      {R"({"BR_CMD_TYPE":"4"})", "refused"},
      {R"({"BR_CMD_TYPE":4,"METHOD":"a"})", "refused"},
      {R"({"BR_CMD_TYPE":11,"RESTORE_INFO":[{},5]})", "refused"},
      {R"({"BR_CMD_TYPE":11,"RESTORE_MOD_FILE_INFO":[5]})", "refused"},
  };
  for (const auto& each : cases) EXPECT_EQ(Read(each.text), each.read) << each.text;
}

// What doesn't fit inside the chosen folders costs these alone.
TEST(BackupCommand, PreferencesAreReadAsFarAsTheyFit) {
  const struct {
    const char* text;
    // The method and the lengths of both lists. 258 arrives as 2, and null still counts as a
    // folder. A type that is no number leaves 1 type and 0 folders, though a good folder follows
    // it.
    int method, types, folders;
  } cases[] = {
      {R"({"BR_CMD_TYPE":4})", 0, 0, 0},
      {R"({"BR_CMD_TYPE":4,"METHOD":258,"BACKUP_INFO":{"BACKUP_FOLDER_INFO":
           {"MIME_TYPE":[0,257],"SRC_FOLDER_LIST":[{"PATH":"/a"},null]}}})",
       2, 2, 2},
      {R"({"BR_CMD_TYPE":4,"METHOD":1,"BACKUP_INFO":{"BACKUP_FOLDER_INFO":
           {"MIME_TYPE":["x"],"SRC_FOLDER_LIST":[{"PATH":"/a"}]}}})",
       1, 1, 0},
  };
  for (const auto& each : cases) {
    BRPresMsg message;
    // Even the text with the unfit type must be accepted, unlike one whose METHOD is no number.
    EXPECT_TRUE(message.Parse(each.text));
    const auto& folders = message.backupPref.backupInfo.backupFolderInfo;
    EXPECT_EQ(message.backupPref.method, each.method) << each.text;
    EXPECT_EQ(folders.mimeTypes.size(), each.types) << each.text;
    EXPECT_EQ(folders.srcFolderList.size(), each.folders) << each.text;
  }
}

// What the feature has listed comes back as the user's choice.
TEST(BackupCommand, ChosenFilesComeBackAsTheyWereListed) {
  // Both records go out through MakeJson() and come back through Parse(), so the two have to agree
  // on each name and form.
  FileChange file{"/a", "/Volumes/Store/a/ü.txt", "G", true, {}};
  // The size, 5368709120, needs more than 32 bits. The time lies before the epoch and isn't a
  // whole number of milliseconds, so a lost sign or a coarser unit would show.
  file.fileInfo = {uint64_t{5} << 30, FileTime(std::chrono::microseconds(-1500001)), "o", "l"};
  BRCommon::RESTORE_INFO folder;
  folder.srcPathInfo = {"/Volumes/Photos/a", "b", "G"};
  folder.targetPathInfo = {"/Volumes/Store/a", "", "T"};
  folder.srcDriveLetter = "disk3s1";
  folder.restoreVolumeStatus = RESTORE_NOT_COMPARABLE;

  Json::Value command;
  command["BR_CMD_TYPE"] = 11;
  command["RESTORE_INFO"].append(folder.MakeJson());
  Json::Value files;
  files["MOD_FILE_PATH"] = "/a";
  files["MOD_FILE_INFO"].append(file.MakeJson());
  command["RESTORE_MOD_FILE_INFO"].append(files);
  // The same path comes twice. The files of both entries have to be gathered under "/a", 1 + 1 =
  // 2, since replacing the first entry would lose files that the user chose.
  command["RESTORE_MOD_FILE_INFO"].append(files);

  BRPresMsg message;
  ASSERT_TRUE(message.Parse(JsonText(command)));
  ASSERT_EQ(message.restoreModFileInfo["/a"].size(), 2);
  EXPECT_EQ(message.restoreModFileInfo["/a"][1].MakeJson(), file.MakeJson());
  ASSERT_EQ(message.restoreInfoList.size(), 1);
  // Two volumes may have the same name, so the folder's own volume comes back, too.
  EXPECT_EQ(message.restoreInfoList[0].srcPathInfo, folder.srcPathInfo);
  EXPECT_EQ(message.restoreInfoList[0].restoreVolumeStatus, RESTORE_NOT_COMPARABLE);
}

}  // namespace
