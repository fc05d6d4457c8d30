// Message ports and distributed notifications.

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "mac/control/control.h"
#include "mac/message_port.h"
#include "mac/notifications.h"
#include "mac/process.h"
#include "tests/support/child_process.h"
#include "tests/support/macctl.h"
#include "tests/support/run_loop.h"

using namespace std::chrono_literals;
using mac::CFMessagePortRef;

namespace {

int Ask(const CFMessagePortRef& port, const std::string& data, std::optional<std::string>* reply,
        std::chrono::milliseconds limit = 30s) {
  return mac::CFMessagePortSendRequest(port, 7, data, 30s, limit, reply);
}

}  // namespace

TEST(MessagePort, AnswersWithATextAnEmptyOneOrNone) {
  mac::control::TestMachine machine;
  auto port = mac::CFMessagePortCreateLocal(
      "TalSVC", [](int32_t id, const std::string& data) -> std::optional<std::string> {
        EXPECT_EQ(id, 7);
        if (data == "none") return {};
        return data;
      });
  ASSERT_TRUE(port);
  Loop loop(mac::CFMessagePortCreateRunLoopSource(port));
  auto remote = mac::CFMessagePortCreateRemote("TalSVC");
  ASSERT_TRUE(remote);

  const std::string picture(20 << 20, '\0');
  for (const std::string& text : {std::string("hello"), std::string(), picture}) {
    std::optional<std::string> reply;
    EXPECT_EQ(Ask(remote, text, &reply), 0);
    EXPECT_TRUE(reply == text) << text.size() << " bytes";
  }
  std::optional<std::string> reply = "before";
  EXPECT_EQ(Ask(remote, "none", &reply), 0);
  EXPECT_EQ(reply, std::nullopt);
}

TEST(MessagePort, TellsAGonePortFromASilentOne) {
  mac::control::TestMachine machine;
  std::optional<std::string> reply;
  EXPECT_FALSE(mac::CFMessagePortCreateRemote("TalUI"));
  EXPECT_EQ(Ask(nullptr, "x", &reply), -3);

  std::atomic<int> delivered = 0;
  auto port = mac::CFMessagePortCreateLocal("TalUI", [&](int32_t, const std::string&) {
    ++delivered;
    return std::optional<std::string>();
  });
  EXPECT_FALSE(mac::CFMessagePortCreateLocal("TalUI", nullptr)) << "the name is taken";
  auto remote = mac::CFMessagePortCreateRemote("TalUI");
  EXPECT_EQ(Ask(remote, "x", nullptr), 0) << "taken, though the loop does not run";
  EXPECT_EQ(Ask(remote, "x", &reply, 50ms), -2);
  {
    Loop loop(mac::CFMessagePortCreateRunLoopSource(port));
    while (delivered < 2) std::this_thread::yield();  // both are carried out all the same
  }

  std::thread owner([&] {
    std::this_thread::sleep_for(100ms);
    mac::CFMessagePortInvalidate(port);
  });
  EXPECT_EQ(Ask(remote, "x", &reply), -5);
  owner.join();
  EXPECT_EQ(Ask(remote, "x", &reply), -3);
  EXPECT_FALSE(mac::CFMessagePortIsValid(port));

  auto next = mac::CFMessagePortCreateLocal("TalUI", nullptr);
  EXPECT_TRUE(next) << "the name is free again";
  EXPECT_FALSE(mac::CFMessagePortIsValid(remote)) << "but this was another port";
}

// A sender that has heard "not taken" sends again: carried out twice, a setting may change back.
TEST(MessagePort, DropsWhatItDidNotTakeInTime) {
  mac::control::TestMachine machine;
  const pid_t owner = Child([] {
    std::string heard;
    auto port = mac::CFMessagePortCreateLocal(
        "TalUI", [&](int32_t, const std::string& data) { return std::optional(heard += data); });
    Loop loop(mac::CFMessagePortCreateRunLoopSource(port));
    pause();
  });
  CFMessagePortRef remote;
  while (!remote) remote = mac::CFMessagePortCreateRemote("TalUI");
  std::optional<std::string> reply;
  EXPECT_EQ(Ask(remote, "a", &reply), 0);

  kill(owner, SIGSTOP);
  waitpid(owner, nullptr, WUNTRACED);
  EXPECT_EQ(mac::CFMessagePortSendRequest(remote, 7, "b", 50ms, 30s, &reply), -1);
  EXPECT_EQ(mac::CFMessagePortSendRequest(remote, 7, "c", 50ms, 30s, nullptr), -1);
  kill(owner, SIGCONT);
  EXPECT_EQ(Ask(remote, "d", &reply), 0);
  EXPECT_EQ(reply, "ad");
  kill(owner, SIGKILL);
  StatusOf(owner);
}

