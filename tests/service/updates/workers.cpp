// What goes wrong costs as little as possible, and each request has one result.

#include <fstream>
#include <future>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "tests/service/updates/workshop.h"

using testing::ElementsAre;
using Host = OSAL::SystemUtilsImplMac;

// Runs the updates of the application, the modules and the drives in a Workshop, whose server is a
// set of functions that a test can exchange. A test puts a failure, an exception or a cancel in
// place of a step, starts the update and reads its one result from heard.Result(). What the server
// was told comes from Reports(), which empties its list, so a check sees only what has come since
// the last one. Where several faults are tried in turn, the old step is usually put back first, so
// that they do not mix.
TEST(Application, ProgressFollowsTheFile) {
  Workshop at;
  control::SetClockSpeed(20);
  Fault({"url", "length=1000"});
  const auto folder =
      Host::MakeNativePath(Host::GetCommonAppStorageDir() + L"/Orvenda/Orvenda Talveron/Site Link");
  std::promise<void> seen;
  std::once_flag once;
  // Later stages come here too, and a promise throws when it is set twice.
  at.heard.onStage = [&](const std::string&) { std::call_once(once, [&] { seen.set_value(); }); };
  at.server.fetch = [&] {
    ghc::filesystem::create_directories(folder);
    // 70 of the 1000 bytes announced make the 7 percent of the first stage. The download then
    // waits until a stage has been heard, or it could be over before its progress is told.
    std::ofstream(folder / u8"T\u00E4lveron.zip") << std::string(70, 'x');
    seen.get_future().wait();
    return true;
  };
  at.manager->UpdateTalveron();
  EXPECT_EQ(at.heard.Result(), "1");
  const auto stages = at.heard.Stages();
  ASSERT_GE(stages.size(), 3u);
  EXPECT_EQ(stages[0], "1_Download_Installer 7");
  EXPECT_EQ(stages[stages.size() - 2], "2_Confirming_Download 99");
  EXPECT_EQ(stages.back(), "3_Executing_Installer 100");
}

TEST(Application, FailureIsTheResult) {
  Workshop at;
  const auto update = [&] {
    at.manager->UpdateTalveron();
    return at.heard.Result();
  };
  for (const auto step : {&UpdateServer::ask, &UpdateServer::fetch, &UpdateServer::install}) {
    for (const auto failure : {Fail, Throw}) {
      const auto before = std::exchange(at.server.*step, failure);
      EXPECT_EQ(update(), "8");
      at.server.*step = before;
    }
  }
  at.manager->state.verMgr.Set(nullptr);
  EXPECT_EQ(update(), "8");
}

// It may have waited for an hour by then, and its user have left.
TEST(Application, IsNotInstalledOnceItIsCancelled) {
  Workshop at;
  int opened = 0;
  at.server.install = [&] { return ++opened != 0; };
  const auto update = [&] {
    at.manager->UpdateTalveron();
    return at.heard.Result();
  };
  // Returns true, so the step itself succeeds and the cancel alone keeps the installer from being
  // opened.
  const auto cancel = [&] {
    at.manager->StopFilefetcherIfRunning();
    return true;
  };
  const auto leave = [&] {
    at.manager->state.psidRevertState = PsidRevert::kDownloading;
    at.manager->OnUILeft();
    return true;
  };
  for (const auto step : {&UpdateServer::ask, &UpdateServer::fetch}) {
    for (const std::function<bool()>& stop : {std::function<bool()>(cancel), {leave}}) {
      const auto before = std::exchange(at.server.*step, stop);
      EXPECT_EQ(update(), "8");
      at.server.*step = before;
    }
  }
  EXPECT_EQ(opened, 0);
  // A new request after the cancel takes it back, so the update runs to its end.
  at.server.ask = [&] {
    cancel();
    at.manager->UpdateTalveron();
    return true;
  };
  EXPECT_EQ(update(), "1") << "it is wanted again";
}

// The server may take ten seconds to say how large the installer is, and its download less.
TEST(Application, CanBeCancelledUntilItsProgressIsTold) {
  Workshop at;
  Fault({"url", "length=1000"});
  const auto folder =
      Host::MakeNativePath(Host::GetCommonAppStorageDir() + L"/Orvenda/Orvenda Talveron/Site Link");
  ghc::filesystem::create_directories(folder);
  std::ofstream(folder / u8"T\u00E4lveron.zip") << "x";
  std::promise<void> asked;
  // Holds the report of stage 1 until talveronUpdateStatus is zero and cancels just then, when the
  // download may be over but its report is not. The promise can be set only once, so stage 1 has
  // to be told a single time.
  at.heard.onStage = [&](const std::string& stage) {
    if (stage[0] != '1') return;
    asked.set_value();
    while (at.manager->state.talveronUpdateStatus) std::this_thread::yield();
    at.manager->StopFilefetcherIfRunning();
  };
  at.server.fetch = [&] {
    asked.get_future().wait();
    return true;
  };
  at.manager->UpdateTalveron();
  EXPECT_EQ(at.heard.Result(), "8");
}

