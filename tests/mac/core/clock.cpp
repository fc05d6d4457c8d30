/*
 * Waits, uptime and wall clock are tested on a machine whose time the tests advance, speed up, set
 * or restart. A TestMachine comes first in each test, and the calls under test then follow its
 * clock. Real time is measured beside it with steady_clock, to show that a long wait really was
 * cut short or that a thread rested.
 */
#include "mac/clock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "mac/control/control.h"
#include "mac/machine/agenda.h"
#include "tests/support/macctl.h"
#include "tests/support/patience.h"

using mac::control::TestMachine;
using namespace std::chrono_literals;

namespace machine = mac::machine;

namespace {

bool carriedOut = false;
const machine::Work kWork("test: reboot", [](const mac::Value&) { carriedOut = true; });

std::chrono::milliseconds Took(const std::function<void()>& work) {
  auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() -
                                                               start);
}

}  // namespace

TEST(Clock, AdvancingEndsWaits) {
  TestMachine mac;
  std::atomic<int> waiting{2};
  std::thread sleeper([&] {
    mac::Sleep(60s);
    --waiting;
  });
  std::thread waiter([&] {
    std::mutex mutex;
    std::condition_variable changed;
    std::unique_lock lock(mutex);
    // The condition never holds, so false means that the 60 seconds ran out.
    EXPECT_FALSE(mac::WaitFor(changed, lock, 60s, [] { return false; }));
    --waiting;
  });
  auto before = mac::Uptime();
  EXPECT_LT(Took([&] {
              while (waiting) {  // they may not have begun yet
                // Repeated because an advance made before a thread starts to wait can't shorten
                // its wait.
                mac::control::AdvanceClock(60s);
                std::this_thread::sleep_for(20ms);
              }
              sleeper.join();
              waiter.join();
            }),
            30s);
  EXPECT_GE(mac::Uptime() - before, 60s);
}

TEST(Clock, ALongWaitRests) {
  TestMachine mac;
  std::mutex mutex;
  std::condition_variable changed;
  std::unique_lock lock(mutex);
  // A plain int will do, as the condition is looked at by this thread under the lock.
  int looks = 0;
  std::thread waker([&] {
    std::this_thread::sleep_for(500ms);
    std::lock_guard held(mutex);
    changed.notify_all();
  });
  const auto start = std::chrono::steady_clock::now();
  EXPECT_TRUE(mac::WaitFor(changed, lock, 10h, [&] {
    ++looks;
    return std::chrono::steady_clock::now() - start >= 500ms;
  }));
  // Looking at short intervals during the 500 ms would give a far higher count.
  EXPECT_LE(looks, 5);
  waker.join();
}

TEST(Clock, RebootMakesAllDue) {
  TestMachine mac;
  // Ten hours ahead, yet the restart must carry it out at once although uptime begins anew.
  machine::Later(10h, "test: reboot", {});
  mac::control::Reboot();
  EXPECT_LT(mac::Uptime(), 1min);
  EXPECT_TRUE(carriedOut);
}

TEST(Clock, OthersGetRealTimeHoweverFastItRuns) {
  TestMachine mac;
  // At this speed the other thread's 100 ms are 100 s on the machine, more than the 10 s allowed,
  // so AwaitOther must count real time.
  mac::control::SetClockSpeed(1000);
  std::mutex mutex;
  std::condition_variable changed;
  bool ready = false;
  std::unique_lock lock(mutex);
  std::thread other([&] {
    std::this_thread::sleep_for(100ms);
    std::lock_guard lock(mutex);
    ready = true;
    changed.notify_all();
  });
  EXPECT_TRUE(mac::AwaitOther(changed, lock, 10s, [&] { return ready; }));
  lock.unlock();
  other.join();
  // Ten minutes at a thousandfold speed last 0.6 s.
  EXPECT_LT(Took([] { mac::Sleep(10min); }), kPatience);
}

TEST(Clock, WallClockJumpsAlone) {
  TestMachine mac;
  EXPECT_LT(mac::Now() - std::chrono::system_clock::now(), kPatience);
  auto up = mac::Uptime();
  Macctl("clock set 2031-02-03T04:05:06");
  // The number is the set date in UTC, in seconds since 1970.
  EXPECT_LT(mac::Now() - mac::Time(1927857906s), kPatience);
  EXPECT_GE(mac::Now() - mac::Time(1927857906s), 0s);
  // Setting the date must not move uptime, on which waits depend.
  EXPECT_LT(mac::Uptime() - up, kPatience);
}
