// What the server learns of the computer and its drives, and what a scan takes from its answer.

#include <gmock/gmock.h>

#include "Dev/Foun/json.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/notice_message.h"
#include "tests/service/uimgr/neighbours.h"

using testing::ElementsAre;

namespace {

using Texts = std::vector<std::string>;

class RecordingServer : public PlayedServer {
 public:
  std::vector<std::string> reported, pending, remembered;
  std::string system;
  bool unreachable = false;
  const std::string longText = std::string(1 << 16, 'x');

  void ClearSSDInfo() override { reported.clear(); }
  void AddSSDInfo(const char* model, uint64_t, const char* serial, const char* driver, const char*,
                  const char* revision, const char* vendor, const char* device, const char*,
                  const char* deviceRevision, uint32_t interface, const char* bridge,
                  const char* secureArea) override {
    reported.push_back(std::string(model) + "/" + serial + "/" + driver + "/" + revision + "/" +
                       vendor + "/" + device + "/" + deviceRevision + "/" +
                       std::to_string(interface) + "/" + bridge + "/" + secureArea);
  }
  void CheckFWUpdateT3File(std::string serial, std::string revision, unsigned powerOns) override {
    pending.push_back(serial + "/" + revision + "/" + std::to_string(powerOns));
  }
  void GetTalveronLanguage(std::string& out) override { out = "Kor"; }
  void SetSystemInfo(const char* os, const char* version, const char* architecture,
                     const char* chipset, const char* memory, const char* language,
                     const char* application, int kind) override {
    for (const char* text : {os, version, architecture, chipset, memory, language, application})
      system += text + std::string("/");
    system += std::to_string(kind);
  }
  void GetNetworkState(bool&, bool&, bool& certAuthErr, bool&) override {
    certAuthErr = unreachable;
  }
  int GetHttpStatusCode() override { return unreachable ? 0 : 201; }
  void SetAuthenticationInfo(const char* serial, const char* revision) override {
    remembered.push_back(std::string(serial) + "/" + revision);
  }

  void GetSSDSystemNoticeItemList(std::vector<Texts>& out) override {
    out = {{"a", "b"}, {"c"}, {"too long"}};
  }
  void GetSSDSystemNoticeStateList(std::vector<Texts>& out) override {
    out = {{"", "é"}, {""}, {""}};
  }
  void GetSSDSystemNoticeFeedbackList(std::vector<Texts>& out) override {
    out = {{"", ""}, {"é"}, {""}};
  }
  void GetSSDSystemNoticeLevelList(std::vector<std::vector<int>>& out) override {
    out = {{1, 2}, {3}, {6}};
  }
  void GetSSDSystemNoticeNotiBalloonAlaramList(std::vector<std::vector<bool>>& out) override {
    out = {{false, true}, {false}, {false}};
  }
  const char* GetSSDInfoModelName(unsigned char drive) override {
    return drive == 2 ? longText.c_str() : "";
  }
  const char* GetSSDInfoSerialNo(unsigned char drive) override { return drive ? "S1" : "S0"; }
  void GetSystemNoticeItemList(Texts& out) override { out = {"d", "too long"}; }
  void GetSystemNoticeStateList(Texts& out) override { out = {"", ""}; }
  void GetSystemNoticeFeedbackList(Texts& out) override { out = {"", longText}; }
  void GetSystemNoticeLevel(std::vector<int>& out) override { out = {4, 5}; }
  void GetSystemNoticeBalloonAlarm(std::vector<bool>& out) override { out = {true, true}; }
};

struct Server : testing::Test {
  Server() {
    at.manager->state.verMgr.Set(std::shared_ptr<IVM>(&server, [](IVM*) {}));
    at.modules.host.controller.driverInfo = {"f2a1", "", "02", "com.example.nvme", ""};
    at.modules.host.controller.systemType = 1;
  }

  RecordingServer server;
  Neighbourhood at;
};

PlayedDrive Drive(const std::string& serial, const std::string& revision, unsigned number) {
  PlayedDrive drive;
  drive.model = "M";
  drive.serial = serial;
  drive.revision = revision;
  drive.number = number;
  return drive;
}

int networkChanges = 0;

}  // namespace

TEST_F(Server, LearnsOfTheComputerAndEachDrive) {
  PlayedDrive gone = Drive("G", "1", 1), flash = Drive("F", "1100", 2), card = Drive("C", "N/A", 3),
              portable = Drive("P", "1", 4);
  gone.hasRecord = false;
  flash.flashDrive = true;
  flash.powerCycles = 7;
  card.card = true;
  portable.portable = true;
  portable.secureArea = 298;
  portable.bridge = "BB1";
  portable.interface = 5;
  at.modules.drives.drives = {Drive("A", "1", 0), gone, flash, card, portable};
  OS_INFO& system = at.modules.host.computer.os;
  system.name = "macOS Sonoma";
  system.version = "14.5.0";
  system.architecture = "64-Bit";
  at.modules.host.computer.motherboard.cpuVendor = "GenuineIntel";
  at.modules.host.computer.memory.physicalTotal = "6.000 GB";

  at.manager->featList.GetFeatureListViaT2();
  EXPECT_THAT(server.reported, ElementsAre("M/A/com.example.nvme/1/f2a1/0/02/0//",
                                           "M/F/com.example.nvme/UFDREV00/f2a1/2/02/0//",
                                           "M/C/com.example.nvme/NOTVALID/f2a1/3/02/0//",
                                           "M/P/com.example.nvme/1/f2a1/4/02/5/BB1/0000012a"));
  // Results of firmware updates are kept under what the drive itself says.
  EXPECT_THAT(server.pending, ElementsAre("A/1/0", "F/1100/7", "C/N/A/0", "P/1/0"));
  EXPECT_EQ(server.system, "macOS Sonoma/14.5.0/64-Bit/GenuineIntel/6.000 GB/KOR/8.3.0/1");
}

