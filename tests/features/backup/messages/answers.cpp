// What the backup feature says, letter by letter.

#include <gtest/gtest.h>

#include "Dev/App/BR/BRC/br_feat_msg.h"

namespace {

using Answer = BRFeatMsg;

// Compares the JSON text of answers with the exact text expected, so that a renamed, added or
// missing member fails a test. An answer is built from a response type and sometimes an error, a
// few of its fields are set, and ToStr() turns it into one line. The response type decides which
// members appear, and for disk answers the operation type does too. The constants hold what
// several answers share: preferences and a drive to which nothing has been assigned.
constexpr char kNoPref[] =
    R"({"BACKUP_INFO":{"BACKUP_FOLDER_INFO":{"MIME_TYPE":[],"SRC_FOLDER_LIST":[]},)"
    R"("TARGET_VOL_INFO":{"BOOKMARK":"","PATH":"","VOL_GUID":""}},"FREQUENCY":0,"METHOD":3,)"
    R"("RECENT_BKP_TIME":0})";
// Index and drive number read 255 as long as no drive is assigned, because 0 is an index that can
// occur.
constexpr char kNoDrive[] =
    R"({"CAPACITY":0,"DISK_INDEX":255,"IS_DISK_LOCKED":false,"IS_DISK_ONLINE":true,)"
    R"("IS_DRIVE_ENCRYPTED":false,"MODEL_NAME":"","PHY_DRIVE_NUMBER":255,"SERIAL_NUM":"",)"
    R"("VOL_CNT":0,"VOL_INFO_LIST":[]})";

TEST(BackupAnswer, EachTypeCarriesItsOwnMembers) {
  const std::string drive = std::string(R"("TARGET_VOL_INFO_LIST":)") + kNoDrive;
  // Members come out in alphabetical order, so the pieces have to be joined in that order as well.
  // This one ends in a comma because ERR_TYPE follows it in both answers that use it.
  const std::string empty = R"("BACKUP_PREF":{},"DISK_INFO":{"SRC_DRIVE_LIST":[],)" + drive + "},";
  Answer all(Answer::BR_RESP_DISK_INFO);
  // With operation 4 a disk answer also has the members for all volumes. With the initial 7 it has
  // just FOLDER_INFO_FOR_HOME. Those that hold nothing are written as null, not left out.
  all.oprType = 4;
  Answer progress(Answer::BR_RESP_PROGRESS);
  progress.progress = 40;
  // 2^40 doesn't fit into 32 bits. A count that was narrowed on its way would come out as 0.
  progress.copiedFilesCount = uint64_t{1} << 40;
  const struct {
    Answer answer;
    std::string text;
  } cases[] = {
      {Answer(Answer::BR_RESP_NO_BACKUP), R"({"ERR_TYPE":0,"OPR_TYPE":7,"RESP_TYPE":4})"},
      {Answer(Answer::BR_RESP_DISK_INFO), "{" + empty +
                                              R"("ERR_TYPE":0,"FOLDER_INFO_FOR_HOME":null,)"
                                              R"("OPR_TYPE":7,"RESP_TYPE":1})"},
      {all, "{" + empty +
                R"("ERR_TYPE":0,"FOLDER_INFO_ALL_VOLUMES":null,)"
                R"("FOLDER_INFO_FOR_HOME":null,"MIME_TYPES_INFO_ALL_VOLUMES":null,)"
                R"("OPR_TYPE":4,"RESP_TYPE":1})"},
      {Answer(Answer::BR_RESP_STOPPED, Answer::kNoSpaceLeft),
       std::string(R"({"BACKUP_PREF":)") + kNoPref +
           R"(,"ERR_TYPE":11,"OPR_TYPE":7,"RESP_TYPE":9,)" + drive + "}"},
      {progress, R"({"BR_COPIED_FILES_COUNT":1099511627776,"BR_PROGRESS":40,)"
                 R"("BR_TOTAL_FILES_COUNT":0,"ERR_TYPE":0,"OPR_TYPE":7,"RESP_TYPE":8})"},
      {Answer(Answer::BR_RESP_RESTORE_LIST),
       R"({"ERR_TYPE":0,"OPR_TYPE":7,"RESP_TYPE":15,"RESTORE_INFO":[],"RESTORE_MOD_FILE_INFO":[]})"},
      {Answer(Answer::BR_RESP_RESTORE_RESULT, Answer::kFailed),
       R"({"ERR_TYPE":2,"OPR_TYPE":7,"RESP_TYPE":17,)" + drive + "}"},
      {Answer(Answer::BR_RESP_BACKUP_PREF),
       R"({"BACKUP_PREF":{},"ERR_TYPE":0,"OPR_TYPE":7,"RESP_TYPE":19})"},
  };
  // ToStr() ends with a line break, which the texts above leave out.
  for (const auto& each : cases) EXPECT_EQ(each.answer.ToStr(), each.text + "\n");
}

TEST(BackupAnswer, VolumesAndFoldersAreListed) {
  Answer::VOLUME_INFO volume;
  // 0xC3 alone is no complete UTF-8 character, so the letter is written as an array of byte
  // values. It must come out as 195, not as the negative number that a signed char would give.
  volume.driveLetter = {'d', 0xC3};
  Answer::VOLUME_INFO container;
  container.apfsVolList = {volume};
  const std::string numbers =
      R"("ERR_TYPE":0,"FREE_SPACE":0,"IS_VOL_ENCRYPTED":false,"IS_VOL_FUSION":false,)"
      R"("PARTITION_NUM":0,"TOTAL_SPACE":0,"VOLUME_NAME":null})";
  Answer disks(Answer::BR_RESP_DISK_INFO);
  disks.diskInfoList.targetDrive.volInfoList = {container, container};
  // The container is listed twice, yet its volume is named once. The container itself has no
  // letter and isn't named.
  EXPECT_EQ(disks.diskInfoList.targetDrive.Devices(), std::vector<std::string>{"d\xC3"});
  EXPECT_NE(disks.ToStr().find(R"("VOL_INFO_LIST":[{"APFS_VOL_LIST":[{"DRIVE_LETTER":[100,195],)" +
                               numbers + R"(],"DRIVE_LETTER":null,)" + numbers),
            std::string::npos)
      << disks.ToStr();

  Answer folder(Answer::BR_RESP_FOLDER_INFO);
  folder.folderInfo.fileSizeInfo.selFolderPath = "/a";
  // Each call counts one file under its type and in the totals: sizes 5 and 7 make 2 files and a
  // TOTAL_FOLDER_SIZE of 12.
  folder.folderInfo.fileSizeInfo.Add(MIME_IMAGE, 5);
  folder.folderInfo.fileSizeInfo.Add(MIME_ETC, 7);
  EXPECT_EQ(
      folder.ToStr(),
      R"({"ERR_TYPE":0,"FOLDER_INFO":{"FILE_SIZE_INFO":{"SEL_FOLDER_PATH":"/a",)"
      R"("TOTAL_AUDIO_FILES_COUNT":0,"TOTAL_AUDIO_FILES_SIZE":0,"TOTAL_BACKUP_FILES_COUNT":2,)"
      R"("TOTAL_DOC_FILES_COUNT":0,"TOTAL_DOC_FILES_SIZE":0,"TOTAL_ETC_FILES_COUNT":1,)"
      R"("TOTAL_ETC_FILES_SIZE":7,"TOTAL_FOLDER_SIZE":12,"TOTAL_IMAGE_FILES_COUNT":1,)"
      R"("TOTAL_IMAGE_FILES_SIZE":5,"TOTAL_VIDEO_FILES_COUNT":0,"TOTAL_VIDEO_FILES_SIZE":0},)"
      R"("IS_SEL_FOLDER_VOL_LOCKED":false},"OPR_TYPE":7,"RESP_TYPE":2})"
      "\n");
}

}  // namespace
