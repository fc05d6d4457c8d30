// What the collector keeps in its files, and the small reports that it writes.

#include "Dev/BL/TELEMETRY/telemetry_engine.h"
#include "Dev/Foun/encoding.h"
#include "tests/logic/telemetry/reporting.h"
#include "tests/support/played_drives.h"

namespace {

class Files : control::TestMachine, protected Installed, public testing::Test {
 protected:
  Files() : TestMachine({"system"}) {
    // Only the address is lent, so the drives have to live as long as the collector may ask for
    // them.
    lent_.drives = &drives_;
    collector_.SetDIMHolder(&lent_);
  }

  PlayedDrives drives_;
  Lent lent_;
  // Declared before the collector, which is given it when it is built; members are built in this
  // order and destroyed in reverse.
  const Waits waits_;
  ReportCollector collector_{waits_};
};

PlayedDrive Portable(const char* serial, eDIM_IntfType type = DIM_NVME) {
  PlayedDrive drive{"Model", serial, "REV"};
  drive.type = type;
  drive.ssd = drive.portable = true;
  return drive;
}

}  // namespace

TEST_F(Files, UsageAndClicksAreKept) {
  // A file that isn't there reads as empty text, not as an error.
  EXPECT_EQ(collector_.ReadFeatureUsageFromFile(), "");
  collector_.WriteFeatureUsageToFile("{\"A\":1}\n");
  EXPECT_EQ(collector_.ReadFeatureUsageFromFile(), "{\"A\":1}\n");

  // Without a file the count starts at 0. The line break after 41 does no harm, and the new number
  // is written without one.
  collector_.IncrementBannerClickCount();
  EXPECT_EQ(Read("FITBCC"), "1");
  Write("FITBCC", "41\n");
  collector_.IncrementBannerClickCount();
  EXPECT_EQ(Read("FITBCC"), "42");
}

TEST_F(Files, TransfersAreNotedForDrivesThatAreThere) {
  // Drives are numbered from 0, so number 1 below is S2.
  drives_.drives = {Portable("S1"), Portable("S2")};
  const std::string one = R"({"MN":"Model","SN":"S2"})";
  const std::string fresh = R"({"TRANS_HISTORY":[)" + one + "]}\n";
  // The eight characters around the dots, six before and two after, bring the text to exactly
  // 0x80000.
  const std::string full = R"({"x":")" + std::string(0x80000 - 8, '.') + "\"}";
  ASSERT_EQ(full.size(), 0x80000u);
  // A history of up to 0x80000 characters is kept and added to; one character more and it starts
  // afresh, as does one that is no object or whose TRANS_HISTORY is no list. Other members, such
  // as "x", are kept.
  const struct {
    std::string before, after;
  } kCases[] = {
      {fresh, R"({"TRANS_HISTORY":[)" + one + "," + one + "]}\n"},
      {full, R"({"TRANS_HISTORY":[)" + one + "]," + full.substr(1) + "\n"},
      {full + " ", fresh},
      {"", fresh},
      {"[1]", fresh},
      {R"({"TRANS_HISTORY":"x"})", fresh},
  };
  for (const auto& given : kCases) {
    Write("SYS_HIST.txt", given.before);
    EXPECT_EQ(collector_.UpdateTransferHistory(1), 1);
    EXPECT_EQ(Read("SYS_HIST.txt"), given.after) << given.before.substr(0, 40);
    EXPECT_EQ(collector_.UpdateTransferHistory(99), 0);
    EXPECT_EQ(Read("SYS_HIST.txt"), given.after) << "has no drive 99";
  }
}

