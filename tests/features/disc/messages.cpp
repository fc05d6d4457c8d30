// The texts that user interfaces and the diagnostic scan exchange, letter by letter.

#include <gtest/gtest.h>

#include "Dev/App/DIS/DISC/dis_feat_msg.h"
#include "Dev/App/DIS/DISC/dis_pres_msg.h"

namespace {

using Answer = DISFeatMsg;

// With something in each of its members.
std::string Text(Answer::eResponse type, Answer::eScan scan = Answer::kFullScan) {
  // The members are filled whatever the type is. What is absent from a text was therefore left out
  // by ToStr because of the type, and not because it was empty.
  Answer answer(type);
  answer.scanType = scan;
  answer.progress = 12;
  answer.estimatedTime = 1805;
  // The third value of a block is not given and comes out as "LBA":0.
  answer.result = {17, Answer::kDamaged};
  answer.errors = {{3, Answer::kNotCured}};
  // The last value needs more than 32 bits, so the text shows whether FAILING_LBA is written in
  // full. The four values come out as OPTION, STATUS, POH and FAILING_LBA.
  answer.selfTestLog = {{1, 7, 100, 5000000000}};
  return answer.ToStr();
}

// The texts are compared as strings, so the order of keys and the lack of spaces count too. An
// empty list is written as null and not left out. ESTIMATED_TIME depends on the scan as well as on
// the type: the progress of a full scan has it, that of a short self-test doesn't, though both
// answers were given 1805.
TEST(ScanAnswer, TextsAreThoseThatItsReadersKnow) {
  const struct {
    std::string text, expected;
  } cases[] = {
      {Answer(Answer::kRefused).ToStr(),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"RESP_TYPE":10,"SCAN_TYPE":4})"},
      {Answer(Answer::kFullScanRecovered).ToStr(),
       R"({"DISK_INDEX":255,"ERR_LIST":null,"ERR_TYPE":6,"RESP_TYPE":2,"SCAN_TYPE":4})"},
      {Text(Answer::kShortScanEnded),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"RESP_TYPE":3,"SCAN_TYPE":0})"},
      {Text(Answer::kProgress),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"ESTIMATED_TIME":1805,"PROGRESS":12,"RESP_TYPE":6,)"
       R"("SCAN_TYPE":0})"},
      {Text(Answer::kProgress, Answer::kShortSelfTest),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"PROGRESS":12,"RESP_TYPE":6,"SCAN_TYPE":2})"},
      {Text(Answer::kBlock, Answer::kShortScan),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"RESP_TYPE":7,)"
       R"("RESULT":{"BLK_NO":17,"EXEC_RESULT":1,"LBA":0},"SCAN_TYPE":1})"},
      {Text(Answer::kShortScanRecovered),
       R"({"DISK_INDEX":255,"ERR_LIST":[{"BLK_NO":3,"EXEC_RESULT":2,"LBA":0}],"ERR_TYPE":6,)"
       R"("RESP_TYPE":4,"SCAN_TYPE":0})"},
      {Text(Answer::kSelfTestEnded, Answer::kExtendedSelfTest),
       R"({"DISK_INDEX":255,"ERR_TYPE":6,"RESP_TYPE":5,"SCAN_TYPE":3,"SELF_TEST_LOG_LIST":)"
       R"([{"FAILING_LBA":5000000000,"OPTION":1,"POH":100,"STATUS":7}]})"},
      {Answer(Answer::kDiskInfo).ToStr(),
       R"({"DISK_INDEX":255,"DISK_INFO":{"ALL_VOLUMES_LOCKED":false,"AVAIL_VOLUME":false,)"
       R"("CAPACITY":0,"DISK_INDEX":255,"DISK_LOCKED":false,"DRIVER_SUPPORT":2,)"
       R"("ENOUGH_SPACE":false,"EXTENDED_EXPECTED_TIME":0,"INTEG_CHECK_ERR":null,)"
       R"("INTEG_CHECK_EXECUTED":false,"INTERFACE":0,"MAX_LBA":0,"MODEL":"",)"
       R"("READ_SCAN_ERR":null,"READ_SCAN_EXECUTED":false,"SCAN_SUPPORTED_LIST":)"
       R"({"EXTENDED_SMART_SELF_TEST_SUPPORTED":false,"FULL_SCAN_SUPPORTED":false,)"
       R"("SHORT_SCAN_SUPPORTED":false,"SHORT_SMART_SELF_TEST_SUPPORTED":false},"SECTOR_SIZE":0,)"
       R"("SELF_TEST_LOG_LIST":null,"SHORT_EXPECTED_TIME":0},"ERR_TYPE":6,"RESP_TYPE":0,)"
       R"("SCAN_TYPE":4})"},
  };
  // Each text ends with a line feed, which the table leaves out.
  for (const auto& each : cases) EXPECT_EQ(each.text, each.expected + "\n");
}

// A missing CMD_TYPE is read as 0 and is still a command, while one of the wrong type or below
// zero spoils the whole text. Then cmdType is 10, which no case here sends. A disk of 0 may be a
// real one or mean that none was named, so hasDiskIndex has to tell them apart.
TEST(ScanCommand, IsReadAsItsSendersWriteIt) {
  const struct {
    std::string text;
    bool isCommand;
    uint32_t command, disk;
    bool hasDisk;
  } cases[] = {
      {R"({"CMD_TYPE":5,"DISK_INDEX":3})", true, 5, 3, true},
      {R"({"DISK_INDEX":1})", true, 0, 1, true},
      {R"({"CMD_TYPE":5})", true, 5, 0, false},
      {R"({"CMD_TYPE":"3"})", false, 10, 0, false},
      {R"({"CMD_TYPE":-1})", false, 10, 0, false},
      {"{", false, 10, 0, false},
      {"[]", false, 10, 0, false},
  };
  for (const auto& each : cases) {
    // Each case needs a new object, or values of the case before could pass for those of this one.
    DISPresMsg command;
    EXPECT_EQ(command.Parse(each.text), each.isCommand) << each.text;
    EXPECT_EQ(command.cmdType, each.command) << each.text;
    EXPECT_EQ(command.diskIndex, each.disk) << each.text;
    EXPECT_EQ(command.hasDiskIndex, each.hasDisk) << each.text;
  }
}

}  // namespace
