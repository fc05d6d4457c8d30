// Sudden ends, odd bytes, many threads. Each run goes other ways; ctest --repeat until-fail:N takes
// more of them.

#include <atomic>
#include <csignal>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "Dev/Foun/whole_file.h"
#include "tests/logic/vermgr/installed.h"
#include "tests/support/child_process.h"

using namespace std::chrono_literals;

namespace {

// Flags come as a string, a boolean and a number here, so that the readers meet each form. The
// threads below expect the 8.4.0, the S1 and the 70 from it.
constexpr char kR2[] = R"({"COMMON":[{"FUNCNAME":"INSTALLER","VER":"8.4.0","BALLOON":"true"},
  {"FUNCNAME":"HOME","VER":"8.3.0","ONLYBL":false}],
  "COMPNOTICE":[{"ITEM":"i","LEVEL":3,"BALLOON":true}],
  "SSDLIST":[{"MODEL":"M","SN":"S1","ORVENDA":true,"GENUINE":1,"SSDFUNCLIST":[{"FUNCNAME":"PO"}],
    "EXCEPTFUNCLIST":[{"FUNCNAME":"DD"}],"PB":{"SR":1},"BMPROFILE":{"SRCHUNKSIZE":5},
    "TEMP":{"WARNTEMP":70,"CRITICALTEMP":80},"SSDCOMPNOTICE":[{"ITEM":"x","LEVEL":1}]}]})";
constexpr char kR1[] = R"({"LANGOBJ":{"FUNCNAME":"a","URL":"b"},
  "NOTICELIST":[{"CONTNT":"c"}],"FUNCLINKS":[{"NAME":"d"}]})";
constexpr char kV1[] = R"({"MSG":"V1","UPDATERES":[{"AVAIL":0,"URL":"u","HASH":"h","SN":"s"}]})";

// A file that doesn't exist gives an empty set. `twice` goes up by one for each line that was
// there before, so three equal lines add two.
std::set<std::string> LinesOf(const fs::path& file, int* twice = nullptr) {
  std::set<std::string> lines;
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);)
    if (!lines.insert(line).second && twice != nullptr) ++*twice;
  return lines;
}

// What the killed process does: updates that are noted, reported and checked, one after another.
[[noreturn]] void UpdateForEver(int run, const fs::path& noted, const fs::path& reported) {
  // Opened for appending, since each killed process adds to what the earlier ones noted.
  std::ofstream notes(noted, std::ios::app), reports(reported, std::ios::app);
  PlayedServer server;
  server.answer = [&](const std::string& request) -> std::string {
    const Json::Value message = Parsed(request);
    if (message["MSG"] != "T3") return kR2;
    // The flush hands the line to the system. From then on a kill of this process can't take it
    // back.
    reports << message["SN"].asString() + "\n" << std::flush;
    return "{}";
  };
  const Owned<IVM> versions = VersionsWith(server);
  for (int i = 0;; ++i) {
    // The run is part of the number, as in "3-0", so no two processes note the same one.
    const std::string serialNumber = std::to_string(run) + "-" + std::to_string(i);
    // Must come before the note. A kill between the two leaves an entry that nobody looks for, but
    // in the other order it could leave a noted update that was never stored, and the test would
    // fail.
    versions->CreateFWUpdateT3File(serialNumber, "F", 1);
    notes << serialNumber + "\n" << std::flush;
    versions->SendT2AndParseData();
    // The drive was noted with a power count of 1. With 2 it has been through a power cycle, and
    // the report is due.
    versions->CheckFWUpdateT3File(serialNumber, "F", 2);
  }
}

TEST(Endurance, ASuddenEndLosesNothing) {
  constexpr int kKills = 25;
  const Installed installed;
  const fs::path noted = installed.product / "noted", reported = installed.product / "reported";
  const fs::path pending = installed.product / "FW/Config";
  std::minstd_rand random(std::random_device{}());
  for (int run = 0; run < kKills; ++run) {
    // A new note shows that the child has got past its start. The kill then comes up to 20 ms
    // later, at any point of the loop.
    const size_t before = LinesOf(noted).size();
    const pid_t child = Child([&] { UpdateForEver(run, noted, reported); });
    while (LinesOf(noted).size() == before) std::this_thread::sleep_for(1ms);
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    kill(child, SIGKILL);
    // The child has to be gone before its files are looked at.
    StatusOf(child);

    // Has no answer, so whatever is read now comes from the files that the killed process left.
    PlayedServer away;
    if (fs::exists(installed.configuration)) {
      EXPECT_EQ(VersionsWith(away)->ParseJsonR2(), 4);
    }
    if (fs::exists(pending)) {
      // A pending list is either whole and has entries or isn't there at all. Half a text would
      // fail in `Parsed`, and an empty list should have gone with its file.
      EXPECT_GT(Parsed(*ReadWholeFile(pending)).size(), 0u);
    }
  }

  // Whatever was left is reported after the next power cycle, ...
  const std::set<std::string> updates = LinesOf(noted);
  PlayedServer server;
  server.answer = [&](const std::string& request) {
    std::ofstream(reported, std::ios::app) << Parsed(request)["SN"].asString() << "\n";
    return "{}";
  };
  const Owned<IVM> versions = VersionsWith(server);
  // One manager takes over from all the killed processes. An update that was reported before is
  // checked as well, and nothing more should come of it.
  for (const std::string& update : updates) versions->CheckFWUpdateT3File(update, "F", 2);
  int twice = 0;
  const std::set<std::string> reports = LinesOf(reported, &twice);
  // The set holds a line once however often it was reported, so this shows only that no update is
  // missing.
  for (const std::string& update : updates) EXPECT_EQ(reports.count(update), 1u) << update;
  // ... and twice only what the server got just before the end.
  EXPECT_LE(twice, kKills);
}