// Neither an odd record nor an odd history costs the other drives theirs.
TEST_F(Files, RememberedDrivesOutliveOddOnes) {
  drives_.drives = {Portable("HERE")};
  // Entries that are no objects are dropped, and so is BAD, whose IS_GENUINE is of the wrong kind.
  // The file is written once, before the loop, so each later round starts from what the round
  // before it left and has to give the same three records.
  Write("FITPSSD", R"([1,{"SerialNumber":"GONE"},{"SerialNumber":"BAD","IS_GENUINE":"x"},)"
                   R"({"SerialNumber":"GONE"},{"SerialNumber":"GONE","SATAMode":3},null,)"
                   R"({"SerialNumber":"HERE","ModelName":"Older"}])");
  const char* const kHistories[] = {
      R"({"LOG_INFO":[{"SERIAL_NO":"HERE","LATEST_DATA":7},{"SERIAL_NO":"HERE"}]})",
      R"({"LOG_INFO":["odd",{"SERIAL_NO":"HERE","LATEST_DATA":7}]})", "[]", "no JSON"};
  fs::create_directory(product / "PB");
  for (const char* history : kHistories) {
    Write("PB/PB_LOG.txt", history);
    EXPECT_EQ(collector_.UpdateRiraAllDiskInfoFile(), 1);
    const Json::Value records = *ParseJson(Read("FITPSSD"));
    ASSERT_EQ(records.size(), 3u);
    EXPECT_EQ(records[0]["SerialNumber"], "GONE");
    EXPECT_EQ(records[0]["SATAMode"], 3);
    // The attached drive's own data replace the older name in its record.
    EXPECT_EQ(records[1]["ModelName"], "Model");
    EXPECT_EQ(records[2]["SerialNumber"], "GONE");
    // The record had a serial number alone; it is written back with the full set of fields.
    EXPECT_EQ(records[2].size(), 37u);
    // Compares pointers, which works because history is a copy of the array's element. Only the
    // first history gives its 7: in the second, the odd entry in front spoils the good one behind
    // it.
    EXPECT_EQ(records[1]["BMResult"]["LATEST_DATA"].asInt(), history == kHistories[0] ? 7 : 0);
  }
}

// Also when it was seen by a clock that was wrong.
TEST_F(Files, ADriveThatHasGoneIsToldOfOnce) {
  collector_.SetFeatureCallbacks([] { return 1; }, [](bool) { return 1; });
  // The stamp still fits a signed 64-bit number, whose largest value is 9223372036854775807, but
  // lies far ahead of the clock. An age counted from it would be negative.
  Write("FITPSSD", R"([{"SerialNumber":"GONE","TimeStamp":"9000000000000000000"}])");
  EXPECT_EQ(collector_.UpdateSMARTInfoFromFile(), 1);
  EXPECT_THAT(Read("smartData"), testing::HasSubstr("GONE"));
  // The record is removed once it has been told, so the next update has nothing left to tell of
  // this drive.
  EXPECT_EQ(Read("FITPSSD"), "[]");
}

TEST_F(Files, AReportThatCameMeanwhileStays) {
  std::string sent;
  Write("smartData", "old");
  EXPECT_EQ(collector_.GetSMARTInfoFromFile(sent), 1);
  Write("smartData", "new");
  // Takes the text that was sent and removes the file only if it still holds that. Here "old" was
  // sent and "new" is there.
  collector_.DeleteSMARTFile(sent);
  EXPECT_EQ(Read("smartData"), "new");
}

TEST_F(Files, FeedbackTellsWhatTheUserWrote) {
  const Json::Value report =
      *ParseJson(ReportCollector::MakeUserFeedback({"S1", "S2"}, "Fine.", 3));
  EXPECT_EQ(report["application"], "Orvenda Talveron");
  EXPECT_EQ(report["Remarks"], 3);
  EXPECT_EQ(report["mailed"], false);
  Bytes description;
  // The description is JSON within JSON, packed in Base64, and ends with a line break.
  tp_encoder::Base64Decode(description, report["Description"].asString());
  EXPECT_EQ(std::string(description.begin(), description.end()),
            "{\"Opinion\":\"Fine.\",\"SerialNumbers\":[\"S1\",\"S2\"]}\n");
}

TEST_F(Files, AReportIsStamped) {
  // The old token of 2 is replaced. Writing the object anew also sorts its members and adds a line
  // break.
  EXPECT_EQ(TelemetryEngine::AddTimeStamp(R"({"b":1,"EVENT_TOKEN":2})", 5),
            "{\"EVENT_TOKEN\":5,\"b\":1}\n");
  // What is no object comes back unchanged, without even the line break.
  for (const char* odd : {"[1]", "no JSON", "7"})
    EXPECT_EQ(TelemetryEngine::AddTimeStamp(odd, 5), odd);
}
