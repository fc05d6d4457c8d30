// Stops, pauses of the performance monitor, the end, and what is counted.

#include <gmock/gmock.h>

#include <fstream>
#include <future>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/job_queue.h"
#include "Dev/Foun/json.h"
#include "mac/settings.h"
#include "tests/service/uimgr/neighbours.h"
#include "tests/support/machine.h"

using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The folder is created on each call, so a test can open the returned path for writing at once. A
// folder that exists already is no error.
std::filesystem::path ProductFile(const std::string& name) {
  const auto folder = std::filesystem::path(OSAL::SystemUtilsImplMac::GetCommonAppStorageDir()) /
                      "Orvenda/Orvenda Talveron";
  std::filesystem::create_directories(folder);
  return folder / name;
}

struct Stopping : testing::Test {
  Stopping() { at.manager->SetHOSTOPS(platform.get()); }

  // The calls add up over a test and reading doesn't clear them, so a test with several steps
  // compares sizes or looks at the last one.
  std::vector<std::string> Sent() { return at.modules.Calls("SendP2FMessage"); }

  control::TestMachine machine;
  // Members end in reverse order. The manager in `at` holds a plain pointer to this object, so the
  // platform has to be declared before it.
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  Neighbourhood at;
};

}  // namespace

TEST_F(Stopping, AUserInterfaceThatLeavesStopsItsWork) {
  at.manager->SetUIBlockingOperation();
  // A shutdown by itself neither sends an order nor lifts the block on the interface. Both happen
  // in OnUILeft, which tells five features in a fixed order.
  at.manager->OnShutdown();  // no scan runs
  EXPECT_THAT(Sent(), IsEmpty());
  EXPECT_TRUE(at.manager->GetUIBlockingOperation());
  at.manager->OnUILeft();
  EXPECT_THAT(
      Sent(),
      ElementsAre("{91114E24-AF7D-4A28-BEAC-4476DBED2275} {\"PB_CMD_TYPE\":5}\n",
                  "922A863F-0E8E-41EE-BCD4-BAAB64CBCDF4 {\"CMD_TYPE\":9,\"DISK_INDEX\":0}\n",
                  "{0143D974-8552-40AB-85C5-887D0D840F6C} {\"CMD_TYPE\":5}\n",
                  "{24176dd1-e710-4367-8c6f-83665d2b84c3} {\"BR_CMD_TYPE\":9}\n",
                  "{7DF693A6-32BA-4220-AF97-B7E817247D92} {\"PR_CMD_TYPE\":6}\n"));
  EXPECT_FALSE(at.manager->GetUIBlockingOperation());

  // Once the end is prepared, an interface that leaves sends nothing more: the count stays at the
  // five messages from above.
  EXPECT_TRUE(at.manager->PrepareExit(false));
  at.manager->OnUILeft();
  EXPECT_EQ(Sent().size(), 5u) << "all ends anyway";
}

// An order to reset a drive may be anywhere, so its feature is always told.
TEST_F(Stopping, OnlyWhatDownloadsIsStopped) {
  UIMgrState& state = at.manager->state;
  constexpr auto kNone = PsidRevert::kNone, kDownloading = PsidRevert::kDownloading,
                 kPreparing = PsidRevert::kPreparing, kReverting = PsidRevert::kReverting;
  // Each row gives the two states before and after the stop. With {kDownloading, 0} the image is
  // given up, its state falls back to kNone and the cancel flag is set. With {kPreparing, 1} the
  // flag is set too, but both states stay and neither download is given up, so the installer goes
  // on.
  const struct {
    PsidRevert reverting;
    int installer;
    PsidRevert revertingAfter;
    int installerAfter;
    bool cancelled, killed;
    bool silent = false;  // nothing of the installer has arrived, so no stage tells of it
  } cases[] = {
      {kNone, 0, kNone, 0, false, false},          {kDownloading, 0, kNone, 0, true, true},
      {kPreparing, 1, kPreparing, 1, true, false}, {kReverting, 0, kReverting, 0, false, false},
      {kNone, 1, kNone, 0, false, true},           {kNone, 0, kNone, 0, false, true, true},
  };
  for (const auto& row : cases) {
    state.psidRevertState = row.reverting;
    state.talveronUpdateState = row.installer;
    state.talveronUpdateStatus = row.silent;
    // The flag outlives a stop, so without this a cancelled row would make the next one look
    // cancelled.
    state.psidRevertCancelled = false;
    at.server.givenUp.clear();
    SCOPED_TRACE(static_cast<int>(row.reverting));
    const size_t sent = Sent().size();
    // The hook runs inside OnRequest_SAreaDownload, so the stop arrives while that call is still
    // under way.
    onUpdate = [&](const std::string&) { at.manager->StopFilefetcherIfRunning(); };
    {
      // This scope registers the installer's download, and the request below registers the
      // image's. Both can therefore be given up when the stop comes, and the list shows which one
      // was chosen.
      const Downloads::Scope update(at.manager->updates.downloads(), state.verMgr.get(),
                                    kInstallerDownload);
      at.manager->OnRequest_SAreaDownload(0, "", false, false, "", "", "", "");
    }
    EXPECT_EQ(state.psidRevertState, row.revertingAfter);
    EXPECT_EQ(state.talveronUpdateState, row.installerAfter);
    EXPECT_EQ(state.psidRevertCancelled, row.cancelled);
    EXPECT_EQ(Sent().size() - sent, 1u);
    const GivenUp stopped = row.cancelled ? kImageDownload : kInstallerDownload;
    // The expected list has one entry or none, so this also fails if the other download is given
    // up as well.
    EXPECT_EQ(at.server.givenUp, std::vector(row.killed ? 1 : 0, stopped));
  }
}

