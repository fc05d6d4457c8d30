// Who is registered, and what becomes of it when programs end.

#include "Dev/App/TalveronSVC/registrations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <atomic>
#include <thread>

#include "Dev/App/TalveronSVC/subscriptions.h"
#include "tests/support/interface_port.h"
#include "tests/support/machine.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using Names = std::set<std::string>;

namespace {

constexpr char kBackup[] = "{24176dd1-e710-4367-8c6f-83665d2b84c3}";
constexpr unsigned long kNoProcess = -1;

pid_t Program(const std::string& name) {
  return control::AddProcess("first", "/Applications/" + name);
}
void End(pid_t program) { kill(program, SIGKILL); }

struct Service {
  control::TestMachine machine;
  F2PMsgCallbackList subscriptions;
  std::atomic<int> left = 0, allLeft = 0;
  Registrations registrations{subscriptions, [this](const std::string&, bool isLast) {
                                ++left;
                                allLeft += isLast;
                              }};
};

}  // namespace

TEST(Registrations, EndWithTheirOwnProcess) {
  Service service;
  Registrations& registrations = service.registrations;
  const pid_t cli = Program("TalCLI"), desktop = Program("OrvendaTalveron"), other = Program("x");
  EXPECT_TRUE(registrations.Register("TalUI", cli)) << "whatever process it is handed";
  EXPECT_TRUE(registrations.Register("TalCLI-1", desktop));
  EXPECT_TRUE(registrations.Register("Other", other));
  EXPECT_FALSE(registrations.Register("TalUI", cli));
  EXPECT_THAT(*registrations.Subscribe("TalUI", {kBackup, "b"}), ElementsAre(kBackup, "b"));
  EXPECT_THAT(*registrations.Subscribe("TalCLI-1", {kBackup, "c"}), ElementsAre("c"));
  EXPECT_EQ(registrations.Subscribe("TalCLI-2", {"d"}), std::nullopt);
  EXPECT_FALSE(service.subscriptions.Has("d"));

  End(cli);
  EXPECT_TRUE(Await([&] { return registrations.Names() == Names{"Other", "TalUI"}; }));
  EXPECT_THAT(service.subscriptions.GetUIs(kBackup), ElementsAre("TalUI"));
  End(other);
  EXPECT_TRUE(Await([&] { return registrations.Names() == Names{"TalUI"}; }));
  EXPECT_EQ(service.allLeft, 0) << "the desktop application's work goes on";
  End(desktop);
  EXPECT_TRUE(Await([&] { return service.allLeft == 1; }));
  EXPECT_THAT(registrations.Names(), IsEmpty());
}

// The new instance may be there before anybody has noticed the old one's end.
TEST(Registrations, ANewInstanceTakesTheOldOnesPlace) {
  Service service;
  Registrations& registrations = service.registrations;
  pid_t desktop = Program("OrvendaTalveron");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  for (int round = 1; round <= 20; ++round) {
    ASSERT_TRUE(registrations.Subscribe("TalUI", {"old"}));
    if (round % 2 == 0) registrations.Unregister("TalUI");
    End(desktop);
    while (mac::proc_uid(desktop)) std::this_thread::yield();
    desktop = Program("OrvendaTalveron");
    ASSERT_TRUE(registrations.Register("TalUI", kNoProcess)) << round;
    EXPECT_EQ(service.allLeft, round) << "its work has been told to stop, before this one's begins";
    ASSERT_TRUE(registrations.Subscribe("TalUI", {kBackup}));
    EXPECT_THAT(service.subscriptions.GetUIs("old"), IsEmpty());
  }
  std::this_thread::sleep_for(100ms);
  EXPECT_THAT(registrations.Names(), ElementsAre("TalUI"));
  EXPECT_THAT(service.subscriptions.GetUIs(kBackup), ElementsAre("TalUI"));
  EXPECT_EQ(service.allLeft, 20);
}

