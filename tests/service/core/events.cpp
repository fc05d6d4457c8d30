// What the UI manager and the device watchers report, as others hear of it.

#include "Dev/Foun/texts.h"
#include "tests/service/core/running_service.h"

using testing::_;
using testing::HasSubstr;
using testing::Return;
using testing::SaveArg;
using testing::StrEq;

namespace {

constexpr char kPortableDrives[] = "{3E0CE986-B0CD-4455-873A-DCF50CA7D99D}";

// With the callbacks that the service registers.
struct Reports : RunningService {
  Reports() {
    ON_CALL(uiManager, RegisterNotifyViewCallbackFunc).WillByDefault(SaveArg<0>(&notify));
    ON_CALL(uiManager, RegNotiBlkStartCbFunc).WillByDefault(SaveArg<0>(&started));
    ON_CALL(uiManager, RegNotiBlkCompCbFunc).WillByDefault(SaveArg<0>(&completed));
    ON_CALL(uiManager, RegisterTalveronUpdateCbFunc).WillByDefault(SaveArg<0>(&application));
    ON_CALL(uiManager, RegisterFeatureUpdateCbFunc).WillByDefault(SaveArg<0>(&feature));
    ON_CALL(uiManager, RegisterFirmwareUpdateCbFunc).WillByDefault(SaveArg<0>(&firmware));
    ON_CALL(uiManager, RegisterOprStageProgressCbFunc).WillByDefault(SaveArg<0>(&stage));
    EXPECT_TRUE(service.Start());
  }

  NotifyViewCallback notify;
  BlockingOperationCallback started, completed;
  TalveronUpdateCallback application;
  FeatureUpdateCallback feature;
  FirmwareUpdateCallback firmware;
  StageProgressCallback stage;
};

auto Arrival(const std::string& device) {
  return StrEq("{\"CMD_TYPE\":11,\"devpath\":\"" + device + "\"}\n");
}

}  // namespace

TEST(Events, TellAllUserInterfacesWhatHappens) {
  Reports reports;
  InterfacePort ui("TalUI");
  reports.Register();
  for (int i = 0; i < 2; ++i) ui.Next();
  std::list<unsigned> disks = {2, 0};
  EXPECT_CALL(reports.uiManager, SetBlockingOperation(true));
  EXPECT_CALL(reports.uiManager, SetBlockingOperation(false)).Times(2);
  EXPECT_CALL(reports.uiManager, SetStageUpdateStatus("Stage_1", "Opr"));

  reports.started(0);
  reports.completed(0);  // nobody is told
  reports.completed(1);
  reports.stage("Opr", "Stage_1");
  for (unsigned status : {1, 10, 0}) reports.application(status);
  for (bool done : {true, false}) reports.feature(done, "PO");
  reports.firmware(disks);
  EXPECT_TRUE(disks.empty());

  for (const std::string event : {
           R"("to":"all","cmd":"status","param":{"status":"blockingOpStarted","featID":0})",
           R"("to":"all","cmd":"status","param":{"status":"blockingOpCompleted","featID":1})",
           R"("to":"all","cmd":"OprStageProgress","param":{"oprName":"Opr","oprStage":"Stage_1"})",
           R"("to":"talUI","cmd":"doUpdate_App_Result","result":1)",
           R"("to":"talUI","cmd":"doUpdate_App_Result","result":3)",
           R"("to":"talUI","cmd":"doUpdate_App_Result","result":2)",
           R"("to":"talUI","cmd":"doUpdate_Feat_Result","result":1)",
           R"("to":"talUI","cmd":"doUpdate_Feat_Result","result":2)",
           R"("to":"talUI","cmd":"doUpdate_FW_Result","result":[2,0])",
       }) {
    EXPECT_EQ(ui.NextEvent(), Parsed(R"({"from":"SVC",)" + event + "}"));
  }
}

TEST(Events, SystemNoticesStayUntilTheNextGoodList) {
  Reports reports;
  EXPECT_EQ(reports.service.GetSysNotice(), Json::Value());
  reports.notify(kSystemNotices, R"({"SYS_NOTICE":[{"ITEM":"a"},{"ITEM":"b"}]})");
  for (const char* bad : {"no JSON", "[]", "7"}) reports.notify(kSystemNotices, bad);
  reports.notify(eUIM_NOTICE(2), R"({"SYS_NOTICE":[]})");
  EXPECT_EQ(reports.service.GetSysNotice(), Parsed(R"([{"ITEM":"a"},{"ITEM":"b"}])"));
  reports.notify(kSystemNotices, "{}");
  EXPECT_EQ(reports.service.GetSysNotice(), Json::Value());
}

TEST(Devices, AreAnnouncedAtOnceOrWhenTheOperationHasEnded) {
  Reports reports;
  MockUIManager& uiManager = reports.uiManager;
  EXPECT_CALL(uiManager, SendP2FMessage).Times(0);

  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival("disk_num:4")));
  reports.service.DeviceArrived(L"disk_num:4");

  // A revert waits for its drive.
  ON_CALL(uiManager, CheckOperationInprogress).WillByDefault(Return(true));
  EXPECT_CALL(uiManager, CheckPSIDRevertInprogress)
      .WillOnce(Return(true))
      .WillRepeatedly(Return(false));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival("disk_num:5")));
  reports.service.DeviceArrived(L"disk_num:5");

  for (const wchar_t* device : {L"a", L"b", L"c", L"d"}) reports.service.DeviceArrived(device);
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kPortableDrives),
                                        StrEq("{\"CMD_TYPE\":12,\"devpath\":\"a\"}\n")))
      .Times(2);  // at once, and again: a scan may have listed the drive before it left
  reports.service.DeviceLeft(L"a");
  EXPECT_CALL(uiManager, PingDevice(testing::An<const std::string&>()))
      .WillOnce(Return(false))
      .WillRepeatedly(Return(true));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival("c")));
  EXPECT_CALL(uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival("d")));
  reports.completed(1);
  reports.completed(1);
}

// The operation ends right after the service has asked whether one runs.
TEST(Devices, NoneIsForgottenWhenTheOperationEndsMeanwhile) {
  Reports reports;
  EXPECT_CALL(reports.uiManager, CheckOperationInprogress)
      .WillOnce([&] {
        reports.completed(1);
        return true;
      })
      .WillRepeatedly(Return(false));
  EXPECT_CALL(reports.uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival("a")));
  reports.service.DeviceArrived(L"a");
}

TEST(Devices, OnThunderboltAreKnownByTheirText) {
  for (const auto& [text, is] : {std::pair(L"product_name:VEN_NVMe&Prod_Orvenda_Portable", true),
                                 {L"prod_orvenda_portable,ven_nvme", true},
                                 {L"prod_orvenda_portable", false}}) {
    EXPECT_EQ(TalSVC::IsThunderboltCandidate(text), is);
  }
  Reports reports;
  const std::string text = "disk_num:4,product_name:ven_nvme&prod_orvenda_portable";
  EXPECT_CALL(reports.uiManager, SendP2FMessage(StrEq(kPortableDrives), Arrival(text)));
  reports.service.DeviceArrived(tp_strutils::UTF8ToWide(text).c_str());
}
