// Telemetry and the performance monitor in a running service, from the user interface's requests to
// files and the server.

#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"
#include "mac/host.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"

namespace {

class RunningService : public testing::Test {
 protected:
  RunningService() {
    fs::create_directories(stored);
    // Of earlier days. The next weekly report isn't due yet.
    ReplaceFile(stored / "FITFeatureUsage", R"({"Global":{"Help":2},"ver":1})");
    ReplaceFile(stored / "FITConfig",
                std::to_string(mac::Now().time_since_epoch() / std::chrono::nanoseconds(1)));
    service = StartService();
    desktop = DesktopApplication();
    Await([] { return mac::CFMessagePortCreateRemote("TalSVC") != nullptr; });
    Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
    for (size_t i = 0; i == 0 || Next("status", i - 1)["param"]["status"] != "idle"; ++i) {
      std::this_thread::sleep_for(100ms);  // leaves the processor to the scan
      Ask("queryState");
    }
  }

  std::string Stored(const char* name) const { return ReadWholeFile(stored / name).value_or(""); }

  const control::TestMachine machine{{"system", "sata"}};
  const Servers servers;
  const fs::path stored =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
  mac::NSTask service, desktop;
};

}  // namespace

TEST_F(RunningService, CountsKeepsAndReports) {
  const std::string counts = "{\"Global\":{\"Help\":3},\"ver\":1}\n";
  Ask("incrementFeatureUsage", R"("featID":1100)");
  EXPECT_TRUE(Await([&] { return Stored("FITFeatureUsage") == counts; }));

  control::AdvanceClock(8 * 24h);
  EXPECT_TRUE(Await([&] {
    const std::vector<mac::Value> reports = control::Records("report");
    return !reports.empty() &&
           ParseJson(reports.back()["body"].asString())->get("featureUsage", "") == counts;
  }));

  // Only once the monitor has stopped.
  Ask("setDashHistOn_Req", R"("param":"on")");
  EXPECT_TRUE(Await([&] { return fs::exists(stored / "Hist.dat"); }));
  Ask("removeHistory");
  EXPECT_EQ(Next("removeHistory_Resp", 0)["result"], 1);

  // The uninstaller leaves this file, and ends the service.
  ReplaceFile(stored / "DIDIRIROZ_EDI", "");
  TellToEnd(service, [&] { return !service.isRunning(); });
  EXPECT_EQ(StatusOf(service), 0);
  const auto report = ParseJson(Stored("DIDIRIROZ_EDI")).value_or("no JSON");
  EXPECT_FALSE(report["serialNumList"].asString().empty()) << report;
}