TEST(Module, IsLoadedAgainWhateverHappens) {
  Workshop at;
  at.Add({{"DIS", "2.0"}});
  // The details come from the server: 4 after a failed download makes 2 * 100 + 4 = 204, and 23
  // after a failed exchange makes 223. A failed question and a step that throws leave no report.
  const struct {
    std::function<bool()> UpdateServer::*step;
    bool (*failure)();
    std::vector<int> reports;
  } cases[] = {
      {&UpdateServer::ask, Fail, {}},        {&UpdateServer::ask, Throw, {}},
      {&UpdateServer::fetch, Fail, {204}},   {&UpdateServer::fetch, Throw, {}},
      {&UpdateServer::install, Fail, {223}}, {&UpdateServer::install, Throw, {}},
  };
  for (const auto& [step, failure, reports] : cases) {
    const auto before = std::exchange(at.server.*step, failure);
    at.manager->UpdateFeature("DIS");
    EXPECT_EQ(at.heard.Result(), "DIS failed");
    at.server.*step = before;
    EXPECT_EQ(at.Reports(), reports);
    // Must hold after each case. Only the two faults in install come after the unloading, hence
    // the 2 at the end; until then the old module stays in place.
    EXPECT_EQ(at.modules.Calls("UnloadModule").size(), at.modules.Calls("LoadModule").size());
  }
  EXPECT_EQ(at.modules.Calls("UnloadModule").size(), 2u) << "it stays until there is a new one";
  EXPECT_TRUE(at.manager->state.features[6].info.updateAvail);
  at.manager->UpdateFeature("PB");
  EXPECT_EQ(at.heard.Result(), "PB failed");
  EXPECT_THAT(at.Reports(), ElementsAre(254));
}

TEST(Module, AccelerationThatIsInUseStaysAsItIs) {
  Workshop at;
  at.Add({{"VARDEN", "2.0"}});
  // With a serial the module is in use and its update fails; with an empty one the same offer goes
  // through.
  for (const std::string drive : {"S", ""}) {
    control::Run({"set", "varden", R"({"supported":true,"error":0,"serial":")" + drive + "\"}"});
    at.manager->UpdateFeature("VARDEN");
    EXPECT_EQ(at.heard.Result(), drive.empty() ? "VARDEN done" : "VARDEN failed");
  }
}

// The version manager has one detail code for all who download.
TEST(Module, ReportIsOfItsOwnUpdate) {
  Workshop at;
  at.Add({{"DIS", "2.0"}});
  // The server no longer sets the detail, so this 4 is left over from someone else. Success must
  // still report 0, hence 200. A failure for which the detail is 0 gets a code for its step: 59
  // for the exchange, 58 for the download.
  at.server.setsDetail = false;
  at.server.SetDetailErrorCode(4);
  at.manager->UpdateFeature("DIS");
  EXPECT_EQ(at.heard.Result(), "DIS done");
  EXPECT_THAT(at.Reports(), ElementsAre(200));

  for (const auto step : {&UpdateServer::install, &UpdateServer::fetch}) {
    at.manager->state.drives.clear();
    at.Add({{"DIS", "2.0"}});
    at.server.SetDetailErrorCode(0);
    at.server.*step = Fail;
    at.manager->UpdateFeature("DIS");
    EXPECT_EQ(at.heard.Result(), "DIS failed");
  }
  EXPECT_THAT(at.Reports(), ElementsAre(259, 258));
}

