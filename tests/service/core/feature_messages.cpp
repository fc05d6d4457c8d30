// What features push: results, requests to the service, and commands for each other.

#include <future>

#include "Dev/App/TalveronSVC/callbacks.h"
#include "Dev/Foun/ProductData/features.h"
#include "tests/service/core/running_service.h"

using testing::_;
using testing::DoAll;
using testing::InSequence;
using testing::Return;
using testing::SetArgReferee;
using testing::StrEq;

namespace {

constexpr const char* kOptimisation = product::FeatureId("PO");

void Push(const std::string& featureId, const std::string& message) {
  UIMgrCallbackHelper::f2pCallbackFunc(featureId.c_str(), message.c_str(), true);
}

// For the service itself.
void Request(const std::string& members, const std::string& to = product::kServiceFeature) {
  Push(product::kServiceFeature, "{\"to\":\"" + to + "\"," + members + "}");
}

// Drive acceleration with a newer module.
FeatureMap Offer(const char* installed = "1.0") {
  UIM_FuncInfo module;
  module.info.name = "VARDEN";
  module.info.loVersion = installed;
  module.info.seVersion = "1.1";
  return {{20, module}};
}

}  // namespace

TEST(FeatureMessages, RequestsToTheServiceAreCarriedOut) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  MockUIManager& uiManager = running.uiManager;
  EXPECT_CALL(uiManager, OnPerfMonStopped);
  EXPECT_CALL(uiManager, OnPerfMonStarted);
  EXPECT_CALL(uiManager.listener, SMARTComplete);
  EXPECT_CALL(uiManager, AddDeviceSeq("A"));
  EXPECT_CALL(uiManager, RemoveDeviceSeq("A"));
  EXPECT_CALL(uiManager, SetStageUpdateStatus("Stage_1", "Opr"));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kOptimisation), StrEq("{\"PO_CMD_TYPE\":16}\n")));

  for (const char* members :
       {R"("cmd":"PerfMonStopped")", R"("cmd":"PerfMonStarted")", R"("cmd":"updateSmartFile")",
        R"("cmd":"AddDeviceSeq","sn":"A")", R"("cmd":"RemoveDeviceSeq","sn":"A")",
        R"("cmd":"OprStageProgress","oprName":"Opr","oprStage":"Stage_1")", R"("cmd":"unknown")",
        R"("cmd":{})"}) {
    Request(members);
  }
  Request(R"("param":{"PO_CMD_TYPE":16})", kOptimisation);
  Request(R"("cmd":"unknown","param":{"PO_CMD_TYPE":16})", kOptimisation);
  for (const char* odd : {"", "{", "[]", "7"}) Push(product::kServiceFeature, odd);

  const std::pair<const char*, const char*> results[] = {
      {"sendBasicDiskInfoToUI", "getBasicDiskInfoRespOfAllDevices"},
      {"getGamerModeResult", "getGamerModeResult"},
      {"getBackupCancelResult", "getBackupCancelResult"},
  };
  for (const auto& [request, event] : results) {
    Request("\"cmd\":\"" + std::string(request) + R"(","result":"{}","replyTo":"TalUI")");
    EXPECT_EQ(ui.NextEvent(), Parsed(R"({"from":"SVC","to":"all","cmd":")" + std::string(event) +
                                     R"(","result":"{}"})"));
  }
}

TEST(FeatureMessages, DueBackupsAreToldUnlessTheUserIsBusy) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  running.Register();
  for (int i = 0; i < 2; ++i) ui.Next();
  std::vector<AdditionalFeatureForOneDrive> drives(2);
  drives[0].sn = L"A";
  drives[1].sn = L"system";
  drives[1].isOsDisk = true;
  ON_CALL(running.uiManager, GetAdditionalFeatureList).WillByDefault(SetArgReferee<0>(drives));
  EXPECT_CALL(running.uiManager, CheckOperationInprogress)
      .WillOnce(Return(true))
      .WillRepeatedly(Return(false));
  const char* const kDue = R"("cmd":"autoBackupDue","result":["gone","A","system"])";
  const Json::Value event = Parsed(
      R"({"from":"SVC","to":"all","cmd":"autoBackupDue","result":[{"serialNo":"A","mode":255}]})");

  for (int i = 0; i < 2; ++i) Request(kDue);
  EXPECT_EQ(ui.NextEvent(), event);

  // With a reminder it is not told again, until its backup has been made.
  running.service.GetAutoBackups().StartBackupReminderTimer("A", "TalUI");
  Request(kDue);
  Request(R"("cmd":"resetAutoBackupStatus","result":"A")");
  Request(kDue);
  EXPECT_EQ(ui.NextEvent(), event);
  running.Ask(R"("cmd":"startWMI")");
  EXPECT_EQ(ui.NextEvent()["cmd"], "startWMI_Resp");
}

