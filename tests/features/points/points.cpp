// The activity points, and the file that keeps them.

#include <gmock/gmock.h>

#include "Dev/Foun/EncryptedFile/encrypted_file.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/whole_file.h"
#include "mac/host.h"
#include "tests/support/feature_host.h"
#include "tests/support/machine.h"

namespace {

class Points : public testing::Test {
 protected:
  Points() { Restart(); }

  // The new feature is made before the old one goes. Counts that survive this must come from the
  // file, as the object is another one.
  void Restart() {
    feature = HandedOut<IFeatCommonObj>(library.Find<CreateFeatureFunction>("CreateNewObject"));
    host.Wire(*feature);
  }

  // "1 0: 20261231 2 0 0 0": RESP_TYPE, ERR_TYPE, and the points as they are counted.
  std::string Ask(const std::string& command) {
    feature->ProcessCmd(command.c_str());
    const auto heard = host.Heard();
    // Another number of answers becomes a text of its own, which matches no expected line and
    // shows in the failure.
    if (heard.size() != 1) return std::to_string(heard.size()) + " answers";
    const Json::Value answer = ParseJson(heard[0].json).value_or("no JSON");
    std::string text = answer["RESP_TYPE"].asString() + " " + answer["ERR_TYPE"].asString() + ":";
    for (const char* member : {"LAST_UPDATED", "LAUNCH_TALVERON", "START_PERFORMANCE_BENCHMARK",
                               "TRY_UPDATE", "CLICK_BANNER"})
      text += " " + answer["ACTIVITY_POINT"][member].asString();
    return text;
  }
  std::string Count(int activity) {
    return Ask("{\"CMD_TYPE\":1,\"TARGET_ACTIVITY\":" + std::to_string(activity) + "}");
  }

  // Read from the file and not from an answer, so it shows what was really kept.
  std::string Identifier() const {
    std::string text;
    EXPECT_EQ(file.Read(text), EncryptedFile::kDone);
    return ParseJson(text).value()["USER_IDENTIFIER"].asString();
  }

  // The machine comes first because the folder in `file` is asked for once it stands. The library
  // comes before the feature, so it is still loaded when the feature is destroyed.
  const control::TestMachine machine;
  const LoadedLibrary library{"POINTSFEAT"};
  PlayedHost host;
  Owned<IFeatCommonObj> feature;
  const EncryptedFile file{*mac::UserDirectory(mac::Directory::kApplicationSupport) +
                               std::string("/Orvenda/Orvenda Talveron/TLAP"),
                           EncryptedFile::kPlain};
};

}  // namespace

TEST_F(Points, CountWhatTheUserDoes) {
  // The day is counted in local time. The chosen second is midnight in UTC, and another zone would
  // move the change of date away from it.
  setenv("TZ", "UTC", 1);
  const mac::Time kNewYear{std::chrono::seconds(1798761600)};  // 2027
  control::SetClock(kNewYear - std::chrono::seconds(10));
  EXPECT_EQ(Ask(R"({"CMD_TYPE":0})"), "0 0: 0 0 0 0 0");
  Count(1);
  EXPECT_EQ(Count(1), "1 0: 20261231 2 0 0 0");
  control::SetClock(kNewYear);
  // Activities 2 to 4 are counted in 2027 but leave LAST_UPDATED at 20261231. The launch, activity
  // 1, is what moves it to 20270101.
  for (const int activity : {2, 3, 3, 4, 4}) Count(activity);
  EXPECT_EQ(Count(4), "1 0: 20261231 2 1 2 3");
  EXPECT_EQ(Count(1), "1 0: 20270101 3 1 2 3");
}

// The identifier's bytes are of any value.
TEST_F(Points, KeepTheUsersIdentifierOverRestarts) {
  Count(2);
  const std::string identifier = Identifier();
  EXPECT_EQ(identifier.size(), 46);
  Restart();
  // The count goes on from 1 to 2, so the points survive the restart along with the identifier.
  EXPECT_EQ(Count(2), "1 0: 0 0 2 0 0");
  EXPECT_EQ(Identifier(), identifier);
}

TEST_F(Points, StayWhenACommandFails) {
  Count(3);
  // A failed command answers with zeros instead of the real counts. The last row has no CMD_TYPE,
  // is taken for command 0, and shows that the one point from before is still there.
  const struct {
    const char *command, *answer;
  } cases[] = {{R"({"CMD_TYPE":1})", "1 1: 0 0 0 0 0"},
               {R"({"CMD_TYPE":1,"TARGET_ACTIVITY":5})", "1 1: 0 0 0 0 0"},
               {R"({"CMD_TYPE":2})", "2 2: 0 0 0 0 0"},
               {R"({"CMD_TYPE":-1})", "2 2: 0 0 0 0 0"},
               {"{", "2 2: 0 0 0 0 0"},
               {"{}", "0 0: 0 0 0 1 0"}};
  for (const auto& each : cases) EXPECT_EQ(Ask(each.command), each.answer) << each.command;
}

TEST_F(Points, ADamagedFileCostsNoMoreThanWhatWasInIt) {
  Count(3);
  const std::string before = ReadWholeFile(file.path()).value();
  // An empty file, text that was never valid, and a valid file cut after 99 bytes. Each time
  // counting starts again at 1, and the damaged content is kept beside the file, replacing that of
  // the round before.
  for (const std::string& damaged : {std::string(), std::string("damaged"), before.substr(0, 99)}) {
    ASSERT_TRUE(ReplaceFile(file.path(), damaged));
    EXPECT_EQ(Ask(R"({"CMD_TYPE":0})"), "0 0: 0 0 0 0 0");
    EXPECT_EQ(Count(3), "1 0: 0 0 0 1 0");
    EXPECT_EQ(ReadWholeFile(file.path().string() + ".damaged"), damaged);
  }
  // This file can be read, but one count is text. It is taken for 0, so the next count gives 1.
  file.Write(R"({"USER_IDENTIFIER":"a","TRY_UPDATE":"many"})");
  EXPECT_EQ(Count(3), "1 0: 0 0 0 1 0");
}