TEST(Module, IsExchangedWhileNobodyUsesIt) {
  Workshop at;
  control::SetClockSpeed(50);
  Host::SetRegistryAppDataValue<std::wstring>(L"", L"DashHistOn", L"on");
  at.modules.sendResult = 2;  // the dashboard has no monitor to stop
  at.server.install = [&] {
    at.modules.Note("install");
    return true;
  };
  const std::string tell = "SendP2FMessage " + std::string(product::FeatureId("HOME"));
  for (const std::string name : {"DIS", "HOME"}) {
    at.Add({{name, "2.0"}});
    at.Add({{name, "2.0"}});
    const size_t before = at.modules.Calls().size();
    at.manager->UpdateFeature(name);
    EXPECT_EQ(at.heard.Result(), name + " done");
    std::vector<std::string> calls = at.modules.Calls(), expected;
    calls.erase(calls.begin(), calls.begin() + static_cast<long>(before));
    expected = {"UnloadModule 6", "UnloadZOR", "install", "RefreshZOR",
                "LoadModule 6 " + name + "F"};
    if (name != "HOME") {  // which couldn't answer
      // The monitor is stopped between UnloadModule and UnloadZOR, and started once the new module
      // is loaded. That these messages fail must not stop the exchange. HOME gets none, being the
      // very module that is unloaded.
      expected.insert(expected.begin() + 1,
                      tell + " {\"HOME_CMD_TYPE\":12,\"PERF_MON_ENABLE\":false}\n");
      expected.push_back(tell + " {\"HOME_CMD_TYPE\":12,\"PERF_MON_ENABLE\":true}\n");
    }
    EXPECT_EQ(calls, expected);
    for (const auto& drive : at.manager->state.drives) {
      EXPECT_FALSE(drive.funcList[0].info.updateAvail);
      EXPECT_EQ(drive.funcList[0].info.loVersion, "2.0");
    }
  }
}

// Whatever is thrown, the others get theirs.
TEST(Firmware, ExceptionCostsOneDrive) {
  Workshop at;
  for (int i = 0; i < 3; ++i) at.Add({{"FWUP", ""}});
  at.server.fetch = Fail;
  // Throws at its second call and so hits the middle one of three drives. At other calls it
  // returns true as ask, to let the drive go on to its download, and false as fetch.
  const auto second = [](const char* word) {
    return [word, count = 0]() mutable {
      if (++count == 2) throw std::runtime_error(word);
      return std::string(word) == "ask";
    };
  };
  at.server.ask = second("ask");
  at.manager->UpdateFirmware({0, 1, 2});
  EXPECT_EQ(at.heard.Result(), "7 22 7");
  EXPECT_THAT(at.Reports(), ElementsAre(304, 304));

  at.server.ask = [] { return true; };
  at.server.fetch = second("fetch");
  at.manager->UpdateFirmware({0, 1, 2});
  EXPECT_EQ(at.heard.Result(), "7 7 7");
  // The drive whose download threw is reported with 50 + 7, and not with the 4 that the drive
  // before it has left at the server.
  EXPECT_THAT(at.Reports(), ElementsAre(304, 357, 304));

  at.server.fetch = [] { return true; };
  at.heard.onStage = [](const std::string& stage) {
    if (stage.rfind("2_", 0) == 0) throw std::runtime_error(stage);
  };
  at.manager->UpdateFirmware({0});
  EXPECT_EQ(at.heard.Result(), "5");
  EXPECT_THAT(at.Reports(), ElementsAre(355));
  at.manager->UpdateFirmware({});
  EXPECT_EQ(at.heard.Result(), "");
}

TEST(Firmware, IsWrittenOrTheMacIsSwitchedOff) {
  Workshop at;
  at.Add({{"FWUP", ""}});
  at.server.answer.packageKey = "key";
  UIMgr& manager = *at.manager;
  const auto update = [&](bool isPortable) {
    if (isPortable) {
      manager.UpdateRIRA(0);
    } else {
      manager.UpdateFirmware({0});
    }
    return at.heard.Result();
  };
  for (const bool isPortable : {false, true}) {
    bool refused = false;
    at.heard.onStage = [&](const std::string& stage) {
      if (stage.rfind("2_", 0) == 0) refused = !manager.AcceptPowerOff();
    };
    EXPECT_NE(update(isPortable), "7") << "it is no package";
    EXPECT_TRUE(refused);

    at.heard.onStage = nullptr;
    // Both lists are emptied, so the counts below belong to the next run alone.
    at.heard.Stages();
    at.Reports();
    // Now the power-off comes first: the update ends with 7 and gets no further than its first
    // stage.
    at.server.fetch = [&] { return manager.AcceptPowerOff(); };
    EXPECT_EQ(update(isPortable), "7");
    EXPECT_EQ(at.heard.Stages().size(), 1u);
    EXPECT_THAT(at.Reports(), ElementsAre(357));
    // The Mac stays on after all, which lets the next round begin.
    manager.OnPowerOffAnswered(false);
    at.server.fetch = [] { return true; };
  }
}

// As when the service's start has failed.
TEST(PortableDrive, HasNothingToUpdateWhereNoDrivesAreKnown) {
  Workshop at;
  at.manager->state.featModules.End();
  at.manager->UpdateRIRA(0);
  EXPECT_EQ(at.heard.Result(), "3");
}
