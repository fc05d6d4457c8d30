// The service as a program, with its two user interfaces as programs beside it.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/features.h"
#include "mac/host.h"
#include "tests/support/running_service.h"

namespace {

// The product with a plug-in of the test's own, which pushes each command back. Its identifier is
// its load name.
struct ProductWithPlugIn : ProductFolder {
  explicit ProductWithPlugIn(const std::string& loadName) {
    fs::copy_file(ProductFile("Tests/featmodules/plugin/libtest-feature.dylib"),
                  folder / ("lib" + loadName + ".dylib"));
  }
};

}  // namespace

TEST(Service, ServesItsUserInterfacesUntilItIsToldToEnd) {
  control::TestMachine machine;
  const std::string feature = product::PlugInOf("PO");
  const ProductWithPlugIn product(feature);
  mac::NSTask service = StartService(product);
  mac::NSTask desktop = DesktopApplication();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();

  const auto result = [](size_t known) { return Next("result", known)["param"]["result"]; };
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  EXPECT_EQ(result(0), "Ok");
  Ask("registerFeatCB",
      R"("params":{"uiMsgServerName":"TalUI","featMsgCallbacks":[")" + feature + R"("]})");
  EXPECT_EQ(result(1), "Ok");
  for (size_t i = 0; i == 0 || Next("status", i - 1)["param"]["status"] != "idle"; ++i) {
    Ask("queryState");
  }
  Ask("featCMD", R"("params":{"GUID":")" + feature + R"(","msg":"a command"})");
  EXPECT_EQ(Next("featCMD_Resp", 0)["to"], "talUI");
  EXPECT_EQ(Next("featCMD_Result", 0)["param"]["msg"], "a command");

  // The command-line client comes and goes, and nothing changes for the other.
  const Ended asked = TalCLI(R"({"to":"SVC","cmd":"getUIBlocking"})");
  EXPECT_EQ(asked.status, 0);
  EXPECT_EQ((*ParseJson(asked.output))["result"], 2);
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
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
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  TellToEnd(service, [] { return !Heard("exit").empty(); });
  EXPECT_TRUE(service.isRunning());
  control::AdvanceClock(30s);
  EXPECT_EQ(StatusOf(service), 0);

  service = StartService();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  Ask("unregisterName", R"("params":{"uiMsgServerName":"TalUI"})");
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