TEST_F(Server, ItsAnswerTellsOfTheNetworkAndOfNotices) {
  at.manager->RegisterNetworkStateCbFunc([] { ++networkChanges; });
  server.unreachable = true;
  at.manager->featList.GetFeatureListViaT2();
  EXPECT_TRUE(at.manager->IsCertAuthErr());
  EXPECT_EQ(at.manager->GetHttpStatusCode(), 0);
  EXPECT_EQ(networkChanges, 1);

  std::vector<SystemNoticeInfo> notices;
  at.manager->GetSysCompNotices(notices);
  std::string summary;
  for (const SystemNoticeInfo& notice : notices) {
    summary += tp_strutils::WideToUTF8(notice.item) + notice.serial + std::to_string(notice.level) +
               (notice.common ? "common" : "") + (notice.notificationAlarm ? "!" : "") + " ";
  }
  EXPECT_EQ(summary, "aS01 bS02! cS13 d4common! ");
}

TEST_F(Server, DrivesProveThatTheyAreGenuineOnce) {
  struct Proof : IAuthResult {
    void Release() override {}
    bool IsAuthenticated(unsigned disk) override { return disk == 1; }
    const char* GetAuthSerialNo(unsigned) override { return "new"; }
    const char* GetAuthFWRevision(unsigned) override { return "1"; }
  } proof;
  at.modules.drives.drives = {Drive("trusted", "1", 0), Drive("new", "1", 1),
                              Drive("proved", "1", 2), Drive("foreign", "1", 3)};
  server.drives["trusted"].authPolicy = 2;
  server.drives["new"].authPolicy = server.drives["proved"].authPolicy = 1;
  server.genuine = {"proved"};
  at.modules.proof = &proof;
  at.manager->featList.AuthenticateSSDsAndUpdateVM();
  EXPECT_THAT(at.modules.Calls("AuthenticateDrives"), ElementsAre("1"));
  EXPECT_THAT(server.remembered, ElementsAre("new/1"));
}

// The server is asked for a drive's firmware under another name than the drive has for it, and so
// are the tables that stand in for it.
TEST_F(Server, WithoutItTheMakersDrivesAreKnown) {
  server.unreachable = true;
  at.manager->featList.GetFeatureListViaT2();
  PlayedDrive flash = Drive("F", "1100", 2), foreign = Drive("X", "1100", 3);
  flash.model = "Orvenda UFD";
  flash.flashDrive = true;
  at.modules.drives.drives = {flash, foreign};
  server.genuine = {"F", "X"};
  at.manager->featList.GatherFeatureListFromVM();
  std::vector<AdditionalFeatureForOneDrive> drives;
  at.manager->GetAdditionalFeatureList(drives);
  EXPECT_TRUE(drives.at(0).isOrvendaGenuine);
  EXPECT_FALSE(drives.at(1).isOrvendaGenuine);
}

TEST(SystemNotices, GoToTheServiceAsOneMessage) {
  static std::vector<std::string> messages;
  Neighbourhood at;
  at.manager->RegisterNotifyViewCallbackFunc([](eUIM_NOTICE kind, const char* text) {
    EXPECT_EQ(kind, kSystemNotices);
    messages.push_back(text);
  });
  at.modules.drives.drives = {Drive("A", "1", 0)};
  at.manager->Dispatch();
  at.manager->featList.AddOSUnsupportHMBSysNotice(0);
  at.manager->featList.AddNVMeDriverSysNotice(0);
  at.manager->featList.AddNVMeDriverSysNotice(1);  // it has just left
  ASSERT_EQ(messages.size(), 3u);
  EXPECT_EQ(messages[0], "{\"SYS_NOTICE\":null}\n");
  const Json::Value last = ParseJson(messages[2]).value()["SYS_NOTICE"];
  ASSERT_EQ(last.size(), 2u);
  EXPECT_EQ(last[0]["ITEM"], "OS Version");
  EXPECT_EQ(last[1]["SERIAL"], "A");
  EXPECT_EQ(last[1]["LEVEL"], 1);
  EXPECT_EQ(last[1]["FEEDBACK"].size(), 21u);
}

TEST(SystemNotices, AreReadWithTheirFeedbackAsText) {
  UIMNotiMsgSysNotice message;
  EXPECT_TRUE(message.Parse(R"({"SYS_NOTICE":[{"ITEM":"é","LEVEL":-1,"FEEDBACK":"SC"}]})"));
  for (const char* bad : {"no JSON", "[]", R"({"SYS_NOTICE":{}})", R"({"SYS_NOTICE":[1]})",
                          R"({"SYS_NOTICE":[{"FEEDBACK":[83]}]})"})
    EXPECT_FALSE(message.Parse(bad)) << bad;
  ASSERT_EQ(message.notices().size(), 1u);
  EXPECT_EQ(message.notices()[0].item, L"é");
  EXPECT_EQ(message.notices()[0].level, 0u);
  EXPECT_THAT(message.notices()[0].feedback, ElementsAre('S', 'C'));
}
