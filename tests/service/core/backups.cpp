// Automatic backups that are due: who hears of them, and when.

#include <atomic>
#include <fstream>
#include <thread>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "tests/service/core/running_service.h"

using namespace std::chrono_literals;
using testing::StrEq;

namespace {

// Talks to a running service as a user interface does, while a mocked UI manager supplies the
// drives and says whether an operation runs. Which backups are due stands in a file that the
// fixture writes. Tests put a drive off or cancel it, move the machine's clock and read the events
// that reach the port. The service calls the mock from its own threads, so records are kept under
// a mutex and the two other shared values are atomic.
constexpr char kDue[] = R"("cmd":"giveAutoBackupDueStatus")";

// With later false the user wants no more reminders of this drive.
std::string Remind(const std::string& drive, bool later = true) {
  return R"("cmd":"setBackupRemindOrCancelState","serialNo":")" + drive + R"(","isReminder":)" +
         (later ? "true" : "false");
}

// Drives A and B, whose backups are due, in modes 2 and 3. The user interface hears everything.
struct Backups : RunningService {
  Backups() {
    StartDesktopApplication();
    Have({{L"A", 2}, {L"B", 3}});
    const std::wstring folder = OSAL::SystemUtilsImplMac::GetCommonAppStorageDir();
    file = ghc::filesystem::path(folder) / "Orvenda/Orvenda Talveron/BR/BKPInfo";
    ghc::filesystem::create_directories(file.parent_path());
    // "broken" is no object and must not spoil the entries around it; "later" is not due, even
    // when a drive of that name is connected.
    Write(R"({"A":{"DETAILS":{"FREQUENCY":1,"IS_FREQUENCY_REACHED":true}},
              "B":{"DETAILS":{"FREQUENCY":2,"IS_FREQUENCY_REACHED":true}},
              "broken":7,
              "later":{"DETAILS":{"FREQUENCY":1,"IS_FREQUENCY_REACHED":false}}})");
    ON_CALL(uiManager, GetAdditionalFeatureList).WillByDefault([this](auto& drives) {
      std::lock_guard lock(mutex);
      drives = records;
    });
    ON_CALL(uiManager, CheckOperationInprogress).WillByDefault([this] {
      // Counted so that Pass can tell when a reminder has looked.
      ++looks;
      return busy.load();
    });
    // Last, so that the service finds the drives, the file and the mock's answers from its start.
    EXPECT_TRUE(service.Start());
  }

  struct Drive {
    std::wstring serialNumber;
    uint8_t mode = 2;
    bool isOsDisk = false;
  };
  void Have(const std::vector<Drive>& drives) {
    std::lock_guard lock(mutex);
    records.clear();
    for (const Drive& drive : drives) {
      AdditionalFeatureForOneDrive& record = records.emplace_back();
      record.sn = drive.serialNumber;
      record.riraMode = drive.mode;
      record.isOsDisk = drive.isOsDisk;
    }
  }
  // The stream closes at the end of the statement, so the text is in the file before the next
  // request.
  void Write(const std::string& text) { std::ofstream(file) << text; }

  // "result" of the answer, in its short form.
  std::string Due() {
    Ask(kDue);
    return Result("giveAutoBackupDue_Resp");
  }
  std::string Result(const std::string& command) {
    const Json::Value event = ui.NextEvent();
    EXPECT_EQ(event["cmd"], command);
    std::string drives;
    // Serial number, then mode: A in mode 2 and B in mode 3 give "A2B3".
    for (const Json::Value& drive : event["result"]) {
      drives += drive["serialNo"].asString() + std::to_string(drive["mode"].asInt());
    }
    return drives;
  }

  // Time passes, until a reminder that is due then has looked whether it may go out.
  void Pass(std::chrono::minutes time) {
    // Read before the clock moves, or a quick look would be missed and the wait would never end.
    // It also never ends if no reminder is due.
    const int before = looks;
    control::AdvanceClock(time);
    while (looks == before) std::this_thread::sleep_for(1ms);
  }

  std::atomic<int> looks = 0;
  std::atomic<bool> busy = false;
  std::mutex mutex;
  std::vector<AdditionalFeatureForOneDrive> records;
  ghc::filesystem::path file;
  InterfacePort ui{"TalUI"};
};

}  // namespace

