// Commands and their answers, whatever happens.

#include <fstream>
#include <thread>

#include "Dev/App/PO/PERFFEAT/performed_dates.h"
#include "Dev/Foun/ProductData/features.h"
#include "tests/features/perffeat/feature.h"
#include "tests/support/ordinary_user.h"

namespace {

namespace fs = ghc::filesystem;

// Each check compares the whole answer to command 3, so an additional or missing member fails as
// well as a wrong value.
TEST_F(Performance, ShowsADriveBeforeItIsOptimised) {
  IDIComm::VOLUME_INFO apfs, exfat;
  apfs.volumeLetter = L"disk2s1";
  apfs.fileSystem = L"apfs";
  exfat.volumeLetter = L"disk2s2";
  exfat.fileSystem = L"exfat";
  fs::create_directories(product_.product / "PO");
  // Three entries can't give S0 a date: a bare number, one whose DATE is "old" and one whose SN is
  // an array. The answers below must still find the last one. The feature is made anew after the
  // file is written, so nothing read earlier can stand in for it.
  std::ofstream(product_.product / "PO/PO_LOG.txt")
      << R"([7,{"SN":"S0","DATE":"old"},{"SN":["S0"]},{"SN":"S0","DATE":"2026-03-05 14:07:31"}])";
  Start();

  const auto expected = [](int error, const char* others) {
    return *ParseJson(R"({"DEVICE_INDEX":0,"IS_VOLUMES_IN_USE":false,"PROGRESS":0,"RESP_TYPE":3,
                          "LAST_PERF_TIME":"2026-03-05 14:07:31","LPM_STATUS":9,"LPM_SUPPORT":true,
                          "ERR_TYPE":)" +
                      std::to_string(error) + ",\"NON_NTFS_VOL_LIST\":" + others + "}");
  };
  // This is a reference into the host's own list, so each assignment below changes what the
  // running feature is told, without another Start().
  auto& volumes = host_.drives.drives[kLowPower].volumes;
  // The error depends on the volumes: none gives 6 and a null list, exfat alone gives 4, and apfs
  // beside it gives 0. The exfat volume stays in the list even then, so the list by itself isn't
  // an error.
  EXPECT_EQ(Ask(3, kLowPower), expected(6, "null"));
  volumes = {exfat};
  EXPECT_EQ(Ask(3, kLowPower), expected(4, R"(["disk2s2"])"));
  volumes = {apfs, exfat};
  EXPECT_EQ(Ask(3, kLowPower), expected(0, R"(["disk2s2"])"));
  EXPECT_EQ(Ask(3, kPortable)["LPM_SUPPORT"], false);
}

TEST_F(Performance, RemembersWhenADriveWasOptimised) {
  const fs::path file = product_.product / "PO/PO_LOG.txt";
  std::ofstream(file) << "damaged";
  PerformedDates dates;
  dates._ReadLastPerformedDate();
  // S0 and S1 are the serial numbers that the fixture gives to kLowPower and kAccelerated, which
  // is how the records are found again by drive index below.
  dates._RecordLastPerformedDate("S0");
  dates._RecordLastPerformedDate("S1");
  Start();
  // The date comes from the clock, so just its shape is checked.
  EXPECT_THAT(Ask(3, kLowPower)["LAST_PERF_TIME"].asString(),
              testing::MatchesRegex("20..-..-.. ..:..:.."));
  EXPECT_NE(Ask(3, kAccelerated)["LAST_PERF_TIME"], "");
  // The unreadable log is kept under another name when new dates are recorded.
  EXPECT_TRUE(fs::exists(file.string() + ".damaged"));
}

TEST_F(Performance, KeepsDatesThatCannotBeReadForAMoment) {
  const fs::path file = product_.product / "PO/PO_LOG.txt";
  fs::create_directories(file.parent_path());
  std::ofstream(file) << R"([{"SN":"S0","DATE":"2026-03-05 14:07:31"}])";
  PerformedDates dates;
  // The failed read and the first record both happen while nobody has rights to the file. The
  // thread is joined before the rights are given back, so the two phases can't overlap.
  std::thread([&] {
    ObeyRightsOfFiles();
    fs::permissions(file, fs::perms::none);
    dates._ReadLastPerformedDate();
    dates._RecordLastPerformedDate("S1");
  }).join();
  fs::permissions(file, fs::perms::owner_all);
  // The same object records again now that the file can be read. Had it taken the failed read for
  // an empty log, this write would drop the date of S0, which is checked below.
  dates._RecordLastPerformedDate("S1");
  Start();
  EXPECT_EQ(Ask(3, kLowPower)["LAST_PERF_TIME"], "2026-03-05 14:07:31");
  EXPECT_NE(Ask(3, kAccelerated)["LAST_PERF_TIME"], "");
}