// Else the service would wait for an installer that nobody wants any more, and updates and scans
// would, too.
TEST_F(Stopping, WithoutAnInterfaceNothingIsDownloaded) {
  UIMgrState& state = at.manager->state;
  Downloads& downloads = at.manager->updates.downloads();
  // Both scopes last for the whole test, so either way of stopping finds both downloads
  // registered.
  const Downloads::Scope image(downloads, state.verMgr.get(), kImageDownload),
      installer(downloads, state.verMgr.get(), kInstallerDownload);
  const auto left = [&] { at.manager->OnUILeft(); };
  const auto end = [&] {
    EXPECT_TRUE(at.manager->PrepareExit(false));
    at.manager->StopFilefetcherIfRunning();
  };
  // The two lambdas have different types. Naming std::function for the first gives the list its
  // element type, and the braces convert the second.
  for (const std::function<void()>& stop : {std::function<void()>(left), {end}}) {
    // A stop takes these states back, so they are set anew for each way.
    state.psidRevertState = PsidRevert::kDownloading;
    state.talveronUpdateState = 1;
    at.server.givenUp.clear();
    stop();
    EXPECT_THAT(at.server.givenUp, ElementsAre(kImageDownload, kInstallerDownload));
  }
}

TEST_F(Stopping, TheHistoryGoesWhileItsMonitorRests) {
  const auto history = ProductFile("Hist.dat");
  const char* const reported[] = {"FITTemp", "FITPerf", "smartData"};
  std::ofstream(history) << "rows";
  for (const char* file : reported) std::ofstream(ProductFile(file)) << "of the last days";
  mac::NSUserDefaults::standardUserDefaults().setString("DashHistOn", "on");
  // With a fast clock the wait for the missing answer is soon over. Without that answer the
  // history must not be touched, because the monitor may still be writing it.
  control::SetClockSpeed(100);
  EXPECT_FALSE(at.manager->RemovePerfHistory()) << "the dashboard doesn't answer";
  EXPECT_TRUE(exists(history));

  control::SetClockSpeed(1);

  // The dashboard answers each command while another pause begins and ends.
  JobQueue dashboard(L"dashboard");
  // The answer comes from another thread, as the manager may still be inside its send when this
  // hook runs. `stop` is copied because the job can run after `command` has gone.
  at.modules.onCommand = [&](const std::string& command) {
    const bool stop = command.find("false") != command.npos;
    dashboard.Start(
        [&, stop] { stop ? at.manager->OnPerfMonStopped() : at.manager->OnPerfMonStarted(); });
  };
  // A hundred short pauses overlap with the one that RemovePerfHistory needs. Pauses of two
  // callers must nest: the end of one may not wake the monitor for the other, and each Pause must
  // still succeed.
  std::thread update([&] {
    for (int i = 0; i < 100; ++i) {
      EXPECT_TRUE(at.manager->perfMonitor.Pause());
      at.manager->perfMonitor.Resume();
    }
  });
  EXPECT_TRUE(at.manager->RemovePerfHistory());
  for (const char* file : reported) EXPECT_FALSE(exists(ProductFile(file))) << file;
  EXPECT_FALSE(at.manager->RemovePerfHistory()) << "there is none";
  // After the join no pause can follow, so the last order sent is final. It has to contain "true",
  // or the monitor would stay stopped.
  update.join();
  EXPECT_NE(Sent().back().find("true"), std::string::npos);
}

