// The first scan and rescans, among neighbours that the test plays.

#include <gmock/gmock.h>

#include <future>

#include "mac/settings.h"
#include "tests/service/uimgr/neighbours.h"
#include "tests/support/machine.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

void NoteStage(const std::string&, const std::string& stage) { madeModules->Note("stage", stage); }
void NoteStart(unsigned operation) { madeModules->Note("start", operation); }

UIMgr* uiManager = nullptr;
void NoteEnd(unsigned operation) {
  madeModules->Note("end", operation, "running", uiManager->state.scanInProgress);
  uiManager->SetBlockingOperation(false);  // as the service does
}

class NotingServer : public PlayedServer {
 public:
  void SetOS(const char* os) override { madeModules->Note("SetOS", os); }
  void SendT2AndParseData() override {
    madeModules->Note("SendT2");
    if (throws) throw std::runtime_error("odd answer");
  }
  int ParseJsonR1() override { return 1; }
  bool throws = false;
};

struct Scanning : testing::Test {
  Scanning() {
    madeModules = &modules;
    loadedVersions = &server;
    uiManager = manager.get();
    manager->RegisterOprStageProgressCbFunc(NoteStage);
    manager->RegNotiBlkStartCbFunc(NoteStart);
    manager->RegNotiBlkCompCbFunc(NoteEnd);
    modules.host.computer.os.name = "macOS Sonoma";
  }

  // What has come, once the last scan that was asked for has ended.
  std::vector<std::string> AtEnd(std::initializer_list<const char*> words) {
    while (manager->CheckOperationInprogress()) std::this_thread::yield();
    manager->scans.End();
    std::vector<std::string> calls;
    for (const std::string& call : modules.Calls())
      for (const std::string word : words)
        if (call.rfind(word, 0) == 0) calls.push_back(call);
    return calls;
  }

  control::TestMachine machine;
  PlayedModules modules;
  NotingServer server;
  Owned<UIMgr> manager{new UIMgr};
};

}  // namespace

TEST_F(Scanning, TheFirstScanGoesThroughItsStages) {
  manager->Init("Eng", [] { madeModules->Note("scanned"); });
  EXPECT_TRUE(manager->CheckOperationInprogress());
  EXPECT_THAT(
      AtEnd({"stage", "UpdateSysInfo", "SetOS", "ScanDevices", "SendT2", "LoadModule 2 ", "scanned",
             "telemetry GetFeatureUsage", "FirstScanCompleted", "start", "end"}),
      ElementsAre("stage FirstScanOpr_Stage_1_Initialize", "UpdateSysInfoNonDevice",
                  "SetOS macOS Sonoma", "stage FirstScanOpr_Stage_2_Scan_Devices", "ScanDevices 1",
                  "stage FirstScanOpr_Stage_3_Get_Information_From_Server", "SendT2",
                  "stage FirstScanOpr_Stage_4_Load_Modules", "stage FirstScanOpr_Stage_5_Finalize",
                  "LoadModule 2 TELEMFEAT", "scanned", "telemetry GetFeatureUsage",
                  "FirstScanCompleted", "end 0 running 0"));
}

// Its first stage comes at once; all else waits until nobody scans or updates.
TEST_F(Scanning, ARescanFollowsTheScanThatRuns) {
  std::promise<void> goOn;
  modules.whileScanning = [&, once = true]() mutable {
    if (std::exchange(once, false)) goOn.get_future().wait();
  };
  manager->Init("Eng", nullptr);
  manager->Refresh();
  manager->Refresh();
  while (modules.Calls("start").empty()) std::this_thread::yield();
  EXPECT_FALSE(manager->PrepareExit(false));
  goOn.set_value();

  const std::vector<std::string> rescan = {
      "stage RefreshScanOpr_Stage_1_ReInitilize",
      "start 1",
      "telemetry FITPauseSending",
      "stage RefreshScanOpr_Stage_2_Rescan_Devices",
      "stage RefreshScanOpr_Stage_3_Get_Information_From_Server",
      "stage RefreshScanOpr_Stage_4_Load_Modules",
      "stage RefreshScanOpr_Stage_5_Finalize",
      "telemetry FITResumeSending",
  };
  std::vector<std::string> calls = AtEnd({"stage Refresh", "start", "telemetry FIT", "end"});
  const std::vector<std::string> firstEnd = {"telemetry FITResumeSending", "end 0 running 2"};
  auto expected = rescan;
  expected.insert(expected.begin() + 2, firstEnd.begin(), firstEnd.end());
  expected.push_back("end 1 running 1");
  expected.insert(expected.end(), rescan.begin(), rescan.end());
  expected.push_back("end 1 running 0");
  EXPECT_THAT(calls, ElementsAreArray(expected));
  EXPECT_TRUE(manager->PrepareExit(false));
}

