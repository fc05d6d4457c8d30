// When reports are sent, and what becomes of them when they can't be.

#include <future>

#include "mac/clock.h"
#include "tests/logic/telemetry/reporting.h"
#include "tests/support/played_drives.h"

namespace {

// One second more than seven days, so that a step of this length is surely past the limit.
constexpr auto kWeek = 7 * 24h + 1s;

// `machine` is built before the constructor's body, so there is a clock whose speed can be set. As
// the first base, this also comes before the servers and the product in `Reporting`.
struct Mac {
  Mac() { control::SetClockSpeed(50); }
  const control::TestMachine machine{{"system"}};
};

class Sending : Mac, protected Reporting, public testing::Test {
 protected:
  // Runs after `engine_` has been made. That's early enough, since the engine was given the holder
  // and not the drives themselves.
  Sending() { lent_.drives = &drives_; }

  // Asks as the scheduler does. How many reports have then arrived in all.
  size_t Check() {
    // The result is 1 whether a report was sent, wasn't due or couldn't be delivered. Only the
    // server's records tell these apart.
    EXPECT_EQ(engine_->CheckAvailableAndSend(REPO::kSmart), 1);
    return Reports().size();
  }

  PlayedDrives drives_;
  Loaded<FIT> engine_ = NewEngine();
};

}  // namespace

TEST_F(Sending, OnceAWeek) {
  EXPECT_EQ(Check(), 1u);
  EXPECT_EQ(installed_.Read("FITConfig"), Reports()[0]["EVENT_TOKEN"].asString());
  // A new engine knows of the last report only what is stored, so the week must outlast a restart.
  engine_ = NewEngine();
  // Together with the next step this makes seven days and one second: nothing is due an hour
  // before that, and a report is due then.
  control::AdvanceClock(kWeek - 1h);
  EXPECT_EQ(Check(), 1u);
  control::AdvanceClock(1h);
  EXPECT_EQ(Check(), 2u);

  // A time far in the future must count as due. Else no report would go out until the clock had
  // caught up with it.
  installed_.Write("FITConfig", "9000000000000000000");  // by a clock that was wrong
  EXPECT_EQ(Check(), 3u);
  // This sends the fourth report without regard to the week. The check after it finds nothing due
  // and adds none.
  EXPECT_EQ(engine_->SendFITImmediately(), 1);
  EXPECT_EQ(Check(), 4u);

  control::AdvanceClock(kWeek);
  // A week has passed, but busy processors hold the report back.
  control::Run({"set", "cpu.load", "60"});
  EXPECT_EQ(Check(), 4u);
}

TEST_F(Sending, AReportStaysUntilTheServerHasIt) {
  ASSERT_EQ(engine_->GetCollector()->UpdateSMARTInfoFromFile(), 1);
  const std::string report = installed_.Read("smartData");
  const std::vector<std::string> kFaults[] = {
      {"server", "report", "down"}, {"server", "report", "reset"}, {"tls", "report", "revoked"}};
  for (const auto& fault : kFaults) {
    // The fault lasts over any number of tries until it's switched off below, so a retry within
    // the check can't get past it.
    Fault(fault, {"times=always"});
    Check();
    control::Run({"fault", "off"});
    // A failed try must leave the report as it was and must not note a time, or the next check
    // would think the week's report done.
    EXPECT_EQ(installed_.Read("smartData"), report) << fault.back();
    EXPECT_EQ(installed_.Read("FITConfig"), "-") << fault.back();
  }
  // While nobody allows a new one, the old one stays, too.
  permission_ = 2;
  EXPECT_EQ(engine_->GetCollector()->UpdateSMARTInfoFromFile(), 2);
  // Counted since the fixture was made, so the number includes what the first update asked. The
  // questions do come to an end, and the result is then 2.
  EXPECT_EQ(asked_, 101);

  // Only the difference counts below, so it doesn't matter whether one of the faults left a record
  // with the server.
  const size_t before = Reports().size();
  EXPECT_EQ(Check(), before + 1);
  Json::Value sent = Reports().back();
  // The token is added for the sending and isn't in the stored file. Without it the two texts must
  // be the same.
  sent.removeMember("EVENT_TOKEN");
  EXPECT_EQ(JsonText(sent), report);
  EXPECT_EQ(installed_.Read("smartData"), "-");
}

TEST_F(Sending, AnEmptyReportIsNone) {
  // The first check sends nothing and notes no time. It doesn't get stuck on the empty file
  // either, as the second check sends a proper report.
  installed_.Write("smartData", "");
  EXPECT_EQ(Check(), 0u);
  EXPECT_EQ(installed_.Read("FITConfig"), "-");
  EXPECT_EQ(Check(), 1u);
}

