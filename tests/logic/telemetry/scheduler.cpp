/*
 * Moves the machine's clock through a day and a half and counts how often the scheduler asks its
 * listener. The asking happens on another thread, so after each step the test waits in real time
 * for the expected count. Each step builds on the time and the count that the one before it left,
 * so their order matters.
 */
#include "Dev/BL/TELEMETRY/scheduler.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>

#include "mac/control/control.h"

using namespace std::chrono_literals;

namespace {

struct Asked : ISchedulerNotify {
  int IsTimeToCheckFIT() override { return ++count; }
  std::atomic<int> count{0};
};

constexpr mac::Time kMidnight{std::chrono::hours(24) * 20900};

}  // namespace

TEST(Scheduler, AsksAtItsStartAndThenAtThreeTimesOfDay) {
  const mac::control::TestMachine machine({"system"});
  // The midnight above is a whole number of days since the epoch, which is midnight in UTC only.
  setenv("TZ", "UTC", 1);
  Asked asked;
  SCHE scheduler;
  const auto expectAsked = [&](int count, const char* when) {
    const auto end = std::chrono::steady_clock::now() + 10s;
    // Waits up to ten seconds for a question that is due. The pause after it is there to catch one
    // too many.
    while (asked.count < count && std::chrono::steady_clock::now() < end)
      std::this_thread::sleep_for(1ms);
    std::this_thread::sleep_for(50ms);  // it sees within 10 ms that the clock has moved
    EXPECT_EQ(asked.count, count) << when;
  };

  mac::control::SetClock(kMidnight + 8h);
  scheduler.Init(&asked);
  expectAsked(1, "at its start");
  // It's now 08:59:55.
  mac::control::AdvanceClock(1h - 5s);
  expectAsked(1, "before nine");
  mac::control::AdvanceClock(5s);
  expectAsked(2, "at nine");

  mac::control::SetClock(kMidnight + 19h - 10s);
  scheduler.SetTimeChangeEvent();
  expectAsked(2, "after a change of the clock");
  mac::control::AdvanceClock(10s);
  expectAsked(3, "at seven in the evening");
  // 19:00 and 14 hours less 10 seconds make 08:59:50 of the next day.
  mac::control::AdvanceClock(14h - 10s);
  expectAsked(3, "before nine of the next day");
  mac::control::AdvanceClock(10s);
  expectAsked(4, "at nine of the next day");

  // A second start without an end in between asks at once, too.
  scheduler.Init(&asked);
  expectAsked(5, "at its second start");
  scheduler.DeInit();
  mac::control::AdvanceClock(24h);
  expectAsked(5, "after its end");
}
