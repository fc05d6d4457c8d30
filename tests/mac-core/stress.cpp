// Many processes on one machine, killed at any moment; and machines beside each other.
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <random>

#include "mac/control/control.h"
#include "mac/machine/agenda.h"

using mac::Value;
using namespace std::chrono_literals;
namespace machine = mac::machine;

namespace {

std::int64_t Count(const std::string& key) { return machine::Setting(key).asInt(); }
void Increase(const std::string& key) { machine::Set(key, Count(key) + 1); }

// Later finds this work by its name, so the two texts must agree.
const machine::Work kFollow("test: follow", [](const Value&) { Increase("followed"); });

// One change: a number, its event, and what must follow it.
void Step() {
  // All three belong to one change: a writer killed in between must leave a step with its event
  // and its follower, or nothing.
  machine::Change([](machine::Database&) {
    Increase("steps");
    machine::Announce({"step", std::to_string(Count("steps")), {}});
    machine::Later(0ms, "test: follow", {});
  });
}

template <class Work>
pid_t Child(Work work) {
  // The child never returns into the test program: _exit skips the parent's exit handlers, and a
  // failed expectation becomes status 1.
  pid_t child = fork();
  if (child != 0) return child;
  work();
  _exit(testing::Test::HasFailure());
}

int StatusOf(pid_t child) {
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

void KillWriters(int kills) {
  std::mt19937 random(std::random_device{}());
  std::vector<pid_t> writers(4);
  for (int i = 0; i < kills; ++i) {
    pid_t& writer = writers[i % writers.size()];
    // Zero marks a place not yet used; kill with 0 would reach the whole process group.
    if (writer) {
      kill(writer, SIGKILL);
      StatusOf(writer);
    }
    writer = Child([] {
      for (;;) Step();
    });
    // Less than 6 ms until the next kill, so that it strikes at changing points of a step.
    usleep(random() % 6000);
  }
  for (pid_t writer : writers) {
    kill(writer, SIGKILL);
    StatusOf(writer);
  }
}

}  // namespace

TEST(Stress, KillsLeaveTheMachineWhole) {
  mac::control::TestMachine mac;
  pid_t killer = Child([] { KillWriters(200); });  // before there are threads
  std::vector<std::string> heard;
  std::atomic<std::int64_t> latest{0};
  auto listening = machine::Listen([&](const std::vector<machine::News>& news) {
    for (const machine::News& one : news) {
      if (one.kind == "step") heard.push_back(one.subject);
    }
    if (!heard.empty()) latest = std::stoll(heard.back());
  });
  // Read after listening began, so the first step heard can be at most the next one: with 7 here,
  // 8 at the latest.
  std::int64_t missed = Count("steps");
  EXPECT_EQ(StatusOf(killer), 0);
  std::int64_t steps = Count("steps");
  EXPECT_GT(steps, 200);
  // Work left behind by killed writers must have been done too, and once for each step.
  EXPECT_EQ(Count("followed"), steps);
  EXPECT_TRUE(
      machine::Await([&] { return !heard.empty() && heard.back() == std::to_string(steps); }, 2s));
  // Listening ends before heard is read here without a lock.
  listening = nullptr;
  std::int64_t first = std::stoll(heard.front());
  EXPECT_LE(first, missed + 1);
  // Consecutive numbers mean that no event was lost, doubled or out of order.
  for (std::size_t i = 0; i < heard.size(); ++i) {
    ASSERT_EQ(heard[i], std::to_string(first + static_cast<std::int64_t>(i)));
  }
  machine::Read([](machine::Database& database) {
    EXPECT_EQ(database.Run("PRAGMA integrity_check")[0][0], "ok");
  });
}

TEST(Stress, MachinesDoNotSeeEachOther) {
  // Run by three children and the parent side by side; a shared machine would count beyond 100.
  auto own = [] {
    mac::control::TestMachine mac;
    for (int i = 0; i < 100; ++i) Step();
    EXPECT_EQ(Count("steps"), 100);
    EXPECT_EQ(mac::control::Run({"show", "events"}).items().back()["subject"], "100");
  };
  std::vector<pid_t> others;
  for (int i = 0; i < 3; ++i) others.push_back(Child(own));
  own();
  for (pid_t other : others) EXPECT_EQ(StatusOf(other), 0);
}