TEST_F(Sending, APauseHoldsItBackForTwoMinutes) {
  for (const bool resumes : {true, false}) {
    // At speed 5 the two minutes take 24 real seconds, which leaves ample time to resume before
    // they're over. At speed 50 a pause that nobody ends is over after 2.4.
    control::SetClockSpeed(resumes ? 5 : 50);
    engine_->PauseTelemetryCollection();
    const size_t before = Reports().size();
    const auto begin = mac::Uptime();
    // The check blocks during the pause, so it needs a thread of its own.
    auto check = std::async(std::launch::async, [&] { return Check(); });
    mac::Sleep(5s);
    EXPECT_EQ(Reports().size(), before);
    if (resumes) engine_->ResumeTelemetryCollection();
    EXPECT_EQ(check.get(), before + 1);
    // Less than two minutes may pass only if the pause was ended by the call.
    EXPECT_EQ(mac::Uptime() - begin < 120s, resumes);
    // Makes a report due again for the second round.
    control::AdvanceClock(kWeek);
  }
}

TEST_F(Sending, TheUninstallReportIsKeptUpToDateAndSentOnce) {
  drives_.drives = {{"Model", "S1"}, {"Model", "S2"}};
  engine_->CreateUninstallReportData();
  EXPECT_EQ(installed_.Read("DIDIRIROZ_EDI"), "-") << "is somebody else's to make";
  // Once the file exists, even empty, the engine fills it. Sending it removes it again.
  installed_.Write("DIDIRIROZ_EDI", "");
  engine_->CreateUninstallReportData();
  EXPECT_EQ(engine_->SendUnistallFITData(), 1);
  EXPECT_EQ(installed_.Read("DIDIRIROZ_EDI"), "-");
  EXPECT_EQ(JsonText(Reports("?type=uninstall").at(0)),
            "{\"application\":\"Orvenda Talveron\",\"serialNumList\":\"S1|S2|\"}\n");
}

TEST_F(Sending, CrashesAndFeedbackAreReported) {
  Json::Value crash;
  crash["where"] = "here";
  engine_->CollectCrashData(crash);
  // The crash that was passed in now also holds the application and its build number, beside its
  // own "where".
  EXPECT_EQ(engine_->SendCrashData(crash), 1);
  EXPECT_EQ(
      JsonText(Reports("?type=crash_new").at(0)),
      "{\"application\":\"Orvenda Talveron\",\"buildNumber\":\"9,0,1,950\",\"where\":\"here\"}\n");
  // An array has no named members, and JsonCpp throws when asked for one. The call must get
  // through this without an exception.
  Json::Value odd(Json::arrayValue);
  engine_->CollectCrashData(odd);

  EXPECT_EQ(engine_->SendFeedback({}, "Fine.", 1), 1);
  // From here on nobody answers. Feedback then gives 3 and a crash report 2, where both gave 1
  // before.
  servers_.Stop();
  EXPECT_EQ(engine_->SendFeedback({}, "Fine.", 1), 3);
  EXPECT_EQ(engine_->SendCrashData(crash), 2);
}

// Whatever the scheduler's thread waits for. None of its checks has sent anything then.
TEST_F(Sending, AReleaseEndsAllWaits) {
  const auto isHit = [] { return control::Run({"show", "faults"}).size() == 0; };
  const struct {
    const char* what;
    std::function<void()> prepare;
    std::function<bool()> waits;
  } kCases[] = {
      {"a pause", [&] { engine_->PauseTelemetryCollection(); }, [] { return true; }},
      {"a permission", [&] { permission_ = 2; }, [&] { return asked_ > 0; }},
      {"a silent server",
       [&] {
         // Allows reports again, since the case before left the permission open and the engine
         // would wait for that instead of the server.
         permission_ = 1, Fault({"server", "report", "silent"});
       },
       isHit},
  };
  for (const auto& given : kCases) {
    control::SetClockSpeed(50);
    given.prepare();
    engine_->CreateSCHEThread();
    mac::Sleep(5s);  // until it has looked at the processors
    while (!given.waits()) mac::Sleep(100ms);
    // At normal speed a wait that isn't cut short takes its full ten seconds, which the limit of
    // nine would show.
    control::SetClockSpeed(1);
    const auto begin = std::chrono::steady_clock::now();
    // The assignment releases the old engine, and the time measured includes the end of its
    // thread.
    engine_ = NewEngine();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 9s)
        << given.what << ": by itself it takes 10";
    EXPECT_EQ(Reports().size(), 0u) << given.what;
  }
}
