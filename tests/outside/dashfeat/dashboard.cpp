// The home dashboard as the service uses it.

#include <thread>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "mac/host.h"
#include "tests/support/feature_modules.h"

using namespace std::chrono_literals;

namespace {

// Loads the dashboard module into a host, sends it JSON commands, and reads the JSON messages that
// it pushes back. Replies are kept per receiver, and some commands are answered to the service
// feature instead of the dashboard itself, so a test must wait at the right receiver. The history
// file links the tests of recording: it is checked through the answers, on disk, and among the
// open descriptors of the process.
constexpr const char* kDashboard = product::FeatureId("HOME");

class Dashboard : public Modules {
 protected:
  // The history folder and the setting are made before the module is loaded, so that they are
  // there when it starts. The history path is a member and thus ready before this body runs.
  Dashboard() : Modules({"sata", "usb-sata"}) {
    fs::create_directories(history.parent_path());
    OSAL::SystemUtilsImplMac::SetRegistryAppDataValue(L"", L"DashHistOn", std::wstring(L"on"));
    modules->LoadZOR();
    modules->ScanDevices(false);
    EXPECT_EQ(modules->LoadModule(3, "DASHFEAT"), 1);
  }

  // The next message that it pushes to this receiver; "nothing" when none comes.
  Json::Value Next(const char* receiver) {
    // Remembers how many messages of this receiver were read, so each is handed out once and in
    // order. The count stays as it is when the wait fails.
    size_t& count = heard[receiver];
    if (!Await([&] { return received[receiver].size() > count; })) return "nothing";
    const std::lock_guard lock(mutex);
    return ParseJson(received[receiver][count++]).value_or("no JSON");
  }
  // Returns the next unread message, which is the answer only if the test has read all earlier
  // ones for that receiver.
  Json::Value Ask(const std::string& command, const char* receiver = kDashboard) {
    EXPECT_EQ(modules->SendP2FMessage(kDashboard, command.c_str()), 1);
    return Next(receiver);
  }
  std::string Switch(bool on) {
    const std::string command = R"({"HOME_CMD_TYPE":12,"PERF_MON_ENABLE":)";
    return Ask(command + (on ? "true}" : "false}"), product::kServiceFeature)["cmd"].asString();
  }

  // That this is the last temperature that was kept of the first drive.
  bool AwaitLast(int degrees) {
    // Asks again on each try, since a new sample appears only with time. An empty history counts
    // as not yet.
    return ::Await([&] {
      const Json::Value history = Ask(R"({"HOME_CMD_TYPE":9})")["HISTORY"];
      return !history.empty() && history[history.size() - 1][1] == degrees;
    });
  }
  bool HasHistoryOpen() const {
    // Each entry is a link to an open file. One that closes during the walk sets the error code
    // instead of throwing, and its empty path matches nothing.
    for (const auto& file : fs::directory_iterator("/proc/self/fd")) {
      std::error_code closed;
      if (fs::read_symlink(file, closed) == history) return true;
    }
    return false;
  }

  const fs::path history = *mac::UserDirectory(mac::Directory::kApplicationSupport) +
                           "/Orvenda/Orvenda Talveron/Hist.dat";
  std::map<std::string, size_t> heard;
};

}  // namespace

TEST_F(Dashboard, KeepsWhatDrivesSayUntilItIsStopped) {
  // The faster clock brings the samples soon enough for the waits.
  control::SetClockSpeed(200);
  const int degrees = Ask(R"({"HOME_CMD_TYPE":7})")["TEMPERATURE"].asInt();
  EXPECT_TRUE(AwaitLast(degrees));
  // Changes all drives, so it does not matter which one the history follows.
  for (const mac::Value& drive : Macctl("show drives").items())
    Macctl("drive " + drive["name"].asString() + " temperature=71");
  EXPECT_TRUE(AwaitLast(71)) << "the drive is asked again";
  EXPECT_TRUE(HasHistoryOpen());

  EXPECT_EQ(Switch(false), "PerfMonStopped");
  EXPECT_FALSE(HasHistoryOpen());
  // Stopping closes the file but leaves it in place, as remove returns true only for a file that
  // was there. A second stop gives the same answer, and a start records again without the old
  // file.
  EXPECT_TRUE(fs::remove(history));
  EXPECT_EQ(Switch(false), "PerfMonStopped");
  EXPECT_EQ(Switch(true), "PerfMonStarted");
  EXPECT_TRUE(AwaitLast(71));
}

TEST_F(Dashboard, TellsOfTheDrives) {
  const Json::Value health = Ask(R"({"HOME_CMD_TYPE":7,"DISK_INDEX":0})");
  EXPECT_TRUE(health.isMember("HEALTH") && health.isMember("TEMPERATURE")) << health;
  // An index beyond the drives of the machine still gets an answer, with two members.
  EXPECT_EQ(Ask(R"({"HOME_CMD_TYPE":9,"DISK_INDEX":9})").getMemberNames().size(), 2u);

  const Json::Value list =
      Ask(R"({"HOME_CMD_TYPE":18,"uiServerName":"TalUI"})", product::kServiceFeature);
  EXPECT_EQ(list["cmd"], "sendBasicDiskInfoToUI");
  EXPECT_EQ(list["replyTo"], "TalUI");
  // The result is JSON written as text inside the JSON message, so it has to be parsed a second
  // time.
  const Json::Value drives = ParseJson(list["result"].asString()).value();
  EXPECT_EQ(drives.size(), modules->GetDevIndexList()->GetCount());
  EXPECT_FALSE(drives[0]["sn"].asString().empty());
}

TEST_F(Dashboard, AnswersAsATestWants) {
  Macctl("fault dashboard refused=1");
  // The refused command is answered to the dashboard with an empty object, and the history stays
  // open because nothing was stopped.
  modules->SendP2FMessage(kDashboard, R"({"HOME_CMD_TYPE":12})");
  EXPECT_EQ(Next(kDashboard), Json::objectValue);
  EXPECT_TRUE(HasHistoryOpen());
  Macctl("fault dashboard seconds=never");
  // This command gets no answer. Had one come, Switch would have read it first in place of its
  // own.
  modules->SendP2FMessage(kDashboard, R"({"HOME_CMD_TYPE":12})");
  EXPECT_EQ(Switch(true), "PerfMonStarted") << "the first answer";
}