TEST(MessagePort, IsGoneWithItsProcess) {
  mac::control::TestMachine machine;
  pid_t owner = fork();
  if (owner == 0) {
    auto port = mac::CFMessagePortCreateLocal("TalSVC", nullptr);
    while (port) pause();
    _exit(1);
  }
  CFMessagePortRef remote;
  while (!remote) remote = mac::CFMessagePortCreateRemote("TalSVC");
  std::thread killer([&] {
    std::this_thread::sleep_for(100ms);
    kill(owner, SIGKILL);
  });
  std::optional<std::string> reply;
  EXPECT_EQ(Ask(remote, "x", &reply), -5);
  killer.join();
  while (!mac::proc_pidpath(owner).empty()) std::this_thread::yield();
  EXPECT_TRUE(mac::CFMessagePortCreateLocal("TalSVC", nullptr));
  waitpid(owner, nullptr, 0);
}

TEST(MessagePort, GivenUpInItsOwnCallback) {
  mac::control::TestMachine machine;
  CFMessagePortRef port;
  port = mac::CFMessagePortCreateLocal("TalCLI-1", [&](int32_t, const std::string&) {
    mac::CFMessagePortInvalidate(port);
    mac::CFRunLoopStop(mac::CFRunLoopGetCurrent());
    return std::optional<std::string>();
  });
  mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(), mac::CFMessagePortCreateRunLoopSource(port));
  EXPECT_EQ(Ask(mac::CFMessagePortCreateRemote("TalCLI-1"), "exit", nullptr), 0);
  mac::CFRunLoopRun();
  EXPECT_FALSE(mac::CFMessagePortCreateRemote("TalCLI-1"));
}

TEST(MessagePort, StaysValidWhileSignalsArrive) {
  mac::control::TestMachine machine;
  auto port = mac::CFMessagePortCreateLocal("TalSVC", nullptr);
  auto remote = mac::CFMessagePortCreateRemote("TalSVC");
  signal(SIGUSR1, [](int) {});
  std::atomic<bool> done = false;
  std::thread sender([&, asker = pthread_self()] {
    while (!done) pthread_kill(asker, SIGUSR1);
  });
  int gone = 0;
  for (int i = 0; i < 10000; ++i) gone += !mac::CFMessagePortIsValid(remote);
  done = true;
  sender.join();
  EXPECT_EQ(gone, 0);
}

TEST(MessagePort, BelongsToOneUser) {
  mac::control::TestMachine machine;
  auto port = mac::CFMessagePortCreateLocal("TalSVC", nullptr);
  setenv("MAC_USER", "second", 1);
  EXPECT_FALSE(mac::CFMessagePortCreateRemote("TalSVC"));
  EXPECT_TRUE(mac::CFMessagePortCreateLocal("TalSVC", nullptr));
}

TEST(MessagePort, FaultsStandInForTheTransport) {
  mac::control::TestMachine machine;
  auto port = mac::CFMessagePortCreateLocal("TalSVC", nullptr);
  auto remote = mac::CFMessagePortCreateRemote("TalSVC");
  std::optional<std::string> reply;
  Macctl("fault port.send TalSVC code=-4");
  EXPECT_EQ(Ask(remote, "x", &reply), -4);
  Macctl("fault port.send TalSVC empty=1");
  EXPECT_EQ(Ask(remote, "x", &reply), 0);
  EXPECT_EQ(reply, "");
  Macctl("fault port.create Other");
  EXPECT_FALSE(mac::CFMessagePortCreateLocal("Other", nullptr));
}

TEST(Notifications, ReachObserversOfTheNameInOrder) {
  mac::control::TestMachine machine;
  auto& center = mac::NSDistributedNotificationCenter::defaultCenter();
  std::vector<std::string> seen;
  auto observe = [&](const char* name) {
    center.addObserver(name, [&seen, name](const std::optional<std::string>& object) {
      seen.push_back(name + (":" + object.value_or("-")));
      if (object == "end") mac::CFRunLoopStop(mac::CFRunLoopGetMain());
    });
  };
  observe("a");
  center.postNotificationName("a", "1");
  center.postNotificationName("b", "before its observer");
  observe("b");
  center.postNotificationName("b", std::nullopt);
  center.postNotificationName("c", "nobody");
  center.postNotificationName("a", "end");
  EXPECT_TRUE(seen.empty()) << "never inside the post";
  mac::CFRunLoopRun();
  EXPECT_EQ(seen, (std::vector<std::string>{"a:1", "b:-", "a:end"}));
}