// A download can only be cancelled when the messages go on meanwhile. And files that are done with
// don't wait behind the next download, whose files would go with them.
TEST(FeatureMessages, LongRequestsFollowEachOtherElsewhere) {
  RunningService running;
  ASSERT_TRUE(running.service.Start());
  MockUIManager& uiManager = running.uiManager;
  std::promise<void> deleted, done;
  {
    InSequence inOrder;
    EXPECT_CALL(uiManager,
                OnRequest_SAreaDownload(4, "psid", true, false, "dir", "zip", "hash", "key"))
        .WillOnce([&](auto&&...) { deleted.get_future().wait(); });
    EXPECT_CALL(uiManager, OnRequest_SAreaDownload(5, "", false, false, "", "", "", ""))
        .WillOnce([&](auto&&...) { done.set_value(); });
  }
  EXPECT_CALL(uiManager, DeleteSAreaFiles("dir")).WillOnce([&] { deleted.set_value(); });

  Request(R"("cmd":"RequestToDownload_SArea","PR_DISK_INDEX":260,"PR_PSID":"psid",
             "PR_DISK_REFORMAT":true,"PR_DIR_PATH":"dir","PR_ZIP_PATH":"zip","PR_HASH":"hash",
             "PR_KEY":"key")");
  Request(R"("cmd":"RequestToDownload_SArea","PR_DISK_INDEX":5)");
  Request(R"("cmd":"deleteSAreaFiles","DIR_PATH":"dir")");
  done.get_future().wait();
}

// Whoever is subscribed all the time hears everything in order, while others come and go.
TEST(FeatureMessages, NoResultIsLostOrMisled) {
  constexpr int kFeatures = 10, kResults = 100, kChanges = 10'000;
  RunningService running;
  ASSERT_TRUE(running.service.Start());
  InterfacePort steady("TalUI"), fickle("TalCLI-1");
  F2PMsgCallbackList& subscriptions = running.service.GetF2pMsgSubscribers();
  for (int i = 0; i < kFeatures; ++i) subscriptions.Add("TalUI", std::to_string(i));

  std::vector<std::thread> threads;
  for (int i = 0; i < kFeatures; ++i) {
    threads.emplace_back([feature = std::to_string(i)] {
      for (int n = 0; n < kResults; ++n) Push(feature, std::to_string(n));
    });
  }
  for (int i = 0; i < kChanges; ++i) {
    subscriptions.Add("TalCLI-1", "0");
    subscriptions.Remove("TalCLI-1");
  }
  for (std::thread& thread : threads) thread.join();

  std::map<std::string, int> heard;
  for (int i = 0; i < kFeatures * kResults; ++i) {
    const Json::Value event = steady.NextEvent();
    ASSERT_EQ(event["to"], "TalUI");
    const std::string feature = event["param"]["GUID"].asString();
    ASSERT_EQ(event["param"]["msg"], std::to_string(heard[feature]++)) << feature;
  }
  Push("0", "the last one");
  EXPECT_EQ(steady.NextEvent()["param"]["msg"], "the last one");
  for (std::string text; (text = fickle.Next(std::chrono::milliseconds(0))) != "nothing";) {
    EXPECT_EQ(Parsed(text)["to"], "TalCLI-1");
    EXPECT_EQ(Parsed(text)["param"]["GUID"], "0");
  }
}

