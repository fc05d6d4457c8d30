// The monitor agents of the sibling applications.

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "mac/host.h"
#include "mac/process.h"
#include "tests/platform/host/objects.h"
#include "tests/support/log_records.h"
#include "tests/support/macctl.h"

namespace fs = std::filesystem;

namespace {

constexpr char kFirst[] = "com.orvenda.velquin.mon", kSecond[] = "com.orvenda.velquinplus.mon";

// Writes a launch agent for the label that merely sleeps for 1000 seconds. The job isn't loaded
// here; the path is returned so that a test can take the file away again.
fs::path Install(const std::string& label) {
  const fs::path folder = *mac::UserDirectory(mac::Directory::kLibrary) + "/LaunchAgents";
  fs::create_directories(folder);
  const fs::path plist = folder / (label + ".plist");
  std::ofstream(plist) << mac::CFPropertyListCreateData(mac::Value::dictionary(
      {{"Label", label}, {"ProgramArguments", mac::Value::array({"/bin/sleep", "1000"})}}));
  return plist;
}

// launchctl exits with 0 for a label it has loaded. A launchctl that can't be run counts as not
// listed.
bool Listed(const std::string& label) {
  mac::NSTask task;
  task.launchPath = "/bin/launchctl";
  task.arguments = {"list", label};
  return task.launch() && task.waitUntilExit() && task.terminationStatus() == 0;
}

}  // namespace

TEST(Monitors, StartAndStop) {
  mac::control::TestMachine machine;
  Install(kFirst);
  const fs::path second = Install(kSecond);
  const auto monitors = MonitorsObject();
  EXPECT_TRUE(monitors->StartRIRAMonitor());
  EXPECT_TRUE(Listed(kFirst) && Listed(kSecond));

  fs::remove(second);  // its job goes by its label
  EXPECT_TRUE(monitors->KillRIRAMonitor());
  EXPECT_FALSE(Listed(kFirst) || Listed(kSecond));

  EXPECT_FALSE(monitors->StartRIRAMonitor()) << "one is no longer installed";
  // The missing second agent makes the whole call false, but must not keep the first from being
  // started.
  EXPECT_TRUE(Listed(kFirst));
}

// With nothing installed, stopping has nothing left to do and succeeds, while starting fails and
// names the service in the log.
TEST(Monitors, NotInstalledIsNothingToStop) {
  mac::control::TestMachine machine;
  EXPECT_TRUE(MonitorsObject()->KillRIRAMonitor());
  EXPECT_FALSE(MonitorsObject()->StartRIRAMonitor());
  EXPECT_THAT(LogRecords(), testing::Contains(testing::EndsWith("Failed to load daemon, service: " +
                                                                std::string(kSecond))));
}

// The user may change his mind meanwhile.
TEST(Monitors, AreStartedAlthoughAQuestionHasJustHung) {
  mac::control::TestMachine machine;
  for (const char* label : {kFirst, kSecond}) Install(label);
  const auto monitors = MonitorsObject();
  // The fault strikes one run of launchctl, the one that the kill below waits for. Its result is
  // left open; what counts is that the hang isn't held against the next start.
  Macctl("fault program launchctl seconds=never");
  mac::control::SetClockSpeed(30);
  monitors->KillRIRAMonitor();
  mac::control::SetClockSpeed(1);
  EXPECT_TRUE(monitors->StartRIRAMonitor());
  EXPECT_TRUE(Listed(kFirst) && Listed(kSecond));
}
