#include <gmock/gmock.h>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "tests/service/uimgr/neighbours.h"
#include "tests/support/log_records.h"
#include "tests/support/machine.h"

using testing::ElementsAre;

TEST(Devices, AreThereUntilTheyAreDetached) {
  control::TestMachine machine;
  Macctl("attach sata2");
  const std::string disk = DiskOf("sata2");
  const Owned<ICPLManager> platform(CreateNew_CPL_Manager());
  Neighbourhood at;
  at.manager->SetHOSTOPS(platform.get());
  PlayedDrive drive;
  drive.number = std::stoi(disk.substr(4));
  at.modules.drives.drives = {drive};

  const auto ping = [&] {
    return std::pair(at.manager->PingDevice(0), at.manager->PingDevice(disk));
  };
  EXPECT_EQ(ping(), std::pair(true, true));
  EXPECT_FALSE(at.manager->PingDevice(1)) << "no such drive";
  Macctl("detach sata2");
  EXPECT_EQ(ping(), std::pair(false, false));
}

TEST(UIManager, AnswersBeforeItIsInitialised) {
  const Owned<UIMgr> manager(new UIMgr);
  EXPECT_FALSE(manager->PingDevice(0));
  EXPECT_FALSE(manager->PingDevice("disk1"));
  EXPECT_EQ(manager->GetHttpStatusCode(), 200);
  EXPECT_EQ(manager->GetServerAddress(), "");
  EXPECT_EQ(manager->GetFuncLinks(), "");
  EXPECT_EQ(manager->LoadFeature(6), 4u);
  bool available = true, alarm = true;
  std::string next, current;
  std::wstring notice;
  manager->GetTalveronUpdateInfo(available, next, notice, alarm, current);
  EXPECT_FALSE(available);
  manager->OnRequest_SAreaDownload(0, "", false, false, "", "", "", "");
}

TEST(UIManager, WritesTheServicesRecordsAtTheirLevels) {
  control::TestMachine machine;
  const auto manager = LoadObject<CreateUIManagerFunction>("uimgr", "CreateNew_UI_Manager");
  ASSERT_TRUE(manager);
  for (const int kind : {0, 1, 2, 3, 4, 5, 6, -1})
    manager->WriteUIMLOG(kind, L"TalSVC", std::to_wstring(kind).c_str(), 1, L"Start");
  EXPECT_THAT(LogRecords(),
              ElementsAre("5 TalSVC Start: 0", "4 TalSVC Start: 1", "3 TalSVC Start: 3",
                          "2 TalSVC Start: 4", "1 TalSVC Start: 5"));
}
