// The module of the drive acceleration is updated in steps, between which anything may happen.

#include <gmock/gmock.h>

#include <future>

#include "tests/service/uimgr/neighbours.h"
#include "tests/support/machine.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ModuleServer : public PlayedServer {
 public:
  bool SendU1AndGetV1(const U1_UpdateReqData& asked, V1_UpdateResData& answer,
                      const Waiting& waiting) override {
    limit = waiting.Left();
    request = asked.functionName + " " + asked.model + " " + asked.currentVersion + " " +
              asked.latestVersion + " " + asked.serialNumber;
    answer.available = available;
    answer.url = "https://server/module";
    return true;
  }
  int DownloadFeatureFromServer(const wchar_t*, const char*, const Waiting& waiting) override {
    EXPECT_LE(waiting.Left(), limit);
    return 1;
  }
  int ChangeFeatureFile(bool, bool discard) override {
    changes.push_back(discard ? "discarded" : "installed");
    return 1;
  }

  std::string request;
  Waiting::Milliseconds limit{};
  int available = 0;
  std::vector<std::string> changes;
};

struct Acceleration : testing::Test {
  Acceleration() {
    UIM_FuncInfo module;
    module.id = 30;
    module.info.name = "VARDEN";
    module.info.loVersion = "1.0";
    module.info.seVersion = "1.1";
    AdditionalFeatureForOneDrive drive;
    drive.sn = L"S";
    drive.mn = L"M";
    drive.funcList = {module};
    at.manager->state.drives = {{}, drive};
    at.manager->state.features = {{30, module}};
    Rescan(server);
  }
  void Rescan(ModuleServer& next) {
    at.manager->state.verMgr.Set(std::shared_ptr<IVM>(&next, [](IVM*) {}));
  }

  const control::TestMachine machine;
  ModuleServer server, next;
  Neighbourhood at;
  INotifyUIM& steps = *at.manager->GetUIMListener();
};

}  // namespace

TEST_F(Acceleration, WhatWasDownloadedIsInstalledAfterARescan) {
  EXPECT_FALSE(steps.ReplaceVardenUpdate()) << "nothing was downloaded";
  EXPECT_FALSE(steps.DownloadVardenUpdate("unknown", L"VARDEN"));
  EXPECT_EQ(server.request, "");
  server.available = 2;
  EXPECT_FALSE(steps.DownloadVardenUpdate("S", L"VARDEN"));
  server.available = 0;

  EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN"));
  EXPECT_EQ(server.request, "VARDEN M 1.0 1.1 S");
  Rescan(next);
  EXPECT_TRUE(steps.ReplaceVardenUpdate());
  FeatureMap features;
  at.manager->GetFeatureList(features);
  EXPECT_EQ(features[30].info.loVersion, "1.1") << "or the same update is fetched again";
  EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN"));
  EXPECT_TRUE(steps.ForceDeleteVardenUpdate());
  EXPECT_FALSE(steps.ForceDeleteVardenUpdate());
  EXPECT_THAT(server.changes, ElementsAre("installed"));
  EXPECT_THAT(next.changes, ElementsAre("discarded"));
}

// The version manager would install the module that it downloaded last.
TEST_F(Acceleration, AnotherModulesUpdateTakesThePlaceOfWhatNobodyHasOrdered) {
  const auto downloadBeforeAnother = [&](bool isOrdered) {
    EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN", isOrdered));
    std::promise<void> updated;
    onUpdate = [&](const std::string&) { updated.set_value(); };
    at.manager->UpdateFeature("DIS");
    updated.get_future().wait();
    const std::lock_guard itsEnd(at.manager->state.updateGate);
    server.request.clear();
  };
  downloadBeforeAnother(true);
  EXPECT_FALSE(steps.ForceDeleteVardenUpdate());
  downloadBeforeAnother(false);
  EXPECT_FALSE(steps.ReplaceVardenUpdate(false));
  EXPECT_THAT(server.changes, IsEmpty());
  EXPECT_EQ(server.request, "");

  downloadBeforeAnother(true);
  EXPECT_TRUE(steps.ReplaceVardenUpdate());
  EXPECT_THAT(server.changes, ElementsAre("installed"));
  EXPECT_EQ(server.request, "VARDEN M 1.0 1.1 S") << "fetched anew";

  downloadBeforeAnother(true);
  control::Run({"set", "varden", R"({"supported":true,"serial":"S","error":0})"});
  EXPECT_FALSE(steps.ReplaceVardenUpdate());
  EXPECT_EQ(server.request, "") << "it is on again";
}

// Whoever switches it on waits meanwhile, and so would each rescan.
TEST_F(Acceleration, AnUpdateThatNobodyHasOrderedHoldsUpNobody) {
  UpdateGate& gate = at.manager->state.updateGate;
  {
    const UpdateGate::Announced scan = gate.Announce();
    EXPECT_FALSE(steps.DownloadVardenUpdate("S", L"VARDEN", false));
  }
  EXPECT_EQ(server.request, "");
  EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN", false));
  EXPECT_LE(server.limit, std::chrono::seconds(10));
  {
    const UpdateGate::Announced scan = gate.Announce();
    EXPECT_FALSE(steps.ReplaceVardenUpdate(false));
  }
  EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN"));
  EXPECT_GT(server.limit, std::chrono::minutes(1));
}

TEST_F(Acceleration, IsNotReplacedWhileItIsInUse) {
  for (const char* error : {"0", "5"}) {  // one that nobody knows
    EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN"));
    control::Run(
        {"set", "varden", R"({"supported":true,"serial":"S","error":)" + std::string(error) + "}"});
    EXPECT_FALSE(steps.ReplaceVardenUpdate()) << error;
  }
  EXPECT_TRUE(steps.DownloadVardenUpdate("S", L"VARDEN"));
  control::Run({"set", "varden", R"({"supported":true,"serial":"","error":5})"});
  EXPECT_TRUE(steps.ReplaceVardenUpdate()) << "a broken module is mended";
  EXPECT_THAT(server.changes, ElementsAre("discarded", "discarded", "installed"));
}

TEST_F(Acceleration, ItsStateIsThatOfTheDrive) {
  const struct {
    const char* machine;
    int status;
    const char* serialNumber;
    unsigned detail;
  } cases[] = {
      {R"({"supported":true,"serial":"","error":0})", 2, "", 0},
      {R"({"supported":true,"serial":"S","error":0})", VardenStatusInfo::kActive, "S", 0},
      {R"({"supported":true,"serial":"S","error":17})", 7, "S", 17},
      {R"({"supported":true,"serial":"S","error":5})", 0, "", 5},
      {R"({"supported":false,"serial":"","error":0,"reason":9})", 1, "", 9},
      {R"({"supported":false,"serial":"S","error":0,"reason":9})", 11, "S", 9},
  };
  for (const auto& row : cases) {
    control::Run({"set", "varden", row.machine});
    const VardenStatusInfo status = steps.GetVardenStatus();
    EXPECT_EQ(status.status, row.status) << row.machine;
    EXPECT_EQ(status.serialNumber, row.serialNumber) << row.machine;
    EXPECT_EQ(status.detail, row.detail) << row.machine;
  }
}