TEST(Registrations, OfTwoInstancesEachHasItsWatchdog) {
  Service service;
  Registrations& registrations = service.registrations;
  const pid_t first = Program("OrvendaTalveron");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  EXPECT_TRUE(registrations.Unregister("TalUI"));
  EXPECT_FALSE(registrations.Unregister("TalUI"));
  EXPECT_TRUE(registrations.Register("TalUI", kNoProcess)) << "it comes back";
  EXPECT_TRUE(registrations.Unregister("TalUI"));

  const pid_t second = Program("OrvendaTalveron");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  End(first);
  std::this_thread::sleep_for(100ms);
  EXPECT_THAT(registrations.Names(), ElementsAre("TalUI"));
  End(second);
  EXPECT_TRUE(Await([&] { return registrations.Names().empty(); }));
}

// A child of the same name ends before its interface, or outlives it.
TEST(Registrations, AnInterfaceIsThereAsLongAsItsPort) {
  Service service;
  Registrations& registrations = service.registrations;
  control::SetClockSpeed(20);
  pid_t child = Program("OrvendaTalveron");
  Program("OrvendaTalveron");
  auto port = std::make_unique<InterfacePort>("TalUI");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  EXPECT_FALSE(registrations.Register("TalUI", kNoProcess));
  End(child);
  mac::Sleep(5s);
  EXPECT_THAT(registrations.Names(), ElementsAre("TalUI"));
  EXPECT_EQ(service.allLeft, 0);

  // It crashes, and the next instance is there at once, whoever lives; then nobody comes.
  for (int crash = 1; crash <= 2; ++crash) {
    port.reset();
    Program("OrvendaTalveron");
    port = std::make_unique<InterfacePort>("TalUI");
    EXPECT_TRUE(registrations.Register("TalUI", kNoProcess));
    EXPECT_EQ(service.allLeft, crash);
  }
  port.reset();
  EXPECT_TRUE(Await([&] { return service.allLeft == 3; }));
  EXPECT_THAT(registrations.Names(), IsEmpty());
}

TEST(Registrations, APageThatIsLoadedAnewEndsNoWork) {
  Service service;
  Registrations& registrations = service.registrations;
  control::SetClockSpeed(3);
  const pid_t closing = Program("OrvendaTalveron");
  Program("OrvendaTalveron");
  auto port = std::make_unique<InterfacePort>("TalUI");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  End(closing);
  Program("OrvendaTalveron");
  EXPECT_FALSE(registrations.Register("TalUI", kNoProcess)) << "a second application";
  ASSERT_TRUE(registrations.Subscribe("TalUI", {kBackup}));
  for (int load = 1; load <= 3; ++load) {
    port.reset();
    mac::Sleep(3s);
    port = std::make_unique<InterfacePort>("TalUI");
    EXPECT_TRUE(registrations.Register("TalUI", kNoProcess));
    EXPECT_EQ(service.left, load) << "the earlier page's mark goes";
    EXPECT_THAT(service.subscriptions.GetUIs(kBackup), ElementsAre("TalUI")) << "it may end now";
  }
  EXPECT_EQ(service.allLeft, 0);
}

TEST(Registrations, NobodyHoldsUpTheEnd) {
  Service service;
  Registrations& registrations = service.registrations;
  Program("OrvendaTalveron");
  const pid_t cli = Program("TalCLI");
  ASSERT_TRUE(registrations.Register("TalUI", kNoProcess));
  ASSERT_TRUE(registrations.Register("TalCLI-1", kNoProcess));
  EXPECT_FALSE(registrations.AwaitAllLeft(50ms));
  registrations.Unregister("TalUI");  // and lives on
  std::thread ending([&] { End(cli); });
  EXPECT_TRUE(registrations.AwaitAllLeft(30s));
  ending.join();
  registrations.End();
  EXPECT_FALSE(registrations.Register("TalUI", kNoProcess));
}
