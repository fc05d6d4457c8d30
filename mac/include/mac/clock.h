// The machine's clock. Every process sees a change of it within 10 ms, sleepers included, but a
// WaitFor with more than a minute to go only within a second; tests move it
// (mac/control/control.h). Now() is for dates that are stored or compared, Sleep() for every pause.
// File times come from the host: never compare them with Now().

#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace mac {

using Time = std::chrono::time_point<std::chrono::system_clock, std::chrono::microseconds>;

Time Now();                          // wall clock; may jump
std::chrono::microseconds Uptime();  // since boot; never goes back but at a reboot
void Sleep(std::chrono::milliseconds);

// Waits until `ready` holds, at most `limit` (max(): for ever). False: the limit passed.
template <class Ready>
bool WaitFor(std::condition_variable&, std::unique_lock<std::mutex>&,
             std::chrono::milliseconds limit, Ready);

// The same for something that another thread or process must do: however fast the clock runs,
// it is given 2 s of real time (or `limit`, when that is shorter).
template <class Ready>
bool AwaitOther(std::condition_variable&, std::unique_lock<std::mutex>&,
                std::chrono::milliseconds limit, Ready);

// Real time until Uptime() reaches `moment`; 0: it has. For loops that also watch a file.
std::chrono::milliseconds RealTimeUntil(std::chrono::microseconds moment);

// The end of a wait: a moment of the machine's clock that a reboot doesn't move, and not before
// `patience` of real time has passed.
class Deadline {
 public:
  explicit Deadline(std::chrono::milliseconds limit, std::chrono::milliseconds patience = {});
  // Real time that is left while the clock runs as it does now; 0: it has passed; max(): for ever.
  std::chrono::microseconds Left() const;

 private:
  std::int64_t machine_, host_;  // microseconds
};

namespace clock_inside {

constexpr std::chrono::milliseconds kPatience{2000};
// How soon a waiting thread sees that the clock has moved. A service at rest mostly waits long.
inline std::chrono::microseconds Look(std::chrono::microseconds left) {
  return std::min(left, left > std::chrono::minutes(1) ? std::chrono::microseconds(1'000'000)
                                                       : std::chrono::microseconds(10'000));
}

template <class Ready>
bool Wait(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, Deadline deadline,
          Ready ready) {
  while (!ready()) {
    std::chrono::microseconds left = deadline.Left();
    if (left == std::chrono::microseconds::max()) {
      changed.wait(lock);
    } else if (left.count() == 0) {
      return ready();
    } else {
      changed.wait_for(lock, Look(left));
    }
  }
  return true;
}

}  // namespace clock_inside

template <class Ready>
bool WaitFor(std::condition_variable& changed, std::unique_lock<std::mutex>& lock,
             std::chrono::milliseconds limit, Ready ready) {
  return clock_inside::Wait(changed, lock, Deadline(limit), ready);
}

template <class Ready>
bool AwaitOther(std::condition_variable& changed, std::unique_lock<std::mutex>& lock,
                std::chrono::milliseconds limit, Ready ready) {
  return clock_inside::Wait(changed, lock, Deadline(limit, clock_inside::kPatience), ready);
}

}  // namespace mac