TEST(DriveAcceleration, IsSwitchedOffBeforeItsModuleIsReplaced) {
  RunningService running;
  InterfacePort ui("TalUI");
  ASSERT_TRUE(running.service.Start());
  running.Register();
  for (int i = 0; i < 2; ++i) ui.Next();
  MockUIManager& uiManager = running.uiManager;
  MockNotifyUIM& module = uiManager.listener;
  ON_CALL(uiManager, GetFeatureList).WillByDefault(SetArgReferee<0>(Offer()));
  ON_CALL(module, GetVardenStatus).WillByDefault(Return(VardenStatusInfo{4, "SN", 0}));
  EXPECT_CALL(module, DownloadVardenUpdate(StrEq("SN"), StrEq(L"VARDEN"), true))
      .WillOnce(Return(false))
      .WillOnce([](auto...) -> bool { throw std::runtime_error("odd answer"); })
      .WillRepeatedly(Return(true));
  std::promise<void> asked;
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kOptimisation), StrEq("{\"PO_CMD_TYPE\":11}\n")))
      .WillOnce(Return(2))
      .WillOnce([&](auto...) {
        asked.set_value();
        return 1;
      });
  EXPECT_CALL(module, ForceDeleteVardenUpdate).Times(5);
  const auto result = [&](int result, int error) {
    const Json::Value event = ui.NextEvent();
    EXPECT_EQ(event["cmd"], "doUpdate_VARDEN_Result");
    EXPECT_EQ(event["result"], result);
    EXPECT_EQ(event["error"], error);
  };

  // There is nothing to download, or nothing that can be read, then nobody to switch it off.
  for (const int error : {1, 0, 0}) {
    running.Ask(R"("cmd":"doUpdate_VARDEN")");
    EXPECT_EQ(ui.NextEvent()["cmd"], "doUpdate_VARDEN_Resp");
    result(2, error);
  }
  for (int i = 0; i < 2; ++i) {  // once for both
    running.Ask(R"("cmd":"doUpdate_VARDEN")");
    EXPECT_EQ(ui.NextEvent()["cmd"], "doUpdate_VARDEN_Resp");
  }
  asked.get_future().wait();

  // Installed, not installed, and answers that don't say that it is off: then the download goes.
  EXPECT_CALL(module, ReplaceVardenUpdate).WillOnce(Return(true)).WillOnce(Return(false));
  EXPECT_CALL(module, WriteVARDENT3Data("SN", "1.0", 0));
  EXPECT_CALL(module, WriteVARDENT3Data("SN", "1.0", 3));
  const struct {
    const char* answer;
    int result, error;
  } cases[] = {
      {R"({\"RESP_TYPE\":6,\"VARDEN_RES_INFO\":{\"VARDEN_RES_VAL\":3}})", 1, 2},
      {R"({\"RESP_TYPE\":6,\"VARDEN_RES_INFO\":{\"VARDEN_RES_VAL\":3}})", 1, 3},
      {R"({\"RESP_TYPE\":6,\"VARDEN_RES_INFO\":{\"VARDEN_RES_VAL\":1}})", 2, 0},
      {R"({\"RESP_TYPE\":5,\"VARDEN_RES_INFO\":{\"VARDEN_RES_VAL\":3}})", 2, 0},
      {"no JSON", 2, 0},
      {"[6]", 2, 0},
  };
  for (const auto& each : cases) {
    Request(R"("cmd":"vardenUpdateDisableResp","resp":")" + std::string(each.answer) + '"',
            kOptimisation);
    result(each.result, each.error);
  }
}

// It may take an hour. Who looks for a newer module meanwhile would discard the download.
TEST(DriveAcceleration, NobodyWaitsForItsUpdate) {
  RunningService running;
  ASSERT_TRUE(running.service.Start());
  MockUIManager& uiManager = running.uiManager;
  std::promise<void> reset, checked, served;
  ON_CALL(uiManager, GetFeatureList).WillByDefault(SetArgReferee<0>(Offer()));
  EXPECT_CALL(uiManager.listener, DownloadVardenUpdate(_, _, false)).Times(0);
  EXPECT_CALL(uiManager.listener, DownloadVardenUpdate(_, _, true)).WillOnce([&](auto...) {
    served.get_future().wait();
    return false;
  });
  EXPECT_CALL(uiManager, OnRequest_SAreaDownload).WillOnce([&](auto&&...) { reset.set_value(); });
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kOptimisation), StrEq("{\"PO_CMD_TYPE\":17}\n")))
      .WillOnce([&](auto...) {
        checked.set_value();
        return 1;
      });
  running.service.VardenUpdate();
  Request(R"("cmd":"checkAndUpdateVarden","sn":"SN")", kOptimisation);
  Request(R"("cmd":"RequestToDownload_SArea","PR_DISK_INDEX":5)");
  checked.get_future().wait();
  reset.get_future().wait();
  served.set_value();
}

TEST(DriveAcceleration, TheOptimisationGoesOnAfterEachCheck) {
  RunningService running;
  ASSERT_TRUE(running.service.Start());
  MockUIManager& uiManager = running.uiManager;
  std::promise<void> checked[5];
  auto next = checked;
  EXPECT_CALL(uiManager, GetFeatureList)
      .WillOnce(Return())
      .WillOnce(SetArgReferee<0>(Offer("1.2")))  // newer than what the server lists
      .WillRepeatedly(SetArgReferee<0>(Offer()));
  EXPECT_CALL(uiManager.listener, GetVardenStatus)
      .WillOnce(Return(VardenStatusInfo{4, "SN", 0, true}))  // its module must stay
      .WillRepeatedly(Return(VardenStatusInfo{2, "", 0}));
  EXPECT_CALL(uiManager.listener, DownloadVardenUpdate(StrEq("SN"), StrEq(L"VARDEN"), false))
      .WillOnce(Return(true))
      .WillOnce([](auto...) -> bool { throw std::runtime_error("no server"); });
  EXPECT_CALL(uiManager.listener, ReplaceVardenUpdate(false)).WillOnce(Return(true));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kOptimisation), StrEq("{\"PO_CMD_TYPE\":17}\n")))
      .Times(5)
      .WillRepeatedly([&](auto...) {
        (next++)->set_value();
        return 1;
      });
  for (auto& each : checked) {
    Request(R"("cmd":"checkAndUpdateVarden","sn":"SN")", kOptimisation);
    each.get_future().wait();
  }
}