TEST_F(Performance, ChangesSingleSettings) {
  EXPECT_EQ(Ask(12, kLowPower)["RESP_TYPE"], 8);
  EXPECT_TRUE(host_.power.lowPower);
  EXPECT_EQ(Ask(13, kLowPower)["RESP_TYPE"], 9);
  EXPECT_FALSE(host_.power.lowPower);
  // The fixture has four drives, 0 to 3, so 4 is the first index past the end.
  EXPECT_EQ(Ask(13, 4)["ERR_TYPE"], 8);
  host_.power.level = 2;
  EXPECT_EQ(Ask(20, kLowPower)["MAX_POWER_STATE"], 4);

  EXPECT_EQ(Ask(8, kAccelerated)["VARDEN_RES_INFO"]["VARDEN_RES_VAL"], 4);
  // The status is asked with index 0, yet the answer names kAccelerated: command 7 tells which
  // drive the acceleration is on for, not how the asked drive is doing.
  const Json::Value status = Ask(7, 0)["VARDEN_RES_INFO"];
  EXPECT_EQ(status["VARDEN_RES_VAL"], 4);
  EXPECT_EQ(status["VARDEN_RES_INDEX"], kAccelerated);
  EXPECT_EQ(status["VARDEN_RES_SN"], "S1");
  // The model changes behind the feature's back while the acceleration is on. The status turns
  // from 4 to 6, and after command 9 it is 2 and stays so.
  host_.drives.drives[kAccelerated].model = "Other";
  EXPECT_EQ(Ask(7, 0)["VARDEN_RES_INFO"]["VARDEN_RES_VAL"], 6);
  EXPECT_EQ(Ask(9, 0)["VARDEN_RES_INFO"]["VARDEN_RES_VAL"], 2);
  EXPECT_EQ(Ask(7, 0)["VARDEN_RES_INFO"]["VARDEN_RES_VAL"], 2);
}

// A missing index must not mean the first drive, nor 258 the third.
TEST_F(Performance, ChangesOnlyADriveThatIsNamed) {
  // The indexes are chosen for what they become if cut to eight bits or converted: 258 would be 2,
  // -1 would be 255, and the text "0" would be the first drive. MODE is sent with each so that
  // command 15 lacks nothing but a valid index.
  for (const int command : {8, 12, 13, 15}) {
    for (const char* index : {"", ",\"PO_DISK_INDEX\":258", ",\"PO_DISK_INDEX\":255",
                              ",\"PO_DISK_INDEX\":-1", ",\"PO_DISK_INDEX\":\"0\""}) {
      const auto said =
          Send("{\"PO_CMD_TYPE\":" + std::to_string(command) + index + ",\"MODE\":1}");
      ASSERT_EQ(said.size(), 1u) << command << index;
      EXPECT_EQ(said[0]["RESP_TYPE"], 0) << command << index;
      EXPECT_EQ(said[0]["ERR_TYPE"], 1) << command << index;
    }
  }
  EXPECT_EQ(host_.power.asked, 0);
  // Command 3 changes nothing and does take the low eight bits: 258 - 256 = 2.
  EXPECT_EQ(Send(R"({"PO_CMD_TYPE":3,"PO_DISK_INDEX":258})")[0]["DEVICE_INDEX"], 2);
}

TEST_F(Performance, RefusesWithOneAnswer) {
  for (const int unknown : {0, 4, 10, 21}) EXPECT_EQ(Ask(unknown, 1)["ERR_TYPE"], 1) << unknown;
  host_.allows = false;
  // Ask() gives null unless there was exactly one answer, and a null isn't equal to 0, so this
  // also fails when the refusal is silent or told twice.
  EXPECT_EQ(Ask(14, 1)["RESP_TYPE"], 0);
  EXPECT_EQ(Ask(3, 1)["ERR_TYPE"], 12);
  // Text that can't be parsed, and a MODE that is a string instead of a number, get no answer at
  // all, unlike the unknown commands above.
  EXPECT_TRUE(Send("no JSON").empty());
  EXPECT_TRUE(Send(R"({"PO_CMD_TYPE":15,"PO_DISK_INDEX":0,"MODE":"2"})").empty());
  host_.allows = true;
  EXPECT_EQ(Ask(14, 1)["RESP_TYPE"], 11);
  EXPECT_EQ(host_.marks, 0);
}

