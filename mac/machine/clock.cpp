// The machine's clock, as the time that has passed on it follows from the host's.
#include "mac/clock.h"

#include <algorithm>

#include "mac/machine/pulse.h"

namespace mac {
namespace {

using std::chrono::microseconds;
using std::chrono::milliseconds;

constexpr std::int64_t kNever = microseconds::max().count();

// Programs with sanitizers take some times as long.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int kSlowness = 5;
#else
constexpr int kSlowness = 1;
#endif

// The limit is compared by division because wait * 1000 could overflow: milliseconds::max() gives
// kNever instead of a wrapped number. From 5,000,000, a wait of 20 ms ends at 5,020,000.
std::int64_t After(std::int64_t start, milliseconds wait) {
  return wait.count() >= (kNever - start) / 1000 ? kNever : start + wait.count() * 1000;
}

// Real time until Ticks() reaches `moment`, rounded up.
std::int64_t RealTimeUntilTicks(std::int64_t moment) {
  std::int64_t speed = machine::CurrentRate().speed;
  // With 10 ticks left at speed 4 this is (10 + 3) / 4 = 3; a moment already past gives 3 / 4 = 0.
  return (std::max<std::int64_t>(moment - machine::Ticks(), 0) + speed - 1) / speed;
}

}  // namespace

Time Now() { return Time(microseconds(machine::Ticks() + machine::CurrentRate().wall)); }

microseconds Uptime() { return microseconds(machine::Ticks() - machine::CurrentRate().boot); }

void Sleep(milliseconds time) {
  auto& turns = machine::ThePulse().turns;
  Deadline deadline(time);
  for (;;) {
    // Read before the time left is worked out, so a turn that comes in between makes `turns`
    // differ from `seen`.
    std::uint32_t seen = turns;
    microseconds left = deadline.Left();
    if (left.count() == 0) return;
    machine::WaitForBeat(turns, seen, left);
  }
}

milliseconds RealTimeUntil(microseconds moment) {
  std::int64_t ticks = moment.count() + machine::CurrentRate().boot;
  return milliseconds((RealTimeUntilTicks(ticks) + 999) / 1000);
}

Deadline::Deadline(milliseconds limit, milliseconds patience)
    : machine_(After(machine::Ticks(), limit)),
      host_(After(machine::HostTicks(), std::min(limit, patience * kSlowness))) {}

// The longer of two waits counts. At speed 100, a limit of 1000 ms is 10 ms of real time, but a
// patience of 200 ms still grants 200.
microseconds Deadline::Left() const {
  if (machine_ == kNever) return microseconds::max();
  std::int64_t patience = std::max<std::int64_t>(host_ - machine::HostTicks(), 0);
  return microseconds(std::max(patience, RealTimeUntilTicks(machine_)));
}

}  // namespace mac
