// The SMART table of NVMe drives: grades, flags and texts.

#include <gmock/gmock.h>

#include "Dev/Foun/json.h"
#include "Dev/ZOR/ZORCommands/nvme_smart_table.h"
#include "expect.h"

namespace {

using Setter = NVMeSmartHealthAttrSetter;

// A healthy drive.
Bytes Log() {
  Bytes log(512);
  log[1] = 0x41;  // 321 K
  log[2] = 0x01;
  log[3] = 100;
  log[4] = 10;
  return log;
}

Setter Graded(const Bytes& log, const Bytes& extension = {}) {
  Setter table;
  const auto list = NVMeSmartHealthInfo::ParseAndCreateSmart(log, false);
  table.SetNVMeSmartAttribute(list, table.rows);
  table.SetNVMeSmartAbnormalFlag(list);
  if (!extension.empty()) {
    const auto more = NVMeSmartHealthInfo::ParseAndCreateExtSmart(extension);
    table.SetNVMeSmartAttribute(more, table.extendedRows);
    table.SetNVMeSmartAbnormalFlag(more);
  }
  return table;
}

std::string Cell(const Setter& table, int row, Setter::NVME_SMART_TYPE column) {
  char text[100] = "untouched";
  table.GetSmartStr(static_cast<char>(row), column, text, sizeof text);
  return text;
}

TEST(SmartTable, Grades) {
  const struct {
    uint8_t warnings, spare, threshold;
    Setter::Health health;
    bool fair, critical, hot;
    const char* warningStatus;
    const char* spareStatus;
  } cases[] = {
      {0x00, 100, 10, Setter::GOOD, false, false, false, "OK", "OK"},
      {0x00, 20, 10, Setter::GOOD, false, false, false, "OK", "OK"},
      {0x00, 15, 10, Setter::FAIR, true, false, false, "OK", "FAIR"},
      {0x00, 8, 10, Setter::CRITICAL, true, true, false, "OK", "CRITICAL"},
      {0x00, 4, 0, Setter::CRITICAL, false, true, false, "OK", "CRITICAL"},
      {0x00, 20, 30, Setter::CRITICAL, false, true, false, "OK", "CRITICAL"},
      {0x02, 100, 10, Setter::GOOD, false, false, true, "CRITICAL", "OK"},
      {0x10, 100, 10, Setter::GOOD, false, false, false, "CRITICAL", "OK"},
      {0x08, 100, 10, Setter::CRITICAL, false, true, false, "CRITICAL", "OK"},
      // The threshold counts only when the warning hasn't decided before.
      {0x01, 20, 30, Setter::CRITICAL, false, true, false, "CRITICAL", "OK"},
  };
  for (const auto& c : cases) {
    Bytes log = Log();
    log[0] = c.warnings;
    log[3] = c.spare;
    log[4] = c.threshold;
    const Setter table = Graded(log);
    SCOPED_TRACE(testing::Message() << int{c.warnings} << " " << int{c.spare});
    EXPECT_EQ(table.health, c.health);
    EXPECT_EQ(table.healthFair, c.fair);
    EXPECT_EQ(table.healthCritical, c.critical);
    EXPECT_EQ(table.temperatureWarning, c.hot);
    EXPECT_FALSE(table.readOnly);
    EXPECT_EQ(Cell(table, 0, Setter::STATUS), c.warningStatus);
    EXPECT_EQ(Cell(table, 2, Setter::STATUS), c.spareStatus);
  }
}

TEST(SmartTable, Summary) {
  Bytes log = Log();
  log[48] = 0xE8;  // 1000 units
  log[49] = 0x03;
  log[112] = 7;
  Setter table = Graded(log);
  EXPECT_EQ(table.temperature, 48);
  EXPECT_EQ(table.bytesWritten, 1000u * 512000);
  EXPECT_EQ(table.powerCycles, 7u);
  log[2] = 0;
  EXPECT_EQ(Graded(log).temperature, 0);
}

// The extension has attributes at the same offsets as the log; its first one, at byte 4, is no
// spare threshold.
TEST(SmartTable, ExtensionAddsOnlyItsTemperatures) {
  for (const auto& [celsius, isHot] : {std::pair{97, false}, {98, true}}) {
    Bytes extension(512, 0);
    extension[4] = 0xFF;
    extension[12] = static_cast<uint8_t>(celsius);
    const Setter table = Graded(Log(), extension);
    EXPECT_EQ(table.temperatureWarning, isHot);
    EXPECT_EQ(table.health, Setter::GOOD);
    EXPECT_FALSE(table.healthCritical);
    EXPECT_EQ(table.rows.size(), 15u);
    EXPECT_EQ(table.extendedRows.size(), 3u);
  }
}

TEST(SmartTable, Cells) {
  Bytes log = Log();
  log[32] = 0x0A;
  log[33] = 0x0B;
  const Setter table = Graded(log);
  EXPECT_EQ(Cell(table, 0, Setter::BYTE), "0");
  EXPECT_EQ(Cell(table, 5, Setter::BYTE), "47:32");
  EXPECT_EQ(Cell(table, 5, Setter::DESCRIPTION), "Data Units Read");
  EXPECT_EQ(Cell(table, 5, Setter::RAW_DATA), "b0a");
  EXPECT_EQ(Cell(table, 6, Setter::RAW_DATA), "0");
  EXPECT_EQ(Cell(table, 5, Setter::CRITICAL_PARAM), "false");
  EXPECT_EQ(Cell(table, 4, Setter::CRITICAL_PARAM), "false");
  EXPECT_EQ(Cell(table, 3, Setter::CRITICAL_PARAM), "true");

  for (int row : {-1, 15}) EXPECT_EQ(Cell(table, row, Setter::STATUS), "untouched") << row;
  EXPECT_EQ(Cell(table, 0, Setter::TYPE_COUNT), "untouched");
  EXPECT_EQ(Setter::GetHeader(Setter::TYPE_COUNT), nullptr);

  char small[] = "########";
  table.GetSmartStr(5, Setter::DESCRIPTION, small, 5);
  EXPECT_EQ(std::string(small, 8), std::string("Data\0###", 8));
  table.GetSmartStr(5, Setter::DESCRIPTION, small, 0);
  EXPECT_EQ(small[0], 'D');
}

TEST(SmartTable, TextHasOneNamelessMemberForEachRow) {
  Setter table = Graded(Log(), Bytes(512));
  table.rows.resize(1);
  table.extendedRows.resize(1);
  std::string text;
  table.MakeSmartDataBuffer(text);
  const size_t comma = text.find("\n,\"\":");
  ASSERT_EQ(text.substr(0, 4), "{\"\":");
  ASSERT_EQ(text.substr(text.size() - 2), "\n}");
  const auto first = ParseJson(text.substr(4, comma - 4)).value();
  const auto second = ParseJson(text.substr(comma + 5, text.size() - comma - 6)).value();
  EXPECT_EQ(first, ParseJson(R"({"Byte": "0", "Description": "Critical Warning", "Raw Data": "0",
                                 "Status": "OK", "Critical Param": "true"})"));
  EXPECT_EQ(second["Description"], "Average EC");
}

TEST(SmartTable, CutOffLogGradesWhatIsThere) {
  const Setter table = Graded(Bytes{0x00, 0x41, 0x01, 15});
  EXPECT_EQ(table.health, Setter::FAIR);
  EXPECT_EQ(table.rows.size(), 15u);
  EXPECT_EQ(table.bytesWritten, 0u);
  EXPECT_EQ(Cell(table, 14, Setter::RAW_DATA), "0");
}

}  // namespace