TEST_F(Stopping, TheHistoryStaysWhenItsMonitorWasSwitchedOnDuringAPause) {
  const auto history = ProductFile("Hist.dat");
  std::ofstream(history) << "rows";
  // With the setting off, Pause succeeds without an answer from the dashboard. It isn't resumed
  // here, so the setting changes while this pause lasts, and the earlier success no longer proves
  // that the monitor rests.
  EXPECT_TRUE(at.manager->perfMonitor.Pause()) << "it is off";
  mac::NSUserDefaults::standardUserDefaults().setString("DashHistOn", "on");
  control::SetClockSpeed(100);
  EXPECT_FALSE(at.manager->RemovePerfHistory()) << "the dashboard hasn't said that it rests";
  EXPECT_TRUE(exists(history));
}

TEST_F(Stopping, TheEndWaitsForTheUninstallReportButNotInAScan) {
  // An empty file by this name is enough. It sets this end apart from those in the other tests,
  // where PrepareExit returns without a report.
  std::ofstream(ProductFile("DIDIRIROZ_EDI")).flush();
  // During a scan PrepareExit refuses at once and doesn't even ask telemetry for the report.
  ++at.manager->state.scanInProgress;
  EXPECT_FALSE(at.manager->PrepareExit(false));
  EXPECT_THAT(at.modules.Calls("telemetry"), IsEmpty());
  --at.manager->state.scanInProgress;

  // PrepareExit blocks until the report is complete, so it runs on another thread. The loop waits
  // for its request, and 20 ms later it must still be waiting.
  auto exit = std::async(std::launch::async, [&] { return at.manager->PrepareExit(false); });
  while (at.modules.Calls("telemetry").empty()) std::this_thread::yield();
  EXPECT_EQ(exit.wait_for(20ms), std::future_status::timeout);
  at.manager->GetUIMListener()->UninstallreportComplete();
  EXPECT_TRUE(exit.get());
}

TEST(FeatureUsage, CountsGoOnFromThoseOfEarlierDays) {
  Neighbourhood at;
  const auto stored = [&] { return at.modules.Calls("telemetry SetFeatureUsage"); };
  // The numbers include repeated, unknown and negative ones. They are kept until the stored counts
  // arrive, and are then added to them.
  for (const int usage : {1502, 1502, 1600, 3201, 3250, 0, 1109, 1000, -50, 3300})
    at.manager->SetFeatureUsage(usage);
  EXPECT_THAT(stored(), IsEmpty()) << "it would replace the stored counts";
  EXPECT_THAT(at.modules.Calls("telemetry"), Contains("GetFeatureUsage"))
      << "the feature may refuse";

  at.manager->GetUIMListener()->GetFeatureUsageComplete(
      R"({"ver":1,"APP_LAUNCH":3,"DIS":{"StartFullScan":5},"PO":7})");
  // An empty later answer must not replace what the first one brought: StartFullScan, which came
  // as 5, still stands at 7 below.
  at.manager->GetUIMListener()->GetFeatureUsageComplete("{}");  // to the second question
  at.manager->SetFeatureUsage(1405);
  // This has to be an assertion that ends the test, since back() on an empty list is undefined.
  ASSERT_EQ(stored().size(), 2u);
  // Both sides are parsed, so the order of the keys doesn't matter.
  EXPECT_EQ(ParseJson(stored().back()), ParseJson(R"({"ver":1,"APP_LAUNCH":49,"PO":7,
      "DIS":{"StartFullScan":7},"PB":{"StartBenchmark":1}})"));
  at.manager->SetFeatureUsage(1600);  // a stored number takes no counts
  EXPECT_EQ(stored().size(), 2u);
}

TEST(FeatureUsage, ABadFileBeginsAnew) {
  for (const char* bad : {"", "[1]", "{"}) {
    // Each text gets a new manager, so counts from the one before can't leak in.
    Neighbourhood at;
    at.manager->GetUIMListener()->GetFeatureUsageComplete(bad);
    at.manager->SetFeatureUsage(2200);
    // The answer came before the first count, so the manager has no need to ask for it. The list
    // holds just the one call that stores.
    EXPECT_THAT(at.modules.Calls("telemetry"),
                ElementsAre("SetFeatureUsage {\"UPDATE\":{\"Update\":1},\"ver\":1}\n"));
  }
}