// The service waits for it, and replaces the library then.
TEST_F(Performance, AccelerationIsOffAndFreeForItsUpdate) {
  Ask(8, kAccelerated);
  // Command 11 may push several messages. The wanted one carries its answer as JSON text inside
  // the member "resp", so it is parsed a second time.
  const auto answer = [&] {
    for (const Json::Value& said : Send(R"({"PO_CMD_TYPE":11})")) {
      if (said["cmd"] != "vardenUpdateDisableResp") continue;
      const Json::Value answer = *ParseJson(said["resp"].asString());
      EXPECT_EQ(answer["RESP_TYPE"], 6);
      return answer["VARDEN_RES_INFO"];
    }
    return Json::Value("none");
  };
  // The fault holds for one attempt: the first call reports status 7, and the second switches the
  // acceleration off and gives 3.
  Macctl("fault varden disable status=7");
  EXPECT_EQ(answer()["VARDEN_RES_DESC"], "VARDEN Disable failed. Please try again. Error code : 7");
  EXPECT_EQ(answer()["VARDEN_RES_VAL"], 3);
  host_.allows = false;
  // A host that doesn't allow the feature still gets an answer, or the service would go on
  // waiting.
  EXPECT_EQ(answer()["VARDEN_RES_VAL"], 0);
}

TEST_F(Performance, TellsOtherFeaturesUnlessDrivesAreLookedFor) {
  // Commands 16 and 18 are answered with a message addressed to another feature. The asked drive
  // goes along as DISK_INDEX or DEV_INDEX, and members such as IS_MINIMODE are passed on.
  Json::Value told = Ask(16, kLowPower, ",\"IS_MINIMODE\":true");
  EXPECT_EQ(told["to"], product::FeatureId("HOME"));
  EXPECT_EQ(told["param"],
            *ParseJson(R"({"DISK_INDEX":0,"HOME_CMD_TYPE":13,"IS_MINIMODE":true,"mode":4})"));
  told = Ask(18, kAccelerated);
  EXPECT_EQ(told["to"], product::FeatureId("DM"));
  EXPECT_EQ(told["param"], *ParseJson(R"({"CMD_TYPE":6,"DEV_INDEX":1,"vardenState":2})"));

  // The lock is taken in a thread that ends without giving it up, so for the thread that sends the
  // command it is held by somebody else, as during a scan.
  std::thread([&] { host_.GetScanLock()->lock(); }).join();
  EXPECT_EQ(Ask(16, kLowPower)["ERR_TYPE"], 1);
}

TEST_F(Performance, AnswersWithoutItsLibraries) {
  const struct {
    const char* library;
    int command, drive;
    const char* expected;  // members of the answer
  } cases[] = {
      {"PERFLOGIC", 12, kLowPower, R"({"RESP_TYPE":8,"ERR_TYPE":2})"},
      {"PERFLOGIC", 20, kLowPower, R"({"RESP_TYPE":14,"ERR_TYPE":2,"MAX_POWER_STATE":0})"},
      {"MODELRULES", 3, kLowPower, R"({"RESP_TYPE":3,"ERR_TYPE":6,"LPM_SUPPORT":false})"},
      {"PROVLOGIC", 14, kLowPower, R"({"POMODE":{"attr_OP":1,"op_failReason":0,"poMode":4}})"},
      {"PORTLOGIC", 15, kPortable, R"({"POMODE":{"attr_betterPerformance":3}})"},
      {"VARDENLOGIC", 7, 0, R"({"VARDEN_RES_INFO":{"VARDEN_RES_VAL":5}})"},
      {"VARDENLOGIC", 8, kAccelerated, R"({"VARDEN_RES_INFO":{"VARDEN_RES_VAL":5}})"},
      {"VARDENLOGIC", 9, 0, R"({"VARDEN_RES_INFO":{"VARDEN_RES_VAL":5}})"},
      {"VARDENLOGIC", 14, kAccelerated, R"({"POMODE":{"attr_varden":2}})"},
  };
  // Compares just the members that are named in the expected text and descends into objects;
  // whatever else the answer has is ignored. The lambda gets itself as an argument because it
  // can't name itself.
  const auto holds = [](const Json::Value& answer, const Json::Value& members, auto& self) -> bool {
    for (const std::string& name : members.getMemberNames()) {
      const bool same = members[name].isObject() ? self(answer[name], members[name], self)
                                                 : answer[name] == members[name];
      if (!same) return false;
    }
    return true;
  };
  for (const auto& [library, command, drive, expected] : cases) {
    const fs::path file = product_.libraries / ("lib" + std::string(library) + ".dylib");
    fs::rename(file, file.string() + ".away");
    // Start() makes the new feature before it lets go of the old one. Ending the old one first
    // keeps it from holding the library that was just moved away.
    feature_.reset();
    Start();
    // MODE and CUSTOM go with every command here, though they are meant for the row with command
    // 15.
    const Json::Value answer =
        Ask(command, drive, R"(,"MODE":4,"CUSTOM":{"attr_betterPerformance":1})");
    EXPECT_TRUE(holds(answer, *ParseJson(expected), holds)) << library << ": " << answer;
    EXPECT_EQ(Ask(14, kPortable)["RESP_TYPE"], 11) << "the next one";
    // Put back, so that the next row lacks one library and not two.
    fs::rename(file.string() + ".away", file);
  }
}

}  // namespace