// One scan for all who asked meanwhile. Its pause of the monitor waits, too: the update's end would
// start the monitor in the middle of the scan.
TEST_F(Scanning, ARescanFollowsTheUpdateThatRuns) {
  mac::NSUserDefaults::standardUserDefaults().setString("DashHistOn", "on");
  manager->Init("Eng", nullptr);
  AtEnd({});
  modules.sendResult = 2;  // no dashboard, so no answer is waited for
  {
    std::lock_guard update(manager->state.updateGate);
    manager->Refresh();
    manager->Refresh();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_FALSE(manager->CheckOperationInprogress()) << "nobody waits for the update";
    EXPECT_TRUE(modules.Calls("start").empty());
    modules.Note("update ended");
  }
  while (modules.Calls("end 1").empty()) std::this_thread::yield();
  const std::string dashboard = "SendP2FMessage {76EDAF71-4B68-4E5E-8021-3B196FD1E6B5}";
  EXPECT_THAT(
      AtEnd({"update", dashboard.c_str(), "ScanDevices 0", "end 1"}),
      ElementsAre("update ended", dashboard + " {\"HOME_CMD_TYPE\":12,\"PERF_MON_ENABLE\":false}\n",
                  "ScanDevices 0", dashboard + " {\"HOME_CMD_TYPE\":12,\"PERF_MON_ENABLE\":true}\n",
                  "end 1 running 0"));
}

// However many updates somebody has asked for, the user waits for one.
TEST_F(Scanning, ARescanComesBeforeLaterUpdates) {
  manager->Init("Eng", nullptr);
  AtEnd({});
  onUpdate = [&](const std::string& run) {
    modules.Note(run.c_str());
    if (run == "application") manager->Refresh();
  };
  manager->UpdateTalveron();
  manager->UpdateRIRA(3);
  while (modules.Calls("portable").empty()) std::this_thread::yield();
  EXPECT_THAT(AtEnd({"application", "ScanDevices 0", "portable"}),
              ElementsAre("application", "ScanDevices 0", "portable 3"));
  onUpdate = [](const std::string&) {};
}

TEST_F(Scanning, EndsInOrderWhateverAStepThrows) {
  server.throws = true;
  manager->Init("Eng", nullptr);
  AtEnd({});
  manager->Refresh();
  EXPECT_THAT(
      AtEnd({"telemetry FIT", "end"}),
      ElementsAre("telemetry FITResumeSending", "end 0 running 0", "telemetry FITPauseSending",
                  "telemetry FITResumeSending", "end 1 running 0"));
  EXPECT_TRUE(manager->state.updateGate.try_lock());
}

TEST_F(Scanning, WithoutItsNeighboursTheStartFailsForGood) {
  static int failures;
  for (const bool withModules : {false, true}) {
    const Owned<UIMgr> lonely(new UIMgr);
    lonely->RegisterDisplayInitFailErrorCbFunc([] { ++failures; });
    madeModules = withModules ? &modules : nullptr;
    loadedVersions = nullptr;
    failures = 0;
    lonely->Init("Eng", nullptr);
    lonely->scans.End();
    EXPECT_EQ(failures, 1);
    EXPECT_TRUE(lonely->CheckOperationInprogress()) << "nobody asks for a rescan";
    lonely->Refresh();
    lonely->scans.End();
    EXPECT_TRUE(lonely->PrepareExit(false));
  }
}
