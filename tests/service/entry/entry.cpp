// The service as a program, with its two user interfaces as programs beside it.

#include <gmock/gmock.h>

#include "mac/host.h"
#include "tests/support/running_service.h"

// An interface that doesn't do as it is told, and one that has unregistered.
TEST(Service, EndsWithoutItsUserInterfaces) {
  control::TestMachine machine({"system"});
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
  control::TestMachine machine({"system"});
  const std::string name = "OrvendaTalveronSVC";
  control::AddProcess("second", "/Applications/" + name);
  control::AddProcess("first", "/Applications/" + name + "2");
  mac::NSTask service = StartService();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  mac::NSTask another = StartService();
  EXPECT_EQ(StatusOf(another), 255);
  service.endGroup();

  // Of two at the same moment the older one stays, though it looks when both are there.
  mac::NSTask older;
  older.launchPath = "/bin/sh";
  older.arguments = {"-c", "sleep 0.5; exec \"$0\"", ProductFile(kServiceProgram)};
  ASSERT_TRUE(older.launch()) << older.launchError();
  const pid_t younger = control::AddProcess("first", "/Applications/" + name);
  while (older.isRunning() && !mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  EXPECT_TRUE(older.isRunning());
  older.endGroup();
  kill(younger, SIGKILL);

  // Somebody else's, from an installed application.
  control::AddProcess("second",
                      "/Volumes/Library HD/Users/second/Library/Application Support/Orvenda/"
                      "Orvenda Talveron/OrvendaTalveron.app/Contents/Service/" +
                          name);
  service = StartService();
  EXPECT_EQ(StatusOf(service), 255);
}

TEST(Service, PutsItsApplicationAmongTheOthers) {
  control::TestMachine machine({"system"});
  const fs::path shortcut = mac::HostPath("/Applications/OrvendaTalveron.app");
  fs::create_directory_symlink("nowhere", shortcut);
  for (const bool installed : {false, true}) {
    if (installed) control::Install(ProductFile("../.."));
    mac::NSTask service = StartService();
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
    EXPECT_EQ(fs::exists(shortcut / "Contents/Info.plist"), installed);
    EXPECT_EQ(fs::read_symlink(shortcut) == "nowhere", !installed)
        << "it has no other to put there";
    service.endGroup();
  }
}
