// The machine's clock. Every process sees a change of it within 10 ms, sleepers included; tests
// move it (mac/control/control.h). Now() is for dates that are stored or compared, Sleep() for
// every pause. File times come from the host: never compare them with Now().

#pragma once

#include <chrono>
#include <condition_variable>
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

}  // namespace mac