TEST(Backups, ThoseOfConnectedDrivesAreDue) {
  Backups backups;
  EXPECT_EQ(backups.Due(), "A2B3");
  backups.Have({{L"A", 2, true}, {L"B", 1}, {L"later", 2}});
  // Asked twice, because an answer must not use up what is due. The mode is the drive's present
  // one, 1.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(backups.Due(), "B1") << "A is the system's disk";
  for (const char* text : {"", "[]", R"({"A":)"}) {
    backups.Write(text);
    EXPECT_EQ(backups.Due(), "") << text;
  }
}

TEST(Backups, TheUserMayHearOfADriveLater) {
  Backups backups;
  backups.Ask(Remind("A"));
  EXPECT_EQ(backups.Due(), "B3");
  // A second object on the same service knows nothing of the first one's reminders, so A is due
  // again.
  AutoBackups restarted(backups.service, [&] { return &backups.uiManager; });
  EXPECT_EQ(restarted.GetAutoBackupDueStatus().size(), 2u) << "no reminder outlives the service";
  // A's first reminder has 10 minutes left. The silence 29 minutes after the next request shows
  // that this request started A's half hour anew.
  control::AdvanceClock(20min);
  backups.Ask(R"("cmd":"setAutoBackupReminderOnNoticeClose","serialNoArr":["A","B"])");
  EXPECT_EQ(backups.Due(), "");

  // Half an hour after the last request, and not while an operation runs.
  control::AdvanceClock(29min);
  EXPECT_EQ(backups.ui.Next(1100ms), "nothing");
  // Set before the time is up, so that the reminder meets a running operation; once busy is
  // cleared it still goes out.
  backups.busy = true;
  backups.Pass(1min);
  EXPECT_EQ(backups.ui.Next(100ms), "nothing");
  backups.busy = false;
  const std::string first = backups.Result("autoBackupDue");
  // Each drive has its own event, and either may come first.
  EXPECT_EQ(first == "A2" ? "B3" : "A2", backups.Result("autoBackupDue"));
}

TEST(Backups, TheUserMayHearNoMoreOfADrive) {
  Backups backups;
  EXPECT_CALL(backups.uiManager,
              SendP2FMessage(StrEq(product::FeatureId("BR")),
                             StrEq("{\"BR_CMD_TYPE\":8,\"SERIAL_NUM\":\"A\",\"uiServerName\":"
                                   "\"TalUI\"}\n")));
  backups.Ask(Remind("A"));
  backups.Ask(Remind("A", false));
  EXPECT_EQ(backups.Due(), "B3");
  // Pass returns only after a look at the UI manager, so the silence below is not just a timer
  // that has yet to run.
  backups.Pass(30min);
  EXPECT_EQ(backups.ui.Next(200ms), "nothing");

  // Until the drive has been away.
  backups.service.GetDeviceListBeforeRefresh();
  backups.Have({{L"B", 3}});
  // Asked while A is absent, so that the service meets a list without it before A returns.
  EXPECT_EQ(backups.Due(), "B3");
  backups.Have({{L"A", 2}, {L"B", 3}});
  EXPECT_EQ(backups.Due(), "A2B3");
}

// The reminder itself finds that its drive has left, and so ends itself.
TEST(Backups, AReminderEndsWithItsDrive) {
  Backups backups;
  backups.Ask(Remind("A"));
  backups.service.GetDeviceListBeforeRefresh();
  backups.Have({});
  backups.Pass(30min);
  EXPECT_EQ(backups.ui.Next(200ms), "nothing");
  backups.Have({{L"A", 2}});
  EXPECT_EQ(backups.Due(), "A2");
}

TEST(Reminders, OneIsLeftOfSeveralAtTheSameMoment) {
  control::TestMachine machine;
  std::atomic<int> sent = 0;
  ReminderTimers timers([&](const std::string&, const std::string&) { return ++sent > 0; });
  std::vector<std::thread> users;
  for (int i = 0; i < 8; ++i) users.emplace_back([&] { timers.Start("A", "TalUI"); });
  // All eight have started before the clock moves; a later start would wait for another half hour.
  for (std::thread& user : users) user.join();
  control::AdvanceClock(30min);
  while (timers.IsRunning("A")) std::this_thread::yield();
  // Gives a surplus timer time to send before the count is read.
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(sent, 1);
}