TEST(Endurance, NoAnswerBreaksTheReaders) {
  const Installed installed;
  fs::remove(installed.libraries / "libLogger.dylib");  // or it writes all day
  const unsigned seed = std::random_device{}();
  std::mt19937 random(seed);
  // Shown with a failure. Put in place of the random seed, it gives the same texts again.
  SCOPED_TRACE(seed);
  const std::string good[] = {kR1, kR2, kV1};
  for (int i = 0; i < 5000; ++i) {
    std::string text = good[i % 3];
    for (unsigned change = random() % 4 + 1; change > 0; --change) {
      // Both positions lie within the text, as `erase`, `insert` and `replace` require. A length
      // that reaches past the end is cut off by them.
      const size_t from = random() % text.size(), to = random() % text.size();
      const size_t length = random() % 12;
      switch (random() % 4) {
        case 0:
          text[from] = static_cast<char>(random());
          break;
        case 1:
          text.erase(from, length);
          break;
        case 2:
          text.insert(to, text, from, length);
          break;
        case 3:
          // One of the twelve characters that mean most to a JSON reader, so the damage often hits
          // the structure and not just a value.
          text.replace(from, 1, std::string(1, "[]{}\",:0-9e\\"[random() % 12]));
          break;
      }
      // The next change takes remainders by the size, which mustn't be zero.
      if (text.empty()) text = " ";
    }
    R1 first;
    R2 second;
    V1 update;
    // The objects are made only of a text that was accepted. There's nothing to compare: it's
    // enough that no reader crashes or throws, but for the `V1` below, which may throw.
    if (first.ParseJsonString(text)) first.MakeJsonFunctionObjectForFM();
    if (second.ParseJsonString(text)) second.MakeJsonFunctionObjectForFM();
    try {
      update.Parse(text);
    } catch (const std::exception&) {  // the version manager answers false
    }
  }
}

// Run it under the thread sanitizer after a change of locks.
TEST(Endurance, ThreadsShareTheVersionManager) {
  const Installed installed;
  PlayedServer server;
  server.answer = [](const std::string& request) {
    return Parsed(request)["MSG"] == "T1" ? kR1 : kR2;
  };
  const Owned<IVM> versions = VersionsWith(server);
  // The third thread expects the values of `kR2` from its first round on, so they must be there
  // before it starts.
  versions->SendT2AndParseData();
  std::atomic<bool> stop{false};
  const auto repeat = [&](auto work) {
    return std::thread([&, work] {
      while (!stop) work();
    });
  };
  // The first two threads load and replace the data, the third reads it and the fourth works on
  // the stored files, so readers and writers meet in one manager.
  std::thread threads[] = {repeat([&] { versions->SendT2AndParseData(); }), repeat([&] {
                             versions->SetTalveronVersionLocal();
                             versions->SetTALInfo();
                             versions->SendT1();
                             versions->ParseJsonR1();
                             versions->UpdateCoreFunction();
                           }),
                           repeat([&] {
                             IVM::AddFeatsForSSD drive;
                             versions->GetBasicSpecific(drive);
                             versions->GetModelSpecific("S1", drive);
                             EXPECT_EQ(drive.warnTemp, 70);
                             // The manager hands out a pointer here, and its text is compared
                             // after the call, while other threads may be loading the same data
                             // anew.
                             EXPECT_STREQ(versions->GetSSDInfoSerialNo(0), "S1");
                             EXPECT_STREQ(versions->GetTalveronUpdateVersion(), "8.4.0");
                           }),
                           repeat([&] {
                             versions->SetAuthenticationInfo("S1", "F1");
                             EXPECT_TRUE(versions->CheckAuthenticationFromConfigFile("S1", "F1"));
                             versions->CreateFWUpdateT3File("S1", "F1", 1);
                             versions->CheckFWUpdateT3File("S1", "F1", 2);
                           })};
  std::this_thread::sleep_for(300ms);
  // Has to come before the joins, as the threads end by nothing else.
  stop = true;
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
