// The service as a program, with its two user interfaces as programs beside it.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <functional>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Pres/TalSVCLib/message.h"
#include "mac/host.h"
#include "tests/support/machine.h"
#include "tests/support/user_interfaces.h"

using namespace std::chrono_literals;
namespace fs = ghc::filesystem;

namespace {

constexpr char kProgram[] = "OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC";

// The product with a plug-in of the test's own, which pushes each command back. Its identifier is
// its load name.
struct ProductWithPlugIn {
  explicit ProductWithPlugIn(const std::string& loadName) {
    for (const auto& file : fs::directory_iterator(ProductFile("."))) {
      if (!fs::is_directory(file))
        fs::create_symlink(fs::canonical(file), folder / file.path().filename());
    }
    fs::create_directories((folder / kProgram).parent_path());
    fs::copy_file(ProductFile("Tests/featmodules/plugin/libtest-feature.dylib"),
                  folder / ("lib" + loadName + ".dylib"));
  }
  ~ProductWithPlugIn() { fs::remove_all(folder); }

  const fs::path folder = [] {
    std::string name = fs::temp_directory_path() / "product-XXXXXX";
    return fs::path(mkdtemp(name.data()));
  }();
};

mac::NSTask StartService(const std::map<std::string, std::string>& environment = {}) {
  mac::NSTask service;
  service.launchPath = ProductFile(kProgram);
  service.environment = environment;
  EXPECT_TRUE(service.launch()) << service.launchError();
  return service;
}

// A service that is busy refuses, in its first scan above all, so it is told again.
void TellToEnd(const mac::NSTask& service, const std::function<bool()>& heard) {
  for (int i = 0; i < 2000 && !heard(); ++i) {
    if (i % 10 == 0) kill(service.processIdentifier(), SIGUSR1);
    std::this_thread::sleep_for(20ms);
  }
  EXPECT_TRUE(heard());
}

int StatusOf(mac::NSTask& program) {
  EXPECT_TRUE(program.waitUntilExit(30s));
  return program.terminationStatus();
}

// For the desktop application, which only records.
void Ask(const std::string& command, const std::string& params) {
  MsgXPort request, reply;
  request.Set(R"({"to":"SVC","from":"TalUI","cmd":")" + command + R"(","params":)" + params + "}");
  EXPECT_TRUE(MsgXPortClient("TalSVC").Say(request, reply)) << command;
}

// What the desktop application has heard so far of this kind.
std::vector<Json::Value> Heard(const std::string& command) {
  std::vector<Json::Value> messages;
  for (const mac::Value& record : control::Records("app")) {
    const auto message = ParseJson(record["data"].asString());
    if (message && (*message)["cmd"] == command) messages.push_back(*message);
  }
  return messages;
}

Json::Value Next(const std::string& command, size_t known) {
  for (int i = 0; i < 1000 && Heard(command).size() <= known; ++i)
    std::this_thread::sleep_for(10ms);
  const auto heard = Heard(command);
  return heard.size() > known ? heard[known] : Json::Value("nothing");
}

}  // namespace

TEST(Service, ServesItsUserInterfacesUntilItIsToldToEnd) {
  control::TestMachine machine;
  const std::string feature = product::PlugInOf("PO");
  const ProductWithPlugIn product(feature);
  mac::NSTask service = StartService({{"MAC_EXECUTABLE", product.folder / kProgram}});
  mac::NSTask desktop = DesktopApplication();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();

  const auto result = [](size_t known) { return Next("result", known)["param"]["result"]; };
  Ask("registerName", R"({"uiMsgServerName":"TalUI"})");
  EXPECT_EQ(result(0), "Ok");
  Ask("registerFeatCB", R"({"uiMsgServerName":"TalUI","featMsgCallbacks":[")" + feature + R"("]})");
  EXPECT_EQ(result(1), "Ok");
  for (size_t i = 0; i == 0 || Next("status", i - 1)["param"]["status"] != "idle"; ++i) {
    Ask("queryState", "{}");
  }
  Ask("featCMD", R"({"GUID":")" + feature + R"(","msg":"a command"})");
  EXPECT_EQ(Next("featCMD_Resp", 0)["to"], "talUI");
  EXPECT_EQ(Next("featCMD_Result", 0)["param"]["msg"], "a command");

  // The command-line client comes and goes, and nothing changes for the other.
  const Ended asked = TalCLI(R"({"to":"SVC","cmd":"getUIBlocking"})");
  EXPECT_EQ(asked.status, 0);
  EXPECT_EQ((*ParseJson(asked.output))["result"], 2);
  Ask("registerName", R"({"uiMsgServerName":"TalUI"})");
  EXPECT_EQ(result(2), "Not Ok") << "it is still registered";

  TellToEnd(service, [&] { return !service.isRunning(); });
  EXPECT_EQ(StatusOf(desktop), 0) << "told to exit";
  EXPECT_EQ(StatusOf(service), 0);
}

// An interface that doesn't do as it is told, and one that has unregistered.
TEST(Service, EndsWithoutItsUserInterfaces) {
  control::TestMachine machine;
  mac::NSTask service = StartService();
  mac::NSTask desktop = DesktopApplication();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  Macctl("fault app exit");
  Ask("registerName", R"({"uiMsgServerName":"TalUI"})");
  TellToEnd(service, [] { return !Heard("exit").empty(); });
  EXPECT_TRUE(service.isRunning());
  control::AdvanceClock(30s);
  EXPECT_EQ(StatusOf(service), 0);

  service = StartService();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  Ask("registerName", R"({"uiMsgServerName":"TalUI"})");
  Ask("unregisterName", R"({"uiMsgServerName":"TalUI"})");
  TellToEnd(service, [&] { return !service.isRunning(); });
  EXPECT_EQ(StatusOf(service), 0);
  EXPECT_TRUE(desktop.isRunning());
  desktop.terminate();
}

TEST(Service, RunsOnceForEachUser) {
  control::TestMachine machine;
  const std::string name = "OrvendaTalveronSVC";
  control::AddProcess("second", "/Applications/" + name);
  control::AddProcess("first", "/Applications/" + name + "2");
  mac::NSTask service = StartService();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  mac::NSTask another = StartService();
  EXPECT_EQ(StatusOf(another), 255);
  service.endGroup();

  // Somebody else's, from an installed application.
  control::AddProcess("second",
                      "/Users/second/Library/Application Support/Orvenda/Orvenda Talveron/"
                      "OrvendaTalveron.app/Contents/Service/" +
                          name);
  service = StartService();
  EXPECT_EQ(StatusOf(service), 255);
}

TEST(Service, PutsItsApplicationAmongTheOthers) {
  control::TestMachine machine;
  const fs::path shortcut = mac::HostPath("/Applications/OrvendaTalveron.app");
  fs::create_directory_symlink("nowhere", shortcut);
  for (const bool installed : {false, true}) {
    if (installed) control::Install(ProductFile("../.."));
    mac::NSTask service = StartService();
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
    EXPECT_EQ(fs::exists(shortcut / "Contents/Info.plist"), installed);
    service.endGroup();
  }
}
